// Taking away what stands around the selection.
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Editing/Actions/Actions.h"
#include "Editing/Actions/ActionSteps.h"
#include "Editing/SelectionQueries.h"
#include "Editing/Syntax/NeededBrackets.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"

#include <vector>

namespace {

int replaceRange(Selection& selection, FoundBox const& range, BoxSlot content, SplitOptions const& split = {})
{
    HideForMotion(selection);
    selection.setRange(range.left, range.right);
    const int length = content->characterCount;
    CommitEdit(selection, std::move(content), -length, 0, true, split);
    return 1;
}

int refuse()
{
    ReportError(TextResource::QEinternalSelectionError);
    return 0;
}

}

int DeleteInvisible(Selection& selection, int)
{
    Box const* const wrapper = IsUsable(selection) ? selection.selectedBox() : nullptr;
    if (!wrapper || !wrapper->isWrapper() || !wrapper->child(0) || wrapper->is(BoxFlag::GraphicBoundary))
        return refuse();
    // The wrappers further out stay.
    BoxSlot content = wrapper->child(0)->clone();
    std::vector<Box const*> around;
    for (Box const* box = wrapper->parent; box; box = box->parent)
        around.insert(around.begin(), box);
    selection.setStyleWrappersFrom(around);
    selection.wrapInStyleWrappers(content);
    constexpr int keepsBare = 1;
    return replaceRange(selection, {wrapper, selection.left(), selection.last()}, std::move(content),
                        SplitOptions(keepsBare));
}

int ReplaceParent(Selection& selection, int)
{
    BoxSlot content = IsUsable(selection) ? CopySelectedBoxes(selection, false) : nullptr;
    if (!content)
        return refuse();
    const int left = selection.left(), right = selection.last();
    const FoundBox around = FindSelectableBox(*selection.root, left, right, [=](Box const& box) {
        return box.characterCount > right - left &&
               (!box.resolvedStyle || IsFreelySelectable(box.resolvedStyle));
    });
    if (!around)
        return refuse();
    // Who takes away brackets wants none.
    if (!around.box->is(BoxTypeNumber::RowBox))
        KeepTogether(content, NeighboursOf(*selection.root, around.left, around.right));
    return replaceRange(selection, around, std::move(content));
}
