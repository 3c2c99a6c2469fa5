// The caret and the ends of the selection, by characters, words, expressions, lines and cells.
#include "Boxes/BoxTree.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Editing/Actions/Actions.h"
#include "Editing/Actions/ActionSteps.h"
#include "Editing/Actions/Templates.h"
#include "Editing/Actions/Units.h"
#include "Editing/SelectionDrawing.h"
#include "Editing/SelectionQueries.h"
#include "Foundation/Temporarily.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Layout/Formulas/ScriptsBox.h"
#include "Layout/Lines/BrokenLine.h"

#include <algorithm>

namespace {

// An empty place is selected while the caret is in it: behind it one is outside, unless its row goes on.
bool isEmptyEndOfPart(Selection& selection)
{
    Box const* box = selection.selectedBox();
    if (!box || !IsPlaceholderOfKind(*box, PlaceholderKind::Any))
        return false;
    while (box != selection.root && box->parent->is(BoxTypeNumber::RowBox)) {
        if (box != box->parent->children().back().get())
            return false;
        box = box->parent;
    }
    return box != selection.root && selection.last() < selection.root->characterCount;
}

// Motions by one position at a time.
int moveByPositions(Selection& selection, int count, bool isForward)
{
    if (!IsUsable(selection) || count == 0)
        return 0;
    if (selection.isInsideGraphics())
        return count;
    selection.normalizeCaret(CursorRight, false);
    const int length = selection.root->characterCount, edge = isForward ? length : 0;
    const bool isRange = selection.isRange();
    Box const* const content = StripWrapperBoxes(selection.root);
    const bool isEmpty = length == 1 && content->getLexicalClass()->implicit;
    if ((isForward ? selection.left() : selection.right()) == edge || isEmpty)
        return 0;

    HideForMotion(selection);
    const RetryAction retry = RetryActionForMotion(isForward);
    int done = 0;
    if (isRange) {
        const bool isAtEndOfPart = isForward && isEmptyEndOfPart(selection);
        const int place = isForward ? selection.last() : selection.left();
        selection.setCaret(place);
        selection.restructureAndCompute(retry);
        done += int(!isAtEndOfPart || selection.left() != place); // behind a table it is outside by itself
    }
    selection.limit = Selection::Limit::None;
    const auto hitsEnd = [&] {
        return selection.limit == Selection::Limit::Start || selection.limit == Selection::Limit::End;
    };
    while (done < count && selection.left() != edge && selection.limit == Selection::Limit::None) {
        const int before = selection.left();
        selection.sideOfLine = Selection::NoLineSide;
        selection.setCaret(before + (isForward ? 1 : -1));
        selection.restructureAndCompute(retry);
        if (hitsEnd() || selection.left() == before)
            break;
        Box const* const passed = BoxAfterPosition(*selection.root, std::min(selection.left(), before));
        done += int(!passed || !IsJoiner(*passed));
    }
    SetSelectionShown(selection);
    return done;
}

Unicode onlyCharacter(Box const* token)
{
    const std::u16string_view text = token ? token->characters() : std::u16string_view();
    return text.size() == 1 ? text.front() : Unicode(0);
}

bool endsWithBreak(Box const& root, LineRange const& line)
{
    return LineBreakTokenAt(root, line.end, line.end + 1) != nullptr;
}

// In a table the entry is a line of its own, which a second step leaves.
LineRange lineWithin(Selection const& selection, int place, LineRange line, MotionUse action, bool isForward)
{
    Box const* entry = selection.enclosingBox();
    while (entry && entry != selection.root && !entry->parent->is(BoxTypeNumber::GridBox))
        entry = entry->parent;
    if (!entry || entry == selection.root)
        return line;
    const int start = entry->characterOffsetInAncestor(selection.root), end = start + entry->characterCount;
    if (action == DeleteToThere || place != (isForward ? end : start)) {
        line.start = std::max(line.start, start);
        line.end = std::min(line.end, end);
    }
    return line;
}

// How far the line is indented.
int indentation(Box const& root, int lineStart)
{
    if (lineStart >= root.characterCount)
        return 0;
    const FoundBox first = FindSpanningBox(root, lineStart, lineStart + 1);
    const bool isSpace = first && first.left == lineStart &&
                         (first.box->getLexicalClass()->type() == WhitespaceToken ||
                          onlyCharacter(first.box) == ZeroWidthTimesCharacter) &&
                         !LineBreakTokenAt(root, first.left, first.right);
    return isSpace ? first.right - first.left : 0;
}

// Moves or extends the selection to the place, or deletes from it up to there.
int goTo(Selection& selection, int count, MotionUse action, int place, bool isForward)
{
    SelectionEnds ends(selection, isForward);
    HideForMotion(selection);
    if (action == MoveThere) {
        selection.setCaret(place);
        selection.restructureAndCompute(RetryNearest);
    } else {
        ends.moving = place;
        ExtendSelection(selection, ends);
    }
    SetSelectionShown(selection);
    return count;
}

// Deletes the selection and what lies between it and the place.
int deleteUpTo(Selection& selection, int count, int left, int right)
{
    if (left >= right)
        return count;
    const Selection before = selection;
    selection.setRange(left, right);
    if (RefusesHiddenQuote(selection))
        selection = before;
    else
        CommitEdit(selection, nullptr);
    return count;
}

}

