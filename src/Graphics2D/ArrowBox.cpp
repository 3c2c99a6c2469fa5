#include "Graphics2D/ArrowBox.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Drawing/DrawingLimit.h"
#include "Expressions/BuiltinSymbols.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphicsMessages.h"
#include "Graphics/Ranges/ImageRange.h"
#include "Graphics/ShapeTools.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <cmath>

namespace {

double drawnLength(LengthValue const& length, CoordinateFrames const& frames)
{
    const auto along = [&frames](CoordinateKind kind, double part) {
        FloatPoint way;
        frames.frame().kind(kind).mapVector({part, 0}, way);
        return std::copysign(std::hypot(way.x, way.y), part);
    };
    return length.points != 0 ? along(CoordinateKind::Offset, length.points)
                              : along(CoordinateKind::Scaled, length.scaled);
}

// What leads to the screen as a transformation of the plot.
Transform2D inPlot(CoordinateFrames const& frames, Transform2D const& toScreen)
{
    return Transform2D::multiply(frames.frame().inverseKind(CoordinateKind::Plain), toScreen);
}

std::vector<FloatPoint> outlineOfHead(Transform2D const& toScreen)
{
    std::vector<FloatPoint> outline;
    for (FloatPoint const& corner : ArrowheadOutline())
        toScreen.mapPoint(corner, outline.emplace_back());
    return outline;
}

}

BoxSlot ArrowBox::read(BoxArguments& arguments)
{
    arguments.require(1);
    ExprRef line = arguments.readExpr();
    if (line->isCallOf("Line", 1))
        line = line->part(1);
    ExprRef setback = arguments.count() > 0 && !arguments.isAtRule() ? arguments.readExpr() : nullptr;
    arguments.requireOnlyRules();
    BoxSlot box = CreateBox(arguments.type().number, {}, arguments.readOptions());
    auto& arrow = static_cast<ArrowBox&>(*box);
    arrow.setback.setWritten(std::move(setback));
    arrow.setCoordinates(std::move(line));
    return box;
}

std::vector<ExprRef> ArrowBox::writtenArguments() const
{
    std::vector<ExprRef> arguments = PointsBox::writtenArguments();
    if (setback.written())
        arguments.emplace_back(setback.written());
    return arguments;
}

// Layout.

void ArrowBox::update(FormatFrame& frame)
{
    PointsBox::update(frame);
    if (coordinates().listCount() > 1)
        ReportAboutExpression(TextResource::GEArrowMultiObjectNotSupported, coordinates().written());
    setback.update(*this, frame.info());
    if (ExprObject const* const value = setback.value(); value && !value->isNumber() && !value->isVector(2))
        ReportAboutExpression(TextResource::GEArrowBadSetbacks, value);
    ExprObject const* const option = GetCellStyleExpr(resolvedStyle, StyleOption::Arrowheads);
    if (shownHeads != option) {
        shownHeads = option;
        heads.clear();
        for (Arrowhead& look : ReadArrowheads(option))
            heads.emplace_back(std::move(look));
    }
    makeHeads(frame);
}

// Graphics as heads have the style of the arrow, and arrows in them the usual heads.
void ArrowBox::makeHeads(FormatFrame& frame)
{
    for (Head& head : heads) {
        if (!head.look.graphic)
            continue;
        if (!head.graphic) {
            head.graphic = BoxFromExpression(head.look.graphic->part(1), BoxContext::Graphics2D);
            if (!head.graphic) {
                ReportAboutExpression(TextResource::GEArrowheadsErrorsInGraphics, head.look.graphic.get());
                head.look = {head.look.length, head.look.position, head.look.inset, nullptr};
                continue;
            }
        }
        FormatPass inside(frame.info(), FormatPass::Outline{});
        inside.targetContext = BoxContext::Graphics2D;
        head.graphic->parent = this;
        head.graphic->format(
            head.graphic,
            SetCellStyleExpr(resolvedStyle, StyleOption::Arrowheads, BuiltinSymbol(Symbol::Automatic), true),
            frame.offset(), &inside);
        head.graphic->parent = this;
    }
}

void ArrowBox::markStylesInUse() const
{
    PointsBox::markStylesInUse();
    for (Head const& head : heads)
        if (head.graphic)
            MarkBoxStylesInUse(*head.graphic);
}

