// Texts between their forms. Link text is the link library's 8-bit form (Synaptor/Synaptor.h); native text is
// UTF-8, as file names and the desktop have it. Interned results live as long as the program. A null source
// gives an empty text, or null where the result is a pointer.
#pragma once

#include "Foundation/String.h"

#include <string>
#include <string_view>

std::u16string LinkTextToUnicode(char const* linkText);
// Remembers the result for good: for constant texts that are converted again and again.
std::u16string_view LinkTextToUnicodeCached(char const* linkText);
std::string UnicodeToLinkText(std::u16string_view characters);

// One byte for each character, its low eight bits.
std::string LinkTextToBytes(char const* linkText);
// Each byte one character.
std::string BytesToLinkText(char const* bytes, int count = -1);
std::u16string WidenBytes(char const* bytes);

std::string LinkTextToUTF8(char const* linkText);

// Bytes as characters; with resolveEscapes "\[Name]", "\:hhhh" and "\.hh" in them become characters too.
std::u16string BytesToUnicode(char const* bytes, bool resolveEscapes);
