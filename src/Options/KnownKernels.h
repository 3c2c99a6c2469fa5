// The kernels that can be chosen by name: those that the user has added, and maxima's language where that is
// installed.
#pragma once

#include "Expressions/ExprObject.h"

// As in the option EvaluatorNames: rules from a name to its settings.
ExprRef KnownKernels();
// Null for a kernel that nobody knows.
ExprRef SettingsOfKernel(char const* name);
// The options of all notebooks of a kernel; null for none.
ExprRef NotebookOptionsOfKernel(char const* name);
