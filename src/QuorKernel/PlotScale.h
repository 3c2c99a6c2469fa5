// An axis shows numbers at their own places, or at those of their logarithms.
#pragma once

enum class Scale
{
    Linear,
    Logarithmic
};

// No number for what has no place there.
double PlaceOf(double value, Scale scale);
double ValueAt(double place, Scale scale);
// 1, 2 or 5 times a power of ten, and no less than this.
double RoundStep(double step);
