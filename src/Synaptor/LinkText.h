// What the library needs of link text beyond the public operations: one step through it, and whole texts.
#pragma once

#include <string>
#include <string_view>

struct LinkCharacter
{
    char16_t code;
    int length; // in bytes of link text
};
inline constexpr int EscapeLength = 6; // "\:" and four digits

// The character that begins at `at`; a null end stands for a 0-terminated text. There must be one.
LinkCharacter DecodeLinkCharacter(const char* at, const char* end);

// Whether a character is written as itself.
constexpr bool IsPlainInLinkText(char16_t character)
{
    return character > 0 && character < 256 && character != '\\';
}
void AppendLinkText(std::string& text, char16_t character);

// The characters of a link text, and the text of characters.
std::u16string DecodeLinkText(std::string_view text);
std::string EncodeLinkText(std::u16string_view characters);
// The one written form of a text that may hold other escapes.
std::string CanonicalLinkText(std::string_view text);
