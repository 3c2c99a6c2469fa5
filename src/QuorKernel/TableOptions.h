// The options of tables as users write them, in the words of their boxes: Frame -> All, Alignment -> {Left,
// Top}.
#pragma once

#include "Expressions/ExprObject.h"

#include <string_view>
#include <vector>

// What boxes know by the same name stays as it is.
ExprRef WithTableOptions(ExprRef const& box);
std::vector<std::string_view> TableOptionNames();
