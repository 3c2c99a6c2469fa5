// What the kernel that evaluates at a place knows of a name.
#pragma once

#include "Boxes/FunctionInfo.h"

#include <string_view>

class EvaluationContext;

bool IsAnySymbolKnown(EvaluationContext const& context);
// Null for a name that the kernel has not told of. It is shadowed when more than one context has it.
FunctionInfo const* FindSymbolInfo(EvaluationContext const& context, std::string_view name, bool* isShadowed);
