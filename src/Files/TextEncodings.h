// In which encoding a file that is no notebook was written. Files do not say it: their letters show.
#pragma once

#include "Files/LineEnds.h"

#include <string>
#include <string_view>

class ExprObject;
struct Cell;

// The name gets that of the encoding; empty where none explains the text, and each byte shows as a character.
std::u16string DecodeFileText(std::string_view text, LineEnd end, char const*& encoding);
// Characters that the encoding lacks turn the text into UTF-8, but never bytes that nobody could read.
std::string EncodeFileText(std::u16string_view text, char const*& encoding);

// By the name that was found; a part of the text, too.
std::u16string CharactersInEncoding(std::string_view text, char const* encoding);

// Characters that the encoding lacks are written by name: \[Alpha]. With "ASCII" every program can read it.
std::string SpelledInEncoding(std::u16string_view characters, char const* encoding);

// With the cell's ExportAutoReplacements, for texts that leave the program.
std::u16string ExportedText(std::u16string text, Cell const& cell);

// Of the user's settings for files of that kind, "Text" or "Package"; null where there is none.
ExprObject const* ImportSetting(std::string_view kind, std::string_view name);
ExprObject const* ExportSetting(std::string_view kind, std::string_view name);
