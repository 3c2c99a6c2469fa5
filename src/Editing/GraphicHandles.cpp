#include "Editing/GraphicHandles.h"

#include "Boxes/BoxTree.h"
#include "Boxes/CoordinateFrames.h"
#include "Drawing/Graphics.h"
#include "Editing/Selection.h"

namespace {

constexpr RectHandle Handles[] = {RectHandle::LeftTop,     RectHandle::LeftBottom, RectHandle::RightTop,
                                  RectHandle::RightBottom, RectHandle::Left,       RectHandle::Right,
                                  RectHandle::Top,         RectHandle::Bottom};

// They lie within the rectangle, so that nothing around it hides them.
Rect rectOfHandle(Rect rect, RectHandle handle)
{
    constexpr FixCoord half = 3 * FixCoordsPerPoint;
    InsetRect(rect, half, half);
    const auto [x, y] = RectHandlePoint(rect, int(handle));
    return {x - half, y - half, x + half, y + half};
}

}

Box* SelectedGraphic(Selection const& selection)
{
    if (selection.segmentCount() != 1 || !selection.isRange() || !selection.box)
        return nullptr;
    // What puts a graphic among letters has a place of its own on both sides.
    const auto isAround = [](Box const& box) { return box.is(BoxTypeNumber::InlineGraphicBox); };
    Box* box = selection.box;
    while (!box->isGraphicsRoot() && box->childCount() == 1 && box->child(0) &&
           (box->child(0)->characterCount == box->characterCount || isAround(*box)))
        box = box->child(0);
    if (!box->isGraphicsRoot())
        return nullptr;
    const int selected = selection.right() - selection.left();
    const bool isWithPlace = box->parent && isAround(*box->parent) && selected == box->parent->characterCount;
    return isWithPlace || selected == box->characterCount ? box : nullptr;
}

Rect RectOfBox(Box const& box)
{
    CoordinateFrames frames;
    const Point place = BoxComputeRootOffset(&box, frames);
    const Rect rect = box.boundingRect(place.x, place.y);
    return frames.keepsPlaces() ? rect : frames.rectToDrawing(rect);
}

std::optional<RectHandle> HandleAt(Rect const& rect, Point point)
{
    for (const RectHandle handle : Handles) {
        Rect around = rectOfHandle(rect, handle);
        InsetRect(around, -2 * FixCoordsPerPoint, -2 * FixCoordsPerPoint);
        if (around.contains(point))
            return handle;
    }
    return std::nullopt;
}

void PaintHandles(Graphics& graphics, Rect const& rect)
{
    for (const RectHandle handle : Handles)
        graphics.invertRect(rectOfHandle(rect, handle));
}
