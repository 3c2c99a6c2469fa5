#include "Editing/Actions/ActionSteps.h"

#include "Boxes/Box.h"
#include "Editing/SelectionDrawing.h"
#include "Editing/Update.h"

void HideSelection(Selection& selection)
{
    const SelectionType type = selection.type;
    sCellStyle* const style = selection.cstyle;
    SelectionHide(selection);
    selection.type = type;
    selection.cstyle = style;
}

void SettleSelection(Selection& selection, RetryAction action)
{
    selection.restructureAndCompute(action);
    SelectionShow(selection);
}

void CommitEdit(Selection& selection, BoxSlot replacement, int leftOffset, int rightOffset,
                bool checksDeletable)
{
    // A deletion that would cut through a structure takes all of it.
    if (!replacement && selection.isRange() && selection.last() - selection.left() > 1)
        selection.restructureAndCompute(eRetryExtendBack);
    selection.recomputeGeometry();
    SelectionUpdate(selection, std::move(replacement), leftOffset, rightOffset, true, checksDeletable);
}
