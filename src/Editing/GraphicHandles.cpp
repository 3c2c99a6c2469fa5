#include "Editing/GraphicHandles.h"

#include "Boxes/BoxTree.h"
#include "Boxes/DrawingWorld.h"
#include "Drawing/NGraphics.h"
#include "Editing/Selection.h"

namespace {

constexpr RectHandle Handles[] = {RectHandle::LeftTop,     RectHandle::LeftBottom, RectHandle::RightTop,
                                  RectHandle::RightBottom, RectHandle::Left,       RectHandle::Right,
                                  RectHandle::Top,         RectHandle::Bottom};

// They lie within the rectangle, so that nothing around it hides them.
NRect rectOfHandle(NRect rect, RectHandle handle)
{
    constexpr FixCoord half = 3 * FixCoordsPerPoint;
    InsetNRect(rect, half, half);
    const auto [x, y] = RectHandlePoint(rect, int(handle));
    return {x - half, y - half, x + half, y + half};
}

}

Box* SelectedGraphic(Selection const& selection)
{
    if (selection.nSegments() != 1 || !selection.isRange() || !selection.box)
        return nullptr;
    // What puts a graphic among letters has a place of its own on both sides.
    const auto isAround = [](Box const& box) { return box.is(BoxTypeNumber::InlineGraphicBox); };
    Box* box = selection.box;
    while (!box->isGraphicsRoot() && box->childCount() == 1 && box->child(0) &&
           (box->child(0)->nChars == box->nChars || isAround(*box)))
        box = box->child(0);
    if (!box->isGraphicsRoot())
        return nullptr;
    const int selected = selection.right() - selection.left();
    const bool isWithPlace = box->parent && isAround(*box->parent) && selected == box->parent->nChars;
    return isWithPlace || selected == box->nChars ? box : nullptr;
}

NRect RectOfBox(Box const& box)
{
    DrawingWorld world;
    const NPoint place = BoxComputeRootOffset(&box, world);
    const NRect rect = box.boundingRect(place.x, place.y);
    return world.keepsPlaces() ? rect : world.RectToScreen(rect);
}

std::optional<RectHandle> HandleAt(NRect const& rect, NPoint point)
{
    for (const RectHandle handle : Handles) {
        NRect around = rectOfHandle(rect, handle);
        InsetNRect(around, -2 * FixCoordsPerPoint, -2 * FixCoordsPerPoint);
        if (around.contains(point))
            return handle;
    }
    return std::nullopt;
}

void PaintHandles(NGraphics& graphics, NRect const& rect)
{
    for (const RectHandle handle : Handles)
        graphics.invertRect(rectOfHandle(rect, handle));
}
