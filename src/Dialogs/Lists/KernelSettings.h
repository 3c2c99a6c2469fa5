// How one kernel is started and spoken to, as the user sets it.
#pragma once

#include "Expressions/ExprObject.h"

#include <span>

// What a kernel that is new begins with: most have another language than this program.
ExprRef NewKernelEntry(ExprRef const& name);
// The entry of EvaluatorNames with what the user has changed in it; null when he has given up. No two may
// have one name.
ExprRef RunEditKernelDialog(ExprRef const& entry, std::span<ExprRef const> others);
