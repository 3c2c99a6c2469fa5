#include "Notebook/View/RulerUnits.h"

#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr double PointsPerUnit[] = {72, 72, 1, 12, 28.346457, 2.8346457};

// By the magnifications up to which they hold: 0.5, 1.5, 2.5, and all beyond.
constexpr double Bands[] = {0.5, 1.5, 2.5};
constexpr RulerTicks MetricTicks[] = {
    {14.1733, 2, 5, 1}, {5.6695, 5, 1, 1}, {2.83465, 5, 2, 1}, {1.41733, 2, 5, 2}};
constexpr RulerTicks Ticks[][4] = {
    {{18, 2, 2, 1}, {9, 2, 2, 2}, {4.5, 4, 2, 2}, {2.25, 8, 2, 2}},
    {{14.4, 5, 1, 1}, {7.2, 5, 2, 1}, {3.6, 2, 5, 2}, {1.44, 5, 5, 2}},
    {{18, 2, 2, 1}, {9, 2, 2, 2}, {2, 9, 2, 2}, {1, 9, 4, 2}},
    {{12, 6, 1, 1}, {6, 2, 6, 1}, {2, 6, 6, 1}, {1, 6, 2, 6}},
    {MetricTicks[0], MetricTicks[1], MetricTicks[2], MetricTicks[3]},
    {MetricTicks[0], MetricTicks[1], MetricTicks[2], MetricTicks[3]},
};

}

RulerUnit GetRulerUnit()
{
    return GetCellStyleKeyword<RulerUnit>(GetGlobalCellStyle(), StyleOption::RulerUnits);
}

double RulerUnitsFromPoints(double points, RulerUnit unit)
{
    return points / PointsPerUnit[int(unit) - 1];
}

double PointsFromRulerUnits(double value, RulerUnit unit)
{
    return value * PointsPerUnit[int(unit) - 1];
}

RulerTicks RulerTicksFor(RulerUnit unit, double magnification)
{
    auto const band = std::ranges::lower_bound(Bands, magnification);
    return Ticks[int(unit) - 1][band - std::begin(Bands)];
}
