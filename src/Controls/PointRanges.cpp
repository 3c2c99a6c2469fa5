#include "Controls/PointRanges.h"

#include "Controls/ControlValues.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"

#include <algorithm>
#include <cmath>

namespace {

// A pair, or a number that stands for both.
bool readPair(ExprObject const* pair, std::array<double, 2>& values, std::array<bool, 2>* areWhole = nullptr)
{
    const bool isPair = pair->isListOf(2);
    if (!isPair && !pair->isNumber())
        return false;
    for (int axis = 0; axis < 2; ++axis) {
        ExprObject const* const number = isPair ? pair->part(axis + 1) : pair;
        values[std::size_t(axis)] = number->realValue();
        if (areWhole)
            (*areWhole)[std::size_t(axis)] = number->isMachineInteger();
    }
    return true;
}

bool isRangeOfTwoOrThree(ExprObject const* ranges)
{
    return ranges && (ranges->isListOf(2) || ranges->isListOf(3));
}

// The ranges of one point when each has its own; a point beyond the last has the last.
ExprObject const* rangesOf(ExprObject const* ranges, int point)
{
    if (!ranges || !ranges->isList() || ranges->length() == 0)
        return ranges;
    ExprObject const* const first = ranges->part(1);
    const bool isForEach = first->isSymbol() || (isRangeOfTwoOrThree(first) && first->part(1)->isListOf(2));
    return isForEach ? ranges->part(std::min(point, ranges->length())) : ranges;
}

}

bool IsRangeAutomatic(ExprObject const* ranges, int point)
{
    ExprObject const* const own = rangesOf(ranges, point);
    return !own || own == BuiltinSymbol(Symbol::Automatic);
}

PointRange PointRangeFor(ExprObject const* all, int point)
{
    PointRange range;
    ExprObject const* const ranges = rangesOf(all, point);
    if (!isRangeOfTwoOrThree(ranges))
        return range;
    std::array<double, 2> least = {0, 0}, most = {1, 1}, steps = {0, 0};
    std::array<bool, 2> isWhole = {}, hasWholeSteps = {};
    readPair(ranges->part(1), least, &isWhole);
    readPair(ranges->part(2), most);
    if (ranges->length() == 3)
        readPair(ranges->part(3), steps, &hasWholeSteps);
    for (std::size_t axis = 0; axis < 2; ++axis) {
        FloatIterator& own = range.axes[axis];
        own.minimum = least[axis];
        own.maximum = most[axis];
        own.step = steps[axis];
        own.isInteger = isWhole[axis];
        own.isExact = hasWholeSteps[axis] && steps[axis] != 0;
    }
    return range;
}

FloatPoint PointRange::fractions(FloatPoint point) const
{
    const auto fraction = [](double value, FloatIterator const& axis) {
        const double length = axis.maximum - axis.minimum;
        if (length == 0)
            return 0.0;
        return std::isfinite(value) ? (value - axis.minimum) / length : -1 / std::abs(length);
    };
    return {fraction(point.x, axes[0]), fraction(point.y, axes[1])};
}

FloatPoint PointRange::at(FloatPoint place) const
{
    const auto value = [](double fraction, FloatIterator const& axis) {
        return axis.minimum + fraction * (axis.maximum - axis.minimum);
    };
    return {value(place.x, axes[0]), value(place.y, axes[1])};
}

ExprRef PointRange::expression(FloatPoint point) const
{
    const auto number = [](double value, FloatIterator const& axis) {
        return MakeCoordinateExpr(value, axis.isInteger && (axis.isExact || value == axis.minimum));
    };
    return MakeListExpr(number(point.x, axes[0]), number(point.y, axes[1]));
}

bool HoldsManyPoints(ExprObject const* value)
{
    return value && value->isList() && value->length() > 0 && value->part(1)->isList();
}

FloatPoint PointIn(ExprObject const* value, int point, PointRange const& range)
{
    if (HoldsManyPoints(value))
        value = point <= value->length() ? value->part(point) : nullptr;
    std::array<double, 2> pair;
    if (value && readPair(value, pair))
        return {pair[0], pair[1]};
    return {std::min(range.axes[0].minimum, range.axes[0].maximum),
            std::min(range.axes[1].minimum, range.axes[1].maximum)};
}

FloatPoint NextPoint(PointRange const& range, FloatPoint point, KeyAction key, ExprObject const* exclusions)
{
    double& moved = IsSideways(key) ? point.x : point.y;
    moved = NextControlValue(range.axes[IsSideways(key) ? 0 : 1], moved,
                             key == KeyAction::Right || key == KeyAction::Up, exclusions);
    return point;
}

FloatPoint PointDrag::follow(ControlPoint const& at, Rect const& area, PointRange const& range,
                             FloatPoint pointed, FloatPoint present, ExprObject const* exclusions)
{
    const int slowness = FineDragging::slownessOf(at.modifiers);
    const auto valueOn = [&](FineDragging& fine, FloatIterator const& axis, double value, double before,
                             FixCoord beyond, FixCoord length) {
        value = fine.follow(value, before, slowness, beyond, axis.maximum - axis.minimum);
        return SnapControlValue(axis, value, FineDragging::positionsOn(length, slowness), exclusions);
    };
    const auto beyond = [](FixCoord place, FixCoord from, FixCoord to) {
        return std::max(place - to, 0) - std::max(from - place, 0);
    };
    return {valueOn(across, range.axes[0], pointed.x, present.x, beyond(at.point.x, area.left, area.right),
                    area.width()),
            valueOn(up, range.axes[1], pointed.y, present.y, -beyond(at.point.y, area.top, area.bottom),
                    area.height())};
}
