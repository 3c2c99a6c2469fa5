#include "Graphics2D/PolygonBox.h"

#include "Boxes/BoxOptionPlaces.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CoordinateFrames.h"
#include "Expressions/BuiltinSymbols.h"
#include "Graphics/ComplexBox.h"
#include "Graphics/ShapeTools.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/TypedColor.h"

#include <algorithm>
#include <cmath>

namespace {

bool areColors(ExprObject const* option)
{
    return option && option->isList() && option->length() > 0;
}

struct Shade
{
    RGBColor color;
    float opacity = 1;
};

// A colour, or directives among which one is.
Shade readShade(ExprObject const* entry, Shade shade)
{
    const auto take = [&shade](ExprObject const* expression) {
        TypedColor color;
        const bool isRead = ReadTypedColor(expression, color) && color.isColor();
        if (isRead)
            shade = {TypedColorToRGBColor(color), float(color.opacity) / OpaqueColor};
        return isRead;
    };
    if (!entry || take(entry) || !(entry->isList() || entry->isCallOf("Directive")))
        return shade;
    float opacity = -1;
    for (int i = 1; i <= entry->length(); ++i) {
        ExprObject const* const item = entry->part(i);
        if (item->isCallOf(Symbol::Opacity) && item->length() > 0)
            opacity = float(item->partReal(1));
        else
            take(item);
    }
    if (opacity >= 0)
        shade.opacity = opacity;
    return shade;
}

}

PolygonBox::PointColorLists PolygonBox::pointColors() const
{
    ExprObject const* const own = optionValues()->indexedOption(PolygonBoxOption::VertexColors)->display();
    if (areColors(own))
        return {own};
    ComplexBox const* const complex = own != BuiltinSymbol(Symbol::None) ? ComplexAround(*this) : nullptr;
    ExprObject const* const shared = complex ? complex->vertexColors() : nullptr;
    return areColors(shared) ? PointColorLists{nullptr, shared} : PointColorLists();
}

void PolygonBox::shape(CoordinateFrames const& frames, ShapeVisitor& visitor) const
{
    if (const PointColorLists colors = pointColors())
        return shapeBlended(frames, visitor, colors);
    forEachRun(frames, visitor.finest() == ShapeVisitor::OnlyBounds ? ShapeVisitor::OnlyBounds : 0,
               [&](std::span<FloatPoint const> corners) { ShowArea(corners, resolvedStyle, visitor); });
}

bool PolygonBox::draw(int, int, int, DrawingWalk& data)
{
    if (isHidden() || isUnfinished())
        return false;
    ShapePainter painter(data.graphics, *data.frames, resolvedStyle, coordinates().listCount() > 1);
    shape(*data.frames, painter);
    return false;
}

void PolygonBox::addFeatures(GraphicFeatures& features) const
{
    PointsBox::addFeatures(features);
    const PointColorLists colors = pointColors();
    const bool areBlended = bool(colors);
    features.hasBlendedColors |= areBlended;
    features.showsSeams |= areBlended && areTranslucent(colors);
    for (int list = 0; list < coordinates().listCount(); ++list)
        features.areas += areBlended ? std::size_t(std::max(coordinates().pointCount(list) - 2, 1)) : 1;
}

bool PolygonBox::areTranslucent(PointColorLists const& colors) const
{
    if (GetCellStyleDouble(resolvedStyle, StyleOption::FrontFaceOpacity) < 1)
        return true;
    for (int list = 0; list < coordinates().listCount(); ++list)
        for (int point = 0; point < coordinates().pointCount(list); ++point)
            if (readShade(colorOf(list, point, colors), {}).opacity < 1)
                return true;
    return false;
}

// In a complex the points are named by their numbers, and so are their colours.
ExprObject const* PolygonBox::colorOf(int list, int point, PointColorLists const& colors) const
{
    const auto elementOf = [&](ExprObject const* lists, bool areNested) -> ExprObject const* {
        ExprObject const* const inner = areNested ? lists->part(list + 1) : lists;
        return inner && inner->isList() ? inner->part(point + 1) : nullptr;
    };
    // A single area may stand in a list of its own, too.
    const bool isOne = coordinates().listCount() == 1;
    if (colors.own) {
        ExprObject const* const first = colors.own->part(1);
        return elementOf(colors.own, !isOne || (colors.own->length() == 1 && first->isList()));
    }
    ExprObject const* const numbers = coordinates().written();
    ExprObject const* const number =
        elementOf(numbers, !isOne || (numbers->isList() && numbers->length() == 1));
    return number && number->isMachineInteger() ? colors.shared->part(number->integerValue()) : nullptr;
}

void PolygonBox::shapeBlended(CoordinateFrames const& frames, ShapeVisitor& visitor,
                              PointColorLists const& lists) const
{
    const Shade usual = {TypedColorToRGBColor(GetCellStyleColor(resolvedStyle, StyleOption::FrontFaceColor))};
    for (int list = 0; list < coordinates().listCount(); ++list) {
        std::vector<FloatPoint> corners;
        std::vector<RGBColor> colors;
        std::vector<float> opacities;
        int number = 0;
        coordinates().forEachPointOf(list, [&](GraphicCoordinate const& point) {
            const Shade shade = readShade(colorOf(list, number++, lists), usual);
            const FloatPoint place = frames.pointToDrawing(point);
            if (!std::isfinite(place.x) || !std::isfinite(place.y))
                return;
            corners.push_back(place);
            colors.push_back(shade.color);
            opacities.push_back(shade.opacity);
        });
        if (HasFace(resolvedStyle))
            visitor.area(corners, {colors, opacities});
        if (HasEdge(resolvedStyle))
            visitor.line(corners, true, ShapePart::Edge);
    }
}

StyleOption PolygonBox::lengthAround() const
{
    return StyleOption::EdgeThickness;
}
