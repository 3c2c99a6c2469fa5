// How a number runs through a range as time passes. Times are seconds since the run began.
#pragma once

#include "Foundation/Time1900.h"
#include "Options/KeywordTypes.h"
#include "Options/OptionValue.h"

#include <algorithm>

struct Animation
{
    double minimum = 0, maximum = 1;
    double step = 0;     // 0 is continuous
    double duration = 5; // of one run through the range
    double rate = 0;     // units a second, in the place of the duration; 0 for none
    double refreshRate = 20;
    double repetitions = -1; // -1 for no end
    AnimationDirection direction = AnimationDirection::Forward;

    bool isUnbounded() const;

    struct Frame
    {
        double value = 0;
        double lasts = 0; // seconds until the next one; 0 when nothing moves
    };
    Frame at(double time) const;
    // When the value is reached for the first time; in the middle of its step.
    double timeFor(double value) const;
    // Units a second on the way forward.
    double speed() const;
    bool isOver(double time) const;
    double lastValue() const; // where it rests then

private:
    double runTime() const;
    int stepCount() const; // values in the range
    double valueOfStep(int index) const;
    Frame unboundedAt(double time) const;
    Frame steppedAt(double time) const;
};

// Its speed can change on the way without a jump.
class AnimationClock
{
public:
    double time() const { return reading + (GetSteadyTime1900() - readAt) * rate; }
    double speed() const { return rate; }
    void set(double time)
    {
        reading = time;
        readAt = GetSteadyTime1900();
    }
    void setSpeed(double speed)
    {
        set(time());
        rate = std::max(speed, 0.);
    }

private:
    double reading = 0, readAt = GetSteadyTime1900(), rate = 1;
};
