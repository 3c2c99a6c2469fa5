// Which family of the platform a font record means.
#pragma once

#include <string>

struct sNoteFont;

// The name that the program's own few glyphs go by.
inline constexpr const char* InternalFontFamily = "QuorvellineInternal";

// The record's family when it is installed; else the one that the user's substitutions name, else one of the
// same character.
std::string PlatformFamily(const sNoteFont* font);
