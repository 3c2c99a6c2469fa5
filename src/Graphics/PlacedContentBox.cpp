#include "Graphics/PlacedContentBox.h"

#include "Boxes/BoxOptionPlaces.h"
#include "Boxes/BoxStyles.h"
#include "Boxes/BoxTree.h"
#include "Boxes/DrawingWorld.h"
#include "Boxes/FormatInfo.h"
#include "Boxes/PointToSelectionInfo.h"
#include "Boxes/Reading/BoxDataReader.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Traversal.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/LegibleText.h"
#include "Drawing/NGraphics.h"
#include "Expressions/LinkExpr.h"
#include "Graphics/ForEachGraphic.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/NoteFont.h"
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
        parts > 0 ? SynaptorReadBoxDataContent(arguments.link(), BoxFormatVersion()).box : nullptr;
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
    const double unit = GetNoteFontMagnificationRatio(cstyle->font);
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

GraphEditRootBox* PlacedContentBox::innerGraphic() const
{
    Box* content = child();
    while (content && !content->isGraphicsRoot() && content->childCount() == 1)
        content = content->child(0);
    return content && AsGraphEditBox(content) && content->isGraphicsRoot()
               ? static_cast<GraphEditRootBox*>(content)
               : nullptr;
}

void PlacedContentBox::takePageColor(FormatInfo const& info)
{
    pageColor = info.handed.backgroundColor;
}

void PlacedContentBox::standOnGround(FormatInfo& info) const
{
    if (TypedColor const& ground = background(); ground.isColor())
        info.handed.backgroundColor =
            TypedColor(TypedColorBlendToRGBColor(ground, TypedColorToRGBColor(pageColor)));
    else
        info.handed.backgroundColor.opacity = 0; // curves may run there: the page's colour hides them, too
}

sCellStyle* PlacedContentBox::contentStyle(sCellStyle* style) const
{
    bool holdsGraphic = false;
    ForEachGraphic(*child(), [&holdsGraphic](GraphEditRootBox const&) { holdsGraphic = true; });
    Box const* const graphic = holdsGraphic ? BoxFindEnclosingGraphic(parent) : nullptr;
    if (graphic && graphic->cstyle)
        style = innerGraphic() ? graphic->cstyle : CellStyleWithNoteFont(graphic->cstyle, style->font);
    return StyleOnGround(style, background());
}

void PlacedContentBox::standAt(FloatPoint const& place, FloatPoint const& anchor, Transform2D const& turned)
{
    const FloatPoint whole = contentSize();
    toGraphic = Transform2D();
    toGraphic.translate(place.x, place.y);
    toGraphic.multiply(turned);
    toGraphic.translate(-anchor.x * whole.x, anchor.y * whole.y - FixCoordToPoints(child()->descent));
    NRect extent;
    Transform2D::mapRect(extent, toGraphic, FloatRectToNRect(frameRect()));
    setExtent(extent);
    isShown = true;
}

void PlacedContentBox::standNowhere()
{
    setExtent(EmptyRect);
    isShown = false;
}

void PlacedContentBox::pushTransform(DrawingWorld& world, NPoint origin) const
{
    Transform2D placed;
    placed.translate(FixCoordToPoints(origin.x), FixCoordToPoints(origin.y));
    placed.multiply(toGraphic);
    world.pushTransform(placed);
}

Box const* PlacedContentBox::pointToSelection(NPoint point, int position, Selection& selection,
                                              PointToSelectionInfo& info) const
{
    info.boxPath.push_back(this);
    return child()->pointToSelection(toGraphic.inverseMapFixPoint(point), position + type().charactersBefore,
                                     selection, info);
}

bool PlacedContentBox::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                               UpdateInfo* update)
{
    const int start = type().charactersBefore;
    return start <= left && right <= start + child()->nChars &&
           ReplaceInParts(*this, left, right, replacement, selected, update);
}

// Drawing.

TypedColor const& PlacedContentBox::ownBackground() const
{
    static_assert(int(Text3DBoxOption::Background) == InsetBoxOption::Background);
    return metaclass()->indexedOption(InsetBoxOption::Background)->colorValue();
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

bool PlacedContentBox::traverseChildren(int x, int y, int position, TraverseData& data)
{
    const int start = position + type().charactersBefore;
    if (!isShown || !data.concerns(start, start + child()->nChars))
        return false;
    pushTransform(*data.world, {x, y});
    const bool isStopped = data.visit(*child(), 0, 0, start);
    data.world->popFrame();
    return isStopped;
}

bool PlacedContentBox::drawFunc(int x, int y, int position, DrawData& data)
{
    if (!isShown || isHidden())
        return false;
    NGraphics& graphics = data.graphics;
    const TypedColor behind = background();
    data.world->pushFrameTransform();
    graphics.gsave();
    if (behind.isColor() || isCut()) {
        NRect rect = FloatRectToNRect(frameRect());
        data.world->pushTransform(toGraphic);
        if (behind.isColor()) {
            graphics.setOpacity(behind.opacity / double(OpaqueColor));
            graphics.setForeground(TypedColorToRGBColor(behind));
            graphics.paintRect(rect);
            graphics.setOpacity(1);
        }
        InsetNRect(rect, -FixCoordsPerPoint, -FixCoordsPerPoint);
        if (isCut()) {
            data.world->pushBaseTransform();
            data.world->clipToRect(rect);
            data.world->popFrameTransform();
        }
        data.world->popFrame();
    }
    traverseChildren(x, y, position, data);
    graphics.grestore();
    data.world->popFrameTransform();
    return false;
}