// Half a head sticks out at the sides of its tip; one in the middle may be anywhere. Only the largest that
// can be at a point counts there.
void ArrowBox::findImageRange(ImageRangeProbe& probe) const
{
    PointsBox::findImageRange(probe);
    CoordinateArray const& points = coordinates();
    if (heads.empty() || points.listCount() != 1)
        return;
    LengthValue atStart, between, atEnd;
    for (Head const& head : heads) {
        const double position = head.look.position, part = head.graphic ? 1 : ArrowheadHalfWidth;
        LengthValue& largest = position == 0 ? atStart : position == 1 ? atEnd : between;
        largest.points = std::max(largest.points, std::abs(head.look.length.points) * part);
        largest.scaled = std::max(largest.scaled, std::abs(head.look.length.scaled) * part);
    }
    const auto add = [&probe](GraphicCoordinate const& point, LengthValue const& largest) {
        probe.addPoint(point, {.points = largest.points});
        probe.addPoint(point, {.scaled = largest.scaled});
    };
    int index = 0;
    const int last = points.pointCount(0) - 1;
    points.forEachPointOf(0, [&](GraphicCoordinate const& point) {
        add(point, between);
        if (index == 0)
            add(point, atStart);
        if (index == last)
            add(point, atEnd);
        ++index;
    });
}

StyleOption ArrowBox::lengthAround() const
{
    return StyleOption::Thickness;
}

void ArrowBox::place(FormatPass& info)
{
    CoordinateFrames& frames = info.coordinateFrames();
    forEachPart(
        frames, [](std::span<FloatPoint const>) {},
        [&](Head const& head, Transform2D const& toScreen) {
            if (!head.graphic)
                return;
            frames.pushPlainTransform(inPlot(frames, toScreen));
            VisitElements(*head.graphic, [&info](GraphicElement& box) { box.place(info); });
            frames.popFrame();
        });
    PointsBox::place(info);
}

// Shape.

void ArrowBox::forEachPart(CoordinateFrames const& frames,
                           std::function<void(std::span<FloatPoint const>)> const& line,
                           std::function<void(Head const&, Transform2D const&)> const& showHead) const
{
    if (coordinates().listCount() != 1)
        return;
    ExprObject const* const off = setback.value();
    const bool isPair = off && off->isVector(2);
    const double offStart = !off ? 0 : isPair ? off->partReal(1) : off->realValue();
    const double offEnd = !off ? 0 : isPair ? off->partReal(2) : off->realValue();
    Transform2D const& toPlot = frames.frame().inverseKind(CoordinateKind::Plain);
    forEachRun(frames, 0, [&](std::span<FloatPoint const> points) {
        std::vector<FloatPoint> inPlot(points.begin(), points.end());
        for (FloatPoint& point : inPlot)
            toPlot.mapPoint(point, point);
        const MeasuredLine whole(points, inPlot);
        const double end = whole.length() - offEnd;
        if (whole.length() > 0 && end <= offStart)
            return;
        const MeasuredLine arrow = whole.between(std::max(offStart, 0.0), std::min(end, whole.length()));
        double insetStart = 0, insetEnd = 0;
        for (Head const& head : heads) {
            const double length = drawnLength(head.look.length, frames);
            if (head.look.position == 1)
                insetEnd = std::max(insetEnd, length * head.look.inset);
            if (head.look.position == 0)
                insetStart = std::max(insetStart, -length * head.look.inset);
        }
        const MeasuredLine onScreen(arrow.corners());
        const double lineEnd = onScreen.length() - insetEnd;
        if (insetStart == 0 && insetEnd == 0)
            line(onScreen.corners());
        else if (lineEnd > insetStart)
            line(onScreen.between(insetStart, lineEnd).corners());
        for (Head const& head : heads) {
            if (DrawingLimit::isReached())
                break;
            showHead(head, arrow.headAt(head.look.position * arrow.length(),
                                        drawnLength(head.look.length, frames)));
        }
    });
}

// A graphic takes about the room of the usual head.
void ArrowBox::shape(CoordinateFrames const& frames, ShapeVisitor& visitor) const
{
    forEachPart(
        frames, [&](std::span<FloatPoint const> line) { visitor.line(line, false, ShapePart::Line); },
        [&](Head const&, Transform2D const& toScreen) { visitor.area(outlineOfHead(toScreen)); });
}

bool ArrowBox::draw(int, int, int position, DrawingWalk& data)
{
    if (isHidden())
        return false;
    ShapePainter painter(data.graphics, *data.frames, resolvedStyle);
    forEachPart(
        *data.frames,
        [&](std::span<FloatPoint const> line) { painter.line(line, false, ShapePart::Line, {}); },
        [&](Head const& head, Transform2D const& toScreen) {
            if (!head.graphic)
                return painter.areaOfLine(outlineOfHead(toScreen));
            data.frames->pushPlainTransform(inPlot(*data.frames, toScreen));
            data.visit(*head.graphic, 0, 0, position);
            data.frames->popFrame();
        });
    return false;
}

std::vector<Rect> ArrowBox::headRects(CoordinateFrames const& frames) const
{
    std::vector<Rect> rects;
    forEachPart(
        frames, [](std::span<FloatPoint const>) {},
        [&](Head const&, Transform2D const& toScreen) {
            ShapeExtent extent(frames, resolvedStyle);
            extent.area(outlineOfHead(toScreen), {});
            rects.push_back(extent.rect());
        });
    return rects;
}
