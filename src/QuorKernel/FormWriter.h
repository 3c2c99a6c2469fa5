// Expressions as boxes, and as text on one line.
#pragma once

#include "Expressions/ExprObject.h"

#include <string>

ExprRef MakeBoxes(ExprObject const* expression);
// Link text. In OutputForm strings stand without their quotes.
std::string WriteForm(ExprObject const* expression, ExprObject const* form);
