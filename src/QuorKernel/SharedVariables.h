// Variables of functions with steps. They are those of the notebook: who calls another function may find its
// own changed.
#pragma once

#include "Expressions/ExprObject.h"

// After part(n) = (r = {}; …; r), a function that begins with r = {}, too, calls part and goes on with r has
// lost that.
void RemarkOnSharedVariable(ExprObject const* function);
