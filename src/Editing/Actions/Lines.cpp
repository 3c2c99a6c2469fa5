// Up and down: from line to line, and between the parts of a structure that stand above each other. The caret
// goes where a click at its column would put it, and keeps that column for as long as nothing else happens.
#include "Boxes/BoxTree.h"
#include "Boxes/HitTest.h"
#include "Editing/Actions/Actions.h"
#include "Editing/Actions/ActionSteps.h"
#include "Editing/SelectionDrawing.h"
#include "Editing/SelectionQueries.h"
#include "Layout/Grids/GridBox.h"
#include "Layout/Lines/LinearForm.h"
#include "Layout/Lines/LineWrapBox.h"

#include <algorithm>
#include <optional>

namespace {

constexpr FixCoord JustInside = 1;
constexpr FixCoord JustOutside = FixCoordsPerPoint + 1;

// The parts of a wide fraction follow each other along the lines around it.
bool standsInLines(Box const& box)
{
    using enum BoxTypeNumber;
    return box.is(LineWrapBox) || (box.is(FractionBox) && !LinearFormBox::alongLine(box)) ||
           box.is(GridBox) || box.is(BoxFlag::UnderOverscript);
}

// The part above or below; -1 when there is none.
int partBeside(Box const& box, int index, bool isDown)
{
    using enum BoxTypeNumber;
    switch (box.typeNumber()) {
    case FractionBox:
    case UnderscriptBox:
        return isDown ? (index == 0 ? 1 : -1) : (index == 1 ? 0 : -1);
    case OverscriptBox:
        return isDown ? (index == 1 ? 0 : -1) : (index == 0 ? 1 : -1);
    case UnderoverscriptBox: // base, under, over
        if (isDown)
            return index == 0 ? 1 : index == 2 ? 0 : -1;
        return index == 0 ? 2 : index == 1 ? 0 : -1;
    case GridBox: {
        const int columns = static_cast<class GridBox const&>(box).columnCount();
        const int beside = index + (isDown ? columns : -columns);
        return beside >= 0 && beside < box.childCount() ? beside : -1;
    }
    default:
        return -1;
    }
}

class VerticalStep
{
public:
    VerticalStep(Selection const& selection, int place, FixCoord column, bool isDown)
        : selection(selection), root(*selection.root), place(place), column(column), isDown(isDown)
    {}

    // What a click there would select; nothing when there is nothing further in this direction. Takes up to
    // so many lines at once, and leaves in `count` how many.
    std::optional<Selection> run(bool isExtending, int& count)
    {
        const int start = std::clamp(place - (place == root.characterCount), 0, root.characterCount);
        FoundBox around = FindBoxAround(root, start, start + (place == root.characterCount), standsInLines);
        while (around) {
            const bool isInLines = around.box->is(BoxTypeNumber::LineWrapBox);
            count = isInLines && around.box->parent == &root ? std::clamp(linesBeyond(around), 1, count) : 1;
            // A line that holds no more than a line break has the same place as the end of the one before.
            for (int lines = count;; ++lines) {
                const std::optional<Point> point =
                    isInLines ? pointOnLine(around, isExtending, lines) : pointInPart(around);
                if (!point)
                    break;
                Selection hit = selectionAt(*point);
                if (hit.type > SelectNone && hit.left() != place)
                    return hit;
                if (!isInLines)
                    break;
            }
            around = next(around);
        }
        return std::nullopt;
    }

private:
    FoundBox next(FoundBox const& inner) const
    {
        for (Box const* box = inner.box->parent; box; box = box->parent)
            if (standsInLines(*box)) {
                const int start = box->characterOffsetInAncestor(&root);
                return {box, start, start + box->characterCount};
            }
        return {};
    }

    int linesBeyond(FoundBox const& around) const
    {
        const std::span<BrokenLine const> lines = static_cast<LineWrapBox const&>(*around.box).lines();
        const LineRange current = LineHolding(around, place, selection.sideOfLine);
        const std::ptrdiff_t index = current.line ? current.line - lines.data() : 0;
        return int(isDown ? std::ssize(lines) - 1 - index : index);
    }

