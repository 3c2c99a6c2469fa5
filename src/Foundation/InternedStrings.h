// Names that are compared often: equal texts are one shared copy, which can be compared by address and lives
// until the process ends. Null stays null.
#pragma once

#include <string_view>

char const* InternText(char const* text);
char const* InternText(std::string_view text);
// Shares the caller's own text when it is the first of its kind. For literals.
char const* InternTextNoCopy(char const* text);
// The shared copy when there is one, else null.
char const* FindInternedText(std::string_view text);
