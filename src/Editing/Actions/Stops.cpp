// Jumps between placeholders and between graphics, and small moves of what is selected.
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Editing/Actions/Actions.h"
#include "Editing/Actions/ActionSteps.h"
#include "Editing/Actions/Templates.h"
#include "Editing/SelectionDrawing.h"
#include "Editing/SelectionQueries.h"
#include "Layout/AdjustmentBox.h"
#include "Options/CellStyle.h"

namespace {

// The adjustment around what is replaced goes with it.
SplitInfo const WithoutOldWrappers(1);

bool isStop(Box const& box)
{
    return !box.cstyle || IsFreelySelectable(box.cstyle);
}

bool isPlaceholderStop(Box const& box)
{
    if (box.is(BoxFlag::InputField))
        return box.child(0) && isStop(*box.child(0));
    return IsPlaceholderOfKind(box, PlaceholderKind::Any) && isStop(box) &&
           (!box.parent || isStop(*box.parent));
}

bool isGraphicStop(Box const& box)
{
    return box.isGraphicsRoot() && isStop(box);
}

Box* neighbour(Box* box, bool isForward)
{
    return isForward ? BoxNextInTree(box) : BoxPreviousInTree(box);
}

// A caret before a placeholder has it still ahead.
Box* firstCandidate(Selection const& selection, bool isForward)
{
    Box* box = selection.box;
    if (selection.isCursor()) {
        const int start = box->ncharOffsetInAncestor(selection.root), place = selection.left();
        if (isForward ? place < start + box->nChars : place > start)
            return box;
    }
    return neighbour(box, isForward);
}

}

int MoveToPlaceholder(Selection& selection, int, bool isForward)
{
    if (!IsUsable(selection))
        return 0;
    selection.normalizeCursor(CursorRight, false);
    if (!selection.computeSelectedBox())
        return 0;
    selection.box = StripWrapperBoxes(selection.box);
    Box* box = firstCandidate(selection, isForward);
    for (bool hasWrapped = false;; box = neighbour(box, isForward)) {
        if (!box) {
            if (std::exchange(hasWrapped, true))
                return 0;
            box = isForward ? selection.root : BoxLastLeaf(selection.root);
        }
        if (!isPlaceholderStop(*box))
            continue;
        selection.selectBox(box->is(BoxFlag::InputField) ? box->child(0) : box, true);
        return 1;
    }
}

int MoveToGraphics(Selection& selection, int, bool isForward, bool intoContents)
{
    if (!IsUsable(selection) || !selection.computeSelectedBox())
        return 0;
    const auto isPassed = [&](Box const& box) {
        const int start = box.ncharOffsetInAncestor(selection.root);
        return isForward ? start > selection.left() : start + box.nChars < selection.last();
    };
    Box* box = StripWrapperBoxes(selection.box);
    while (box && !(isPassed(*box) && isGraphicStop(*box)))
        box = neighbour(box, isForward);
    if (!box)
        return 0;
    HideSelection(selection);
    selection.selectBox(intoContents && box->child(0) ? box->child(0) : box, false);
    SettleSelection(selection, RetryActionForMotion(isForward, false));
    return 1;
}

int GraphicsEdge(Selection& selection, int count, bool ofContents, GraphicsPlace place)
{
    if (!IsUsable(selection))
        return count;
    if (selection.left() == 0 && selection.last() == selection.root->nChars)
        return 0;
    selection.normalizeCursor(CursorRight, false);
    Box* box = selection.computeSelectedBox();
    while (box && !isGraphicStop(*box)) {
        if (box->is(BoxFlag::InputField))
            return 1;
        box = box->parent;
    }
    if (!box)
        return 0;
    HideSelection(selection);
    selection.selectBox(ofContents && box->child(0) ? box->child(0) : box, false);
    if (place == GraphicsPlace::Beginning)
        selection.setCursor(selection.left());
    else if (place == GraphicsPlace::End)
        selection.setCursor(selection.right());
    constexpr RetryAction retries[] = {eRetryCursorBack, eRetryCursorForward, eRetryNearest};
    SettleSelection(selection, retries[int(place)]);
    return 1;
}

int NudgeSelection(Selection& selection, int count, int dx, int dy)
{
    BoxSlot box = selection.type >= Rectangle ? SelectionToBoxCopy(selection) : nullptr;
    if (!box)
        return 0;
    sCellStyle const* const style = box->cstyle ? box->cstyle : selection.root->cstyle;
    NoteFontMetrics const& metrics = GetNoteFontMetrics(style ? style->font : GetDefaultNoteFont());
    const auto pointsIn = [](int steps, FixCoord unit) {
        return unit > 0 ? double(steps) * FixCoordsPerPoint / unit : 0.0;
    };
    NudgeBox(box, {pointsIn(dx, metrics.emWidth), pointsIn(dy, metrics.xHeight)});
    const int length = box->nChars;
    CommitEdit(selection, std::move(box), -length, 0, false, WithoutOldWrappers);
    return count;
}

int RemoveAdjustments(Selection& selection, int)
{
    Box const* const box = selection.type == Rectangle ? selection.selectedBox() : nullptr;
    if (!box || !box->is(BoxTypeNumber::AdjustmentBox) || !box->child(0))
        return 0;
    BoxSlot content = box->child(0)->clone();
    const int length = content->nChars;
    CommitEdit(selection, std::move(content), -length, 0, false, WithoutOldWrappers);
    return 1;
}
