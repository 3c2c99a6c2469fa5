// The names that the arguments of a function declare: Table's iterator, Plot's variable, Solve's list.
#pragma once

#include "Boxes/Box.h"
#include "Boxes/FunctionInfo.h"

class CodeStructureContext;

// Whether the argument declared any; for limits, whether it was one.
bool CollectLocalNames(CodeStructureContext& context, Box const& argument, VariableKind kind);

// How many argument positions an argument fills: x___ and names declared so may fill none. Sets the flag for
// one that may fill several.
int ArgumentWeight(Box const& argument, CodeStructureContext const* scopes, bool& isSequence);
