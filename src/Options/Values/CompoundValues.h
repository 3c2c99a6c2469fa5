// What structured option values mean: the values a control runs through, alignments, points of graphics.
#pragma once

#include "Options/OptionValue.h"

// The number of a value in a range: of a list its place from 0, of {value, width} pairs where it begins. The
// minimum when it is none of them, or there is no value.
double FloatIteratorNumericValue(FloatIterator const& range, ExprObject const* value);
// The value at a number.
ExprRef FloatIteratorValueExpr(FloatIterator const& range, double number);

// Horizontal and vertical, from -1 to 1. A word that names a side sets its own axis; the other is the pair's,
// which also stands for Automatic.
FloatPoint ResolveAlignment(ExprObject const* alignment, FloatPoint automatic);
