// A selection in a grid lies within one item, or takes in a rectangular block of whole items. The segment of
// a block goes from its first item to its last, so items beside the block may lie in the segment too.
#include "Boxes/BoxQueries.h"
#include "Editing/CaretPlacement.h"
#include "Editing/Selection.h"
#include "Layout/Grids/GridBox.h"

#include <algorithm>

namespace {

void selectWhole(Selection& selection, int position, GridBox const& grid)
{
    selection.segments.set(position, position + grid.characterCount);
}

}

GridBlock GridBox::blockOf(int firstItem, int lastItem) const
{
    const int last = std::max(childCount() - 1, 0);
    const GridPlace a = placeOf(std::clamp(firstItem, 0, last)), b = placeOf(std::clamp(lastItem, 0, last));
    const auto [firstRow, lastRow] = std::minmax(a.row, b.row);
    const auto [firstColumn, lastColumn] = std::minmax(a.column, b.column);
    return {firstRow, lastRow, firstColumn, lastColumn};
}

GridBlock GridBox::selectionBlock(int start, int end) const
{
    const SpanningChildren ends = childrenSpanningRange(start, end, 0);
    return blockOf(std::max(ends.first, 0), ends.last < 0 ? childCount() - 1 : ends.last);
}

void GridBox::selectItems(Selection& selection, int position, GridBlock const& block) const
{
    const int last = indexOf(block.last());
    selection.segments.set(position + characterOffsetToChild(indexOf(block.first())),
                           position + characterOffsetToChild(last) + child(last)->characterCount);
    selection.type = Rectangle;
}

// The block with every item that reaches into it.
GridBlock GridBox::withWholeSpans(GridBlock block) const
{
    for (bool hasGrown = true; hasGrown;) {
        hasGrown = false;
        for (GridBlock const& span : itemSpans.all()) {
            const bool meets = span.firstRow <= block.lastRow && span.lastRow >= block.firstRow &&
                               span.firstColumn <= block.lastColumn && span.lastColumn >= block.firstColumn;
            const GridBlock both = {
                std::min(block.firstRow, span.firstRow), std::max(block.lastRow, span.lastRow),
                std::min(block.firstColumn, span.firstColumn), std::max(block.lastColumn, span.lastColumn)};
            if (meets && both != block) {
                block = both;
                hasGrown = true;
            }
        }
    }
    return block;
}

int GridBox::nextRealItem(int item) const
{
    while (item < childCount() && itemSpans.isCovered(item))
        ++item;
    return item;
}

SpanningChildren GridBox::childrenSpanningRange(int first, int last, int position) const
{
    const auto itemAt = [&](int character, CharacterRange& range) {
        if (character < position + type().charactersBefore || character >= position + characterCount)
            return -1;
        // The last row that begins before the character, then the item in it.
        const auto behind =
            std::ranges::upper_bound(rows(), character - position, {}, &GridRow::firstCharacter);
        int item = std::max(int(behind - rows().begin()) - 1, 0) * columnNumber;
        range = {position + characterOffsetToChild(item), child(item)->characterCount};
        while (range.end() < character && item + 1 < childCount()) {
            ++item;
            range = {range.end() + type().charactersBetween, child(item)->characterCount};
        }
        return item;
    };
    SpanningChildren found;
    found.first = itemAt(first, found.firstRange);
    found.last = itemAt(last, found.lastRange);
    return found;
}

bool GridBox::adjustSelection(Selection& selection, int position) const
{
    const int first = selection.segments.first(), last = selection.segments.last();
    const int end = position + characterCount;
    if (last < position || first > end) {
        selection.type = Outside;
        return false;
    }
    const bool isCaret = first == last;
    if (last == position || first == end || selection.segments.contains(position, end))
        return true;
    if (first <= position || last >= end) {
        if (!isCaret)
            selection.includeRange(position, end);
        return true;
    }

    const SpanningChildren in = childrenSpanningRange(first, last, position);
    if (in.first < 0 || in.last < 0) {
        selectWhole(selection, position, *this);
        return true;
    }
    if (in.first != in.last) {
        const SelectionSegments before = selection.segments;
        selectItems(selection, position, withWholeSpans(blockOf(in.first, in.last)));
        selection.isChanged = selection.isChanged || selection.segments != before;
        return true;
    }
    if (itemSpans.isCovered(in.first)) {
        leaveMarker(selection, position, in.first);
        return true;
    }
    const bool isAtEdge = isCaret && (first == in.firstRange.start || first == in.firstRange.end());
    if (isAtEdge && child(in.first)->isPlaceholder() && selection.retryAction != RetryNone) {
        adjustAtPlaceholder(selection, position, in.first, in.firstRange);
        return true;
    }

    const SelectionSegments before = selection.segments;
    if (child(in.first)->adjustSelection(selection, in.firstRange.start))
        return true;
    if (selection.segments != before)
        selection.isChanged = true;
    else
        selectWhole(selection, position, *this);
    return true;
}

