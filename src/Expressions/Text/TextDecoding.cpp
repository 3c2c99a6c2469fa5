#include "Expressions/Text/TextDecoding.h"

#include "Expressions/Text/ExpressionCharacters.h"
#include "Foundation/Text/UTF8.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <charconv>

namespace {

// "\.hh" and "\ooo", which link text does not have.
TextCharacter decodeShortEscape(char const* at, char const* end)
{
    const bool isHex = at[1] == '.';
    char const* const digits = isHex ? at + 2 : at + 1;
    const int count = isHex ? 2 : 3;
    unsigned code = 0;
    if (end - digits < count ||
        std::from_chars(digits, digits + count, code, isHex ? 16 : 8).ptr != digits + count)
        return {};
    return {code, int(digits - at) + count};
}

// Western programs write quotes, dashes and the euro there, in an encoding that has Latin-1's characters
// elsewhere.
char32_t characterOfByte(std::uint8_t byte)
{
    constexpr char16_t western[] = {
        0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
        0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
        0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178,
    };
    return byte >= 0x80 && byte < 0xA0 ? western[byte - 0x80] : byte;
}

TextCharacter decodeUTF8(char const* at, char const* end)
{
    const std::string_view text(at, std::size_t(end - at));
    std::size_t position = 0;
    const char32_t code = NextUTF8(text, position);
    if (code == kReplacementCharacter && !text.starts_with("\xEF\xBF\xBD"))
        return {characterOfByte(std::uint8_t(*at)), 1};
    return {code, int(position)};
}

// What a backslash and the character behind it stand for, besides the escapes that name a character; 0 for
// nothing.
char16_t meaningOfBackslash(char character)
{
    switch (character) {
    case '"':
    case '\\':
    case ' ':
        return char16_t(character);
    case 'n':
    case 'f':
    case 'r':
        return u'\n';
    case 't':
        return u'\t';
    default:
        return LinearSyntaxCharacterOf(std::uint8_t(character));
    }
}

// Resolves the escape at a backslash, adds what it gives, and moves on.
char const* decodeEscape(char const* at, char const* end, std::u16string& value)
{
    if (const int lineEnd = LineEndLength(at + 1, end))
        return at + 1 + lineEnd;
    if (at + 1 < end && (at[1] == '<' || at[1] == '>'))
        return at + 2;
    if (const TextCharacter character = DecodeTextCharacter(at, end); character.length > 0) {
        AppendCharacter(value, character.code);
        return at + character.length;
    }
    if (const char16_t meaning = at + 1 < end ? meaningOfBackslash(at[1]) : u'\0') {
        value += meaning;
        return at + 2;
    }
    value += u'\\';
    return at + 1;
}

}

int LineEndLength(char const* at, char const* end)
{
    if (at >= end || (*at != '\n' && *at != '\r'))
        return 0;
    return *at == '\r' && at + 1 < end && at[1] == '\n' ? 2 : 1;
}

TextCharacter DecodeTextCharacter(char const* at, char const* end)
{
    if (*at != '\\')
        return decodeUTF8(at, end);
    if (at + 1 >= end)
        return {};
    switch (at[1]) {
    case '[':
    case ':': {
        const LinkCharacter character = DecodeLinkCharacter(at, end);
        return character.length > 1 ? TextCharacter{character.code, character.length} : TextCharacter{};
    }
    case '\n':
    case '\r':
        return {' ', 1 + LineEndLength(at + 1, end)};
    case '.':
        return decodeShortEscape(at, end);
    default:
        return at[1] >= '0' && at[1] <= '7' ? decodeShortEscape(at, end) : TextCharacter{};
    }
}

bool IsTextBlank(char32_t character)
{
    if (character < 0x2000)
        return character == ' ' || (character >= '\t' && character <= '\r') || character == 0xA0;
    // From thin ones to that of Japanese texts.
    return character <= 0x200D || character == 0x2028 || character == 0x2029 || character == 0x202F ||
           character == 0x205F || character == 0x3000 || character == 0xFEFF;
}

