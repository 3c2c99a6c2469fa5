#include "Graphics3D/Primitives/Text3DBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxOptionPlaces.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Expressions/BuiltinSymbols.h"
#include "Foundation/Temporarily.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphicsMessages.h"
#include "Graphics/Ranges/ImageRange.h"
#include "Graphics3D/Graphics3DBox.h"
#include "Graphics3D/Primitives/Primitive3DBox.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <utility>

namespace {

// Nothing for an argument that is not given, or is wrong.
std::optional<FloatPoint> pairFrom(EvaluatedArgument const& argument)
{
    ExprObject const* const value = argument.value();
    return value && value->isVector(2) ? std::optional(FloatPoint{value->partReal(1), value->partReal(2)})
                                       : std::nullopt;
}

}

BoxSlot Text3DBox::read(BoxArguments& arguments)
{
    BoxSlot content = readContent(arguments);
    // Without a place it shows nowhere.
    ExprRef further[3];
    for (ExprRef& each : further)
        if (arguments.count() > 0 && !arguments.isAtRule())
            each = arguments.readExpr();
    BoxSlot box = CreateBox(arguments.type().number, {&content, 1}, arguments.readOptions());
    auto& text = static_cast<Text3DBox&>(*box);
    if (further[0])
        text.point.setWritten(std::move(further[0]));
    text.offset.setWritten(std::move(further[1]));
    text.direction.setWritten(std::move(further[2]));
    return box;
}

std::vector<ExprRef> Text3DBox::writtenArguments() const
{
    std::vector<ExprRef> arguments;
    for (ExprObject const* const argument : {point.written(), offset.written(), direction.written()})
        if (argument)
            arguments.emplace_back(argument);
    return arguments;
}

void Text3DBox::format(BoxSlot& slot, CellStyle* style, int place, FormatPass* info)
{
    FormatFrame frame(slot, style, place, info);
    if (!frame.needsFormat())
        return;
    takePageColor(*info);
    if (point.written())
        point.update(*this, *info);
    const auto update = [&](EvaluatedArgument& argument, TextResource message) {
        if (argument.update(*this, *info) && argument.value() && !argument.value()->isVector(2))
            ReportAboutExpression(message, argument.value());
    };
    update(offset, TextResource::GEBadOffset);
    update(direction, TextResource::GEBadDirection);
    // A text within it is none of the graphic.
    const Temporarily typeset(info->targetContext, BoxContext::Typeset);
    standOnGround(*info);
    frame.formatChildren();
}

CellStyle* Text3DBox::childStyle(CellStyle* style, int, FormatPass*) const
{
    style = contentStyle(style);
    ExprObject const* const form = optionValues()->indexedOption(Text3DBoxOption::FormatType)->display();
    return form == BuiltinSymbol(Symbol::Automatic) ? style
                                                    : SetCellStyleValue(style, StyleOption::FormatType, form);
}

std::optional<FloatPoint> Text3DBox::placeInPlane() const
{
    Graphics3DBox const* const graphic = Graphics3DBox::around(*this);
    if (!graphic || point.listCount() == 0 || point.pointCount(0) == 0)
        return std::nullopt;
    std::optional<Vector3> place;
    Camera const& camera = graphic->camera();
    point.forEachPointOf(0, [&](GraphicCoordinate const& each) {
        if (!place)
            place = Primitive3DBox::placeOf(each, camera.plotBox());
    });
    const Vector3 inBox =
        camera.plotBox().toBoxUnits(Primitive3DBox::transformationAround(*this).mapPoint(*place));
    const Vector3 inPlane = camera.fullMatrix().mapPoint(inBox);
    return camera.isInView(inBox) && IsFinite(inPlane) ? std::optional(FloatPoint{inPlane.x, inPlane.y})
                                                       : std::nullopt;
}

// The offset is -1 left and below, 1 right and above.
FloatPoint Text3DBox::anchor() const
{
    const FloatPoint at = pairFrom(offset).value_or(FloatPoint());
    return {(1 + at.x) / 2, (1 + at.y) / 2};
}

Transform2D Text3DBox::turn() const
{
    const FloatPoint way = pairFrom(direction).value_or(FloatPoint());
    if (way.x == 0 && way.y == 0)
        return {};
    Transform2D turned(way.x, -way.y, way.y, way.x, 0, 0);
    turned.normalizeAxes();
    return turned;
}

// In the plane of a picture that shows the whole box. Others cut off what lies outside.
std::optional<FloatPoint> Text3DBox::placeInFittingPicture() const
{
    return Graphics3DBox::around(*this)->camera().showsBox() ? placeInPlane() : std::nullopt;
}

double Text3DBox::reachAbove(double height, double scale) const
{
    const std::optional<FloatPoint> place = placeInFittingPicture();
    return place ? (place->y - height) * scale + reachFrom(anchor(), turn()).top : 0;
}

void Text3DBox::findPlotRange(PlotRangeProbe& probe) const
{
    for (Vector3 const& place :
         Primitive3DBox::mappedPlaces(point, Primitive3DBox::transformationAround(*this)))
        probe.addPoint(place.x, place.y, place.z);
}

void Text3DBox::findImageRange(ImageRangeProbe& probe) const
{
    const std::optional<FloatPoint> place = placeInFittingPicture();
    if (!place)
        return;
    const FloatRect reach = reachFrom(anchor(), turn());
    for (const double x : {reach.left, reach.right})
        for (const double y : {reach.bottom, reach.top})
            probe.addPlace(*place, {x, y}, {});
}

void Text3DBox::place(FormatPass& info)
{
    const std::optional<FloatPoint> place = placeInPlane();
    if (!place)
        return standNowhere();
    const Point local = info.coordinateFrames().plainToLocal(place->x, place->y);
    standAt({FixCoordToPoints(local.x), FixCoordToPoints(local.y)}, anchor(), turn());
}
