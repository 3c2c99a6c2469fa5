#include "Synaptor/UTF8Text.h"

#include "Synaptor/Synaptor.h"

namespace {

constexpr char32_t Replacement = 0xFFFD;

// The halves of a pair that stands for one character.
constexpr bool IsHighSurrogate(char32_t c)
{
    return c >= 0xD800 && c <= 0xDBFF;
}
constexpr bool IsLowSurrogate(char32_t c)
{
    return c >= 0xDC00 && c <= 0xDFFF;
}

char32_t nextCodePoint(std::u16string_view text, std::size_t& position)
{
    const char32_t c = text[position++];
    if (!IsHighSurrogate(c) && !IsLowSurrogate(c))
        return c;
    if (IsHighSurrogate(c) && position < text.size() && IsLowSurrogate(text[position]))
        return 0x10000 + ((c - 0xD800) << 10) + (text[position++] - 0xDC00);
    return Replacement;
}

}

char* PutUTF8(char* out, char32_t c)
{
    if (c < 0x80) {
        *out++ = char(c);
        return out;
    }
    if (c < 0x800) {
        *out++ = char(0xC0 | c >> 6);
    } else {
        if (c < 0x10000) {
            *out++ = char(0xE0 | c >> 12);
        } else {
            *out++ = char(0xF0 | c >> 18);
            *out++ = char(0x80 | (c >> 12 & 0x3F));
        }
        *out++ = char(0x80 | (c >> 6 & 0x3F));
    }
    *out++ = char(0x80 | (c & 0x3F));
    return out;
}

char32_t NextUTF8(std::string_view text, std::size_t& position)
{
    const unsigned char lead = (unsigned char)text[position++];
    if (lead < 0x80)
        return lead;
    if (lead < 0xC2 || lead > 0xF4)
        return Replacement;
    const int following = lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
    char32_t c = lead & (0x3F >> following);
    // The second byte's range keeps out overlong forms, surrogates and what lies beyond U+10FFFF.
    unsigned char least = lead == 0xE0 ? 0xA0 : lead == 0xF0 ? 0x90 : 0x80;
    unsigned char most = lead == 0xED ? 0x9F : lead == 0xF4 ? 0x8F : 0xBF;
    for (int i = 0; i < following; ++i) {
        if (position == text.size())
            return Replacement;
        const unsigned char byte = (unsigned char)text[position];
        if (byte < least || byte > most)
            return Replacement;
        ++position;
        c = c << 6 | (byte & 0x3F);
        least = 0x80;
        most = 0xBF;
    }
    return c;
}

std::string ToUTF8(std::u16string_view text)
{
    std::string result(text.size() * 3, '\0');
    char* out = result.data();
    for (std::size_t position = 0; position < text.size();)
        out = PutUTF8(out, nextCodePoint(text, position));
    result.resize(std::size_t(out - result.data()));
    return result;
}

std::u16string FromUTF8(std::string_view text)
{
    std::u16string result(text.size(), u'\0');
    char16_t* out = result.data();
    for (std::size_t position = 0; position < text.size();) {
        const char32_t c = NextUTF8(text, position);
        if (c < 0x10000) {
            *out++ = char16_t(c);
        } else {
            *out++ = char16_t(0xD7C0 + (c >> 10));
            *out++ = char16_t(0xDC00 | (c & 0x3FF));
        }
    }
    result.resize(std::size_t(out - result.data()));
    return result;
}

bool SYPutUTF8String(SYLink* link, std::string_view text)
{
    const std::u16string characters = FromUTF8(text);
    return SYPutUnicodeString(link, characters.data(), int(characters.size()));
}

bool SYGetUTF8String(SYLink* link, std::string* text)
{
    int remaining = 0, count = 0;
    if (!SYGet16BitCharacters(link, &remaining, nullptr, 0, &count))
        return false;
    std::u16string characters(std::size_t(remaining), u'\0');
    if (!SYGet16BitCharacters(link, &remaining, characters.data(), int(characters.size()), &count))
        return false;
    *text = ToUTF8(characters);
    return true;
}
