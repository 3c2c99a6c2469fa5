#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/HitTest.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Editing/Selection.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <vector>

namespace {

// To compare distances. Going up or down counts double.
double pointDistance(Point a, Point b)
{
    const double dx = FixCoordToPoints(b.x - a.x), dy = FixCoordToPoints(b.y - a.y);
    return dx * dx + 2 * dy * dy;
}

double rectDistance(Point point, Rect const& rect)
{
    return pointDistance(point, {std::clamp(point.x, rect.left, std::max(rect.left, rect.right)),
                                 std::clamp(point.y, rect.top, std::max(rect.top, rect.bottom))});
}

// A typeset box takes at least the height of a letter: low punctuation is easier to hit so.
Rect hitRect(Box const& box, Point place)
{
    Rect rect = box.boundingRect();
    if (box.type().ownContext == BoxContext::Typeset && !box.is(BoxTypeNumber::AdjustmentBox)) {
        Font* const font = box.resolvedStyle ? box.resolvedStyle->font : GetDefaultFont();
        rect.top = std::min(rect.top, -GetFontMetrics(font).lowercaseAscenderHeight);
        rect.bottom = std::max(rect.bottom, 0);
    }
    OffsetRect(rect, place.x, place.y);
    return rect;
}

void selectRange(Selection& selection, SelectionType type, int start, int end,
                 Selection::CaretSide side = Selection::NoSide)
{
    selection.type = type;
    selection.segments.set(start, end);
    selection.motionSide = side;
}

}

bool IsFreelySelectable(CellStyle const* style)
{
    return style && GetCellStyleBool(style, StyleOption::Selectable) &&
           !GetCellStyleBool(style, StyleOption::Active) && !GetCellStyleBool(style, StyleOption::Deployed);
}

Rect Box::boundingRect(FixCoord x, FixCoord y) const
{
    return {x, y - ascent, x + width, y + descent};
}

bool Box::containsPoint(Point point, FixCoord margin) const
{
    return point.x >= -margin && point.x <= width + margin && point.y >= -ascent - margin &&
           point.y <= descent + margin;
}

void Box::shiftBaseline(FixCoord amount)
{
    const auto [least, most] = std::minmax({-ascent, descent});
    amount = std::clamp(amount, least, most);
    ascent += amount;
    descent -= amount;
}

int Box::closestChild(Point point, ChildOffsets& place) const
{
    const std::span<BoxSlot const> slots = children();
    std::vector<ChildOffsets> offsets(slots.size());
    childOffsets(offsets);
    int closest = -1;
    double leastDistance = 0, leastToCenter = 0;
    for (std::size_t i = 0; i < slots.size(); ++i) {
        if (!slots[i])
            continue;
        const Rect rect = hitRect(*slots[i], offsets[i].point);
        const double toRect = rectDistance(point, rect);
        const double toCenter = pointDistance(point, RectHandlePoint(rect, 0));
        if (closest >= 0 &&
            (toRect > leastDistance || (toRect == leastDistance && toCenter >= leastToCenter)))
            continue;
        closest = int(i);
        leastDistance = toRect;
        leastToCenter = toCenter;
    }
    if (closest >= 0)
        place = offsets[std::size_t(closest)];
    return closest;
}

Box const* Box::boxAtPoint(Point point) const
{
    ChildOffsets place;
    Box const* const nearest = child(closestChild(point, place));
    const Point inside = {point.x - place.point.x, point.y - place.point.y};
    return nearest && nearest->containsPoint(inside) ? nearest->boxAtPoint(inside) : this;
}

