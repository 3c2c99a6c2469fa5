#include "Controls/TickSpacing.h"

#include <cmath>

TickSpacing ComputeTickSpacing(double minimum, double maximum, int most)
{
    struct Step
    {
        double size;
        int minorTicks;
    };
    constexpr Step steps[] = {{1, 5}, {2, 4}, {5, 5}, {10, 5}};

    // Nearer places than that could not be told apart.
    constexpr double least = 1e-290;
    const double distance = (maximum - minimum) / most;
    if (!(distance > least) || !std::isfinite(distance))
        return {};
    double power = std::pow(10, std::floor(std::log10(distance)));
    double size = distance / power;
    // The logarithm may miss a power of ten by a hair.
    if (size < 1) {
        power /= 10;
        size *= 10;
    } else if (size >= 10) {
        power *= 10;
        size /= 10;
    }
    Step const* step = steps;
    while (size >= step->size && step->size < 10)
        ++step;

    TickSpacing ticks;
    const double major = step->size * power;
    ticks.minorTicks = step->minorTicks;
    ticks.step = major / step->minorTicks;
    ticks.first = std::ceil(minimum / ticks.step - 0.01) * ticks.step;
    const double firstMajor = std::ceil(minimum / major - 0.05) * major;
    ticks.firstMajor = int(std::floor((firstMajor - ticks.first) / ticks.step + 0.5));
    while (ticks.firstMajor < 0)
        ticks.firstMajor += ticks.minorTicks;
    return ticks;
}
