// Code as its reader sees it before he decides whether it runs.
#pragma once

#include "Expressions/ExprObject.h"

#include <string>
#include <string_view>

// Long runs of numbers and long words of data in strings are shortened, and it says by how much. All else
// shows, in lines that are not too long, with signs for characters that turn the direction of writing or show
// nothing, and names for those that only formulas have.
std::u16string ReadableCode(ExprObject const& code);

// All of what was typed, in such lines and with these signs.
std::u16string ReadableInput(std::u16string_view text);

// Whoever names a file cannot add lines of his own to what is asked about it.
std::u16string ReadableName(std::u16string_view name);
