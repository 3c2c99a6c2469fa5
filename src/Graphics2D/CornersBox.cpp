#include "Graphics2D/CornersBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphicsMessages.h"
#include "Graphics/Ranges/ImageRange.h"
#include "Graphics/ShapeTools.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <cmath>

namespace {

// x of one, y of the other.
GraphicCoordinate mixed(GraphicCoordinate const& x, GraphicCoordinate const& y)
{
    GraphicCoordinate point = x;
    point.parts |= y.parts;
    point.plain[1] = y.plain[1];
    point.scaled[1] = y.scaled[1];
    point.offset[1] = y.offset[1];
    return point;
}

}

void CornersBox::setCorners(ExprRef first, ExprRef second)
{
    corners[0].setWritten(std::move(first));
    corners[1].setWritten(std::move(second));
    recomputeMarks();
    set(BoxMark::NeedsFormat);
}

void CornersBox::update(FormatFrame& frame)
{
    for (CoordinateArray& corner : corners)
        corner.update(*this, frame.info(), PointNumbers::Single);
}

std::optional<std::array<FloatPoint, 4>> CornersBox::cornersIn(CoordinateFrames const& frames) const
{
    const std::optional<GraphicCoordinate> first = corners[0].firstPoint(), second = corners[1].firstPoint();
    if (!first || !second)
        return std::nullopt;
    // Corners of one kind keep a right angle under every transformation; else they meet on the screen.
    const std::array<FloatPoint, 4> found = {
        frames.pointToDrawing(*first), frames.pointToDrawing(mixed(*second, *first)),
        frames.pointToDrawing(*second), frames.pointToDrawing(mixed(*first, *second))};
    for (FloatPoint const& corner : found)
        if (!std::isfinite(corner.x) || !std::isfinite(corner.y))
            return std::nullopt;
    if (first->parts == second->parts)
        return found;
    return std::array<FloatPoint, 4>{found[0], {found[2].x, found[0].y}, found[2], {found[0].x, found[2].y}};
}

// Turned, it reaches out with all four.
void CornersBox::findPlotRange(PlotRangeProbe& probe) const
{
    const std::optional<GraphicCoordinate> first = corners[0].firstPoint(), second = corners[1].firstPoint();
    for (std::optional<GraphicCoordinate> const& corner : {first, second})
        if (corner && HasPlainPlace(*corner))
            probe.addPoint(corner->plain[0], corner->plain[1]);
    if (first && second && HasPlainPlace(*first) && HasPlainPlace(*second)) {
        probe.addPoint(first->plain[0], second->plain[1]);
        probe.addPoint(second->plain[0], first->plain[1]);
    }
}

void CornersBox::findImageRange(ImageRangeProbe& probe) const
{
    const std::optional<GraphicCoordinate> first = corners[0].firstPoint(), second = corners[1].firstPoint();
    if (!first || !second)
        return;
    LengthValue half;
    if (HasEdge(resolvedStyle))
        half = GetStyleLengthCoefficients(resolvedStyle, StyleOption::EdgeThickness);
    half = {half.points / 2, half.scaled / 2, half.user / 2};
    for (GraphicCoordinate const& corner : {*first, *second, mixed(*first, *second), mixed(*second, *first)})
        probe.addPoint(corner, half);
}

BoxSlot RectangleBox::read(BoxArguments& arguments)
{
    arguments.require(1);
    ExprRef first = arguments.readExpr(), second = arguments.count() > 0 ? arguments.readExpr() : nullptr;
    arguments.requireOnlyRules();
    BoxSlot box = CreateBox(arguments.type().number, {}, arguments.readOptions());
    auto& rectangle = static_cast<RectangleBox&>(*box);
    rectangle.isUnitSquare = !second;
    rectangle.setCorners(first, second ? second : first);
    return box;
}

void RectangleBox::update(FormatFrame& frame)
{
    CornersBox::update(frame);
    const std::optional<GraphicCoordinate> corner = isUnitSquare ? corners[0].firstPoint() : std::nullopt;
    if (corner && corner->parts > std::uint8_t(CoordinatePart::Plain))
        ReportAboutExpression(TextResource::GERectangleNeedsPlainCorner, corners[0].written());
    else if (corner)
        corners[1].setWritten(MakeListExpr({corner->plain[0] + 1, corner->plain[1] + 1}));
}

void RectangleBox::shape(CoordinateFrames const& frames, ShapeVisitor& visitor) const
{
    if (const auto outline = cornersIn(frames))
        ShowArea(*outline, resolvedStyle, visitor);
}

std::vector<CoordinateArray const*> RectangleBox::places() const
{
    if (isUnitSquare)
        return {&corners[0]};
    return {&corners[0], &corners[1]};
}

std::vector<ExprRef> RectangleBox::writtenArguments() const
{
    if (isUnitSquare)
        return {corners[0].written()};
    return {corners[0].written(), corners[1].written()};
}
