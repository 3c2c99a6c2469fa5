// What people see of words and formulas that others wrote, beside what a kernel gets of them.
#pragma once

#include "Expressions/ExprObject.h"

// Words that could call nothing where they become input.
bool HoldsNoCalls(ExprObject const& content);
// Whether all that they could call stands in what they show, and none behind it as in a note.
bool ShowsItsCalls(ExprObject const& content);
