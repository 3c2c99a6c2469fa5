// UTF-8 and the program's 16-bit characters. Whatever is no UTF-8, or half a surrogate pair, becomes U+FFFD.
#pragma once

#include <string>
#include <string_view>

constexpr char16_t kReplacementCharacter = 0xFFFD;

constexpr bool IsHighSurrogate(char32_t c)
{
    return c >= 0xD800 && c <= 0xDBFF;
}
constexpr bool IsLowSurrogate(char32_t c)
{
    return c >= 0xDC00 && c <= 0xDFFF;
}
constexpr char32_t JoinSurrogates(char32_t high, char32_t low)
{
    return 0x10000 + ((high - 0xD800) << 10) + (low - 0xDC00);
}

// How many bytes the sequence takes that begins with this byte. Nothing is checked; a stray continuation byte
// counts as one.
constexpr int UTF8SequenceLength(unsigned char lead)
{
    return lead < 0xC0 ? 1 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : lead < 0xF8 ? 4 : lead < 0xFC ? 5 : 6;
}

// Writes the sequence of a code point, at most four bytes, and returns the place behind it.
char* PutUTF8(char* out, char32_t codePoint);
// The code point at `position`, which moves behind it.
char32_t NextUTF8(std::string_view text, std::size_t& position);

std::string ToUTF8(std::u16string_view text);
std::u16string FromUTF8(std::string_view text);
