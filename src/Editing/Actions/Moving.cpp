// The caret and the ends of the selection, by characters, words, expressions, lines and cells.
#include "Boxes/BoxTree.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Editing/Actions/Actions.h"
#include "Editing/Actions/ActionSteps.h"
#include "Editing/SelectionDrawing.h"
#include "Editing/SelectionQueries.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Layout/Lines/LineBreak.h"

#include <algorithm>

namespace {

// Motions by one position at a time.
int moveByPositions(Selection& selection, int count, bool isForward)
{
    if (!IsUsable(selection) || count == 0)
        return 0;
    if (selection.isInsideGraphics())
        return count;
    selection.normalizeCursor(CursorRight, false);
    const int length = selection.root->nChars, edge = isForward ? length : 0;
    const bool isRange = selection.isRange();
    Box const* const content = StripWrapperBoxes(selection.root);
    const bool isEmpty = length == 1 && content->getLexInfo()->implicit;
    if ((isForward ? selection.left() : selection.right()) == edge || isEmpty)
        return 0;

    HideSelection(selection);
    const RetryAction retry = RetryActionForMotion(isForward, false);
    int done = 0;
    if (isRange) {
        selection.setCursor(isForward ? selection.last() : selection.left());
        selection.restructureAndCompute(retry);
        ++done;
    }
    selection.limit = Selection::Limit::None;
    const auto hitsEnd = [&] {
        return selection.limit == Selection::Limit::Start || selection.limit == Selection::Limit::End;
    };
    while (done < count && selection.left() != edge && selection.limit == Selection::Limit::None) {
        const int before = selection.left();
        selection.sideOfLine = Selection::eNoSide;
        selection.setCursor(before + (isForward ? 1 : -1));
        selection.restructureAndCompute(retry);
        if (hitsEnd() || selection.left() == before)
            break;
        ++done;
    }
    SelectionShow(selection);
    return done;
}

Unicode onlyCharacter(Box const* token)
{
    const std::u16string_view text = token ? token->characters() : std::u16string_view();
    return text.size() == 1 ? text.front() : Unicode(0);
}

// How far the line is indented.
int indentation(Box const& root, int lineStart)
{
    const FoundBox first = FindSpanningBox(root, lineStart, lineStart + 1);
    const bool isSpace = first && first.left == lineStart &&
                         (first.box->getLexInfo()->type() == eWhitespace ||
                          onlyCharacter(first.box) == ZeroWidthTimesCharacter) &&
                         !IsLineBreakTokenAt(root, first.left, first.right);
    return isSpace ? first.right - first.left : 0;
}

// Ends what the line actions have in common.
int finishAtLineEdge(Selection& selection, int count, ActionEnum action, SelectionType typeBefore, int left,
                     int right)
{
    if (action == eActionMove) {
        selection.setCursor(left);
    } else if (left < right) {
        selection.setRange(left, right);
        if (action == eActionDelete) {
            CommitEdit(selection, nullptr);
            return count;
        }
    } else {
        selection.type = typeBefore;
    }
    SettleSelection(selection, eRetryNearest);
    return count;
}

}

int MovePrevious(Selection& selection, int count)
{
    return moveByPositions(selection, count, false);
}

int MoveNext(Selection& selection, int count)
{
    return moveByPositions(selection, count, true);
}

int MoveByUnit(Selection& selection, int count, MotionUnit unit, bool isForward)
{
    if (!IsUsable(selection))
        return count;
    HideSelection(selection);
    for (int done = 0; done < count; ++done) {
        selection.sideOfLine = Selection::eNoSide;
        if (selection.isRange()) {
            selection.setCursor(isForward ? selection.last() : selection.left());
            selection.restructureAndCompute(RetryActionForMotion(isForward, false));
        } else if (!SelectOnLeftOrRightCore(selection, unit, isForward, UnitUse::Move)) {
            break;
        }
    }
    SelectionShow(selection);
    return count;
}

int SelectByUnit(Selection& selection, int count, MotionUnit unit, bool isForward)
{
    if (!IsUsable(selection))
        return count;
    Selection before = selection;
    ++selection.drawSuspend;
    HideSelection(selection);
    for (int done = 0; done < count; ++done)
        if (!SelectOnLeftOrRightCore(selection, unit, isForward, UnitUse::Extend))
            break;
    --selection.drawSuspend;
    SelectionDrawDifference(before, selection);
    return count;
}

int BeginningOfLine(Selection& selection, int count, ActionEnum action)
{
    if (selection.nSegments() == 0)
        return count;
    selection.normalizeCursor(CursorRight, false);
    const SelectionType type = selection.type;
    const Selection::SideOfLine side = type >= Rectangle ? Selection::eNextLineStart : selection.sideOfLine;
    Box const& root = *selection.root;
    int start = GetLineCharCount(root, selection.left(), side).start;
    const int lineEnd = GetLineCharCount(root, selection.left(), side).end;
    if (start < root.nChars)
        start += indentation(root, start);
    int right = selection.right();
    HideSelection(selection);
    if (action == eActionMove)
        selection.sideOfLine = Selection::eNextLineStart;
    // A whole line goes with its line break.
    if (action == eActionDelete && right == lineEnd && start < right &&
        IsLineBreakTokenAt(root, lineEnd, lineEnd + 1))
        ++right;
    return finishAtLineEdge(selection, count, action, type, start, right);
}

int EndOfLine(Selection& selection, int count, ActionEnum action)
{
    if (selection.nSegments() == 0)
        return count;
    selection.normalizeCursor(CursorRight, false);
    const SelectionType type = selection.type;
    Box const& root = *selection.root;
    const LineRange line = GetLineCharCount(root, selection.right(), selection.sideOfLine);
    const int left = selection.left();
    HideSelection(selection);
    if (action == eActionMove) {
        selection.sideOfLine = Selection::ePreviousLineEnd;
        return finishAtLineEdge(selection, count, action, type, line.end, line.end);
    }
    const bool takesBreak = action == eActionDelete && left == line.start && left < line.end &&
                            IsLineBreakTokenAt(root, line.end, line.end + 1);
    return finishAtLineEdge(selection, count, action, type, left, line.end + takesBreak);
}

int CellBeginningOrEnd(Selection& selection, int count, ActionEnum action, bool atEnd)
{
    if (!IsUsable(selection))
        return count;
    selection.normalizeCursor(CursorRight, false);
    const int edge = atEnd ? selection.root->nChars : 0;
    HideSelection(selection);
    const int left = atEnd && action != eActionMove ? selection.left() : edge;
    const int right = !atEnd && action != eActionMove ? selection.last() : edge;
    if (left == right)
        selection.setCursor(left);
    else
        selection.setRange(left, right);
    if (action == eActionDelete && left != right)
        CommitEdit(selection, nullptr);
    else
        SettleSelection(selection, atEnd ? eRetryExtendBack : eRetryExtendForward);
    return count;
}

int MoveExpressionEnd(Selection& selection, int)
{
    const int end = IsUsable(selection) ? EnclosingStructureEnd(selection) : -1;
    if (end < 0 || selection.last() == selection.root->nChars)
        return 0;
    HideSelection(selection);
    selection.setCursor(end);
    SettleSelection(selection, eRetryNearest);
    return 1;
}
