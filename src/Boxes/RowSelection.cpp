// Walks over rows by place, and selections in them.
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/TokenDisplay.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Editing/Selection.h"
#include "Editing/SelectionPainting.h"
#include "Expressions/LexicalClass.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"

#include <algorithm>

bool RowBox::traverseChildren(int x, int y, int position, PlaceWalk& data)
{
    const std::optional<Rect> clip = data.reachIn(*this);
    const LineCursor firstLine = data.line;
    LexicalSpacing spacing(kind, resolvedStyle);
    bool isStopped = false;
    for (BoxSlot& slot : children()) {
        Box& child = *slot;
        x += spacing.before(child);
        const int end = position + child.characterCount;
        data.line.advanceTo(position, x, y);
        if (clip && data.line.isBelow(*clip))
            break;
        const bool isHidden = clip && data.line.holds(end) &&
                              (x + child.width < clip->left || x >= clip->right || data.line.isAbove(*clip));
        isStopped = !isHidden && data.concerns(position, end) && data.visit(child, x, y, position);
        if (isStopped)
            break;
        x += child.width;
        position = end;
    }
    data.line = firstLine;
    return isStopped;
}

bool RowBox::adjustSelection(Selection& selection, int position) const
{
    const int first = selection.segments.first(), last = selection.segments.last();
    const int end = position + characterCount;
    if (last < position || first > end) {
        selection.type = Outside;
        return false;
    }
    if (last == position || first == end)
        return true;
    if (selection.selectsStructures && (first < position || last > end)) {
        if (first != last)
            selection.includeRange(position, end);
        return true;
    }
    const SpanningChildren in = childrenSpanningRange(first, last, position);
    if (in.first >= 0 && in.first == in.last)
        return child(in.first)->adjustSelection(selection, in.firstRange.start) || true;
    if (in.first >= 0)
        child(in.first)->adjustSelection(selection, in.firstRange.start);
    if (in.last >= 0)
        child(in.last)->adjustSelection(selection, in.lastRange.start);
    if (first == last)
        return true;
    // An end within an inserted token moves to its edge.
    const int left = in.first >= 0 && BoxIsInsertedToken(child(in.first)) ? in.firstRange.start : first;
    const int right = in.last >= 0 && BoxIsInsertedToken(child(in.last)) ? in.lastRange.end() : last;
    if (left != first || right != last) {
        selection.includeRange(std::min(left, first), std::max(right, last));
        selection.isChanged = true;
    }
    return true;
}

bool RowBox::selectionAllowed(Selection const& selection, int position) const
{
    const int first = selection.segments.first(), last = selection.segments.last();
    const bool isFree = IsFreelySelectable(resolvedStyle);
    if (selection.segmentCount() == 1 && first == position && last == position + characterCount)
        return isFree;
    const SpanningChildren in = childrenSpanningRange(first, last, position);
    const auto allows = [&](int index, CharacterRange const& range) {
        return index < 0 || child(index)->selectionAllowed(selection, range.start);
    };
    const bool isCaretAtEdge =
        first == last && in.first >= 0 && (first == in.firstRange.start || first == in.firstRange.end());
    if (isCaretAtEdge) {
        const int next = in.first + (first == in.firstRange.end() ? 1 : -1);
        const int nextStart =
            first == in.firstRange.end() ? first : first - (child(next) ? child(next)->characterCount : 0);
        return isFree || allows(in.first, in.firstRange) ||
               (child(next) && child(next)->selectionAllowed(selection, nextStart));
    }
    if (in.first >= 0 && in.first == in.last)
        return allows(in.first, in.firstRange);
    const bool isFirstWhole = first == in.firstRange.start, isLastWhole = last == in.lastRange.end();
    return isFree && (isFirstWhole || allows(in.first, in.firstRange)) &&
           (isLastWhole || allows(in.last, in.lastRange));
}

void RowBox::computeSelectionParameters(Selection& selection, int position, FixCoord x, FixCoord y) const
{
    const int first = selection.segments.first(), last = selection.segments.last();
    if (last < position || first > position + characterCount ||
        selection.addBoxToShownRectIfSelected(*this, position, x, y))
        return;
    std::vector<ChildOffsets> places(children().size());
    childOffsets(places);
    const auto compute = [&](int index) {
        ChildOffsets const& place = places[std::size_t(index)];
        child(index)->computeSelectionParameters(selection, position + place.characters, x + place.point.x,
                                                 y + place.point.y);
    };

    const SpanningChildren in = childrenSpanningRange(first, last, position);
    const int begin = std::max(in.first, 0), end = in.last < 0 ? childCount() - 1 : in.last;
    if (first != last) {
        for (int i = begin; i <= end; ++i)
            compute(i);
        if (begin != end)
            selection.type = Rectangle;
        return;
    }
    // Between two children the caret is as high as the one before it, or the one behind it where that one
    // takes no caret.
    const bool isAtEnd =
        first == position + places[std::size_t(begin)].characters + child(begin)->characterCount;
    const bool goesBehind =
        isAtEnd && begin + 1 < childCount() &&
        (selection.motionSide == Selection::BeforeBox ||
         !child(begin)->selectionAllowed(selection, position + places[std::size_t(begin)].characters));
    compute(goesBehind ? begin + 1 : begin);
    if (!isAtEnd || begin + 1 >= childCount())
        return;
    int next = begin + 1;
    while (next + 1 < childCount() && BoxIsInsertedToken(child(next)))
        ++next;
    const FixCoord gapStart = x + places[std::size_t(begin)].point.x + child(begin)->width;
    const FixCoord middle = (gapStart + x + places[std::size_t(next)].point.x) / 2;
    selection.shownRect.left = middle - CaretDistance;
    selection.shownRect.right = middle + CaretDistance;
    selection.caretPoint.x = middle;
}

bool FindCharacterX(Box const& box, Unicode character, FixCoord& x)
{
    Box const* content = StripPassThroughBoxes(&box);
    if (content->is(BoxTypeNumber::NumberBox) && content->child(0))
        content = content->child(0);
    if (content->is(BoxFlag::Scripts) && content->child(0))
        return FindCharacterX(*content->child(0), character, x);
    if (content->is(BoxFlag::Row)) {
        auto const& row = static_cast<RowBox const&>(*content);
        int start = 0;
        for (BoxSlot const& child : row.children()) {
            if (FindCharacterX(*child, character, x)) {
                x += XOffsetOfCharacter(row, start);
                return true;
            }
            start += child->characterCount;
        }
        return false;
    }
    const std::u16string_view text = content->characters();
    const std::size_t place = text.find(character);
    if (!content->is(BoxTypeNumber::BasicBox) || place == text.npos)
        return false;
    // As it is shown: blocks of digits take more room than they are written with.
    x = content->resolvedStyle
            ? TokenDisplay(static_cast<BasicBox const&>(*content)).extent(0, int(place)).width()
            : GetWidthOfString(GetDefaultFont(), text.substr(0, place));
    return true;
}
