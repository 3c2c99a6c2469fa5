// Points, carets and highlights between the long line and the lines that show it.
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/HitTest.h"
#include "Editing/Selection.h"
#include "Foundation/Assertions.h"
#include "Foundation/Temporarily.h"
#include "Layout/Lines/LineWrapBox.h"

#include <algorithm>

namespace {

constexpr FixCoord CaretWidth = FixCoordsPerPoint;

// One line after the other, with what leads from the long line to it.
class LineSteps
{
public:
    LineSteps(std::span<BrokenLine const> lines, int position)
        : lines(lines), end(position + lines.front().characterCount), shift(lines.front().left)
    {}

    BrokenLine const& line() const { return lines[index]; }
    bool isLast() const { return index + 1 == lines.size(); }
    BrokenLine const& nextLine() const { return lines[index + 1]; }
    void next()
    {
        shift -= line().left + line().width;
        ++index;
        shift += line().left;
        baseline += line().advance;
        end += line().characterCount;
    }

    std::span<BrokenLine const> lines;
    std::size_t index = 0;
    int end;               // the position behind its characters
    FixCoord shift;        // to the right
    FixCoord baseline = 0; // below the first one
};

bool isFreeText(Box const& box)
{
    return IsFreelySelectable(box.resolvedStyle);
}

// In the long line a tall box at the end of one line may be nearer to a point than what begins the next.
void keepCaretOnLine(Selection& selection, int start, BrokenLine const& line)
{
    if (!selection.isCaret())
        return;
    selection.normalizeCaret(CursorRight, false);
    const int end = start + line.characterCount - int(line.endsInLineBreak);
    if (selection.left() < start || selection.left() > end)
        selection.setCaret(std::clamp(selection.left(), start, std::max(start, end)));
}

}

Point LineWrapBox::pointOnLines(Point point) const
{
    if (!CheckThat(!breaks.empty()))
        return {};
    LineSteps at(breaks, 0);
    for (FixCoord end = at.line().width; !at.isLast() && point.x >= end; end += at.line().width)
        at.next();
    return {point.x + at.shift, point.y + at.baseline};
}

bool LineWrapBox::isLineStart(int character, bool* isAfterLineBreak) const
{
    bool isAfterBreak = false;
    for (BrokenLine const& line : breaks) {
        if (character <= 0) {
            if (isAfterLineBreak)
                *isAfterLineBreak = isAfterBreak;
            return character == 0;
        }
        character -= line.characterCount;
        isAfterBreak = line.endsInLineBreak;
    }
    return false;
}

// The line at the point, and the point's place in the long line.
LineWrapBox::PointInLine LineWrapBox::pointInLongLine(Point point) const
{
    if (breaks.empty())
        return {{-(1 << 30), -(1 << 30)}};
    LineSteps at(breaks, 0);
    FixCoord y = point.y;
    while (!at.isLast()) {
        BrokenLine const& next = at.nextLine();
        if (y < (at.line().bottom + next.advance + next.top) / 2)
            break;
        y -= next.advance;
        at.next();
    }
    BrokenLine const& line = at.line();
    const FixCoord lineStart = line.left - at.shift; // in the long line
    PointInLine found = {{lineStart, std::clamp(y, line.top + 1, std::max(line.bottom - 1, line.top + 1))},
                         at.end - line.characterCount,
                         &line};
    if (lineStart == 0 && y < line.top - FixCoordsPerPoint) {
        found.side = Selection::NextLineStart;
    } else if (point.x > line.right || (at.isLast() && y > line.bottom + FixCoordsPerPoint)) {
        found.side = Selection::PreviousLineEnd;
        found.point.x += line.right - line.left;
        found.character = at.end;
    } else if (point.x > line.left) {
        found.side = point.x < (line.left + line.right) / 2 ? Selection::WantNextLineStart
                                                            : Selection::WantPreviousLineEnd;
        found.point.x += point.x - line.left;
    } else {
        found.side = line.characterCount > 0 ? Selection::NextLineStart : Selection::PreviousLineEnd;
    }
    return found;
}

Box const* LineWrapBox::boxAtPoint(Point point) const
{
    const Point inside = pointInLongLine(point).point;
    return child()->containsPoint(inside) ? child()->boxAtPoint(inside) : this;
}

Box const* LineWrapBox::selectAtPoint(Point point, int position, Selection& selection, HitTest& info) const
{
    const auto placeCaret = [&](int character, Selection::CaretSide side) {
        selection.setCaret(position + character);
        selection.motionSide = side;
        return this;
    };
    if (breaks.empty()) {
        selection.highlightSuppressed = true;
        return placeCaret(0, Selection::BeforeBox);
    }
    const PointInLine place = pointInLongLine(point);
    selection.sideOfLine = place.side;

    // Beside a line of text that can be edited a click means the end of the line.
    const bool hasLineEnds = isFreeText(*this);
    if (hasLineEnds && place.side == Selection::NextLineStart)
        return placeCaret(place.character, Selection::BeforeBox);
    if (hasLineEnds && place.side == Selection::PreviousLineEnd) {
        const bool isBeforeBreak = place.line->endsInLineBreak && place.line->characterCount > 0;
        return placeCaret(place.character - int(isBeforeBreak), Selection::BehindBox);
    }

    Box const* answer = nullptr;
    if (place.point.x >= 0 && place.point.x < longLineWidth()) {
        info.boxPath.push_back(this);
        answer = child()->selectAtPoint(place.point, position, selection, info);
        if (place.side != Selection::PreviousLineEnd)
            keepCaretOnLine(selection, position + place.character, *place.line);
        selection.resolveSideOfLine(this);
    }
    if (selection.type != SelectNone) {
        selection.clearStyleWrappers();
        return answer;
    }
    selection.highlightSuppressed = !hasLineEnds;
    const bool isAtStart = place.line->characterCount > 0 && place.point.x < width / 2;
    return isAtStart ? placeCaret(0, Selection::BeforeBox) : placeCaret(characterCount, Selection::BehindBox);
}