// An arrow or a bar above a letter belongs to that, and Right and Left pass both at once; Up leads to it.
static Box const* accentedAround(Selection& selection, bool isForward)
{
    const int place = selection.left();
    if (!selection.isCaret() || place == 0)
        return nullptr;
    const FoundBox found = FindBoxAround(*selection.root, place - 1, place,
                                         [](Box const& box) { return box.is(BoxFlag::UnderOverscript); });
    if (!found)
        return nullptr;
    auto const& scripts = static_cast<ScriptsBox const&>(*found.box);
    const int baseEnd = found.left + scripts.characterOffsetToChild(0) + scripts.child(0)->characterCount;
    const bool areAccents = std::ranges::all_of(
        scripts.children().subspan(1), [&](BoxSlot const& script) { return scripts.isAccent(script.get()); });
    return areAccents && place == (isForward ? baseEnd : found.right) ? found.box : nullptr;
}

bool PassAccent(Selection& selection, bool isForward)
{
    Box const* const accented = accentedAround(selection, isForward);
    if (!accented)
        return false;
    const int start = accented->characterOffsetInAncestor(selection.root);
    HideForMotion(selection);
    selection.setCaret(isForward ? start + accented->characterCount
                                 : start + accented->characterOffsetToChild(0) +
                                       accented->child(0)->characterCount);
    SettleSelection(selection, RetryNearest);
    return true;
}

// From the end of the matrix around the caret to that of its bracket, when it is all of that: behind the one
// is behind both. Empty elsewhere.
static CharacterRange closingBracketOfTable(Selection& selection)
{
    Box* const box = selection.isCaret() ? selection.computeSelectedBox() : nullptr;
    Box const* table = box ? box->findAncestorOfType(BoxTypeNumber::GridBox) : nullptr;
    while (table && table != selection.root && table->parent->isWrapper())
        table = table->parent;
    if (!table || table == selection.root || !table->parent->is(BoxFlag::Row))
        return {};
    Box const& row = *table->parent;
    int before = row.childIndex(table) - 1, behind = before + 2;
    while (before >= 0 && IsJoiner(*row.child(before)))
        --before;
    while (behind < row.childCount() && IsJoiner(*row.child(behind)))
        ++behind;
    if (before < 0 || behind == row.childCount())
        return {};
    LexicalClass const *const opening = LexicalClassOf(*row.child(before)), *const closing = LexicalClassOf(
                                                                                *row.child(behind));
    const bool areBrackets = opening->opens() && closing->type() == ClosingToken;
    const bool areBars = opening->type() == MatchfixToken && closing->type() == MatchfixToken;
    if (!areBrackets && !areBars)
        return {};
    const int tableEnd = table->characterOffsetInAncestor(selection.root) + table->characterCount;
    const int bracket = row.characterOffsetInAncestor(selection.root) + row.characterOffsetToChild(behind);
    return {tableEnd, bracket + row.child(behind)->characterCount - tableEnd};
}

int MovePrevious(Selection& selection, int count)
{
    if (count == 1 && IsUsable(selection) && PassAccent(selection, false))
        return 1;
    return moveByPositions(selection, count, false);
}

