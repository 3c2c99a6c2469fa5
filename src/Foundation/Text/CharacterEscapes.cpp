#include "Foundation/Text/CharacterEscapes.h"

#include "Foundation/Text/CharacterTable.h"
#include "Foundation/Text/PrivateCharacters.h"

#include <algorithm>
#include <cstdio>
#include <ranges>
#include <string_view>

namespace {

constexpr int LongestNameInText = 127;

int hexadecimalDigit(Unicode c)
{
    if (c >= '0' && c <= '9')
        return c - '0';
    if (c >= 'A' && c <= 'F')
        return c - 'A' + 10;
    return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

struct Escape
{
    int character;
    int length;
};
constexpr Escape NoEscape{-1, 0};

Escape hexadecimalEscape(std::u16string_view text, int digits)
{
    if (int(text.size()) < 2 + digits)
        return NoEscape;
    int character = 0;
    for (const Unicode c : text.substr(2, std::size_t(digits))) {
        const int digit = hexadecimalDigit(c);
        if (digit < 0)
            return NoEscape;
        character = character * 16 + digit;
    }
    return {character, 2 + digits};
}

Escape namedEscape(std::u16string_view text)
{
    char name[LongestNameInText];
    int length = 0;
    for (const Unicode c : text.substr(2)) {
        if (c == ']') {
            return {CharacterNames().find({name, std::size_t(length)}), length + 3};
        }
        if (length == LongestNameInText || c > 255)
            break;
        name[length++] = char(c);
    }
    return NoEscape;
}

// The text begins with a backslash.
Escape escapeAt(std::u16string_view text)
{
    if (text.size() < 2)
        return NoEscape;
    switch (text[1]) {
    case '[':
        return namedEscape(text);
    case ':':
        return hexadecimalEscape(text, 4);
    case '.':
        return hexadecimalEscape(text, 2);
    default:
        return NoEscape;
    }
}

}

int ResolveNamedCharacterEscapes(Unicode* characters, int length, bool atStart,
                                 std::function<void(int, int)> const& onReplaced)
{
    const std::u16string_view text(characters, std::size_t(std::max(length, 0)));
    if (text.size() < 3)
        return length;
    std::size_t in = text.find(u'\\');
    if (in == text.npos)
        return length;

    int out = int(in);
    const auto copy = [&](std::size_t n) {
        for (n = std::min(n, text.size() - in); n > 0; --n)
            characters[out++] = text[in++];
    };
    while (in < text.size()) {
        if (text[in] != '\\') {
            copy(1);
            continue;
        }
        const std::size_t behind = std::min(text.find_first_not_of(u'\\', in), text.size());
        if (behind - in > 1 || (in == 0 && !atStart)) {
            copy(behind - in + 1);
            continue;
        }
        const Escape escape = escapeAt(text.substr(in));
        if (escape.character < 0) {
            copy(2);
            continue;
        }
        characters[out++] = Unicode(escape.character);
        in += std::size_t(escape.length);
        if (onReplaced)
            onReplaced(out - 1, escape.length - 1);
    }
    return out;
}

std::u16string WithResolvedCharacterEscapes(std::u16string_view text)
{
    std::u16string resolved(text);
    resolved.resize(std::size_t(ResolveNamedCharacterEscapes(resolved.data(), int(resolved.size()))));
    return resolved;
}

std::u16string EscapeOfCharacter(Unicode character)
{
    if (const std::string_view name = CharacterNames()[character].name; !name.empty())
        return u"\\[" + std::u16string(name.begin(), name.end()) + u"]";
    char escape[8];
    const int length =
        std::snprintf(escape, sizeof escape, character > 0xFF ? "\\:%04x" : "\\.%02x", character);
    return {escape, escape + length};
}

// Also those that others spell: from the end on, each is complete when its backslash comes.
static std::u16string withAllEscapesResolved(std::u16string_view text)
{
    std::u16string resolved(text);
    std::size_t start = resolved.size();
    for (const char16_t character : std::views::reverse(text)) {
        resolved[--start] = character;
        while (resolved[start] == u'\\') {
            const Escape escape = escapeAt(std::u16string_view(resolved).substr(start));
            if (escape.character < 0)
                break;
            start += std::size_t(escape.length) - 1;
            resolved[start] = Unicode(escape.character);
        }
    }
    return resolved.substr(start);
}

static std::u16string withOperatorsSpelled(std::u16string_view text)
{
    std::u16string spelled;
    for (const char16_t character : text)
        if (const char spelling = LinearSyntaxSpellingOf(character))
            (spelled += u'\\') += char16_t(spelling);
        else
            spelled += character;
    return spelled;
}

std::u16string WithSpelledOperators(std::u16string_view text)
{
    std::u16string spelled = withOperatorsSpelled(text);
    if (spelled.find(u'\\') == spelled.npos)
        return spelled;
    const std::u16string resolved = withAllEscapesResolved(spelled);
    return std::ranges::any_of(resolved, IsLinearSyntaxCharacter) ? withOperatorsSpelled(resolved) : spelled;
}

std::u16string WithoutSpellings(std::u16string_view text)
{
    std::u16string kept;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const bool isEscaped = text[at] == u'\\' && ++at < text.size();
        if (isEscaped && text[at] == u'"')
            kept += u'\\';
        if (at < text.size() && !(isEscaped && text[at] == u'\\'))
            kept += text[at];
    }
    return kept;
}