// What stands there has coordinates of its own.
static bool isInGraphic(Selection const& selection)
{
    Box const* const inside = SelectedBoxForRange(*selection.root, selection.left(), selection.last());
    for (Box const* box = inside ? inside->parent : nullptr; box; box = box->parent)
        if (box->isGraphicsRoot())
            return true;
    return false;
}

void LineWrapBox::computeSelectionParameters(Selection& selection, int position, FixCoord x, FixCoord y) const
{
    selection.clearStyleWrappers();
    if (selection.left() == position && selection.last() == position)
        selection.attachRight = true;
    selection.lineWrap = nullptr;
    const bool isInside = selection.insideLineWrap;
    {
        const Temporarily inside(selection.insideLineWrap, true);
        PassThroughBox::computeSelectionParameters(selection, position, x, y);
    }
    if (breaks.empty()) {
        selection.sideOfLine = Selection::NoLineSide;
        return;
    }
    if (!selection.lineWrap) {
        selection.lineWrap = this;
        bool isAfterLineBreak = false;
        if (selection.type >= GraphicsBoxRange ||
            !isLineStart(selection.left() - position, &isAfterLineBreak))
            selection.sideOfLine = Selection::NoLineSide;
        else if (selection.isCaret() &&
                 (isAfterLineBreak || selection.sideOfLine != Selection::PreviousLineEnd))
            selection.sideOfLine = Selection::NextLineStart;
    }
    if (selection.type == InlineCell)
        return;
    if (selection.type == SelectNone) {
        selection.setCaret(selection.right());
        selection.sideOfLine = Selection::NextLineStart;
    }
    {
        const Temporarily ownEdge(selection.lineRightEdge, isInside ? width : selection.lineRightEdge);
        showOnLines(selection, position, x, y);
    }
    selection.shownRect = selection.screenRects[0];
}

// The child has placed the selection in the long line.
void LineWrapBox::showOnLines(Selection& selection, int position, FixCoord x, FixCoord y) const
{
    Rect& all = selection.shownRect;
    auto& [top, middle, bottom] = selection.screenRects;
    if (selection.isGraphicsSelection() || isInGraphic(selection)) {
        top = all;
        return;
    }
    const bool isCaret = selection.isCaret();
    const bool beginsLine = selection.sideOfLine == Selection::NextLineStart;
    const auto coverLine = [&](BrokenLine const& line) {
        all.top = std::min(all.top, y + line.top);
        all.bottom = std::max(all.bottom, y + line.bottom);
    };

    // At the end of a line a caret stays, a range begins with the next one.
    const int first = selection.left() + int(beginsLine);
    LineSteps start(breaks, position);
    while (!start.isLast() && (first > start.end || (first == start.end && !isCaret)))
        start.next();
    const bool isOnEmptyLine = isCaret && selection.left() == start.end && !start.isLast() &&
                               start.nextLine().characterCount == 0 && start.line().endsInLineBreak;
    if (isOnEmptyLine) {
        start.next();
        coverLine(start.line());
    }
    top.left = all.left + start.shift;
    if (isOnEmptyLine)
        top.left = x + start.line().left;
    if (isCaret)
        top.left = std::max(top.left, x);

    LineSteps end = start;
    FixCoord rightmost = start.line().right, leftmost = start.line().left;
    while (!end.isLast() && selection.last() > end.end) {
        rightmost = std::max({rightmost, selection.lineRightEdge, end.line().right});
        end.next();
        leftmost = std::min(leftmost, end.line().left);
    }

    FixCoord endX = all.right + end.shift;
    const bool takesLineBreak =
        end.line().endsInLineBreak && selection.last() == end.end && selection.type > GraphicsBoxRange;
    if (takesLineBreak) {
        coverLine(start.line());
        rightmost = std::max({rightmost, selection.lineRightEdge, start.line().right});
        endX = x + rightmost;
    } else if (isOnEmptyLine ||
               (isCaret && beginsLine && selection.left() == end.end - start.line().characterCount)) {
        top.left = x + start.line().left;
        endX = top.left + CaretWidth;
    }
    if (isCaret)
        endX = std::max(endX, x + CaretWidth);

    if (end.index == start.index) {
        top = {top.left, all.top + start.baseline, endX, all.bottom + start.baseline};
        selection.caretPoint = {selection.caretPoint.x + start.shift,
                                selection.caretPoint.y + start.baseline};
        if (selection.type < Rectangle) {
            top.top = std::max(top.top, selection.caretPoint.y + start.line().top);
            top.bottom = std::min(top.bottom, selection.caretPoint.y + start.line().bottom);
        } else if (selection.type > Rectangle) {
            OffsetRect(bottom, start.shift, start.baseline);
        }
        return;
    }
    top = {top.left, y + start.baseline + start.line().top, x + rightmost,
           y + start.baseline + start.line().bottom};
    bottom = {x + leftmost, y + end.baseline + end.line().top, endX, y + end.baseline + end.line().bottom};
    selection.type = end.index == start.index + 1 ? Rectangle2 : Rectangle3;
}
