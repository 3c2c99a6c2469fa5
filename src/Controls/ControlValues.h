// From the place of the pointer to a value that a control may have.
#pragma once

#include "Options/OptionValue.h"

// Within the tolerance of one of the exclusions, a number or a list of them.
bool ValueIsExcluded(double value, double tolerance, ExprObject const* exclusions);
// The nearest value in the steps of the range that is not excluded. A range without steps gives tidy numbers,
// as fine as that many positions can tell apart, and the value itself for none.
double SnapControlValue(FloatIterator const& range, double value, int positions,
                        ExprObject const* exclusions);
// A step from there to either end of the range, which may run backwards.
double NextControlValue(FloatIterator const& range, double value, bool isForward,
                        ExprObject const* exclusions);
