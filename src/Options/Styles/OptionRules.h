// Options in a list of rules.
#pragma once

#include "Expressions/ExprObject.h"

#include <string_view>

// The place of the rule whose left side is a string or symbol of that name, from 1; 0 when there is none.
int PlaceOfRule(ExprObject const* rules, std::string_view name);
