// The units of the ruler, and how densely its ticks stand at a magnification.
#pragma once

#include "Foundation/Geometry.h"
#include "Options/KeywordTypes.h"

RulerUnit GetRulerUnit();

double RulerUnitsFromPoints(double points, RulerUnit unit);
double PointsFromRulerUnits(double value, RulerUnit unit);

// The distance between two ticks in points, and how many of each kind make one of the next: the longest ones
// have a number.
struct RulerTicks
{
    double step;
    int ofMiddle, ofMajor, ofLabelled;
};
RulerTicks RulerTicksFor(RulerUnit unit, double magnification);
