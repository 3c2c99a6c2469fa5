// What people see of words and formulas that others wrote, beside what a kernel gets of them.
#pragma once

#include "Expressions/ExprObject.h"

#include <string>
#include <string_view>

// Words that could call nothing where they become input.
bool HoldsNoCalls(ExprObject const& content);
// Whether they could call something that stands behind what they show, as in a note.
bool HidesCalls(ExprObject const& content);
// Whether all that boxes could call there can be read in a window.
bool ShowsItsCalls(ExprObject const& content);
// Without stretches in which nothing shows for half a page.
std::u16string WithoutGaps(std::u16string_view text);
