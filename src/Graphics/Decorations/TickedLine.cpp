#include "Graphics/Decorations/TickedLine.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Decorations/Pieces.h"
#include "Graphics/GraphicRoot.h"

#include <algorithm>
#include <cmath>

namespace {

// In points.
constexpr double tickLabelDistance = 3, labelDistance = 6;

// Ticks grow with the plot, within reason.
double markLength(FloatPoint const& plot, bool isMajor)
{
    const double major = std::clamp(0.015 * std::sqrt(plot.x * plot.y), 2.0, 4.0);
    return isMajor ? major : 0.6 * major;
}

ExprRef makeLine(ExprRef from, ExprRef to)
{
    return MakeFunctionExpr("LineBox", MakeListExpr(std::move(from), std::move(to)));
}

}

TickedLine::TickedLine(GraphicRoot const& graphic, int axis, double level, bool isAtEnd)
    : graphic(graphic), axis(axis), level(level), inward(isAtEnd ? -1 : 1)
{}

PlotInterval const& TickedLine::interval() const
{
    return graphic.plotRange()[std::size_t(axis)];
}

std::vector<Tick> TickedLine::automaticTicks() const
{
    FloatPoint const& plot = graphic.expectedPlot();
    return AutomaticTicks(interval(), MostMajorTicks, axis == 0 ? plot.x : plot.y);
}

ExprRef TickedLine::ends() const
{
    return MakeListExpr(point(interval().min), point(interval().max));
}

ExprRef TickedLine::point(double place) const
{
    return axis == 0 ? MakeListExpr({place, level}) : MakeListExpr({level, place});
}

ExprRef TickedLine::pointBeside(double place, double points) const
{
    const double way = points * inward;
    return MakeFunctionExpr("Offset", axis == 0 ? MakeListExpr({0., way}) : MakeListExpr({way, 0.}),
                            point(place));
}

ExprRef TickedLine::pointScaled(double place, double part) const
{
    FloatPoint const& plot = graphic.expectedPlot();
    const double way = part * inward;
    return MakeFunctionExpr("Scaled",
                            axis == 0 ? MakeListExpr({0., way * plot.x / plot.y}) : MakeListExpr({way, 0.}),
                            point(place));
}

ExprRef TickedLine::mark(Tick const& tick) const
{
    if (tick.hasOwnLength && tick.inward == 0 && tick.outward == 0)
        return nullptr;
    ExprRef line =
        tick.hasOwnLength
            ? makeLine(pointScaled(tick.place, -tick.outward), pointScaled(tick.place, tick.inward))
            : makeLine(point(tick.place),
                       pointBeside(tick.place, markLength(graphic.expectedPlot(), tick.isMajor)));
    return WithDirectives(tick.directives.get(), std::move(line));
}

ExprRef TickedLine::marks(std::vector<Tick> const& ticks) const
{
    std::vector<ExprRef> lines;
    for (Tick const& tick : ticks)
        if (ExprRef line = mark(tick))
            lines.push_back(std::move(line));
    return lines.empty() ? nullptr : MakeListExpr(std::span<ExprRef const>(lines));
}

bool TickedLine::haveRoom(std::vector<Tick> const& ticks) const
{
    if (axis != 0)
        return true;
    const double pointsOfUnit = graphic.expectedPlot().x / (interval().max - interval().min);
    Tick const* last = nullptr;
    for (Tick const& tick : ticks) {
        if (!tick.label)
            continue;
        if (last && (ExpectedWidth(*last->label) + ExpectedWidth(*tick.label)) / 2 >
                        std::abs(tick.place - last->place) * pointsOfUnit)
            return false;
        last = &tick;
    }
    return true;
}

// They stand beyond the longest mark.
ExprRef TickedLine::tickLabels(std::vector<Tick> const& ticks, bool areAutomatic) const
{
    const bool isTurned = !areAutomatic && !haveRoom(ticks);
    double longest = 0;
    for (Tick const& tick : ticks)
        longest = std::max(longest, tick.outward);
    std::vector<ExprRef> texts;
    for (Tick const& tick : ticks) {
        if (!tick.label)
            continue;
        ExprRef place = pointBeside(tick.place, -tickLabelDistance);
        if (longest > 0)
            place = MakeFunctionExpr("Offset", ExprRef(place->part(1)), pointScaled(tick.place, -longest));
        texts.push_back(textAt(tick.label, std::move(place), Symbol::Automatic, isTurned));
    }
    return texts.empty() ? nullptr : MakeListExpr(std::span<ExprRef const>(texts));
}

ExprRef TickedLine::textAt(ExprRef text, ExprRef position, ExprRef size, bool isTurned) const
{
    const double side = inward > 0 ? 1 : 0;
    if (isTurned)
        return MakeFunctionExpr("InsetBox", std::move(text), std::move(position),
                                MakeFunctionExpr("ImageScaled", axis == 0 ? MakeListExpr({side, 0.5})
                                                                          : MakeListExpr({0.5, 1 - side})),
                                std::move(size), MakeListExpr({0, 1}));
    return MakeFunctionExpr(
        "InsetBox", std::move(text), std::move(position),
        MakeFunctionExpr("ImageScaled", axis == 0 ? MakeListExpr({0.5, side}) : MakeListExpr({side, 0.5})),
        std::move(size));
}

ExprRef TickedLine::label(ExprRef text, bool isTurned) const
{
    FloatPoint const& plot = graphic.expectedPlot();
    return textAt(text, pointBeside(interval().at(0.5), -labelDistance),
                  SizeWithin(axis == 0 || !isTurned ? plot.x : plot.y, *text), isTurned);
}
