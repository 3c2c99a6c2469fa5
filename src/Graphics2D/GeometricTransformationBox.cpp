#include "Graphics2D/GeometricTransformationBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Foundation/Temporarily.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphicList.h"
#include "Graphics/GraphicsMessages.h"
#include "Graphics/Ranges/ImageRange.h"
#include "Graphics2D/NamedPlace.h"

namespace {

Transform2D matrixFrom(ExprObject const& matrix)
{
    return {matrix.partReal(1, 1), matrix.partReal(2, 1), matrix.partReal(1, 2), matrix.partReal(2, 2), 0, 0};
}

// Center, Left, {Right, Top}…
std::optional<FloatPoint> centerFrom(ExprObject const* value)
{
    const bool isName = value->isSymbol();
    if (!isName && !(value->isListOf(2) && value->part(1)->isSymbol() && value->part(2)->isSymbol()))
        return std::nullopt;
    NamedPlace place;
    place.setWritten(value);
    const std::optional<double> x = PartOfPlace(place.name(0)), y = PartOfPlace(place.name(1));
    const bool isOpen = place.name(0) == PlaceName::Automatic || place.name(1) == PlaceName::Automatic;
    return x && y && !isOpen ? std::optional(FloatPoint{*x, *y}) : std::nullopt;
}

template <class Probe, class Visit>
void within(Probe& probe, Transform2D const& transform, Visit const& visit)
{
    const Temporarily outer(probe.transform);
    probe.transform.multiply(transform);
    visit();
}

}

BoxSlot GeometricTransformationBox::read(BoxArguments& arguments)
{
    arguments.require(2);
    BoxSlot content = ReadGraphicsContent(arguments);
    ExprRef transformation = arguments.readExpr();
    BoxSlot box = CreateBox(arguments.type().number, {&content, 1}, arguments.readOptions());
    static_cast<GeometricTransformationBox&>(*box).written.setWritten(std::move(transformation));
    return box;
}

// A way, a matrix, or both; in place of the way a point of the content that keeps its place.
void GeometricTransformationBox::readTransformation()
{
    ExprObject const* const value = written.value();
    ExprObject const* const first = value && value->isList() ? value->part(1) : nullptr;
    ExprObject const* const way = value && value->isVector(2)                           ? value
                                  : first && value->length() == 1 && first->isVector(2) ? first
                                                                                        : nullptr;
    if (way) {
        transform = {1, 0, 0, 1, way->partReal(1), way->partReal(2)};
        center.reset();
        return;
    }
    const bool isMatrix = value && value->isMatrix(2, 2);
    if (!isMatrix && !(first && value->length() <= 2 && first->isMatrix(2, 2))) {
        ReportAboutExpression(TextResource::GETransformBadTransform, value ? value : written.written());
        return;
    }
    transform = matrixFrom(isMatrix ? *value : *first);
    transform.fixSingular();
    center.reset();
    ExprObject const* const second = isMatrix ? nullptr : value->part(2);
    if (!second)
        return;
    if (second->isVector(2))
        transform.setMatrix(transform.a, transform.b, transform.c, transform.d, second->partReal(1),
                            second->partReal(2));
    else if (!(center = centerFrom(second)))
        ReportAboutExpression(TextResource::GETransformBadTranslation, second);
}

void GeometricTransformationBox::fix(FloatPoint const& point)
{
    FloatPoint moved;
    transform.mapVector(point, moved);
    transform.setMatrix(transform.a, transform.b, transform.c, transform.d, point.x - moved.x,
                        point.y - moved.y);
}

void GeometricTransformationBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    written.update(*this, *info);
    readTransformation();
    frame.formatChildren();
    if (!center)
        return;
    // Until the content has its extent, the points of the plot that it covers tell.
    PlotRangeRequest request;
    for (PlotRangeRequest::Axis& axis : request.axes)
        axis.lowPadding = axis.highPadding = {PlotRangePadding::None};
    PlotRangeProbe probe(request);
    GraphicElement::findPlotRange(probe);
    const PlotRange covered = probe.range();
    fix({covered[0].at(center->x), covered[1].at(center->y)});
}

void GeometricTransformationBox::findPlotRange(PlotRangeProbe& probe) const
{
    within(probe, transform, [&] { GraphicElement::findPlotRange(probe); });
}

void GeometricTransformationBox::findImageRange(ImageRangeProbe& probe) const
{
    within(probe, transform, [&] { GraphicElement::findImageRange(probe); });
}

void GeometricTransformationBox::place(FormatPass& info)
{
    CoordinateFrames& frames = info.coordinateFrames();
    const Transform2D outer = frames.frame().device;
    frames.pushPlainTransform(transform);
    GraphicElement::place(info);
    frames.popFrame();
    const Rect content = boundingRect();
    if (center && content != EmptyRect) {
        const double x = content.left + center->x * content.width(),
                     y = content.bottom - center->y * content.height();
        FloatPoint point = {x / FixCoordsPerPoint, y / FixCoordsPerPoint};
        outer.mapPoint(point, point);
        frames.frame().inverseKind(CoordinateKind::Plain).mapPoint(point, point);
        fix(point);
    }
    frames.pushPlainTransform(transform);
    Transform2D own = outer.inverse();
    own.multiply(frames.frame().device);
    frames.popFrame();
    Rect extent;
    Transform2D::mapRect(extent, own, content);
    setExtent(extent);
}

bool GeometricTransformationBox::traverseChildren(int x, int y, int position, PlaceWalk& data)
{
    pushTransform(*data.frames, {});
    const bool isStopped = ElementWithContent::traverseChildren(x, y, position, data);
    data.frames->popFrame();
    return isStopped;
}

bool GeometricTransformationBox::draw(int x, int y, int position, DrawingWalk& data)
{
    return traverseChildren(x, y, position, data);
}
