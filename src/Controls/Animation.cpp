#include "Controls/Animation.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double UsualDuration = 5;
// In steps: who is that near to the next one has come to it.
constexpr double Almost = 1e-4;

double fraction(double value)
{
    return value - std::floor(value);
}

}

bool Animation::isUnbounded() const
{
    return maximum == OptionCode::Infinity || maximum == OptionCode::MinusInfinity;
}

double Animation::speed() const
{
    if (isUnbounded()) {
        constexpr double stepsPerSecond = 20;
        const double usual = step == 0 ? 1 : std::abs(step) * stepsPerSecond;
        return std::copysign(rate != 0 ? std::abs(rate) : usual, maximum == OptionCode::Infinity ? 1 : -1);
    }
    return (maximum - minimum) / runTime();
}

double Animation::runTime() const
{
    if (rate != 0 && maximum != minimum)
        return std::abs((maximum - minimum) / rate);
    return duration > 0 ? duration : UsualDuration;
}

int Animation::stepCount() const
{
    constexpr double most = 1e9;
    return int(std::min(std::abs((maximum - minimum) / step) + Almost, most)) + 1;
}

double Animation::valueOfStep(int index) const
{
    return minimum + std::copysign(step, maximum - minimum) * index;
}

Animation::Frame Animation::at(double time) const
{
    if (isUnbounded())
        return unboundedAt(time);
    if (minimum == maximum)
        return {minimum, 0};
    if (step != 0)
        return steppedAt(time);
    const double length = maximum - minimum, lasts = 1 / refreshRate;
    switch (direction) {
    case AnimationDirection::Backward:
        return {maximum - length * fraction(time / runTime()), lasts};
    case AnimationDirection::ForwardBackward: {
        const double there = 2 * fraction(time / (2 * runTime()));
        return {minimum + length * std::min(there, 2 - there), lasts};
    }
    default:
        return {minimum + length * fraction(time / runTime()), lasts};
    }
}

Animation::Frame Animation::unboundedAt(double time) const
{
    const double origin =
        minimum == OptionCode::Infinity || minimum == OptionCode::MinusInfinity ? 0 : minimum;
    const double way = (direction == AnimationDirection::Backward ? -speed() : speed()) * time;
    // It begins at its bound, and never comes to the other side of that.
    if (origin == minimum && way * speed() < 0)
        return {origin, 1 / refreshRate};
    if (step == 0)
        return {origin + way, 1 / refreshRate};
    const double steps = way / std::abs(step);
    const double whole = std::floor(steps + Almost);
    return {origin + whole * std::abs(step),
            (1 - std::clamp(steps - whole, 0.0, 1.0)) * std::abs(step / speed())};
}

Animation::Frame Animation::steppedAt(double time) const
{
    const int count = stepCount();
    const double each = runTime() / count;
    // There and back no end is shown twice.
    const bool turns = direction == AnimationDirection::ForwardBackward;
    const int inPeriod = turns ? 2 * (count - 1) : count;
    if (inPeriod <= 0)
        return {minimum, 0};
    const double place = fraction(time / (each * inPeriod)) * inPeriod;
    int index = std::min(int(place + Almost), inPeriod - 1);
    const double lasts = std::max((index + 1 - place) * each, Almost * each);
    if (turns)
        index = std::min(index, inPeriod - index);
    else if (direction == AnimationDirection::Backward)
        index = count - 1 - index;
    return {valueOfStep(index), lasts};
}

double Animation::timeFor(double value) const
{
    if (isUnbounded())
        return speed() == 0
                   ? 0
                   : (value - minimum) / (direction == AnimationDirection::Backward ? -speed() : speed());
    if (minimum == maximum)
        return 0;
    double place = (value - minimum) / (maximum - minimum);
    if (step != 0) {
        const int index = int(std::abs(value - minimum) / std::abs(step) + 0.5);
        place = (index + 0.5) / stepCount();
    }
    return (direction == AnimationDirection::Backward ? 1 - place : place) * runTime();
}

bool Animation::isOver(double time) const
{
    if (repetitions < 0 || isUnbounded() || minimum == maximum)
        return false;
    const double runs = direction == AnimationDirection::ForwardBackward ? 2 * repetitions : repetitions;
    const double length = std::abs(maximum - minimum) - std::abs(step) / 2;
    return time > runs * length / std::abs(speed());
}

double Animation::lastValue() const
{
    const double part = repetitions == std::floor(repetitions) ? 1 : fraction(repetitions);
    double place = direction == AnimationDirection::Backward ? 1 - part : part;
    if (direction == AnimationDirection::ForwardBackward)
        place = std::min(2 * part, 2 - 2 * part);
    if (step == 0)
        return minimum + place * (maximum - minimum);
    return valueOfStep(int(place * (stepCount() - 1) + 0.5));
}
