#include "QuorKernel/PlottedCurve.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/Functions.h"

#include <algorithm>
#include <span>

namespace {

constexpr double Visible = 0.001; // of the height of a plot
constexpr int MostHalvings = 4;   // of a part that bends
constexpr int HalvingsToBreak = 10;

double riseBetween(PlottedPoint const& left, PlottedPoint const& right)
{
    if (left.isThere() && right.isThere())
        return std::abs(right.height - left.height);
    return left.isThere() == right.isThere() ? 0 : std::numeric_limits<double>::infinity();
}

}

bool HaveLimit(double from, double half, double nearest)
{
    constexpr double less = 0.6;
    return std::abs(nearest - half) <= less * std::abs(half - from);
}

ExprRef PlottedRange::iterator(int count) const
{
    std::vector<double> values;
    for (int i = 0; i < count; ++i)
        values.push_back(ValueAt(placeAt(i, count), scale));
    return MakeListExpr(variable, MakeListExpr(std::span<double const>(values)));
}

PlottedCurve::PlottedCurve(ExprRef function, ExprRef variable, int part, std::vector<ExprRef> const& values,
                           PlottedRange const& range, Scale scale)
    : function(std::move(function)), variable(std::move(variable)), part(part), scaleOfPlaces(range.scale),
      scaleOfHeights(scale)
{
    for (ExprRef const& value : values) {
        const ExprRef own = part ? ArgumentsOf(value.get())[std::size_t(part) - 1] : value;
        if (!first)
            first = own;
        points.push_back({range.placeAt(int(points.size()), int(values.size())), heightOf(own)});
        isUnfinished = isUnfinished || AwaitsAlgebra(own.get());
    }
    leaveOutPoles();
}

std::vector<PlottedCurve> PlottedCurve::of(ExprObject const* function, PlottedRange const& range, Scale scale,
                                           int samples)
{
    const ExprRef value = MakeFunctionExpr("N", function);
    const std::vector<ExprRef> values =
        ArgumentsOf(Evaluate(MakeFunctionExpr("Table", value, range.iterator(samples)).get()).get());
    const int count = values.empty() ? 0 : values[0]->length();
    const bool areLists =
        count > 0 &&
        std::ranges::all_of(
            values, [count](ExprObject const* one) { return one->isListOf(count); }, &ExprRef::get);
    std::vector<PlottedCurve> curves;
    for (int part = areLists ? 1 : 0; part <= (areLists ? count : 0); ++part)
        curves.push_back(PlottedCurve(value, range.variable, part, values, range, scale));
    return curves;
}

// In decimals 1/sin(x) has a value at pi, which is another one at the next number.
void PlottedCurve::leaveOutPoles()
{
    constexpr double steep = 1e8;
    const auto isFarAbove = [this](std::size_t i, std::size_t other) {
        return other >= points.size() || !points[other].isThere() ||
               std::abs(points[i].height) > steep * std::abs(points[other].height);
    };
    for (std::size_t i = 0; i < points.size(); ++i) {
        PlottedPoint& point = points[i];
        if (!point.isThere() || !isFarAbove(i, i - 1) || !isFarAbove(i, i + 1))
            continue;
        const double next = std::nextafter(point.place, std::numeric_limits<double>::infinity());
        if (std::abs(pointAt(next).height - point.height) > std::abs(point.height) / 2)
            point = {point.place};
    }
}

std::vector<double> PlottedCurve::heights() const
{
    std::vector<double> heights;
    for (PlottedPoint const& point : points)
        if (point.isThere())
            heights.push_back(point.height);
    return heights;
}

double PlottedCurve::heightOf(ExprRef const& value) const
{
    return value->fitsMachineNumber() ? PlaceOf(value->realValue(), scaleOfHeights) : PlottedPoint().height;
}

PlottedPoint PlottedCurve::pointAt(double place) const
{
    const ExprRef places = MakeListExpr(variable, MakeListExpr(MakeRealExpr(ValueAt(place, scaleOfPlaces))));
    const ExprRef values = Evaluate(MakeFunctionExpr("Table", function, places).get());
    if (!values->isListOf(1))
        return {place};
    const std::vector<ExprRef> own = part ? ArgumentsOf(values->part(1)) : ArgumentsOf(values.get());
    const std::size_t index = part ? std::size_t(part) - 1 : 0;
    return {place, index < own.size() ? heightOf(own[index]) : PlottedPoint().height};
}

PlottedPoint PlottedCurve::pointBetween(PlottedPoint const& left, PlottedPoint const& right) const
{
    return pointAt(left.place + (right.place - left.place) / 2);
}

