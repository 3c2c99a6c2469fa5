#include "Editing/Selecting/MouseSelection.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Boxes/HitTest.h"
#include "Editing/Actions/ActionSteps.h"
#include "Editing/Selecting/StructureSelection.h"
#include "Editing/SelectionDrawing.h"
#include "Foundation/Temporarily.h"
#include "Options/CellStyle.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace {

// A hand that clicks is not quite still.
constexpr FixCoord DragDistance = 3 * FixCoordsPerPoint;

bool hasMovedBy(Point from, Point to, FixCoord distance)
{
    return std::abs(from.x - to.x) >= distance || std::abs(from.y - to.y) >= distance;
}

// What the boxes answer to the point, in place of what was selected. Without clicks no graphic opens.
Selection selectionAt(Selection const& before, Point point, int clickCount = 0, bool* entersElement = nullptr)
{
    Selection hit = before;
    hit.clearStyleWrappers();
    hit.setCaret(0);
    hit.type = SelectNone;
    hit.goalX = -1;
    hit.motionSide = Selection::NoSide;
    hit.sideOfLine = Selection::NoLineSide;
    HitTest info(point, hit.root);
    info.selected = clickCount > 0 && IsUsable(before) ? &before : nullptr;
    info.clickCount = clickCount;
    hit.root->selectAtPoint(point, 0, hit, info);
    if (entersElement)
        *entersElement = info.entersElement;
    return hit;
}

bool holdsDrags(Box const& box)
{
    return box.parent && (box.is(BoxTypeNumber::BoxDataBox) || box.is(BoxTypeNumber::GridBox) ||
                          box.is(BoxFlag::InputField) || box.isGraphicsRoot());
}

Box const* holderOfDrags(Box& root, SelectionSegment const& anchor)
{
    const SelectionSegments segments(anchor.left, anchor.right);
    for (Box const* box = SelectedBoxForRange(root, anchor.left, anchor.right); box; box = box->parent) {
        if (box->resolvedStyle && !IsFreelySelectable(box->resolvedStyle))
            return nullptr;
        const int start = box->characterOffsetInAncestor(&root);
        if (holdsDrags(*box) && segments.isStrictlyWithin(start, start + box->characterCount))
            return box;
    }
    return nullptr;
}

}

MouseSelection::MouseSelection(Selection& selection, Point point, int clickCount, bool isExtending)
    : selection(selection), lastPoint(point)
{
    if (isExtending && IsUsable(selection) && toggleElement(point))
        return;
    if (isExtending && IsUsable(selection)) {
        const Selection hit = selectionAt(selection, point);
        const int fixed = hit.left() < selection.left() ? selection.last() : selection.left();
        anchor = {fixed, fixed};
        beginDrag(point);
        selectTo(point);
        return;
    }
    if (clickCount > 1 && IsUsable(selection) && !selection.clicksReplace)
        clickAgain(point, clickCount);
    else
        click(point);
    anchor = {selection.left(), selection.last()};
    takesStructures = clickCount > 1;
}

void MouseSelection::click(Point point)
{
    Selection hit = selectionAt(selection, point, 1);
    hit.restructureAndCompute(RetryNearest);
    take(std::move(hit));
}

void MouseSelection::take(Selection hit)
{
    if (!IsUsable(hit))
        return;
    HideSelection(selection);
    selection = std::move(hit);
    SetSelectionShown(selection);
}

// Adds it to those that are selected, or takes it away. False where none is.
bool MouseSelection::toggleElement(Point point)
{
    Selection hit = selectionAt(selection, point, 1);
    hit.restructureAndCompute(RetryNearest);
    if (!hit.isInsideGraphics())
        return false;
    if (selection.isInsideGraphics()) {
        Selection together = selection;
        together.toggleWith(hit);
        if (together.segmentCount() == 0)
            together.selectBox(hit.enclosingGraphicsBox(), false);
        else
            together.restructureAndCompute(RetryNearest);
        hit = std::move(together);
    }
    take(std::move(hit));
    return true;
}

void MouseSelection::clickAgain(Point point, int clickCount)
{
    bool entersElement = false;
    Selection hit = selectionAt(selection, point, clickCount, &entersElement);
    hit.restructureAndCompute(RetryNearest);
    if (entersElement || hit.isInsideGraphics())
        return take(std::move(hit));
    if (!selection.segments.contains(hit.left(), hit.last()))
        click(point);
    selection.normalizeCaret(CursorRight, false);
    selection.computeSelectedBox();
    ExpandToStructure(selection);
}

void MouseSelection::beginDrag(Point point)
{
    isDragging = true;
    lastPoint = point;
    Box const* const holder = holderOfDrags(*selection.root, anchor);
    if (!holder)
        return;
    CoordinateFrames frames;
    const Point place = BoxComputeRootOffset(holder, frames);
    area = holder->boundingRect(place.x, place.y);
    InsetRect(area, FixCoordsPerPoint, FixCoordsPerPoint);
    areaTransform = frames.frame().device;
}

void MouseSelection::dragTo(Point point)
{
    if (!hasMovedBy(lastPoint, point, isDragging ? 1 : DragDistance))
        return;
    if (!isDragging)
        beginDrag(point);
    lastPoint = point;
    selectTo(point);
}

Point MouseSelection::confined(Point point) const
{
    if (area == LargeRect)
        return point;
    const Point inside = areaTransform.inverseMapFixPoint(point);
    return areaTransform.mapFixPoint({std::clamp(inside.x, area.left, std::max(area.left, area.right)),
                                      std::clamp(inside.y, area.top, std::max(area.top, area.bottom))});
}

void MouseSelection::selectTo(Point point)
{
    Selection next = selectionAt(selection, confined(point));
    if (next.segmentCount() == 0 || next.left() < 0)
        return;
    next.normalizeCaret(CursorRight, false);
    int left = next.left(), right = next.last();
    RetryAction retry = left < anchor.left ? RetryExtendBack : RetryExtendForward;
    const bool isAround = left < anchor.left && right > anchor.right;
    if (isAround && next.motionSide == Selection::BehindBox)
        left = anchor.left;
    else if (left < anchor.left)
        right = anchor.right;
    else
        left = anchor.left;
    if (takesStructures) {
        left = std::min(left, anchor.left);
        right = std::max(right, anchor.right);
    }

    if (left == right) {
        next.setCaret(left);
        retry = RetryNearest;
    } else {
        next.setRange(left, right);
        next.movingEnd = left < anchor.left ? Selection::MovingEnd::Left : Selection::MovingEnd::Right;
    }
    {
        using WholeStructures = Selection::WholeStructures;
        const Temporarily taken(next.wholeStructures,
                                takesStructures ? WholeStructures::On : next.wholeStructures);
        next.restructureAndCompute(retry);
    }
    if (next.type <= SelectNone || next.sameAs(selection))
        return;
    InvalidateSelectionDifference(selection, next);
    selection = std::move(next);
}
