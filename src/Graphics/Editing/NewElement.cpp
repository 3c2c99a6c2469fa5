#include "Graphics/Editing/NewElement.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxTree.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Wrappers/StyleBox.h"
#include "Drawing/Graphics.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Editing/ElementStyles.h"
#include "Graphics/GraphicRoot.h"
#include "Graphics/ShapeTools.h"
#include "Graphics2D/PointsBox.h"
#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"

#include <cmath>

namespace {

using enum StyleOption;

BoxSlot inStyleOfNewElements(BoxSlot element)
{
    ExprObject const* const options = GetNewPrimitiveStyle();
    CellStyle* style = ReadCellStyleFromExprs({&options, 1}, CellStyleWithNothingSet(GetBaseCellStyle()));
    if (style)
        style = StyleForElements(style, KindOfElement(element->typeNumber()));
    return style ? MakeStyleBox(std::move(element), style) : std::move(element);
}

PointsBox* pointsOf(Box& element)
{
    return dynamic_cast<PointsBox*>(StripPassThroughBoxes(&element));
}

// Nothing and one word are the whole content.
Box& lastElement(Box& content)
{
    Box* const last = content.child(content.childCount() - 1);
    return last ? *last : content;
}

}

NewElement::NewElement(GraphicRoot const& graphic, GraphicsTool tool) : tool(tool)
{
    BoxComputeRootOffset(graphic.child(0), frames);
}

ExprRef NewElement::expression() const
{
    using enum GraphicsTool;
    std::vector<ExprRef> places;
    for (FloatPoint const& point : points) {
        FloatPoint place;
        frames.frame().inverseKind(CoordinateKind::Plain).mapPoint(point, place);
        places.push_back(MakeListExpr({place.x, place.y}));
    }
    const auto needs = [&](std::size_t count) { return places.size() >= count; };
    const ExprRef all = MakeListExpr(std::span<ExprRef const>(places));
    switch (tool) {
    case DrawPoint:
        return needs(1) ? MakeFunctionExpr("PointBox", places.front()) : nullptr;
    case DrawCircle: {
        if (!needs(2))
            return nullptr;
        ExprRef const &center = places.front(), &corner = places.back();
        return MakeFunctionExpr("DiskBox", center,
                                MakeListExpr({std::abs(corner->partReal(1) - center->partReal(1)),
                                              std::abs(corner->partReal(2) - center->partReal(2))}));
    }
    case DrawRectangle:
        return needs(2) ? MakeFunctionExpr("RectangleBox", places.front(), places.back()) : nullptr;
    case DrawFreehand:
    case DrawLine:
    case DrawPolyline:
        return needs(2) ? MakeFunctionExpr("LineBox", all) : nullptr;
    case DrawArrow:
        return needs(2) ? MakeFunctionExpr("ArrowBox", all) : nullptr;
    case DrawPolygon:
        return needs(2) ? MakeFunctionExpr("PolygonBox", all) : nullptr;
    case PlaceText:
    case PlaceQuor: {
        ExprRef content = MakeStringExpr("");
        if (tool == PlaceQuor) // nobody evaluates it
            content = MakeFunctionExpr("TagBox", content, MakeSymbolExpr("HoldForm"));
        return needs(1) ? MakeFunctionExpr("InsetBox", content, places.front(), MakeListExpr({-1, 0}))
                        : nullptr;
    }
    default:
        return nullptr;
    }
}

BoxSlot NewElement::make() const
{
    const ExprRef element = expression();
    return element ? inStyleOfNewElements(BoxFromExpression(element.get(), BoxContext::Graphics2D)) : nullptr;
}

BoxSlot NewElement::makeUnfinished() const
{
    BoxSlot element = make();
    if (PointsBox* const drawn = pointsOf(*element))
        drawn->setUnfinished(true);
    return element;
}

void NewElement::draw(Graphics& graphics, CellStyle* style) const
{
    BoxSlot element = make();
    if (!element)
        return;
    FormatBoxInContext(element, style, BoxContext::Graphics2D, nullptr);
    graphics.gsave();
    CoordinateFrames here = frames;
    here.captureGraphicsTransform(graphics);
    here.pushBaseTransform();
    VisitElements(*element, [&](GraphicElement const& box) {
        auto const* const primitive = dynamic_cast<PrimitiveBox const*>(&box);
        if (!primitive || !box.resolvedStyle)
            return;
        // An area of two points, or one without edges, would not show yet.
        CellStyle* shown = box.resolvedStyle;
        if (tool == GraphicsTool::DrawPolygon && (points.size() < 4 || !HasFace(shown)) && !HasEdge(shown))
            shown = SetCellStyleBool(shown, DrawEdges, true);
        ShapePainter painter(graphics, here, shown);
        primitive->shape(here, painter);
    });
    graphics.grestore();
}

FloatPoint ConstrainedPoint(GraphicsTool tool, FloatPoint const& from, FloatPoint const& to)
{
    const double x = to.x - from.x, y = to.y - from.y;
    if (tool == GraphicsTool::DrawCircle || tool == GraphicsTool::DrawRectangle) {
        const double side = (std::abs(x) + std::abs(y)) / 2;
        return {from.x + std::copysign(side, x), from.y + std::copysign(side, y)};
    }
    return std::abs(x) < std::abs(y) ? FloatPoint{from.x, to.y} : FloatPoint{to.x, from.y};
}

CharacterRange AddElement(GraphicRoot& graphic, BoxSlot element)
{
    const int end = graphic.characterOffsetToChild(0) + graphic.child(0)->characterCount;
    Box& before = lastElement(*graphic.child(0));
    PointsBox const* const drawn = pointsOf(before);
    const int start = drawn && drawn->isUnfinished() ? end - before.characterCount : end;
    CharacterRange behind;
    graphic.replace(*graphic.slot(), start, end, element, behind, nullptr);
    graphic.invalidateFormat();
    const int length = lastElement(*graphic.child(0)).characterCount;
    return {behind.start - length, length};
}
