#include "Editing/Actions/ActionSteps.h"

#include "Boxes/Box.h"
#include "Editing/ReplaceSelection.h"
#include "Editing/SelectionDrawing.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"

#include <algorithm>

void HideForMotion(Selection& selection)
{
    const SelectionType type = selection.type;
    CellStyle* const style = selection.resolvedStyle;
    HideSelection(selection);
    selection.type = type;
    selection.resolvedStyle = style;
}

void SettleSelection(Selection& selection, RetryAction action)
{
    selection.restructureAndCompute(action);
    SetSelectionShown(selection);
}

SelectionEnds::SelectionEnds(Selection const& selection, bool isForward)
{
    using enum SelectionState::MovingEnd;
    const bool movesRight = selection.movingEnd == None ? isForward : selection.movingEnd == Right;
    fixed = movesRight ? selection.left() : selection.last();
    moving = movesRight ? selection.last() : selection.left();
}

void ExtendSelection(Selection& selection, SelectionEnds const& ends)
{
    const auto [left, right] = std::minmax(ends.fixed, ends.moving);
    if (left == right) {
        selection.setCaret(left);
        selection.restructureAndCompute(RetryNearest);
        return;
    }
    const bool movesRight = ends.moving == right;
    selection.setRange(left, right);
    selection.restructureAndCompute(RetryActionForExtending(movesRight));
    selection.movingEnd = movesRight ? Selection::MovingEnd::Right : Selection::MovingEnd::Left;
}

Selection::SideOfLine SideOfLineAt(Selection const& selection, int place)
{
    if (!selection.isRange())
        return selection.sideOfLine;
    return place == selection.left() ? Selection::NextLineStart : Selection::PreviousLineEnd;
}

bool RefusesHiddenQuote(Selection const& selection)
{
    const bool isRefused = SelectionCutsHiddenString(selection);
    if (isRefused)
        ReportError(TextResource::QEShowStringCharactersDisallowsEdits);
    return isRefused;
}

bool CommitEdit(Selection& selection, BoxSlot replacement, int leftOffset, int rightOffset,
                bool checksDeletable, SplitOptions const& split)
{
    if (RefusesHiddenQuote(selection))
        return false;
    // A deletion that would cut through a structure takes all of it.
    if (!replacement && selection.isRange() && selection.last() - selection.left() > 1)
        selection.restructureAndCompute(RetryExtendBack);
    selection.recomputeGeometry();
    return ReplaceSelectionOnScreen(selection, std::move(replacement), leftOffset, rightOffset,
                                    checksDeletable, split);
}
