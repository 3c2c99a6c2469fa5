#include "Graphics2D/EllipseBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/DrawingWorld.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/Ranges/ImageRange.h"
#include "Graphics/ShapeTools.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <cmath>
#include <numbers>

namespace {

// One number is both radii; so it is within Scaled.
ExprRef bothRadii(ExprRef const& radius)
{
    if (radius->isNumber())
        return MakeListExpr(radius, radius);
    if (radius->hasHead("Scaled") && radius->length() == 1 && radius->part(1)->isNumber())
        return MakeFunctionExpr("Scaled", bothRadii(radius->part(1)));
    return radius;
}

bool isNegative(ExprObject const& radius)
{
    for (int i = 1; radius.isList() && i <= radius.length(); ++i)
        if (radius.partReal(i) < 0)
            return true;
    return radius.isNumber() && radius.realValue() < 0;
}

}

BoxSlot EllipseBox::read(BoxArguments& arguments)
{
    ExprRef given[3];
    for (ExprRef& each : given)
        if (arguments.count() > 0)
            each = arguments.readExpr();
    arguments.requireOnlyRules();
    BoxMetaclassRef options = arguments.readOptions();
    if (given[1] && isNegative(*given[1]))
        BoxArguments::fail(TextResource::GECircleNegativeRadius, ExprToString(given[1].get()));
    BoxSlot box = CreateBox(arguments.type().number, {}, std::move(options));
    auto& ellipse = static_cast<EllipseBox&>(*box);
    ellipse.center.setWritten(given[0] ? given[0] : MakeListExpr({0, 0}));
    ellipse.radiusExpression = given[1];
    ellipse.radius.setWritten(given[1] ? bothRadii(given[1]) : MakeListExpr({1, 1}));
    ellipse.turn = given[2];
    ellipse.recomputeFlags();
    ellipse.set(BoxMark::NeedsFormat);
    return box;
}

std::vector<ExprRef> EllipseBox::writtenArguments() const
{
    std::vector<ExprRef> arguments = {center.written()};
    if (radiusExpression)
        arguments.push_back(radiusExpression);
    if (turn)
        arguments.push_back(turn);
    return arguments;
}

void EllipseBox::setPlaces(std::span<ExprRef const> places)
{
    center.setWritten(places[0]);
    if (places[1].get() == radius.written())
        return;
    radiusExpression = places[1];
    radius.setWritten(places[1]);
}

void EllipseBox::update(FormatFrame& frame)
{
    center.update(*this, frame.info(), PointNumbers::Single);
    radius.update(*this, frame.info());
}

EllipseBox::Angles EllipseBox::angles() const
{
    constexpr double wholeTurn = 2 * std::numbers::pi;
    bool isKnown = turn && turn->isListOf(2);
    const double start = isKnown ? turn->partReal(1, &isKnown) : 0;
    const double end = isKnown ? turn->partReal(2, &isKnown) : 0;
    return isKnown && std::abs(end - start) < wholeTurn ? Angles{start, end} : Angles{0, wholeTurn};
}

std::optional<ShapeEllipse> EllipseBox::ellipseIn(DrawingWorld const& world) const
{
    const std::optional<GraphCoordinate> place = center.firstPoint(), way = radius.firstPoint();
    if (!place || !way)
        return std::nullopt;
    const auto along = [&](int axis) {
        GraphCoordinate only = *way;
        for (double* const part : {only.plain, only.scaled, only.offset})
            part[1 - axis] = 0;
        return world.VectorToScreen(only);
    };
    const auto [start, end] = angles();
    const ShapeEllipse ellipse = {world.PointToScreen(*place), along(0), along(1), start, end};
    const double sum = ellipse.center.x + ellipse.center.y + ellipse.first.x + ellipse.first.y +
                       ellipse.second.x + ellipse.second.y;
    return std::isfinite(sum) ? std::optional(ellipse) : std::nullopt;
}

std::vector<FloatPoint> EllipseBox::outermost() const
{
    constexpr double quarter = std::numbers::pi / 2;
    const auto [start, end] = angles();
    std::vector<FloatPoint> places = {{std::cos(start), std::sin(start)}, {std::cos(end), std::sin(end)}};
    for (double angle = std::ceil(start / quarter) * quarter; angle <= end; angle += quarter)
        places.push_back({std::round(std::cos(angle)), std::round(std::sin(angle))});
    return places;
}

void EllipseBox::findPlotRange(PlotRangeProbe& probe) const
{
    const std::optional<GraphCoordinate> place = center.firstPoint(), way = radius.firstPoint();
    if (!place || !way || !HasPlainPlace(*place))
        return;
    const bool hasPlainRadius = way->has(CoordinatePart::Plain);
    for (FloatPoint const& part : outermost())
        probe.addPoint(place->plain[0] + (hasPlainRadius ? part.x * way->plain[0] : 0),
                       place->plain[1] + (hasPlainRadius ? part.y * way->plain[1] : 0));
}

void EllipseBox::findImageRange(ImageRangeProbe& probe) const
{
    const std::optional<GraphCoordinate> place = center.firstPoint(), way = radius.firstPoint();
    if (!place || !way)
        return;
    LengthValue half = GetStyleLengthCoefficients(cstyle, lengthAround());
    half = {half.points / 2, half.scaled / 2, half.user / 2};
    if (!HasPlainPlace(*place))
        return probe.addPoint(*place, half);
    if (!probe.takesPart({place->plain[0], place->plain[1]}))
        return;
    for (FloatPoint const& part : outermost())
        probe.addPlace(
            {place->plain[0] + part.x * way->plain[0], place->plain[1] + part.y * way->plain[1]},
            {place->offset[0] + part.x * way->offset[0], place->offset[1] + part.y * way->offset[1]}, half);
}

void CircleBox::shape(DrawingWorld const& world, ShapeVisitor& visitor) const
{
    if (const std::optional<ShapeEllipse> ellipse = ellipseIn(world))
        visitor.ellipse(*ellipse, ShapePart::Line);
}

CellStyleCommand CircleBox::lengthAround() const
{
    return CellStyleCommand::Thickness;
}

void DiskBox::shape(DrawingWorld const& world, ShapeVisitor& visitor) const
{
    const std::optional<ShapeEllipse> ellipse = ellipseIn(world);
    if (!ellipse)
        return;
    if (HasFace(cstyle))
        visitor.ellipse(*ellipse, ShapePart::Face);
    if (!HasEdge(cstyle))
        return;
    visitor.ellipse(*ellipse, ShapePart::Edge);
    if (ellipse->isWhole())
        return;
    const FloatPoint sides[] = {PointOfEllipse(*ellipse, ellipse->end), ellipse->center,
                                PointOfEllipse(*ellipse, ellipse->start)};
    visitor.line(sides, false, ShapePart::Edge);
}

CellStyleCommand DiskBox::lengthAround() const
{
    return CellStyleCommand::EdgeThickness;
}