// Far outside of what is usual nobody looks for details.
double PlottedCurve::visibleAt(PlottedPoint const& left, PlottedPoint const& right) const
{
    const double middle = (usual.low + usual.high) / 2;
    const double distance =
        std::fmin(std::abs(left.height - middle), std::abs(right.height - middle)); // NaN counts for nothing
    const double rounding = 1e-12 * std::max(std::abs(all.low), std::abs(all.high));
    return std::fmax(Visible * std::fmax(std::max(usual.length(), all.length() / 1000), distance), rounding);
}

// Whether a straight line to the next point would differ from the curve.
bool PlottedCurve::isRough(std::vector<PlottedPoint> const& even, std::size_t left) const
{
    constexpr double straight = 4; // a line misses a bend by an eighth of what its middle point is off
    const double most = straight * visibleAt(even[left], even[left + 1]);
    if (!even[left].isThere() && !even[left + 1].isThere())
        return false;
    for (std::size_t i : {left, left + 1})
        if (i > 0 && i + 1 < even.size() &&
            !(std::abs(even[i - 1].height - 2 * even[i].height + even[i + 1].height) <= most))
            return true;
    return even[left].isThere() != even[left + 1].isThere();
}

void PlottedCurve::refine(Extent const& usualHeights, Extent const& allHeights, bool followsBends)
{
    usual = usualHeights;
    all = allHeights;
    const std::vector<PlottedPoint> even = std::move(points);
    points.clear();
    const auto start = std::ranges::find_if(even, &PlottedPoint::isThere);
    const bool isByChance = start == even.end() || pointAt(start->place).height != start->height;
    for (std::size_t i = 0; i < even.size(); ++i) {
        points.push_back(even[i]);
        if (!isByChance && i + 1 < even.size() && isRough(even, i))
            addBetween(even[i], even[i + 1], followsBends ? 0 : MostHalvings);
    }
    if (isEndless)
        std::erase_if(points, [this](PlottedPoint const& point) {
            return point.height < all.low || point.height > all.high;
        });
}

void PlottedCurve::addBetween(PlottedPoint const& left, PlottedPoint const& right, int halvings)
{
    if (halvings == MostHalvings)
        return addBreak(left, right);
    const PlottedPoint middle = pointBetween(left, right);
    const double miss = std::abs(middle.height - (left.height + right.height) / 2);
    const bool isNowhere = !left.isThere() && !middle.isThere() && !right.isThere();
    const bool isStraight = isNowhere || (halvings > 0 && miss <= visibleAt(left, right));
    if (!isStraight)
        addBetween(left, middle, halvings + 1);
    points.push_back(middle);
    if (!isStraight)
        addBetween(middle, right, halvings + 1);
}

// Goes to where a curve jumps or ends, if it does so here.
void PlottedCurve::addBreak(PlottedPoint left, PlottedPoint right)
{
    constexpr double most = 0.75; // a curve without jumps rises in both halves
    const PlottedPoint from = left, to = right;
    for (int i = 0; i < HalvingsToBreak; ++i) {
        const PlottedPoint middle = pointBetween(left, right);
        const bool isInLeft = riseBetween(left, middle) > riseBetween(middle, right);
        const double whole = riseBetween(left, right);
        (isInLeft ? right : left) = middle;
        if (std::isfinite(whole) && riseBetween(left, right) <= most * whole)
            return;
    }
    if (riseBetween(left, right) <= visibleAt(left, right))
        return;
    const bool leftEnds = !left.isThere() || hasLimit(from, left);
    const bool rightEnds = !right.isThere() || hasLimit(to, right);
    isEndless = isEndless || !leftEnds || !rightEnds;
    if (leftEnds)
        points.push_back(left);
    points.push_back({left.place});
    if (rightEnds)
        points.push_back(right);
}

bool PlottedCurve::hasLimit(PlottedPoint const& from, PlottedPoint const& nearest) const
{
    const PlottedPoint half =
        pointAt(nearest.place + std::ldexp(from.place - nearest.place, -HalvingsToBreak / 2));
    return riseBetween(half, nearest) <= visibleAt(nearest, nearest) ||
           HaveLimit(from.height, half.height, nearest.height);
}

std::vector<ExprRef> PlottedCurve::lines() const
{
    // A step that begins where the plot ends would be a dot.
    const double shortest = points.empty() ? 0 : Visible * (points.back().place - points.front().place);
    std::vector<ExprRef> lines, line;
    const auto endLine = [&] {
        if (line.size() > 1 && line.back()->partReal(1) - line.front()->partReal(1) > shortest)
            lines.push_back(MakeFunctionExpr("Line", MakeListExpr(std::span(line))));
        line.clear();
    };
    for (PlottedPoint const& point : points) {
        if (point.isThere())
            line.push_back(MakeListExpr({point.place, point.height}));
        else
            endLine();
    }
    endLine();
    return lines;
}