Box const* Box::selectAtPoint(Point point, int position, Selection& selection, HitTest& info) const
{
    const auto selectWhole = [&]() -> Box const* {
        if (info.isAbsolute)
            return nullptr;
        selection.highlightSuppressed = !IsFreelySelectable(resolvedStyle);
        if (selection.highlightSuppressed)
            info.cursor = PointerCursor::BoxSelection;
        selectRange(selection, Rectangle, position, position + characterCount,
                    point.x >= width / 2 ? Selection::BehindBox : Selection::BeforeBox);
        return this;
    };
    if (!info.isAbsolute && (point.x < 0 || point.x > width))
        return selectWhole();
    if (resolvedStyle && GetCellStyleBool(resolvedStyle, StyleOption::Placeholder))
        return selectWhole();

    info.boxPath.push_back(this);
    if (is(BoxFlag::TracksPointer) && is(BoxFlag::Control) && info.frameRect == EmptyRect) {
        info.frameRect = boundingRect();
        info.framePoint = point;
    }
    const bool isLive = resolvedStyle && (GetCellStyleBool(resolvedStyle, StyleOption::Active) ||
                                          GetCellStyleBool(resolvedStyle, StyleOption::Deployed));
    const bool isUnit = info.selectsUnits && is(BoxFlag::ClickableWhole) && (!is(BoxFlag::Control) || isLive);

    ChildOffsets place;
    Box const* const nearest = child(closestChild(point, place));
    Box const* answer = nullptr;
    if (nearest) {
        const Point inside = {point.x - place.point.x, point.y - place.point.y};
        const bool isOver = inside.x >= 0 && inside.x <= nearest->width;
        if (info.isAbsolute || (!info.selectsUnits && isOver) || nearest->containsPoint(inside))
            answer = nearest->selectAtPoint(info.isAbsolute ? point : inside, position + place.characters,
                                            selection, info);
    }
    if (!isUnit && answer)
        return answer;
    if (isUnit) {
        info.cursor = PointerCursor::BoxSelection;
        selectRange(selection, NoEditButtonBox, position, position + characterCount);
        return this;
    }
    if (isWrapper())
        info.boxPath.pop_back();
    if (!nearest || info.isAbsolute)
        return selectWhole();

    CellStyle const* const childStyle =
        nearest->inheritedStyle ? nearest->inheritedStyle : nearest->resolvedStyle;
    if (!IsFreelySelectable(resolvedStyle) && childStyle && !IsFreelySelectable(childStyle))
        return selectWhole();
    const bool isBehind = point.x > place.point.x + nearest->width / 2;
    const int caret = position + place.characters + (isBehind ? nearest->characterCount : 0);
    selectRange(selection, CursorRight, caret, caret, isBehind ? Selection::BehindBox : Selection::BeforeBox);
    return nearest;
}

SpanningChildren Box::childrenSpanningRange(int first, int last, int position) const
{
    SpanningChildren found;
    const std::span<BoxSlot const> slots = children();
    const int between = type().charactersBetween;
    // Between two children without a character of their own, a range begins with the second.
    const bool startsBehind = first != last && between == 0;
    int start = position + type().charactersBefore;
    const bool isBefore = first < start;
    for (std::size_t i = 0; i < slots.size(); ++i) {
        if (!slots[i])
            continue;
        const int end = start + slots[i]->characterCount;
        const CharacterRange range = {start, slots[i]->characterCount};
        if (found.first < 0 && !isBefore && first >= start && (startsBehind ? end > first : end >= first)) {
            found.first = int(i);
            found.firstRange = range;
            if (first == last) {
                found.last = found.first;
                found.lastRange = range;
                break;
            }
        }
        if (end >= last && last >= start && last <= position + characterCount) {
            found.last = int(i);
            found.lastRange = range;
            break;
        }
        start = end + between;
    }
    return found;
}

Box* Box::computeSelectedBox(Selection const& selection, int position)
{
    const int first = selection.segments.first(), last = selection.segments.last();
    if (selection.segmentCount() == 1 && first == position && last == position + characterCount)
        return this;
    const SpanningChildren ends = childrenSpanningRange(first, last, position);
    if (ends.first < 0 || ends.first != ends.last)
        return this;
    int index = ends.first, start = ends.firstRange.start;
    const bool belongsToNext = first == last && first == ends.firstRange.end() &&
                               selection.motionSide == Selection::BeforeBox &&
                               type().charactersBetween == 0 && child(index + 1);
    if (belongsToNext) {
        ++index;
        start = first;
    }
    return child(index)->computeSelectedBox(selection, start);
}
