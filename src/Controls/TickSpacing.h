// Tidy places for a range of numbers: steps of 2, 5 or 10 times a power of ten, each divided into smaller
// ones. For the ticks of axes, the marks of controls, and the values that a slider gives.
#pragma once

struct TickSpacing
{
    double step = 0;  // from one tick to the next
    double first = 0; // at or above the minimum
    int firstMajor = 0;
    int minorTicks = 1; // from one major tick to the next
};

// With at most that many major ticks. Without a step there are none: the range is no range.
TickSpacing ComputeTickSpacing(double minimum, double maximum, int most);
