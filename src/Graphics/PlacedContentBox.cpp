#include "Graphics/PlacedContentBox.h"

#include "Boxes/DrawingWorld.h"
#include "Boxes/FormatInfo.h"
#include "Boxes/PointToSelectionInfo.h"
#include "Boxes/Traversal.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/NGraphics.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"

#include <algorithm>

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

void PlacedContentBox::takePageColor(FormatInfo const& info)
{
    pageColor = info.handed.backgroundColor;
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

TypedColor PlacedContentBox::background() const
{
    constexpr int option = 2; // of every such type
    TypedColor const& color = metaclass()->indexedOption(option)->colorValue();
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
