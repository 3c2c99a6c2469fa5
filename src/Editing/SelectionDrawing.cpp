#include "Editing/SelectionDrawing.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/CellServices.h"
#include "Drawing/Graphics.h"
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
    return !box || (box->resolvedStyle && GetCellStyleBool(box->resolvedStyle, StyleOption::ShowSelection));
}

// With a pixel of room on every side.
Rect grownToPixels(Rect rect)
{
    InsetRect(rect, -FixCoordsPerPoint, -FixCoordsPerPoint);
    return {FloorToPoint(rect.left), FloorToPoint(rect.top), CeilToPoint(rect.right),
            CeilToPoint(rect.bottom)};
}

void invalidate(Selection const& selection, Rect const& rect)
{
    if (rect.left < rect.right && rect.top < rect.bottom)
        GetCellServices().invalidateRect(selection.place, rect);
}

Rect onScreen(Selection const& selection, Rect const& rect)
{
    Rect mapped;
    Transform2D::mapRect(mapped, selection.baseTransform, rect);
    return mapped;
}

void redrawCell(Selection& selection)
{
    if (selection.root && selection.root->is(BoxTypeNumber::BoxDataBox))
        invalidate(selection, GetCellServices().visibleContentRect(selection.place));
}

}

void SetSelectionShown(Selection& selection, bool isShown)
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
    Rect visible;
    if (IntersectRects(onScreen(selection, selection.screenBounds()),
                       GetCellServices().visibleContentRect(selection.place), visible))
        invalidate(selection, grownToPixels(visible));
}

void HideSelection(Selection& selection)
{
    if (selection.type < SelectNone)
        return;
    if (selection.type != SelectNone && selection.drawSuspend <= 0)
        EraseSelection(selection);
    selection.type = SelectNone;
    selection.goalX = -1;
    selection.motionSide = Selection::NoSide;
    selection.highlightShown = false;
    selection.resolvedStyle = nullptr;
    selection.clearStyleWrappers();
}

void EraseSelection(Selection& selection)
{
    Place const& place = selection.place;
    const PlaceScope scope(place);
    if (selection.isGraphicsSelection()) {
        selection.highlightShown = false;
        redrawCell(selection);
        return;
    }
    selection.caretShown = false;
    if (selection.screenBounds() != InvertedRect)
        invalidate(selection, onScreen(selection, grownToPixels(selection.screenBounds())));
}

bool SelectionIsShown(Selection const& selection)
{
    return selection.type > SelectNone && !selection.highlightSuppressed && selection.highlightShown &&
           selection.drawSuspend <= 0 && isVisible(selection);
}

void DrawSelectionInCell(Graphics& graphics, Selection const& selection)
{
    if (!SelectionIsShown(selection))
        return;
    if (selection.isCaret()) {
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
    std::array<Rect, 3> lines = selection.screenRects;
    if (selection.type < Rectangle3)
        lines[1] = EmptyRect;
    if (selection.type == Rectangle)
        lines[2] = EmptyRect;
    Box const* const around = selection.enclosingBox();
    CellStyle const* const style =
        around && around->resolvedStyle ? around->resolvedStyle : selection.root->resolvedStyle;
    PaintHighlight(graphics, lines, style->font, selection.activeHighlight);
    graphics.grestore();
}

Rect RectDifference(Rect const& a, Rect const& b)
{
    if (a == b)
        return InvertedRect;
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
    Rect both = a;
    both.unionWith(b);
    return both;
}

void InvalidateSelectionDifference(Selection& before, Selection& after)
{
    CheckThat(before.place.cell == after.place.cell);
    if ((before.drawSuspend > 0 && after.drawSuspend > 0) || !isVisible(before))
        return;
    const bool isHighlight = before.type == after.type && before.type >= Rectangle &&
                             before.baseTransform.isIdentity() && after.baseTransform.isIdentity();
    if (!isHighlight) {
        HideSelection(before);
        SetSelectionShown(after);
        return;
    }
    constexpr bool isUsed[3][3] = {{true, false, false}, {true, false, true}, {true, true, true}};
    Rect changed = InvertedRect;
    if (after.type <= Rectangle3)
        for (std::size_t i = 0; i < 3; ++i)
            if (isUsed[after.type - Rectangle][i])
                changed.unionWith(RectDifference(before.screenRects[i], after.screenRects[i]));
    if (changed != InvertedRect)
        invalidate(after, grownToPixels(changed));
    after.highlightShown = true;
}
