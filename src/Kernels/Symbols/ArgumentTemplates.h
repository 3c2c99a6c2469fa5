// The patterns of a function's arguments, {x_, y_., {a_, b___}}, as far as styling needs them.
#pragma once

#include "Boxes/FunctionInfo.h"
#include "Expressions/ExprObject.h"

// A pattern with another head is a PacketError that names the function.
ArgumentTemplate ReadArgumentTemplate(ExprObject const& patterns, std::string const& function);
