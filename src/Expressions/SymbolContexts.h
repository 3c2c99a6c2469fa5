// Contexts of symbol names: "FrontEnd`Value" stands in "FrontEnd`".
#pragma once

#include "Expressions/ExprObject.h"

// The name without the first context of the path that begins it, or the name itself.
char const* StripContextPrefix(ExprObject const* contextPath, char const* name);
// The expression with every symbol's name stripped.
ExprRef StripContextsInExpression(ExprObject const* expression, ExprObject const* contextPath);
