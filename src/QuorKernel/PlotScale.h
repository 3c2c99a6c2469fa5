// An axis shows numbers at their own places, or at those of their logarithms.
#pragma once

#include "Expressions/ExprObject.h"

enum class Scale
{
    Linear,
    Logarithmic
};

// No number for what has no place there.
double PlaceOf(double value, Scale scale);
double ValueAt(double place, Scale scale);

// On a logarithmic axis between these places, and as far again on both sides: what is shown with it may reach
// further.
ExprRef LogarithmicTicks(double from, double to, bool hasLabels = true);
