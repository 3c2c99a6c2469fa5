#include "Text/Editing/TextSearch.h"

#include "Editing/Selecting/FindReplace.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Text/Editing/HotText.h"
#include "Text/StyledText.h"

#include <algorithm>
#include <string>
#include <vector>

namespace {

bool isLetterOrDigit(Unicode character)
{
    constexpr Unicode firstAccentedLetter = 0xC0;
    return IsASCIILetter(character) || IsASCIIDigit(character) || character >= firstAccentedLetter;
}

// At the beginning of the text.
int lengthOfMatch(std::u16string_view text, TextQuery const& query)
{
    const int length = MatchAt(text, query.pattern, query.ignoresCase);
    return length == 0 || text.substr(0, std::size_t(length)).find(ObjectCharacter) == text.npos ? length : 0;
}

}

namespace {

constexpr Unicode toCapital(Unicode character)
{
    constexpr int distance = 'a' - 'A';
    const int capital = character - distance;
    return capital >= 'A' && Latin1ToLower(capital) == character ? Unicode(capital) : character;
}

bool isCapital(Unicode character)
{
    return Latin1ToLower(character) != character;
}

std::u16string withCapitals(std::u16string_view found, TextQuery const& query,
                            std::u16string_view replacement)
{
    std::u16string text(replacement);
    if (!query.ignoresCase || found.empty() || text.empty() ||
        std::ranges::any_of(query.pattern, isCapital) || std::ranges::any_of(text, isCapital))
        return text;
    const bool areAllCapitals =
        std::ranges::count_if(found, isCapital) > 1 &&
        std::ranges::all_of(found, [](Unicode character) { return toCapital(character) == character; });
    if (areAllCapitals)
        std::ranges::transform(text, text.begin(), toCapital);
    else if (isCapital(found.front()))
        text.front() = toCapital(text.front());
    return text;
}

}

TextReplacement::TextReplacement(std::u16string_view text, TextQuery const& query,
                                 std::u16string_view replacement)
    : text(text), query(query), replacement(replacement), code(text, query.isOtherLanguage)
{}

std::u16string TextReplacement::at(TextSpan found)
{
    const std::u16string written = withCapitals(
        text.substr(std::size_t(found.start), std::size_t(found.end - found.start)), query, replacement);
    return query.addedBrackets ? code.keepTogether(written, found.start, found.end) : written;
}

std::optional<TextSpan> FindText(StyledText const& text, TextSpan range, TextQuery const& query)
{
    const int length = int(query.pattern.size());
    if (length == 0)
        return {};
    const std::u16string_view characters = text.text(0, range.end);
    const int step = query.isForward ? 1 : -1;
    for (int start = query.isForward ? range.start : range.end - length;
         start >= range.start && start + length <= range.end; start += step)
        if (const int found = lengthOfMatch(characters.substr(std::size_t(start)), query))
            return TextSpan{start, start + found};
    return {};
}

TextReplaced ReplaceText(StyledText& text, TextQuery const& query, std::u16string_view replacement)
{
    std::vector<TextSpan> matches;
    TextSpan rest{0, text.length()};
    while (const auto match = FindText(text, rest, query)) {
        if (IsEditable(text, *match))
            matches.push_back(*match);
        rest.start = match->end;
    }
    if (matches.empty())
        return {};
    std::vector<std::u16string> written;
    TextReplacement fitting(text.text(), query, replacement);
    std::ranges::transform(matches, std::back_inserter(written),
                           [&](TextSpan match) { return fitting.at(match); });
    TextReplaced replaced{int(matches.size()), {}};
    const int behindLast = text.length() - matches.back().end;
    // All that begin in a run are put in at once, or a long text would be moved for each.
    for (std::size_t next = matches.size(); next > 0;) {
        const int run = text.runs().indexAt(matches[next - 1].start);
        std::size_t first = next - 1;
        while (first > 0 && text.runs().indexAt(matches[first - 1].start) == run)
            --first;
        std::u16string changed;
        for (std::size_t i = first; i < next; ++i) {
            changed += written[i];
            if (i + 1 < next)
                changed += text.text(matches[i].end, matches[i + 1].start);
        }
        const TextFormat format = text.runs()[run];
        text.replace(matches[first].start, matches[next - 1].end, changed, format);
        next = first;
    }
    const int end = text.length() - behindLast;
    replaced.last = {end - int(written.back().size()), end};
    return replaced;
}

std::optional<TextSpan> FindFinishedWord(StyledText const& text, int caret, std::u16string_view word,
                                         bool ignoresCase)
{
    const int end = caret - 1, start = end - int(word.size());
    if (word.empty() || start < 0 ||
        lengthOfMatch(text.text(start, end), {word, ignoresCase}) != int(word.size()))
        return {};
    const bool isWord = isLetterOrDigit(word.back());
    const auto isApart = [&](int place) {
        const Unicode character = text.text()[std::size_t(place)];
        return character == ' ' || isLetterOrDigit(character) != isWord;
    };
    return isApart(end) && (start == 0 || isApart(start - 1)) ? std::optional(TextSpan{start, end})
                                                              : std::nullopt;
}
