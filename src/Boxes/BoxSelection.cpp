// How a selection respects the structure of boxes.
#include "Boxes/BoxKinds.h"
#include "Boxes/BoxQueries.h"
#include "Editing/CaretPlacement.h"
#include "Editing/Selection.h"
#include "Options/CellStyle.h"

namespace {

struct Ends
{
    Ends(Selection const& selection, int position, Box const& box)
        : first(selection.segments.first()), last(selection.segments.last()), start(position),
          end(position + box.characterCount), isOneSegment(selection.segmentCount() == 1)
    {}

    bool isCaret() const { return first == last; }
    bool isOutside() const { return last < start || first > end; }
    bool isWhole() const { return isOneSegment && first == start && last == end; }
    bool isCaretBeside() const { return isCaret() && (first == start || first == end); }

    int first, last, start, end;
    bool isOneSegment;
};

}

bool Box::adjustSelection(Selection& selection, int position) const
{
    const Ends ends(selection, position, *this);
    if (ends.isOutside()) {
        selection.type = Outside;
        return false;
    }
    if (ends.last == ends.start || ends.first == ends.end ||
        selection.segments.contains(ends.start, ends.end))
        return true;
    if (is(BoxFlag::SelectedWhole) || selection.selectsStructures) {
        const bool crossesStart =
            ends.first < ends.start || (ends.first == ends.start && type().charactersBefore > 0);
        const bool crossesEnd = ends.last > ends.end || (ends.last == ends.end && type().charactersAfter > 0);
        if (crossesStart || crossesEnd) {
            if (!ends.isCaret())
                selection.includeRange(ends.start, ends.end);
            return true;
        }
    }

    const SpanningChildren in = childrenSpanningRange(ends.first, ends.last, position);
    if (in.first >= 0 && in.first == in.last) {
        if (child(in.first)->adjustSelection(selection, in.firstRange.start))
            return true;
        if (!ends.isOneSegment) {
            selection.isChanged = true;
            return true;
        }
    } else if ((in.first < 0 && in.last > 0) || (in.first >= 0 && in.last < 0 && childCount() > 1)) {
        selection.includeRange(ends.start, ends.end);
        return true;
    } else if (in.first < 0 && in.last == 0 && is(BoxFlag::SubSuperscript)) {
        return child(0)->adjustSelection(selection, in.lastRange.start);
    }
    selection.segments.set(ends.start, ends.end);
    return true;
}

bool Box::selectionAllowed(Selection const& selection, int position) const
{
    const Ends ends(selection, position, *this);
    if (ends.isOutside())
        return false;
    const bool isFree = IsFreelySelectable(resolvedStyle);
    if (ends.isWhole() || ends.isCaretBeside())
        return isFree;
    const SpanningChildren in = childrenSpanningRange(ends.first, ends.last, position);
    if (in.first >= 0 && in.first == in.last) {
        const auto isEdge = [&](int place) {
            return place == in.firstRange.start || place == in.firstRange.end();
        };
        return (isFree && isEdge(ends.first) && isEdge(ends.last)) ||
               child(in.first)->selectionAllowed(selection, in.firstRange.start);
    }
    return isFree && (in.first < 0 || child(in.first)->selectionAllowed(selection, in.firstRange.start)) &&
           (in.last < 0 || child(in.last)->selectionAllowed(selection, in.lastRange.start));
}

namespace {

// Wrappers spread over what is typed in them, but not into other boxes: there it has their style anyway.
void leaveStyleWrappers(Selection& selection, Box const& box)
{
    if (!box.is(BoxFlag::PassThrough) && !box.is(BoxFlag::Row))
        selection.clearStyleWrappers();
}

}

void Box::computeSelectionParameters(Selection& selection, int position, FixCoord x, FixCoord y) const
{
    if (selection.addBoxToShownRectIfSelected(*this, position, x, y))
        return;
    const Ends ends(selection, position, *this);
    const SpanningChildren in = childrenSpanningRange(ends.first, ends.last, position);
    if (in.first >= 0 && in.first == in.last) {
        const Point place = pointOffsetToChild(in.first);
        leaveStyleWrappers(selection, *this);
        selection.resolvedStyle = resolvedStyle;
        selection.attachRight = ends.isCaret() && ends.first == in.firstRange.start;
        child(in.first)->computeSelectionParameters(selection, in.firstRange.start, x + place.x, y + place.y);
        return;
    }
    if (ends.isCaretBeside()) {
        PlaceCaretBeside(selection, *this, position, x, y);
        return;
    }
    selection.segments.set(ends.start, ends.end);
    selection.addBoundingBoxToShownRect(*this, x, y);
}

bool SingleChildBox::adjustSelection(Selection& selection, int position) const
{
    return child() ? child()->adjustSelection(selection, position + characterOffsetToChild(0)) : true;
}

bool SingleChildBox::selectionAllowed(Selection const& selection, int position) const
{
    const Ends ends(selection, position, *this);
    if ((ends.isWhole() || ends.isCaretBeside()) && IsFreelySelectable(resolvedStyle))
        return true;
    return child() && child()->selectionAllowed(selection, position + characterOffsetToChild(0));
}

void SingleChildBox::computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                                FixCoord y) const
{
    if (!child())
        return;
    const Point place = pointOffsetToChild(0);
    leaveStyleWrappers(selection, *this);
    selection.resolvedStyle = child()->resolvedStyle;
    child()->computeSelectionParameters(selection, position + characterOffsetToChild(0), x + place.x,
                                        y + place.y);
}

bool IsolationBox::adjustSelection(Selection& selection, int position) const
{
    if (!Box::adjustSelection(selection, position))
        return false;
    const int inside = position + type().charactersBefore;
    const int end = position + characterCount;
    if (selectsWithContents() && selection.segmentCount() == 1 && selection.left() == inside &&
        selection.right() == end - type().charactersAfter)
        selection.segments.set(position, end);
    return true;
}

bool IsolationBox::selectionAllowed(Selection const& selection, int position) const
{
    const Ends ends(selection, position, *this);
    if (ends.isOutside())
        return false;
    if (ends.isWhole() || ends.isCaretBeside())
        return IsFreelySelectable(resolvedStyle);
    const int inside = position + type().charactersBefore;
    return child() && selection.segments.isWithin(inside, ends.end - type().charactersAfter) &&
           child()->selectionAllowed(selection, inside);
}

void IsolationBox::computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                              FixCoord y) const
{
    Box::computeSelectionParameters(selection, position, x, y);
}

bool LeafBox::adjustSelection(Selection& selection, int position) const
{
    const Ends ends(selection, position, *this);
    if (ends.isOutside()) {
        selection.type = Outside;
        return false;
    }
    const bool isInside = ends.first > ends.start && ends.last < ends.end;
    const bool isTakenWhole = is(BoxFlag::SelectedWhole) || selection.selectsStructures;
    const bool isBeside = ends.last == ends.start || ends.first == ends.end;
    if (!isInside && !isBeside && !ends.isCaret() && isTakenWhole)
        selection.includeRange(ends.start, ends.end);
    return true;
}

bool LeafBox::selectionAllowed(Selection const&, int) const
{
    return IsFreelySelectable(resolvedStyle);
}
