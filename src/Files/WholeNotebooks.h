// Whether a text is a notebook, and all of it.
#pragma once

#include <string_view>

// Also where its end is missing.
bool HoldsNotebook(std::string_view text);
// Of a notebook without marks of version control.
bool LacksPart(std::string_view notebook);
bool HoldsWholeNotebook(std::string_view text);