int MoveNext(Selection& selection, int count)
{
    if (count == 1 && IsUsable(selection) && (LeaveAddedScript(selection) || PassAccent(selection, true)))
        return 1;
    const CharacterRange bracket =
        count == 1 && IsUsable(selection) ? closingBracketOfTable(selection) : CharacterRange();
    const int done = moveByPositions(selection, count, true);
    if (bracket.length > 0 && selection.isCaret() && selection.left() == bracket.start) {
        HideForMotion(selection);
        selection.setCaret(bracket.end());
        SettleSelection(selection, RetryNearest);
    }
    return done;
}

int MoveByUnit(Selection& selection, int count, MotionUnit unit, bool isForward)
{
    if (!IsUsable(selection))
        return count;
    HideForMotion(selection);
    for (int done = 0; done < count; ++done) {
        selection.sideOfLine = Selection::NoLineSide;
        if (selection.isRange()) {
            selection.setCaret(isForward ? selection.last() : selection.left());
            selection.restructureAndCompute(RetryActionForMotion(isForward));
        } else {
            const int before = selection.left();
            PassUnit(selection, unit, isForward, UnitUse::Move);
            if (selection.left() == before || !selection.isCaret())
                break;
        }
    }
    SetSelectionShown(selection);
    return count;
}

int SelectByUnit(Selection& selection, int count, MotionUnit unit, bool isForward)
{
    if (!IsUsable(selection))
        return count;
    Selection before = selection;
    {
        const Temporarily suspended(selection.drawSuspend, selection.drawSuspend + 1);
        HideForMotion(selection);
        for (int done = 0; done < count; ++done)
            if (!PassUnit(selection, unit, isForward, UnitUse::Extend))
                break;
    }
    InvalidateSelectionDifference(before, selection);
    return count;
}

int BeginningOfLine(Selection& selection, int count, MotionUse action)
{
    if (!IsUsable(selection))
        return count;
    selection.normalizeCaret(CursorRight, false);
    Box const& root = *selection.root;
    const bool isDeleting = action == DeleteToThere;
    const int place = isDeleting ? selection.left() : SelectionEnds(selection, false).moving;
    const LineRange line =
        lineWithin(selection, place, LineAtPlace(root, place, SideOfLineAt(selection, place)), action, false);
    const int start = line.start + indentation(root, line.start);
    if (isDeleting) {
        const bool isWhole = start < selection.last() && selection.last() == line.end;
        return deleteUpTo(selection, count, start, selection.last() + (isWhole && endsWithBreak(root, line)));
    }
    selection.sideOfLine = Selection::NextLineStart;
    return goTo(selection, count, action, start, false);
}

int EndOfLine(Selection& selection, int count, MotionUse action)
{
    if (!IsUsable(selection))
        return count;
    selection.normalizeCaret(CursorRight, false);
    Box const& root = *selection.root;
    const bool isDeleting = action == DeleteToThere;
    const int place = isDeleting ? selection.last() : SelectionEnds(selection, true).moving;
    const LineRange line =
        lineWithin(selection, place, LineAtPlace(root, place, SideOfLineAt(selection, place)), action, true);
    if (isDeleting) {
        const bool isWhole = selection.left() == line.start && line.start < line.end;
        return deleteUpTo(selection, count, selection.left(),
                          line.end + (isWhole && endsWithBreak(root, line)));
    }
    selection.sideOfLine = Selection::PreviousLineEnd;
    return goTo(selection, count, action, line.end, true);
}

int CellBeginningOrEnd(Selection& selection, int count, MotionUse action, bool atEnd)
{
    if (!IsUsable(selection))
        return count;
    selection.normalizeCaret(CursorRight, false);
    const int edge = atEnd ? selection.root->characterCount : 0;
    if (action == DeleteToThere)
        return deleteUpTo(selection, count, atEnd ? selection.left() : 0, atEnd ? edge : selection.last());
    return goTo(selection, count, action, edge, atEnd);
}

int MoveExpressionEnd(Selection& selection, int)
{
    const int end = IsUsable(selection) ? EnclosingStructureEnd(selection) : -1;
    if (end < 0 || selection.last() == selection.root->characterCount)
        return 0;
    HideForMotion(selection);
    selection.setCaret(end);
    SettleSelection(selection, RetryNearest);
    return 1;
}
