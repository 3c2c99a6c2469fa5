#include "Graphics2D/EllipseBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphicsMessages.h"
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
    BoxOptionsRef options = arguments.readOptions();
    if (given[1] && isNegative(*given[1]))
        BoxArguments::fail(TextResource::GECircleNegativeRadius, ExprToString(given[1].get()));
    BoxSlot box = CreateBox(arguments.type().number, {}, std::move(options));
    auto& ellipse = static_cast<EllipseBox&>(*box);
    ellipse.center.setWritten(given[0] ? given[0] : MakeListExpr({0, 0}));
    ellipse.radiusExpression = given[1];
    ellipse.radius.setWritten(given[1] ? bothRadii(given[1]) : MakeListExpr({1, 1}));
    ellipse.turn.setWritten(given[2]);
    ellipse.recomputeMarks();
    ellipse.set(BoxMark::NeedsFormat);
    return box;
}

std::vector<ExprRef> EllipseBox::writtenArguments() const
{
    std::vector<ExprRef> arguments = {center.written()};
    if (radiusExpression)
        arguments.push_back(radiusExpression);
    if (turn.written())
        arguments.emplace_back(turn.written());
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
    turn.update(*this, frame.info());
    ExprObject const* const given = turn.value();
    if (given && !given->isVector(2))
        ReportAboutExpression(TextResource::GECircleBadAngles, given);
    else if (given && given->partReal(1) > given->partReal(2))
        ReportAboutExpression(TextResource::GECircleAnglesOutOfOrder, turn.written());
}

EllipseBox::Angles EllipseBox::shownAngles() const
{
    constexpr double wholeTurn = 2 * std::numbers::pi;
    ExprObject const* const given = turn.value();
    if (!given || !given->isVector(2))
        return {0, wholeTurn};
    const double length = given->partReal(2) - given->partReal(1);
    if (!(std::abs(length) < wholeTurn))
        return {0, wholeTurn};
    // Always counterclockwise, and within the first turns, where angles are exact.
    const double start = std::fmod(given->partReal(1), wholeTurn);
    return {start, start + (length < 0 ? length + wholeTurn : length)};
}

std::optional<ShapeEllipse> EllipseBox::ellipseIn(CoordinateFrames const& frames) const
{
    const std::optional<GraphicCoordinate> place = center.firstPoint(), way = radius.firstPoint();
    if (!place || !way)
        return std::nullopt;
    const auto along = [&](int axis) {
        GraphicCoordinate only = *way;
        for (double* const part : {only.plain, only.scaled, only.offset})
            part[1 - axis] = 0;
        return frames.vectorToDrawing(only);
    };
    const auto [start, end] = shownAngles();
    if (start == end)
        return std::nullopt;
    const ShapeEllipse ellipse = {frames.pointToDrawing(*place), along(0), along(1), start, end};
    const double sum = ellipse.center.x + ellipse.center.y + ellipse.first.x + ellipse.first.y +
                       ellipse.second.x + ellipse.second.y;
    return std::isfinite(sum) ? std::optional(ellipse) : std::nullopt;
}

std::vector<FloatPoint> EllipseBox::outermost(Transform2D const& transform, FloatPoint const& radii) const
{
    constexpr double half = std::numbers::pi, whole = 2 * half;
    const auto [start, end] = shownAngles();
    std::vector<FloatPoint> places;
    const auto add = [&places](double angle) { places.push_back({std::cos(angle), std::sin(angle)}); };
    if (end - start < whole) {
        add(start);
        add(end);
        if (holdsCenter())
            places.push_back({0, 0});
    }
    // Across and up, where the outline turns back.
    for (const double steepest : {std::atan2(transform.c * radii.y, transform.a * radii.x),
                                  std::atan2(transform.d * radii.y, transform.b * radii.x)})
        for (double angle = steepest + std::ceil((start - steepest) / half) * half; angle <= end;
             angle += half)
            add(angle);
    return places;
}

void EllipseBox::findPlotRange(PlotRangeProbe& probe) const
{
    const std::optional<GraphicCoordinate> place = center.firstPoint(), way = radius.firstPoint();
    if (!place || !way || !HasPlainPlace(*place))
        return;
    const bool hasPlainRadius = way->parts == 0 || way->has(CoordinatePart::Plain);
    const FloatPoint radii =
        hasPlainRadius ? FloatPoint{std::abs(way->plain[0]), std::abs(way->plain[1])} : FloatPoint();
    for (FloatPoint const& part : outermost(probe.transform, radii))
        probe.addPoint(place->plain[0] + part.x * radii.x, place->plain[1] + part.y * radii.y);
}

void EllipseBox::findImageRange(ImageRangeProbe& probe) const
{
    const std::optional<GraphicCoordinate> way = radius.firstPoint(), place = center.firstPoint();
    FloatPoint plain, offset;
    if (!place || !way || !probe.findPlace(*place, plain, offset))
        return;
    LengthValue half = GetStyleLengthCoefficients(resolvedStyle, lengthAround());
    half = {half.points / 2, half.scaled / 2, half.user / 2};
    const FloatPoint radii = {std::abs(way->plain[0]) + std::abs(way->offset[0]),
                              std::abs(way->plain[1]) + std::abs(way->offset[1])};
    for (FloatPoint const& part : outermost(probe.transform, radii))
        probe.addPlace({plain.x + part.x * way->plain[0], plain.y + part.y * way->plain[1]},
                       {offset.x + part.x * way->offset[0], offset.y + part.y * way->offset[1]}, half);
}

void CircleBox::shape(CoordinateFrames const& frames, ShapeVisitor& visitor) const
{
    if (const std::optional<ShapeEllipse> ellipse = ellipseIn(frames))
        visitor.ellipse(*ellipse, ShapePart::Line);
}

StyleOption CircleBox::lengthAround() const
{
    return StyleOption::Thickness;
}

void DiskBox::shape(CoordinateFrames const& frames, ShapeVisitor& visitor) const
{
    const std::optional<ShapeEllipse> ellipse = ellipseIn(frames);
    if (!ellipse)
        return;
    if (HasFace(resolvedStyle))
        visitor.ellipse(*ellipse, ShapePart::Face);
    if (!HasEdge(resolvedStyle))
        return;
    visitor.ellipse(*ellipse, ShapePart::Edge);
    if (ellipse->isWhole())
        return;
    const FloatPoint sides[] = {PointOfEllipse(*ellipse, ellipse->end), ellipse->center,
                                PointOfEllipse(*ellipse, ellipse->start)};
    visitor.line(sides, false, ShapePart::Edge);
}

bool DiskBox::holdsCenter() const
{
    return HasFace(resolvedStyle);
}

StyleOption DiskBox::lengthAround() const
{
    return StyleOption::EdgeThickness;
}
