// Letters of all scripts: are they letters, which case do they have.
#pragma once

#include <string>
#include <string_view>

bool IsLetter(char32_t character);
bool IsDigit(char32_t character);
bool IsUpperCase(char32_t character);
bool IsLowerCase(char32_t character);
std::u16string ToLowerCase(std::u16string_view text);
// The first letter is a capital, the others are not.
std::u16string ToTitleCase(std::u16string_view text);
