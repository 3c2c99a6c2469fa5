#include "Expressions/Text/JoinedLines.h"

#include "Expressions/Text/ExpressionCharacters.h"
#include "Expressions/Text/TextDecoding.h"

#include <algorithm>

namespace {

char const* endOfString(char const* at, char const* end)
{
    for (++at; at < end && *at != '"'; ++at)
        if (*at == '\\' && at + 1 < end)
            ++at;
    return std::min(at + 1, end);
}

char const* endOfComment(char const* at, char const* end)
{
    int depth = 0;
    while (end - at >= 2) {
        const bool opens = at[0] == '(' && at[1] == '*', closes = at[0] == '*' && at[1] == ')';
        at += opens || closes ? 2 : 1;
        depth += opens - closes;
        if (depth == 0)
            return at;
    }
    return end;
}

bool isDigit(char c)
{
    return ClassOf(c) == TextClass::Digit;
}

bool endsInNumber(std::string_view text)
{
    std::size_t first = text.size();
    while (first > 0 && (IsNameCharacter(text[first - 1]) || text[first - 1] == '.'))
        --first;
    return first < text.size() && isDigit(text[first]);
}

}

JoinedLines::JoinedLines(std::string_view source)
{
    joined.reserve(source.size() + TextPadding);
    char const* at = source.data();
    char const* const end = at + source.size();
    std::size_t removed = 0;
    while (at < end) {
        char const* next = at + 1;
        if (*at == '"') {
            next = endOfString(at, end);
        } else if (*at == '(' && next < end && *next == '*') {
            next = endOfComment(at, end);
        } else if (*at == '\\') {
            if (const int lineEnd = LineEndLength(next, end)) {
                next += lineEnd;
                // Some programs indent the digits that follow.
                char const* const behindBlanks =
                    std::find_if_not(next, end, [](char c) { return c == ' ' || c == '\t'; });
                if (behindBlanks < end && isDigit(*behindBlanks) && endsInNumber(joined))
                    next = behindBlanks;
                removed += std::size_t(next - at);
                breaks.push_back({joined.size(), removed});
                at = next;
                continue;
            }
            next = std::min(at + 2, end);
        }
        joined.append(at, next);
        at = next;
    }
    length = joined.size();
    joined.append(TextPadding, '\0');
}

std::size_t JoinedLines::placeInSource(std::size_t place) const
{
    const auto behind = std::ranges::upper_bound(breaks, place, {}, &Break::place);
    return behind == breaks.begin() ? place : place + std::prev(behind)->removed;
}
