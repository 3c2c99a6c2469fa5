// Code as its reader sees it before he decides whether it runs.
#pragma once

#include "Expressions/ExprObject.h"

#include <string>
#include <string_view>

// Long runs of numbers and long strings are shortened, and it says by how much. All else shows, in lines that
// are not too long.
std::u16string ReadableCode(ExprObject const& code);

// Characters that turn the direction of writing, or show nothing, could hide what a text says.
std::u16string WithSignsForHidden(std::u16string_view text);
