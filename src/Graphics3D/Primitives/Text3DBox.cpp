#include "Graphics3D/Primitives/Text3DBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/DrawingWorld.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Traversal.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Graphics/Ranges/ImageRange.h"
#include "Graphics3D/Graphics3DBox.h"
#include "Graphics3D/Primitives/Primitive3DBox.h"
#include "Options/CellStyle.h"

#include <utility>

BoxSlot Text3DBox::read(BoxArguments& arguments)
{
    arguments.require(1);
    BoxReading reading = arguments.reading().ofContent();
    reading.context = BoxContext::Typeset;
    BoxSlot content = arguments.readBox(reading);
    // Without a place it shows nowhere.
    ExprRef further[3];
    for (ExprRef& each : further)
        if (arguments.count() > 0 && !arguments.isAtRule())
            each = arguments.readExpr();
    BoxSlot box = CreateBox(arguments.type().number, {&content, 1}, arguments.readOptions());
    auto& text = static_cast<Text3DBox&>(*box);
    if (further[0])
        text.point.setWritten(std::move(further[0]));
    text.offset = std::move(further[1]);
    text.direction = std::move(further[2]);
    return box;
}

std::vector<ExprRef> Text3DBox::writtenArguments() const
{
    std::vector<ExprRef> arguments;
    for (ExprRef const& argument : {ExprRef(point.written()), offset, direction})
        if (argument)
            arguments.push_back(argument);
    return arguments;
}

void Text3DBox::format(BoxSlot& slot, sCellStyle* style, int place, FormatInfo* info)
{
    FormatFrame frame(slot, style, place, info);
    if (!frame.needsFormat())
        return;
    if (point.written())
        point.update(*this, *info);
    // A text within it is none of the graphic.
    const BoxContext outer = std::exchange(info->targetContext, BoxContext::Typeset);
    frame.formatChildren();
    info->targetContext = outer;
}

std::optional<FloatPoint> Text3DBox::placeInPlane() const
{
    Graphics3DBox const* const graphic = Graphics3DBox::around(*this);
    if (!graphic || point.listCount() == 0 || point.pointCount(0) == 0)
        return std::nullopt;
    std::optional<GTVector> place;
    GTCamera const& camera = graphic->camera();
    point.forEachPointOf(0, [&](GraphCoordinate const& each) {
        if (!place)
            place = Primitive3DBox::placeOf(each, camera.plotBox());
    });
    const GTVector inBox =
        camera.plotBox().toBoxUnits(Primitive3DBox::transformationAround(*this).mapPoint(*place));
    const GTVector inPlane = camera.fullMatrix().mapPoint(inBox);
    const bool isInFront = camera.fullMatrix().apply(3, inBox) > 0;
    return isInFront && IsFinite(inPlane) ? std::optional(FloatPoint{inPlane.x, inPlane.y}) : std::nullopt;
}

// The offset names the point of the content that stands at the place: -1 is left and below, 1 right and
// above.
NPoint Text3DBox::toBaseline() const
{
    const bool isGiven = offset && offset->isVector(2);
    const double x = isGiven ? offset->partReal(1) : 0, y = isGiven ? offset->partReal(2) : 0;
    Box const& content = *child();
    const double height = content.ascent + content.descent;
    return {FixCoord(-content.width * (1 + x) / 2), FixCoord(content.ascent - height * (1 - y) / 2)};
}

void Text3DBox::findPlotRange(PlotRangeProbe& probe) const
{
    probe.addPoints(point);
}

void Text3DBox::findImageRange(ImageRangeProbe& probe) const
{
    const std::optional<FloatPoint> place = placeInPlane();
    if (!place)
        return;
    const double unit = FixCoordsPerPoint * GetNoteFontMagnificationRatio(cstyle->font);
    const NPoint start = toBaseline();
    Box const& content = *child();
    for (const FixCoord x : {start.x, start.x + content.width})
        for (const FixCoord y : {start.y - content.ascent, start.y + content.descent})
            probe.addPlace(*place, {x / unit, -y / unit}, {});
}

void Text3DBox::place(FormatInfo& info)
{
    const std::optional<FloatPoint> place = placeInPlane();
    isShown = place.has_value();
    setExtent(EmptyRect);
    if (!isShown)
        return;
    baseline = info.drawingWorld().userToLocal(place->x, place->y);
    baseline.x += toBaseline().x;
    baseline.y += toBaseline().y;
    Box const& content = *child();
    setExtent(
        {baseline.x, baseline.y - content.ascent, baseline.x + content.width, baseline.y + content.descent});
}

bool Text3DBox::traverseChildren(int x, int y, int position, TraverseData& data)
{
    const int start = position + type().charactersBefore;
    return isShown && data.concerns(start, start + child()->nChars) &&
           data.visit(*child(), x + baseline.x, y + baseline.y, start);
}

bool Text3DBox::drawFunc(int x, int y, int position, DrawData& data)
{
    data.world->pushFrameTransform();
    traverseChildren(x, y, position, data);
    data.world->popFrameTransform();
    return false;
}
