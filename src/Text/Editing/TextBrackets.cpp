#include "Text/Editing/TextBrackets.h"

#include "Expressions/LexicalClass.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Resources/CharacterSyntax.h"

#include <vector>

namespace {

constexpr std::u16string_view OpeningASCII = u"([{", ClosingASCII = u")]}";
constexpr Unicode FirstWithClass = 256;

bool hasType(Unicode character, LexicalType type)
{
    LexicalClass const* const info = character >= FirstWithClass ? LexicalClassFor(character) : nullptr;
    return info && info->type() == type;
}

bool fail(TextResource problem)
{
    ReportError(problem);
    return false;
}

// From a place on, the first bracket whose partner does not stand on the way; -1 at the end of the text. A
// pair on the way that does not match is a failure.
class BracketWalk
{
public:
    BracketWalk(std::u16string_view text, bool isForward) : text(text), isForward(isForward) {}

    bool find(int place, int& found)
    {
        std::vector<Unicode> pending;
        const int step = isForward ? 1 : -1, size = int(text.size());
        for (; place >= 0 && place < size; place += step) {
            const Unicode character = text[std::size_t(place)];
            if (isForward ? IsOpenBracket(character) : IsCloseBracket(character)) {
                pending.push_back(character);
            } else if (isForward ? IsCloseBracket(character) : IsOpenBracket(character)) {
                if (pending.empty()) {
                    found = place;
                    return true;
                }
                if (!areMatching(character, pending.back()))
                    return fail(TextResource::bracketsDoNotMatch);
                pending.pop_back();
            }
        }
        return fail(isForward ? TextResource::cantFindClosingBracket
                              : TextResource::cantFindMatchParenthesis);
    }

private:
    bool areMatching(Unicode ending, Unicode beginning) const
    {
        return isForward ? IsMatchingCloseBracket(ending, beginning)
                         : IsMatchingCloseBracket(beginning, ending);
    }

    std::u16string_view const text;
    bool const isForward;
};

// A bracket beside a caret or at the start of a range belongs to the pair that is looked for.
int placeInside(std::u16string_view text, TextSpan selection)
{
    const std::size_t start = std::size_t(selection.start);
    if (start + 1 < text.size() && IsOpenBracket(text[start]))
        return selection.start + 1;
    if (start > 0 && IsCloseBracket(text[start - 1]))
        return selection.start - 1;
    return selection.start;
}

}

bool IsOpenBracket(Unicode character)
{
    return OpeningASCII.find(character) != OpeningASCII.npos || hasType(character, OpeningToken);
}

bool IsCloseBracket(Unicode character)
{
    return ClosingASCII.find(character) != ClosingASCII.npos || hasType(character, ClosingToken);
}

bool IsMatchingCloseBracket(Unicode close, Unicode open)
{
    if (const std::size_t kind = OpeningASCII.find(open); kind != OpeningASCII.npos)
        return close == ClosingASCII[kind];
    LexicalClass const* const info = LexicalClassFor(open);
    return info && close >= FirstWithClass && LexicalClassFor(close) == ClosingLexicalClass(info);
}

bool IsSelectionBracketed(std::u16string_view text, TextSpan selection)
{
    const std::u16string_view selected =
        text.substr(std::size_t(selection.start), std::size_t(selection.end - selection.start));
    if (selected.size() < 2 || !IsOpenBracket(selected.front()))
        return fail(TextResource::cantFindMatchParenthesis);
    int closing = 0;
    if (!BracketWalk(selected, true).find(1, closing))
        return false;
    const bool isPair =
        closing + 1 == int(selected.size()) && IsMatchingCloseBracket(selected.back(), selected.front());
    return isPair || fail(TextResource::cantFindMatchParenthesis);
}

std::optional<TextSpan> ExtendToEnclosingBrackets(std::u16string_view text, TextSpan selection)
{
    int left = placeInside(text, selection), right = left;
    while (true) {
        int open = 0, close = 0;
        if (!BracketWalk(text, true).find(right, close) || !BracketWalk(text, false).find(left - 1, open))
            return {};
        if (!IsMatchingCloseBracket(text[std::size_t(close)], text[std::size_t(open)])) {
            fail(TextResource::bracketsDoNotMatch);
            return {};
        }
        const TextSpan pair = {open, close + 1};
        if (pair.start <= selection.start && pair.end >= selection.end && pair != selection)
            return pair;
        left = open;
        right = close + 1;
    }
}
