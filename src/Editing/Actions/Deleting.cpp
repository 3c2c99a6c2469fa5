// Deleting the selection, or the unit beside the caret.
#include "Boxes/BoxTree.h"
#include "Boxes/CellServices.h"
#include "Editing/Actions/Actions.h"
#include "Editing/Actions/ActionSteps.h"
#include "Editing/SelectionDrawing.h"
#include "Expressions/LexicalClass.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

namespace {

// Nothing but a placeholder is left in an inline cell: it stays.
bool isLastPlaceholder(Selection const& selection)
{
    if (!GetCellServices().isInline(selection.place.cell) || selection.root->characterCount != 1)
        return false;
    Box const* const content = StripWrapperBoxes(selection.root);
    return content->isPlaceholder() && selection.left() == 0 && selection.right() == 1;
}

// Nobody can delete a part of it.
bool isLocked(Box const& box)
{
    const auto hasLockedStyle = [](Box const* each) {
        return each && each->resolvedStyle && !GetCellStyleBool(each->resolvedStyle, StyleOption::Editable);
    };
    return hasLockedStyle(&box) || (box.childCount() == 1 && hasLockedStyle(box.child(0)));
}

// Whose edge the unit is, if nobody can go on deleting in there: the next key deletes all of it.
bool selectLocked(Selection& selection, Selection unit)
{
    Box* const around = unit.computeSelectedBox();
    if (!around || !isLocked(*around))
        return false;
    HideForMotion(selection);
    selection.selectBox(around, false);
    SetSelectionShown(selection);
    return true;
}

// The boxes may select a structure and not delete it. The caret then goes into it, unless that is a
// placeholder, a graphic or what can't be edited, which the next key deletes.
void enterWhatStayed(Selection& selection)
{
    if (selection.type <= GraphicsBoxRange)
        return;
    Box const* box = selection.selectedBox();
    while (box && !box->is(BoxTypeNumber::InlineGraphicBox) && box->isWrapper() && box->child(0))
        box = box->child(0);
    if (box && (box->is(BoxTypeNumber::InlineGraphicBox) || box->isPlaceholder()))
        return;
    HideForMotion(selection);
    const int left = selection.left() + 1;
    if (left >= selection.right())
        selection.setCaret(left);
    else
        selection.setRange(left, selection.right());
    selection.restructureAndCompute(RetryExtendBack);
    SetSelectionShown(selection);
}

// The end of the script beside the selected one, which is empty, as it is when that one is gone. -1 where
// both are empty, and for any other selection.
int endOfScriptBeside(Selection& selection)
{
    Box const* const script = selection.selectedBox();
    Box const* const scripts = script && IsPlaceholder(*script) ? script->parent : nullptr;
    if (!scripts || !scripts->is(BoxFlag::Scripts) || scripts->childCount() < 3 ||
        scripts->child(0) == script)
        return -1;
    const bool isLast = scripts->child(2) == script;
    const int index = isLast ? 1 : 2;
    Box const& other = *scripts->child(index);
    const int end = scripts->characterOffsetInAncestor(selection.root) +
                    scripts->characterOffsetToChild(index) + other.characterCount;
    if (IsPlaceholder(other))
        return -1;
    return isLast ? end : end - script->characterCount - 1;
}

// An empty part that its structure needs: the caret goes on behind or before it.
bool isPlaceThatStayed(Selection const& before, Selection& selection)
{
    Box const* const place = selection.selectedBox();
    return place && IsPlaceholder(*place) && selection.sameAs(before);
}

// False, with the selection as it was, when there is nothing that may be deleted.
bool selectUnit(Selection& selection, MotionUnit unit, bool isForward)
{
    const Selection before = selection;
    HideForMotion(selection);
    if (!PassUnit(selection, unit, isForward, UnitUse::Delete)) {
        SetSelectionShown(selection);
        return false;
    }
    Box const* const selected = selection.selectedBox();
    const bool isLocked = (selected && selected->is(BoxTypeNumber::CellBox) &&
                           !GetCellServices().mayDeleteInlineCell(*selected)) ||
                          RefusesHiddenQuote(selection);
    if (isLocked) {
        selection = before;
        SettleSelection(selection, RetryNearest);
    }
    return !isLocked;
}

// An invisible joiner goes with the token that it is behind, and stays behind a structure.
FoundBox unitBefore(Selection& selection)
{
    const auto find = [&selection](int place) {
        return FindUnit(*selection.root, place, false, MotionUnit::Character);
    };
    FoundBox const last = find(selection.left());
    FoundBox const before = last && IsJoiner(*last.box) ? find(last.left) : FoundBox();
    if (!before)
        return last;
    if (!IsExpressionMotionUnit(*before.box))
        selection.setCaret(last.left);
    return before;
}

}

