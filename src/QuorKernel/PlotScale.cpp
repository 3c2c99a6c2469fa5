#include "QuorKernel/PlotScale.h"

#include <cmath>
#include <limits>

double PlaceOf(double value, Scale scale)
{
    if (scale == Scale::Linear)
        return value;
    return value > 0 ? std::log10(value) : std::numeric_limits<double>::quiet_NaN();
}

double ValueAt(double place, Scale scale)
{
    return scale == Scale::Linear ? place : std::pow(10, place);
}

double RoundStep(double step)
{
    const double power = std::pow(10, std::floor(std::log10(step)));
    for (const double factor : {1., 2., 5.})
        if (step <= factor * power * (1 + 1e-9))
            return factor * power;
    return 10 * power;
}
