#include "Text/Editing/TextSearch.h"

#include "Editing/Selecting/FindReplace.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Text/VXRec.h"

#include <algorithm>

namespace {

bool isLetterOrDigit(Unicode character)
{
    constexpr Unicode firstAccentedLetter = 0xC0;
    return IsASCIILetter(character) || IsASCIIDigit(character) || character >= firstAccentedLetter;
}

int lengthOfMatch(VXRec const& text, int start, int end, TextQuery const& query)
{
    const int length = MatchAt(text.text(start, end), query.pattern, query.ignoresCase);
    const std::u16string_view found = text.text(start, start + length);
    return found.find(ObjectCharacter) == found.npos ? length : 0;
}

}

std::optional<TextSpan> FindText(VXRec const& text, TextSpan range, TextQuery const& query)
{
    const int length = int(query.pattern.size());
    if (length == 0)
        return {};
    const int step = query.isForward ? 1 : -1;
    for (int start = query.isForward ? range.start : range.end - length;
         start >= range.start && start + length <= range.end; start += step)
        if (const int found = lengthOfMatch(text, start, range.end, query))
            return TextSpan{start, start + found};
    return {};
}

std::optional<TextSpan> FindFinishedWord(VXRec const& text, int caret, std::u16string_view word,
                                         bool ignoresCase)
{
    const int end = caret - 1, start = end - int(word.size());
    if (word.empty() || start < 0 || lengthOfMatch(text, start, end, {word, ignoresCase}) != int(word.size()))
        return {};
    const bool isWord = isLetterOrDigit(word.back());
    const auto isApart = [&](int place) {
        const Unicode character = text.text()[std::size_t(place)];
        return character == ' ' || isLetterOrDigit(character) != isWord;
    };
    return isApart(end) && (start == 0 || isApart(start - 1)) ? std::optional(TextSpan{start, end})
                                                              : std::nullopt;
}