// Nothing can be selected in a place that another item covers.
void GridBox::leaveMarker(Selection& selection, int position, int marker) const
{
    const int owner = indexOf(itemSpans.at(marker)->first());
    const int ownerStart = position + characterOffsetToChild(owner),
              ownerEnd = ownerStart + child(owner)->characterCount;
    selection.isChanged = true;
    if (selection.retryAction == RetryCaretBack) {
        selection.segments.set(ownerEnd, ownerEnd);
    } else if (selection.retryAction == RetryCaretForward) {
        const int next = nextRealItem(marker);
        const int caret =
            next < childCount() ? position + characterOffsetToChild(next) : position + characterCount;
        selection.segments.set(caret, caret);
        selection.isChanged = next < childCount();
    } else {
        selection.segments.set(ownerStart, ownerEnd);
    }
}

// A placeholder is selected whole, by whoever comes to it; the next step leads on to its neighbour.
void GridBox::adjustAtPlaceholder(Selection& selection, int position, int item,
                                  CharacterRange const& range) const
{
    const int caret = selection.segments.first();
    const bool isBack = selection.retryAction == RetryCaretBack;
    const bool isForward = selection.retryAction == RetryCaretForward;
    const bool comesIn = isBack ? caret == range.end() : !isForward || caret == range.start;
    if (comesIn) {
        selection.segments.set(range.start, range.end());
        selection.isChanged = isBack || isForward;
        return;
    }
    const int next = item + (isBack ? -1 : 1);
    const bool isInside = next >= 0 && next < childCount();
    const int place =
        !isInside ? (isBack ? position : position + characterCount)
                  : position + characterOffsetToChild(next) + (isBack ? child(next)->characterCount : 0);
    selection.segments.set(place, place);
    selection.isChanged = isInside;
}

bool GridBox::selectionAllowed(Selection const& selection, int position) const
{
    const int first = selection.segments.first(), last = selection.segments.last();
    const int end = position + characterCount;
    if (last < position || first > end)
        return false;
    const bool isWhole = selection.segmentCount() == 1 && first == position && last == end;
    const bool isCaretBeside = first == last && (first == position || first == end);
    if (isWhole || isCaretBeside)
        return IsFreelySelectable(resolvedStyle);

    const SpanningChildren in = childrenSpanningRange(first, last, position);
    if (in.first < 0 || in.last < 0)
        return false;
    if (in.first != in.last)
        return first == in.firstRange.start && last == in.lastRange.end() &&
               IsFreelySelectable(resolvedStyle);
    Box const& item = *child(in.first);
    if (itemSpans.isCovered(in.first))
        return false;
    const auto isEdge = [&](int place) {
        return place == in.firstRange.start || place == in.firstRange.end();
    };
    return (!item.is(BoxTypeNumber::ItemBox) && isEdge(first) && isEdge(last) &&
            IsFreelySelectable(resolvedStyle)) ||
           item.selectionAllowed(selection, in.firstRange.start);
}

void GridBox::computeSelectionParameters(Selection& selection, int position, FixCoord x, FixCoord y) const
{
    const int first = selection.segments.first(), last = selection.segments.last();
    const int end = position + characterCount;
    if (last < position || first > end || selection.addBoxToShownRectIfSelected(*this, position, x, y))
        return;
    if (first == last && (first == position || first == end)) {
        PlaceCaretBeside(selection, *this, position, x, y);
        return;
    }
    const SpanningChildren in = childrenSpanningRange(first, last, position);
    const GridBlock block = blockOf(std::max(in.first, 0), in.last < 0 ? childCount() - 1 : in.last);
    const int item = indexOf(block.first());
    const Point place = {x + positions[item].x, y + positions[item].y};
    if (in.first == in.last && in.first >= 0) {
        selection.resolvedStyle = resolvedStyle;
        selection.attachRight = first == last && first == in.firstRange.start;
        child(item)->computeSelectionParameters(selection, in.firstRange.start, place.x, place.y);
        return;
    }
    // The whole cells, so that the block is one rectangle.
    selection.addBoundingBoxToShownRect(*child(item), place.x, place.y);
    Rect cells = {columnRecords[block.firstColumn].left, rowRecords[block.firstRow].top,
                  columnRecords[block.lastColumn].right(), rowRecords[block.lastRow].bottom()};
    OffsetRect(cells, x, y);
    selection.addRectToShownRect(cells);
    selection.type = Rectangle;
}