std::string_view OperatorOfCharacter(char32_t character)
{
    switch (character) {
    case 0xF522:
        return "->";
    case 0xF51F:
        return ":>";
    case 0x2212:
        return "-";
    case 0x00D7:
        return "*";
    default:
        return {};
    }
}

void AppendCharacter(std::u16string& text, char32_t character)
{
    if (character > 0xFFFF) {
        text += char16_t(0xD7C0 + (character >> 10));
        text += char16_t(0xDC00 | (character & 0x3FF));
    } else {
        text += char16_t(character);
    }
}

char const* DecodeTextString(char const* at, char const* end, std::u16string& value)
{
    while (at < end) {
        // Plain stretches go in one piece.
        TextBlock const block(at);
        const int plain =
            std::min(std::countr_zero(block.stringEnds() | 1u << TextBlock::size), int(end - at));
        value.append(at, at + plain);
        at += plain;
        if (plain == TextBlock::size || at >= end)
            continue;
        if (*at == '"')
            return at;
        if (*at == '\\') {
            at = decodeEscape(at, end, value);
        } else if (const int lineEnd = LineEndLength(at, end)) {
            value += u'\n';
            at += lineEnd;
        } else {
            const TextCharacter character = DecodeTextCharacter(at, end);
            AppendCharacter(value, character.code);
            at += character.length;
        }
    }
    return nullptr;
}

char const* DecodeByteString(char const* at, char const* end, std::string& value)
{
    std::u16string escaped;
    while (at < end) {
        TextBlock const block(at);
        const int plain =
            std::min(std::countr_zero(block.stringEnds() | 1u << TextBlock::size), int(end - at));
        value.append(at, std::size_t(plain));
        at += plain;
        if (plain == TextBlock::size || at >= end)
            continue;
        if (*at == '"')
            return at;
        if (const int lineEnd = LineEndLength(at, end)) {
            value += '\n';
            at += lineEnd;
            continue;
        }
        if (*at != '\\')
            return nullptr;
        escaped.clear();
        at = decodeEscape(at, end, escaped);
        if (std::ranges::any_of(escaped, [](char16_t character) { return character > 255; }))
            return nullptr;
        value.append(escaped.begin(), escaped.end());
    }
    return nullptr;
}

char const* DecodeLinearSyntax(char const* at, char const* end, std::u16string& value)
{
    int depth = 0;
    bool isInString = false;
    while (at < end) {
        if (isInString) {
            const bool isEscape = *at == '\\' && at + 1 < end;
            if (const char16_t mark = isEscape ? LinearSyntaxCharacterOf(std::uint8_t(at[1])) : u'\0') {
                value += mark;
                at += 2;
                continue;
            }
            // A quote that a backslash escapes does not end the string.
            if (isEscape)
                value += char16_t(std::uint8_t(*at++));
            else if (*at == '"')
                isInString = false;
            const TextCharacter character =
                std::uint8_t(*at) < 128 ? TextCharacter{std::uint8_t(*at), 1} : DecodeTextCharacter(at, end);
            AppendCharacter(value, character.code);
            at += character.length;
            continue;
        }
        if (*at == ' ' || *at == '\t' || LineEndLength(at, end)) {
            while (at < end && (*at == ' ' || *at == '\t' || LineEndLength(at, end)))
                ++at;
            value += RawBlank;
            continue;
        }
        const std::size_t before = value.size();
        if (*at == '\\') {
            at = decodeEscape(at, end, value);
        } else {
            isInString = *at == '"';
            const TextCharacter character =
                std::uint8_t(*at) < 128 ? TextCharacter{std::uint8_t(*at), 1} : DecodeTextCharacter(at, end);
            AppendCharacter(value, character.code);
            at += character.length;
        }
        if (value.size() == before)
            continue;
        depth += value.back() == RawOpen;
        if (value.back() == RawClose && --depth <= 0)
            return at;
    }
    return nullptr;
}
