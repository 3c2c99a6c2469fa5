// Single characters of expression text, however they are written, and the strings that they make.
#pragma once

#include "Foundation/Text/PrivateCharacters.h"

#include <string>
#include <string_view>

struct TextCharacter
{
    char32_t code = 0;
    int length = 0; // in bytes; 0 for a backslash that begins no escape
};

// The character at `at`, which is a backslash or a byte beyond ASCII: an escape ("\[Name]", "\:hhhh", "\.hh",
// "\ooo"), a UTF-8 sequence, or a byte that stands for the character that it has in Windows-1252. A backslash
// before a line end is a blank.
TextCharacter DecodeTextCharacter(char const* at, char const* end);
// The length of a line end, 0 when there is none.
int LineEndLength(char const* at, char const* end);

bool IsTextBlank(char32_t character);
// The ASCII operator for which a character stands; empty for all others.
std::string_view OperatorOfCharacter(char32_t character);

// The value of a string token, from behind its opening quote to the closing one: its escapes are resolved by
// one level. Gives the end, or null when the string never ends.
char const* DecodeTextString(char const* at, char const* end, std::u16string& value);
// The same in a byte for each character, which long data need. Null also when one has a code above 255.
char const* DecodeByteString(char const* at, char const* end, std::string& value);
// The same for a stretch of linear syntax, from its opening to behind its end. Strings inside it keep their
// escapes.
char const* DecodeLinearSyntax(char const* at, char const* end, std::u16string& value);

void AppendCharacter(std::u16string& text, char32_t character);