int DeleteSelectionOrPrevious(Selection& selection, bool allowsCaret, int)
{
    if (!IsUsable(selection) || isLastPlaceholder(selection))
        return 0;
    if (selection.isRange()) {
        if (TakeBackStructure(selection))
            return 1;
        const int end = endOfScriptBeside(selection),
                  beside = end + int(end >= 0 && IsScriptFromBehind(selection));
        const Selection before = selection;
        const bool isChanged = CommitEdit(selection, nullptr);
        if (!isChanged && isPlaceThatStayed(before, selection)) {
            MovePrevious(selection, 1);
        } else if (isChanged && beside >= 0) {
            HideForMotion(selection);
            selection.setCaret(beside);
            SettleSelection(selection, RetryNearest);
        }
        return 1;
    }
    selection.normalizeCaret(CursorRight, false);
    if (allowsCaret)
        PassAccent(selection, false);
    const FoundBox before = unitBefore(selection);
    if (!allowsCaret || !before)
        return 0;
    const Selection caret = selection;
    selection.setRange(before.left, selection.left());
    if (RefusesHiddenQuote(selection)) {
        selection = caret;
        return 1;
    }
    const Selection unit = selection;
    if (CommitEdit(selection, nullptr) || !selectLocked(selection, unit))
        enterWhatStayed(selection);
    return 1;
}

int DeletePrevious(Selection& selection, int count)
{
    if (selection.segmentCount() == 0)
        return count;
    int done = 0;
    for (bool isChanged = true; isChanged && done < count; ++done) {
        if (TakeBackReplacement(selection))
            continue;
        const Selection before = selection;
        const int length = selection.root->characterCount;
        if (!DeleteSelectionOrPrevious(selection, true, 1))
            break;
        isChanged = selection.root->characterCount != length || !selection.sameAs(before);
    }
    return done;
}

int DeleteNext(Selection& selection, int count)
{
    if (!IsUsable(selection) || isLastPlaceholder(selection))
        return 0;
    if (!selection.isRange())
        return DeleteByUnit(selection, count, MotionUnit::Character, true);
    const Selection before = selection;
    if (!CommitEdit(selection, nullptr) && isPlaceThatStayed(before, selection))
        MoveNext(selection, 1);
    return 1;
}

int DeleteByUnit(Selection& selection, int count, MotionUnit unit, bool isForward)
{
    if (!IsUsable(selection))
        return count;
    for (int done = 0; done < count; ++done) {
        const Selection before = selection;
        if (!selection.isRange() && !selectUnit(selection, unit, isForward))
            break;
        const Selection unit = selection;
        if (CommitEdit(selection, nullptr))
            continue;
        if (selectLocked(selection, unit))
            break;
        // Where a structure begins or ends there is nothing to delete: the caret goes on into it.
        if (selection.isCaret() && selection.left() == before.left()) {
            if (isForward)
                MoveNext(selection, 1);
            else
                MovePrevious(selection, 1);
        }
        if (selection.sameAs(before) || selection.isRange())
            break;
    }
    return count;
}