    // So many lines further; beyond the last one only what is extended goes on.
    std::optional<Point> pointOnLine(FoundBox const& around, bool isExtending, int distance) const
    {
        auto const& box = static_cast<LineWrapBox const&>(*around.box);
        const std::span<BrokenLine const> lines = box.lines();
        const LineRange current = LineHolding(around, place, selection.sideOfLine);
        if (!current.line)
            return std::nullopt;
        const std::ptrdiff_t index = current.line - lines.data();
        const Point origin = box.pointOffsetInAncestor(&root);
        FixCoord baseline = origin.y + current.baseline;
        // Beside lines in a frame a click would not get into them.
        const bool isContent = box.parent == &root;
        const FixCoord x = isContent ? column : std::clamp(column, origin.x, origin.x + box.width);
        const std::ptrdiff_t wanted = isDown ? index + distance : index - distance;
        if (wanted >= 0 && wanted < std::ssize(lines)) {
            for (std::ptrdiff_t line = std::min(index, wanted) + 1; line <= std::max(index, wanted); ++line)
                baseline += isDown ? lines[std::size_t(line)].advance : -lines[std::size_t(line)].advance;
            BrokenLine const& line = lines[std::size_t(wanted)];
            return Point{x, isDown ? baseline + line.top + JustInside : baseline + line.bottom - JustInside};
        }
        const bool isJustBeyond = wanted == -1 || wanted == std::ssize(lines);
        if (!isExtending || !isContent || !isJustBeyond)
            return std::nullopt;
        return Point{x, isDown ? origin.y + box.descent + JustOutside : origin.y - box.ascent - JustOutside};
    }

    std::optional<Point> pointInPart(FoundBox const& around) const
    {
        const int held = partHolding(around);
        const int part = held < 0 ? -1 : partBeside(*around.box, held, isDown);
        Box const* const target = part < 0 ? nullptr : around.box->child(part);
        if (!target)
            return std::nullopt;
        const Point origin = target->pointOffsetInAncestor(&root);
        return Point{std::clamp(column, origin.x, origin.x + target->width),
                     isDown ? origin.y - target->ascent + JustInside
                            : origin.y + target->descent - JustInside};
    }

    // -1 beside the structure.
    int partHolding(FoundBox const& around) const
    {
        Box const& box = *around.box;
        for (int i = 0; i < box.childCount(); ++i) {
            const int start = around.left + box.characterOffsetToChild(i);
            if (place >= start && place <= start + box.child(i)->characterCount)
                return i;
        }
        return -1;
    }

    Selection selectionAt(Point point) const
    {
        Selection hit = selection;
        hit.type = SelectNone;
        hit.sideOfLine = Selection::NoLineSide;
        HitTest info(point, &root);
        root.selectAtPoint(point, 0, hit, info);
        hit.normalizeCaret(CursorRight, false);
        return hit;
    }

    Selection const& selection;
    Box const& root;
    int const place;
    FixCoord const column;
    bool const isDown;
};

FixCoord columnOf(Selection const& selection, bool isDown)
{
    using enum SelectionState::MovingEnd;
    const bool isAtRight = selection.movingEnd == None ? isDown : selection.movingEnd == Right;
    Rect const& rect = selection.screenRects[isAtRight && selection.type > Rectangle ? 2 : 0];
    if (!selection.isRange())
        return rect.left + (rect.right - rect.left) / 2;
    return isAtRight ? rect.right : rect.left;
}

}

int MoveByLine(Selection& selection, int count, bool isExtending, bool isDown)
{
    if (!IsUsable(selection))
        return 0;
    selection.normalizeCaret(CursorRight, false);
    const FixCoord column = selection.goalX >= 0 ? selection.goalX : columnOf(selection, isDown);
    HideForMotion(selection);
    int done = 0;
    for (int lines = 0; done < count; done += lines) {
        SelectionEnds ends(selection, isDown);
        if (!isExtending) {
            ends.moving = isDown ? selection.last() : selection.left();
            selection.sideOfLine = SideOfLineAt(selection, ends.moving);
        }
        lines = count - done;
        const std::optional<Selection> hit =
            VerticalStep(selection, ends.moving, column, isDown).run(isExtending, lines);
        if (!hit)
            break;
        selection.sideOfLine = hit->sideOfLine;
        selection.motionSide = hit->motionSide;
        if (isExtending) {
            ends.moving = ends.moving >= ends.fixed && isDown ? hit->last() : hit->left();
            ExtendSelection(selection, ends);
        } else {
            selection.segments = hit->segments;
            selection.type = hit->type;
            selection.isAcceptedAsIs = false;
            selection.restructureAndCompute(RetryActionForMotion(isDown));
        }
    }
    // The caret leaves the cell.
    if (done < count && !isExtending) {
        selection.type = SelectNone;
        return done;
    }
    SetSelectionShown(selection);
    selection.goalX = column;
    return done;
}
