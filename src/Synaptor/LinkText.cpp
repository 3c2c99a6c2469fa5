#include "Synaptor/LinkText.h"

#include "Synaptor/Synaptor.h"

#include <algorithm>

namespace {

constexpr int LongestCharacterName = 64;

int (*codeOfCharacterName)(std::string_view) = nullptr;

int HexValue(char digit)
{
    if (digit >= '0' && digit <= '9')
        return digit - '0';
    const char letter = char(digit | 0x20);
    return letter >= 'a' && letter <= 'f' ? letter - 'a' + 10 : -1;
}

// Both look at one byte after the other, so that the closing 0 of a text without an end stops them.

int DecodeHexEscape(const char* at, const char* end)
{
    int code = 0;
    for (int i = 0; i < 4; ++i, ++at) {
        const int value = at == end ? -1 : HexValue(*at);
        if (value < 0)
            return -1;
        code = code * 16 + value;
    }
    return code;
}

LinkCharacter DecodeNamedCharacter(const char* at, const char* end)
{
    for (int length = 0; length < LongestCharacterName && at + length != end && at[length]; ++length)
        if (at[length] == ']') {
            const int code = codeOfCharacterName({at, std::size_t(length)});
            return {char16_t(code), code >= 0 && code <= 0xFFFF ? length + 3 : 0};
        }
    return {0, 0};
}

char* WriteLinkCharacter(char* at, char16_t character)
{
    if (IsPlainInLinkText(character)) {
        *at = char(character);
        return at + 1;
    }
    *at++ = '\\';
    *at++ = ':';
    for (int shift = 12; shift >= 0; shift -= 4)
        *at++ = "0123456789ABCDEF"[character >> shift & 15];
    return at;
}

}

LinkCharacter DecodeLinkCharacter(const char* at, const char* end)
{
    if (*at == '\\' && at + 1 != end) {
        if (at[1] == ':') {
            if (const int code = DecodeHexEscape(at + 2, end); code >= 0)
                return {char16_t(code), EscapeLength};
        } else if (at[1] == '[' && codeOfCharacterName) {
            if (const LinkCharacter named = DecodeNamedCharacter(at + 2, end); named.length)
                return named;
        }
    }
    return {static_cast<unsigned char>(*at), 1};
}

void AppendLinkText(std::string& text, char16_t character)
{
    char written[EscapeLength];
    text.append(written, WriteLinkCharacter(written, character));
}

std::u16string DecodeLinkText(std::string_view text)
{
    std::u16string characters;
    characters.reserve(text.size());
    const char* const end = text.data() + text.size();
    for (const char* at = text.data(); at != end;) {
        const LinkCharacter character = DecodeLinkCharacter(at, end);
        characters += character.code;
        at += character.length;
    }
    return characters;
}

std::string EncodeLinkText(std::u16string_view characters)
{
    std::string text;
    text.reserve(characters.size());
    for (const char16_t character : characters)
        AppendLinkText(text, character);
    return text;
}

std::string CanonicalLinkText(std::string_view text)
{
    return EncodeLinkText(DecodeLinkText(text));
}

void SYConvertCharacter(int character, char** cursor)
{
    *cursor = WriteLinkCharacter(*cursor, char16_t(character));
}

void SYStringFirstPosFun(const char* text, const char** cursor)
{
    *cursor = text ? text : "";
}

int SYStringCharacter(const char* cursor, const char* end)
{
    if (cursor == end || (!end && !*cursor))
        return -1;
    return DecodeLinkCharacter(cursor, end).code;
}

void SYNextCharacter(const char** cursor, const char* end)
{
    if (SYStringCharacter(*cursor, end) >= 0)
        *cursor += DecodeLinkCharacter(*cursor, end).length;
}

long SYConvertByteString(const unsigned char* bytes, long length, char** cursor, char* end)
{
    long needed = 0;
    bool fits = cursor != nullptr;
    for (long i = 0; i < length; ++i) {
        const int size = IsPlainInLinkText(bytes[i]) ? 1 : EscapeLength;
        needed += size;
        fits = fits && end - *cursor >= size;
        if (fits)
            *cursor = WriteLinkCharacter(*cursor, bytes[i]);
    }
    return needed;
}

void SYSetCharacterNames(int (*codeOfName)(std::string_view name))
{
    codeOfCharacterName = codeOfName;
}
