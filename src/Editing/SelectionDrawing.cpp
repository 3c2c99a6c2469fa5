#include "Editing/SelectionDrawing.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/CellServices.h"
#include "Drawing/NGraphics.h"
#include "Editing/GraphicHandles.h"
#include "Editing/Selection.h"
#include "Editing/SelectionPainting.h"
#include "Foundation/Assertions.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

namespace {

bool isVisible(Selection const& selection)
{
    Box const* const box = selection.box;
    return !box || (box->cstyle && GetCellStyleBool(box->cstyle, CellStyleCommand::ShowSelection));
}

// With a pixel of room on every side.
NRect grownToPixels(NRect rect)
{
    InsetNRect(rect, -FixCoordsPerPoint, -FixCoordsPerPoint);
    return {FloorToPoint(rect.left), FloorToPoint(rect.top), CeilToPoint(rect.right),
            CeilToPoint(rect.bottom)};
}

void invalidate(Selection const& selection, NRect const& rect)
{
    if (rect.left < rect.right && rect.top < rect.bottom)
        GetCellServices().invalidateRect(selection.place, rect);
}

NRect onScreen(Selection const& selection, NRect const& rect)
{
    NRect mapped;
    Transform2D::mapRect(mapped, selection.baseTransform, rect);
    return mapped;
}

void redrawCell(Selection& selection)
{
    if (selection.root && selection.root->is(BoxTypeNumber::BoxDataBox))
        invalidate(selection, GetCellServices().visibleContentRect(selection.place));
}

}

void SelectionShow(Selection& selection, bool isShown)
{
    if (selection.type <= SelectNone || selection.highlightSuppressed)
        return;
    selection.highlightShown = isShown;
    // A caret that has moved is seen at once, however it blinks.
    selection.caretShown = isShown;
    if (selection.drawSuspend > 0 || !isVisible(selection))
        return;
    if (selection.isGraphicsSelection()) {
        redrawCell(selection);
        return;
    }
    NRect visible;
    if (SectNRect(onScreen(selection, selection.screenBounds()),
                  GetCellServices().visibleContentRect(selection.place), visible))
        invalidate(selection, grownToPixels(visible));
}

void SelectionHide(Selection& selection)
{
    if (selection.type < SelectNone)
        return;
    if (selection.type != SelectNone && selection.drawSuspend <= 0)
        SelectionErase(selection);
    selection.type = SelectNone;
    selection.goalX = -1;
    selection.motionSide = Selection::NoSide;
    selection.highlightShown = false;
    selection.cstyle = nullptr;
    selection.clearStyleWrappers();
}

void SelectionErase(Selection& selection)
{
    Place const& place = selection.place;
    const PlaceScope scope(place);
    if (selection.isGraphicsSelection()) {
        selection.highlightShown = false;
        redrawCell(selection);
        return;
    }
    selection.caretShown = false;
    if (selection.screenBounds() != InvertedNRect)
        invalidate(selection, onScreen(selection, grownToPixels(selection.screenBounds())));
}

bool SelectionIsShown(Selection const& selection)
{
    return selection.type > SelectNone && !selection.highlightSuppressed && selection.highlightShown &&
           selection.drawSuspend <= 0 && isVisible(selection);
}

void SelectionDrawInCell(NGraphics& graphics, Selection const& selection)
{
    if (!SelectionIsShown(selection))
        return;
    if (selection.isCursor()) {
        if (selection.activeHighlight && selection.caretShown)
            selection.drawCaret(graphics);
        return;
    }
    if (Box const* const graphic = SelectedGraphic(selection))
        PaintHandles(graphics, RectOfBox(*graphic));
    if (selection.type < Rectangle || selection.type > Rectangle3)
        return;

    graphics.gsave();
    if (Box const* const field = selection.parentInputField())
        graphics.clipToRect(RectOfBox(*field), true);
    graphics.concatTransform(selection.baseTransform);
    std::array<NRect, 3> lines = selection.screenRects;
    if (selection.type < Rectangle3)
        lines[1] = EmptyRect;
    if (selection.type == Rectangle)
        lines[2] = EmptyRect;
    Box const* const around = selection.enclosingBox();
    sCellStyle const* const style = around && around->cstyle ? around->cstyle : selection.root->cstyle;
    PaintHighlight(graphics, lines, style->font, selection.activeHighlight);
    graphics.grestore();
}

NRect RectDifference(NRect const& a, NRect const& b)
{
    if (a == b)
        return InvertedNRect;
    const auto strip = [](FixCoord one, FixCoord other) {
        return std::pair(std::min(one, other), std::max(one, other));
    };
    if (a.left == b.left && a.right == b.right && (a.top == b.top) != (a.bottom == b.bottom)) {
        const auto [top, bottom] = a.top == b.top ? strip(a.bottom, b.bottom) : strip(a.top, b.top);
        return {a.left, top, a.right, bottom};
    }
    if (a.top == b.top && a.bottom == b.bottom && (a.left == b.left) != (a.right == b.right)) {
        const auto [left, right] = a.left == b.left ? strip(a.right, b.right) : strip(a.left, b.left);
        return {left, a.top, right, a.bottom};
    }
    NRect both = a;
    both.unionWith(b);
    return both;
}

void SelectionDrawDifference(Selection& before, Selection& after)
{
    FEAssert(before.place.cell == after.place.cell);
    if ((before.drawSuspend > 0 && after.drawSuspend > 0) || !isVisible(before))
        return;
    const bool isHighlight = before.type == after.type && before.type >= Rectangle &&
                             before.baseTransform.isIdentity() && after.baseTransform.isIdentity();
    if (!isHighlight) {
        SelectionHide(before);
        SelectionShow(after);
        return;
    }
    constexpr bool isUsed[3][3] = {{true, false, false}, {true, false, true}, {true, true, true}};
    NRect changed = InvertedNRect;
    if (after.type <= Rectangle3)
        for (std::size_t i = 0; i < 3; ++i)
            if (isUsed[after.type - Rectangle][i])
                changed.unionWith(RectDifference(before.screenRects[i], after.screenRects[i]));
    if (changed != InvertedNRect)
        invalidate(after, grownToPixels(changed));
    after.highlightShown = true;
}
