#include "Controls/ControlValues.h"

#include "Controls/TickSpacing.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int MostSteps = 100; // over excluded values

bool isOpen(double bound)
{
    return bound == OptionCode::Infinity || bound == OptionCode::MinusInfinity;
}

double clampToRange(double value, double a, double b)
{
    return a <= b ? std::clamp(value, a, b) : std::clamp(value, b, a);
}

// Sums of steps miss their value in the last digits: 8.700000000000001.
double withoutNoise(double value)
{
    constexpr int digits = 14;
    if (value == 0 || !std::isfinite(value))
        return value;
    const double scale = std::pow(10.0, digits - std::ceil(std::log10(std::abs(value))));
    const double rounded = std::round(value * scale) / scale;
    return std::isfinite(rounded) ? rounded : value;
}

// Away from excluded values, and back again where the range ends.
double withoutExcluded(double value, double step, double tolerance, double last, ExprObject const* exclusions)
{
    const auto skip = [&](double by) {
        for (int i = 0; i < MostSteps && ValueIsExcluded(value, tolerance, exclusions); ++i)
            value += by;
    };
    skip(step);
    const bool isBeyond = !isOpen(last) && (step > 0 ? value > last + tolerance : value < last - tolerance);
    if (isBeyond) {
        value = last;
        skip(-step);
    }
    return withoutNoise(value);
}

double snapToTick(FloatIterator const& range, double value, int positions, ExprObject const* exclusions)
{
    const double low = std::min(range.minimum, range.maximum), high = std::max(range.minimum, range.maximum);
    const TickSpacing ticks = ComputeTickSpacing(low, high, positions);
    constexpr double almost = 0.1;
    const double tick = ticks.step * std::floor((value - ticks.first) / ticks.step + almost) + ticks.first;
    const double step = (range.maximum - range.minimum) / (positions * 50.0);
    return clampToRange(
        withoutExcluded(clampToRange(tick, low, high), step, std::abs(step), range.maximum, exclusions), low,
        high);
}

}

bool ValueIsExcluded(double value, double tolerance, ExprObject const* exclusions)
{
    if (!exclusions)
        return false;
    const auto isNear = [=](ExprObject const* each) {
        bool isNumber = false;
        const double excluded = each->realValue(&isNumber);
        return isNumber && std::abs(excluded - value) <= tolerance;
    };
    if (!exclusions->isList())
        return isNear(exclusions);
    for (int i = 1; i <= exclusions->length(); ++i)
        if (isNear(exclusions->part(i)))
            return true;
    return false;
}

double SnapControlValue(FloatIterator const& range, double value, int positions, ExprObject const* exclusions)
{
    const double minimum = range.minimum, maximum = range.maximum;
    if (minimum == maximum)
        return minimum;
    if (range.step == 0)
        return isOpen(maximum) || isOpen(minimum) || positions <= 0
                   ? value
                   : snapToTick(range, value, positions, exclusions);

    const double size = std::abs(range.step);
    const double step =
        !isOpen(minimum) && !isOpen(maximum) ? std::copysign(size, maximum - minimum) : range.step;
    const double tolerance = size / 1000;
    const double origin = isOpen(minimum) ? 0 : minimum;
    double snapped = std::floor((value - origin) / size + 0.5) * size + origin;
    double last = maximum;
    if (!isOpen(minimum) && !isOpen(maximum)) {
        last = std::floor((std::abs(maximum - minimum) + tolerance) / size) * step + minimum;
        if (std::abs(last - maximum) < tolerance)
            last = maximum;
        snapped = clampToRange(snapped, minimum, last);
    } else {
        if (!isOpen(maximum))
            snapped = std::min(snapped, maximum);
        if (!isOpen(minimum))
            snapped = std::max(snapped, minimum);
    }
    if (std::abs(snapped - last) < tolerance)
        snapped = last;
    return withoutExcluded(snapped, step, size / 100, last, exclusions);
}

double NextControlValue(FloatIterator const& range, double value, bool isForward,
                        ExprObject const* exclusions)
{
    constexpr int steps = 50; // through a range without any
    const double length = range.maximum - range.minimum;
    const double step = std::copysign(range.step != 0 ? range.step : length / steps, length);
    return SnapControlValue(range, value + (isForward ? step : -step), 10 * steps, exclusions);
}
