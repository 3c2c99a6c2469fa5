// Colours of plots, in red, green and blue.
#pragma once

#include "Expressions/ExprObject.h"

#include <array>
#include <cstddef>

using Color = std::array<double, 3>;

Color ColorFromHue(double hue, double saturation, double brightness);

// Of one of several curves: each another one, and all as light as can be seen on white paper and on a dark
// screen.
ExprRef ColorOfCurve(std::size_t index);
