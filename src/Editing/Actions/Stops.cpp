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

#include <utility>
#include <vector>

namespace {

// The adjustment around what is replaced goes with it.
SplitOptions const WithoutOldWrappers(1);

bool isStop(Box const& box)
{
    return !box.resolvedStyle || IsFreelySelectable(box.resolvedStyle);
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

// Every box with what is in it, one way or the other. It keeps its place among the children of a row, which
// can be thousands.
class TreeWalk
{
public:
    TreeWalk(Box* start, bool isForward) : current(start), isForward(isForward) {}

    Box* box() const { return current; }
    void next()
    {
        Box* around = current;
        int index = isForward ? -1 : around->childCount();
        while (!enterFrom(*around, index)) {
            Box* const inner = std::exchange(around, around->parent);
            if (!around) {
                current = nullptr;
                return;
            }
            index = indices.empty() ? around->childIndex(inner) : indices.back();
            if (!indices.empty())
                indices.pop_back();
        }
    }

private:
    // The child behind that one, if there is any.
    bool enterFrom(Box const& around, int index)
    {
        const int step = isForward ? 1 : -1;
        for (index += step; index >= 0 && index < around.childCount(); index += step)
            if (Box* const child = around.child(index)) {
                indices.push_back(index);
                current = child;
                return true;
            }
        return false;
    }

    Box* current;
    bool isForward;
    std::vector<int> indices; // of the boxes entered, the outermost first
};

// A caret before a placeholder has it still ahead.
bool isStillAhead(Selection const& selection, bool isForward)
{
    if (!selection.isCaret())
        return false;
    const int start = selection.box->characterOffsetInAncestor(selection.root), place = selection.left();
    return isForward ? place < start + selection.box->characterCount : place > start;
}

}

int MoveToPlaceholder(Selection& selection, int, bool isForward)
{
    if (!IsUsable(selection))
        return 0;
    selection.normalizeCaret(CursorRight, false);
    if (!selection.computeSelectedBox())
        return 0;
    selection.box = StripWrapperBoxes(selection.box);
    TreeWalk walk(selection.box, isForward);
    if (!isStillAhead(selection, isForward))
        walk.next();
    for (bool hasWrapped = false;; walk.next()) {
        if (!walk.box()) {
            if (std::exchange(hasWrapped, true))
                return 0;
            walk = TreeWalk(selection.root, isForward);
        }
        Box* const box = walk.box();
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
        const int start = box.characterOffsetInAncestor(selection.root);
        return isForward ? start > selection.left() : start + box.characterCount < selection.last();
    };
    TreeWalk walk(StripWrapperBoxes(selection.box), isForward);
    while (walk.box() && !(isGraphicStop(*walk.box()) && isPassed(*walk.box())))
        walk.next();
    Box* const box = walk.box();
    if (!box)
        return 0;
    HideForMotion(selection);
    selection.selectBox(intoContents && box->child(0) ? box->child(0) : box, false);
    SettleSelection(selection, RetryActionForMotion(isForward));
    return 1;
}

int GraphicsEdge(Selection& selection, int count, bool ofContents, GraphicsPlace place)
{
    if (!IsUsable(selection))
        return count;
    if (selection.left() == 0 && selection.last() == selection.root->characterCount)
        return 0;
    selection.normalizeCaret(CursorRight, false);
    Box* box = selection.computeSelectedBox();
    while (box && !isGraphicStop(*box)) {
        if (box->is(BoxFlag::InputField))
            return 1;
        box = box->parent;
    }
    if (!box)
        return 0;
    HideForMotion(selection);
    selection.selectBox(ofContents && box->child(0) ? box->child(0) : box, false);
    if (place == GraphicsPlace::Beginning)
        selection.setCaret(selection.left());
    else if (place == GraphicsPlace::End)
        selection.setCaret(selection.right());
    constexpr RetryAction retries[] = {RetryCaretBack, RetryCaretForward, RetryNearest};
    SettleSelection(selection, retries[int(place)]);
    return 1;
}

int NudgeSelection(Selection& selection, int count, int dx, int dy)
{
    BoxSlot box = selection.type >= Rectangle ? CopySelectedBoxes(selection) : nullptr;
    if (!box)
        return 0;
    CellStyle const* const style = box->resolvedStyle ? box->resolvedStyle : selection.root->resolvedStyle;
    FontMetrics const& metrics = GetFontMetrics(style ? style->font : GetDefaultFont());
    const auto pointsIn = [](int steps, FixCoord unit) {
        return unit > 0 ? double(steps) * FixCoordsPerPoint / unit : 0.0;
    };
    NudgeBox(box, {pointsIn(dx, metrics.emWidth), pointsIn(dy, metrics.xHeight)});
    const int length = box->characterCount;
    CommitEdit(selection, std::move(box), -length, 0, false, WithoutOldWrappers);
    return count;
}

int RemoveAdjustments(Selection& selection, int)
{
    Box const* const box = selection.isRange() ? selection.selectedBox() : nullptr;
    if (!box || !box->is(BoxTypeNumber::AdjustmentBox) || !box->child(0))
        return 0;
    BoxSlot content = box->child(0)->clone();
    const int length = content->characterCount;
    CommitEdit(selection, std::move(content), -length, 0, false, WithoutOldWrappers);
    return 1;
}
