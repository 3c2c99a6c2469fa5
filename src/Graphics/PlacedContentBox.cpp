#include "Graphics/PlacedContentBox.h"

#include "Boxes/BoxOptionPlaces.h"
#include "Boxes/BoxStyles.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/FormatPass.h"
#include "Boxes/HitTest.h"
#include "Boxes/Reading/BoxDataReader.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Graphics.h"
#include "Drawing/LegibleText.h"
#include "Expressions/LinkExpr.h"
#include "Graphics/ForEachGraphic.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>

BoxSlot PlacedContentBox::readContent(BoxArguments& arguments)
{
    arguments.require(1);
    int parts = 0;
    if (!SYTestHead(arguments.link(), "BoxData", &parts)) {
        BoxReading reading = arguments.reading().ofContent();
        reading.context = BoxContext::Typeset;
        return arguments.readBox(reading);
    }
    BoxSlot content =
        parts > 0 ? ReadBoxDataContentFromLink(arguments.link(), BoxFormatVersion()).box : nullptr;
    for (int i = 1; i < parts; ++i)
        ReadExprFromLink(arguments.link());
    arguments.skip(1);
    arguments.checkLink();
    return content ? std::move(content) : MakeEmptyOperand();
}

FloatPoint PlacedContentBox::contentSize() const
{
    return {FixCoordToPoints(child()->width),
            FixCoordToPoints(child()->ascent) + FixCoordToPoints(child()->descent)};
}

FloatRect PlacedContentBox::frameRect() const
{
    const FloatPoint whole = contentSize();
    const double descent = FixCoordToPoints(child()->descent);
    return {.left = 0, .right = whole.x, .bottom = descent, .top = descent - whole.y};
}

FloatRect PlacedContentBox::reachFrom(FloatPoint const& anchor, Transform2D const& turned) const
{
    const double unit = GetFontMagnificationRatio(resolvedStyle->font);
    const FloatPoint whole = contentSize();
    const double descent = FixCoordToPoints(child()->descent);
    const FloatRect rect = frameRect();
    FloatRect reach = {CoordinateLimit, -CoordinateLimit, CoordinateLimit, -CoordinateLimit};
    for (const double x : {rect.left, rect.right})
        for (const double y : {rect.bottom, rect.top}) {
            FloatPoint corner = {x - anchor.x * whole.x, y - (descent - anchor.y * whole.y)};
            turned.mapPoint(corner, corner);
            reach.left = std::min(reach.left, corner.x / unit);
            reach.right = std::max(reach.right, corner.x / unit);
            reach.bottom = std::min(reach.bottom, -corner.y / unit);
            reach.top = std::max(reach.top, -corner.y / unit);
        }
    return reach;
}

GraphicRoot* PlacedContentBox::innerGraphic() const
{
    Box* content = child();
    while (content && !content->isGraphicsRoot() && content->childCount() == 1)
        content = content->child(0);
    return content && AsGraphicElement(content) && content->isGraphicsRoot()
               ? static_cast<GraphicRoot*>(content)
               : nullptr;
}

void PlacedContentBox::takePageColor(FormatPass const& info)
{
    pageColor = info.handed.backgroundColor;
}

void PlacedContentBox::standOnGround(FormatPass& info) const
{
    if (TypedColor const& ground = background(); ground.isColor())
        info.handed.backgroundColor =
            TypedColor(TypedColorBlendToRGBColor(ground, TypedColorToRGBColor(pageColor)));
    else
        info.handed.backgroundColor.opacity = 0; // curves may run there: the page's colour hides them, too
}

CellStyle* PlacedContentBox::contentStyle(CellStyle* style) const
{
    bool holdsGraphic = false;
    ForEachGraphic(*child(), [&holdsGraphic](GraphicRoot const&) { holdsGraphic = true; });
    Box const* const graphic = holdsGraphic ? FindEnclosingGraphic(parent) : nullptr;
    if (graphic && graphic->resolvedStyle)
        style =
            innerGraphic() ? graphic->resolvedStyle : CellStyleWithFont(graphic->resolvedStyle, style->font);
    return StyleOnGround(style, background());
}

void PlacedContentBox::standAt(FloatPoint const& place, FloatPoint const& anchor, Transform2D const& turned)
{
    const FloatPoint whole = contentSize();
    toGraphic = Transform2D();
    toGraphic.translate(place.x, place.y);
    toGraphic.multiply(turned);
    toGraphic.translate(-anchor.x * whole.x, anchor.y * whole.y - FixCoordToPoints(child()->descent));
    Rect extent;
    Transform2D::mapRect(extent, toGraphic, FloatRectToRect(frameRect()));
    setExtent(extent);
    isShown = true;
}

void PlacedContentBox::standNowhere()
{
    setExtent(EmptyRect);
    isShown = false;
}

void PlacedContentBox::pushTransform(CoordinateFrames& frames, Point origin) const
{
    Transform2D placed;
    placed.translate(FixCoordToPoints(origin.x), FixCoordToPoints(origin.y));
    placed.multiply(toGraphic);
    frames.pushTransform(placed);
}

Box const* PlacedContentBox::selectAtPoint(Point point, int position, Selection& selection,
                                           HitTest& info) const
{
    info.boxPath.push_back(this);
    return child()->selectAtPoint(toGraphic.inverseMapFixPoint(point), position + type().charactersBefore,
                                  selection, info);
}

bool PlacedContentBox::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                               EditReport* update)
{
    const int start = type().charactersBefore;
    return start <= left && right <= start + child()->characterCount &&
           ReplaceInParts(*this, left, right, replacement, selected, update);
}

// Drawing.

TypedColor const& PlacedContentBox::ownBackground() const
{
    static_assert(int(Text3DBoxOption::Background) == InsetBoxOption::Background);
    return optionValues()->indexedOption(InsetBoxOption::Background)->colorValue();
}

bool PlacedContentBox::hasLightGround() const
{
    TypedColor const& own = ownBackground();
    return own.isColor() && !IsDarkGround(TypedColorToRGBColor(own));
}

TypedColor const& PlacedContentBox::background() const
{
    TypedColor const& color = ownBackground();
    return color.type() == ColorType::Automatic ? pageColor : color;
}

bool PlacedContentBox::traverseChildren(int x, int y, int position, PlaceWalk& data)
{
    const int start = position + type().charactersBefore;
    if (!isShown || !data.concerns(start, start + child()->characterCount))
        return false;
    pushTransform(*data.frames, {x, y});
    const bool isStopped = data.visit(*child(), 0, 0, start);
    data.frames->popFrame();
    return isStopped;
}

bool PlacedContentBox::draw(int x, int y, int position, DrawingWalk& data)
{
    if (!isShown || isHidden())
        return false;
    Graphics& graphics = data.graphics;
    const TypedColor behind = background();
    data.frames->pushFrameTransform();
    graphics.gsave();
    if (behind.isColor() || isCut()) {
        Rect rect = FloatRectToRect(frameRect());
        data.frames->pushTransform(toGraphic);
        if (behind.isColor()) {
            graphics.setOpacity(behind.opacity / double(OpaqueColor));
            graphics.setForeground(TypedColorToRGBColor(behind));
            graphics.paintRect(rect);
            graphics.setOpacity(1);
        }
        InsetRect(rect, -FixCoordsPerPoint, -FixCoordsPerPoint);
        if (isCut()) {
            data.frames->pushBaseTransform();
            data.frames->clipToRect(rect);
            data.frames->popFrameTransform();
        }
        data.frames->popFrame();
    }
    traverseChildren(x, y, position, data);
    graphics.grestore();
    data.frames->popFrameTransform();
    return false;
}
