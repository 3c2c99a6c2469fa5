// Selecting what stands around the selection.
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Editing/Actions/Actions.h"
#include "Editing/Actions/ActionSteps.h"
#include "Editing/Selecting/StructureSelection.h"

int ExpandSelection(Selection& selection, int count)
{
    if (!IsUsable(selection))
        return count;
    // The notebook may go on with the cell.
    if (selection.segmentCount() == 1 && selection.left() == 0 &&
        selection.right() == selection.root->characterCount)
        return 0;
    selection.normalizeCaret(CursorRight, false);
    return selection.computeSelectedBox() && ExpandToStructure(selection) ? 1 : 0;
}

int SelectAll(Selection& selection, int count)
{
    if (!IsUsable(selection))
        return 0;
    selection.computeSelectedBox();
    for (Box* box = selection.enclosingBox(); box; box = box->parent) {
        if (box->isGraphicsRoot())
            return GraphicsEdge(selection, count, true, GraphicsPlace::Whole);
        if (!box->is(BoxFlag::InputField) && !box->is(BoxTypeNumber::InsetBox))
            continue;
        Box const* const content = box->child(0);
        if (!content || (content->resolvedStyle && !IsFreelySelectable(content->resolvedStyle)))
            return 0;
        selection.selectBox(content, true);
        return count;
    }
    return 0;
}
