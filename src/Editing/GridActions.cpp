// Commands for the rows, columns and spanning items of grids.
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Editing/Actions/ActionSteps.h"
#include "Editing/Actions/Templates.h"
#include "Editing/EditingActions.h"
#include "Editing/ReplaceCharacters.h"
#include "Editing/ReplaceSelection.h"
#include "Editing/Selection.h"
#include "Editing/SelectionQueries.h"
#include "Editing/Syntax/LexicalClasses.h"
#include "Expressions/FunctionWords.h"
#include "Expressions/LexicalClass.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Layout/Grids/GridMerging.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/CharacterSyntax.h"

#include <algorithm>

namespace {

// Opens a list of cases: a grid belongs behind it.
constexpr Unicode CasesBrace = 0xF361;

struct FoundGrid
{
    GridBox const* grid = nullptr;
    int start = 0; // in the root

    explicit operator bool() const { return grid != nullptr; }
};

// The innermost grid that holds the range. A caret at its edge is not in it, nor is what is typed in a field.
FoundGrid gridAround(Selection const& selection, int left, int right)
{
    FoundGrid found;
    Box const* box = selection.root;
    for (int start = 0; box;) {
        const int end = start + box->characterCount;
        const bool isWithin = left == right ? start < left && right < end : start <= left && right <= end;
        if (box->is(BoxTypeNumber::GridBox) && isWithin)
            found = {static_cast<GridBox const*>(box), start};
        if (box->is(BoxFlag::InputField) && start < left && right < end)
            found = {};
        const SpanningChildren in = box->childrenSpanningRange(left, right, start);
        start = in.firstRange.start;
        box = in.first == in.last ? box->child(in.first) : nullptr;
    }
    return found;
}

// The one around the selection, or beside the caret. `place` is then a character of the grid.
FoundGrid gridToExtend(Selection const& selection, int& place)
{
    const int caret = selection.last();
    if (selection.isCaret()) {
        if (const FoundGrid before = caret > 0 ? gridAround(selection, caret - 1, caret) : FoundGrid();
            before && before.start + before.grid->characterCount == caret) {
            place = before.grid->characterCount - 1;
            return before;
        }
        if (const FoundGrid behind = caret < selection.root->characterCount
                                         ? gridAround(selection, caret, caret + 1)
                                         : FoundGrid();
            behind && behind.start == caret) {
            place = 1;
            return behind;
        }
    }
    const FoundGrid around = gridAround(selection, selection.left(), caret);
    const bool isWhole =
        around && selection.left() == around.start && caret == around.start + around.grid->characterCount;
    place = caret - around.start;
    return isWhole ? FoundGrid() : around;
}

// Puts the box in the place of the selection and selects a range of it.
void replaceAndSelect(Selection& selection, BoxSlot box, CharacterRange const& range, bool checksDeletable)
{
    const int length = box->characterCount;
    ReplaceSelectionOnScreen(selection, std::move(box), range.start - length, range.end() - length,
                             checksDeletable);
}

CharacterRange firstEntry(Box const& grid)
{
    return {grid.characterOffsetToChild(0), grid.child(0)->characterCount};
}

bool isEmptyGrid(GridBox const& grid)
{
    return std::ranges::all_of(grid.children(), [](BoxSlot const& item) { return IsPlaceholder(*item); });
}

// Of a token whose parts are styled differently.
bool isPieceOfToken(Box const& box)
{
    return box.parent->is(BoxTypeNumber::RowBox) &&
           static_cast<RowBox const&>(*box.parent).rowKind() == RowKind::OneToken;
}

// An operator before the caret still waits for its operand, as in A=.
bool waitsForOperand(Selection const& selection)
{
    Box const* const token =
        BoxBeforePosition(*selection.root, SkipTransparentBefore(*selection.root, selection.last()));
    const LexicalType type = token ? LexicalClassOf(*token)->type() : OperandToken;
    return type == PrefixToken || type == InfixToken;
}

// The part of a fraction, a root, an index or a power that the operand ends with. Large operators and
// functions such as lim have limits there, which may stand in lines.
bool endsOperand(Box const& structure, Box const& part)
{
    if (structure.childIndex(&part) != structure.childCount() - 1)
        return false;
    if (!structure.is(BoxFlag::SubSuperscript))
        return structure.is(BoxTypeNumber::FractionBox) || structure.is(BoxTypeNumber::SqrtBox);
    Box const* const base = StripWrapperBoxes(structure.child(0));
    return !base->getLexicalClass()->marked && !IsFunctionWord(base->characters());
}

struct Entry
{
    Box const* box;
    int openEnd = -1; // where it ends, should a bracket in front of all the tree hold it
    int start = -1;   // in the root, where the box is only what stands behind a decimal comma
};

// Whether the comma is a part of a number, as in 2,5x.
bool isDecimalComma(Box const& comma, Box const& root)
{
    const int behind = comma.characterOffsetInAncestor(&root) + 1;
    const FoundBox digits = FindSpanningBox(root, behind, behind + 1);
    return LexicalClassOf(comma) == CommaLexicalClass && digits &&
           LengthOfNumberWithComma(root, digits.right) > 0;
}

// All that stands before the caret in a limit, or in a bracket from the last comma on, also where the caret
// is still in an index or a fraction there; outside of these the operand alone. Outside of brackets a bar
// begins a determinant, also behind a factor, where it has been read as one between alternatives.
Entry entryEndingWith(Box const* operand, Selection const& selection)
{
    Box const& root = *selection.root;
    Box const* entry = nullptr;
    Box const* behindBar = nullptr;
    int end = selection.last(), start = -1;
    for (Box const* box = operand; box->parent; box = box->parent) {
        if (box->characterOffsetInAncestor(selection.root) + box->characterCount != end)
            return {operand};
        Box const& around = *box->parent;
        if (around.isWrapper())
            continue;
        if (behindBar && !around.is(BoxTypeNumber::RowBox))
            return {behindBar};
        int before = around.childIndex(box) - 1;
        if (endsOperand(around, *box)) {
            if (around.is(BoxFlag::Scripts) && end == selection.last())
                operand = box;
            entry = nullptr;
            end = around.characterOffsetInAncestor(selection.root) + around.characterCount;
            continue;
        }
        if (!around.is(BoxTypeNumber::RowBox))
            return {around.is(BoxFlag::Scripts) && before >= 0 ? box : operand};
        int first = before + 1;
        while (before > 0 && isDecimalComma(*around.child(before), root)) {
            first = before - 1;
            before -= 2;
        }
        while (before >= 0 && IsTransparentToken(*around.child(before)))
            --before;
        if (before < 0)
            continue;
        LexicalClass const* const info = LexicalClassOf(*around.child(before));
        if (!entry)
            start = around.child(first)->characterOffsetInAncestor(&root);
        if (!entry && (info == CommaLexicalClass || info == SemicolonLexicalClass))
            entry = box;
        if (!behindBar && info == AlternativesLexicalClass)
            behindBar = box;
        if (info->opens() || (before == 0 && info->type() == MatchfixToken))
            return {entry ? entry : box, -1, start};
    }
    return behindBar ? Entry{behindBar} : Entry{operand, entry ? -1 : end};
}

// What the caret stands in or behind, to be the first item of a new grid; null for a bracket or nothing.
Entry operandAtCaret(Selection const& selection)
{
    const int caret = selection.last();
    Box const* box = caret > 0 ? SelectedBoxForRange(*selection.root, caret - 1, caret) : nullptr;
    if (!box || box->getLexicalClass()->opens() || waitsForOperand(selection))
        return {nullptr};
    while (box->parent &&
           (box->parent->isWrapper() || box->getLexicalClass()->type() != OperandToken ||
            isPieceOfToken(*box)) &&
           !box->parent->is(BoxTypeNumber::BoxDataBox) && !box->parent->is(BoxTypeNumber::LineWrapBox))
        box = box->parent;
    return entryEndingWith(box, selection);
}

bool endsWithCasesBrace(Selection const& selection)
{
    LexicalClass const* const brace = LexicalClassFor(CasesBrace);
    Box const* const box = BoxBeforePosition(*selection.root, selection.last());
    return brace && box && StripWrapperBoxes(box)->getLexicalClass() == brace;
}

void insertCases(Selection& selection)
{
    selection.setCaret(selection.last());
    std::vector<BoxSlot> items;
    for (int i = 0; i < 4; ++i)
        items.push_back(MakeDefaultGridItem(selection.root->resolvedStyle));
    BoxSlot grid = MakeGridBox(items, 2);
    const CharacterRange first = firstEntry(*grid);
    replaceAndSelect(selection, std::move(grid), first, true);
}

void selectEntry(Selection& selection, Entry const& entry)
{
    Box const& root = *selection.root;
    const int boxStart = entry.box->characterOffsetInAncestor(&root),
              end = boxStart + entry.box->characterCount;
    const int start = entry.start >= 0 ? entry.start : end - LengthOfNumberWithComma(root, end);
    selection.selectBox(entry.box, false);
    if (start >= boxStart)
        return;
    HideForMotion(selection);
    selection.setRange(start, end);
    selection.restructureAndCompute(RetryNearest);
}

// The last box of the case before the caret, or its comma; null where there can be none. In code braces hold
// a list.
Box const* endOfCase(Selection const& selection)
{
    Box const& root = *selection.root;
    Box const* const last = BoxBeforePosition(root, SkipTransparentBefore(root, selection.last()));
    const bool mayEnd = selection.isCaret() && last &&
                        !GetCellStyleBool(root.resolvedStyle, StyleOption::Evaluatable) &&
                        (!waitsForOperand(selection) || LexicalClassOf(*last) == CommaLexicalClass);
    return mayEnd ? last : nullptr;
}

// Behind the open brace of "f(x) = {x², if x > 0", all of which is the first of several cases; -1 elsewhere.
int startOfCase(Selection const& selection)
{
    Box const& root = *selection.root;
    for (Box const* box = endOfCase(selection); box && box->parent; box = box->parent) {
        Box const& around = *box->parent;
        if (around.isWrapper() || LexicalClassOf(*box)->type() == ClosingToken)
            continue;
        if (!around.is(BoxTypeNumber::RowBox))
            return -1;
        for (int i = around.childIndex(box) - 1; i >= 0; --i)
            if (Box const& before = *around.child(i); LexicalClassOf(before)->opens())
                return before.characters() == u"{"
                           ? before.characterOffsetInAncestor(&root) + before.characterCount
                           : -1;
    }
    return -1;
}

void makeGrid(Selection& selection, GridAxis axis)
{
    if (const int start = startOfCase(selection); start >= 0) {
        selection.setRange(start, selection.last());
    } else {
        const Entry operand = selection.isCaret() ? operandAtCaret(selection) : Entry{nullptr};
        if (operand.box)
            selectEntry(selection, operand);
        PrepareForInsertion(selection);
    }
    BoxSlot content = CopySelectedBoxes(selection);
    if (!content || IsPlaceholder(*content))
        content = MakeDefaultGridItem(selection.root->resolvedStyle);
    BoxSlot items[] = {std::move(content), MakeDefaultGridItem(selection.root->resolvedStyle)};
    const bool isPlaceholder = IsPlaceholder(*items[1]);
    BoxSlot grid = MakeGridBox(items, axis == GridAxis::Rows ? 1 : 2);
    const int end = grid->characterCount - 1;
    const CharacterRange next = isEmptyGrid(static_cast<GridBox const&>(*grid)) ? firstEntry(*grid)
                                : isPlaceholder                                 ? CharacterRange{end - 1, 1}
                                                                                : CharacterRange{end, 0};
    replaceAndSelect(selection, std::move(grid), next, true);
}

int addGridRowOrColumn(Selection& selection, int count, GridAxis axis)
{
    if (selection.type <= SelectNone)
        return count;
    int place = 0;
    const FoundGrid found = gridToExtend(selection, place);
    if (!found && selection.isCaret() && endsWithCasesBrace(selection)) {
        insertCases(selection);
        return 1;
    }
    if (!found) {
        makeGrid(selection, axis);
        return 1;
    }
    // An empty grid gets its size first, and is filled from the first entry on.
    const bool isStart = selection.isRange() && found.grid->childCount() > 1 &&
                         found.grid->itemHolding(place) == 0 && isEmptyGrid(*found.grid);
    CharacterRange added = {place, 0};
    BoxSlot grid = GridBoxAddRowOrColumn(*found.grid, added, axis, selection.place);
    const CharacterRange next = isStart ? firstEntry(*grid) : added;
    selection.setRange(found.start, found.start + found.grid->characterCount);
    replaceAndSelect(selection, std::move(grid), next, false);
    return 1;
}

bool hasPlaceholderAhead(Box& item, int place)
{
    return FindInTree(&item, [&](Box& box) {
        return &box != &item && IsPlaceholder(box) && box.characterOffsetInAncestor(&item) >= place;
    });
}

// The signs of equations below each other, and the blanks before a line without a left side.
bool isNothingToFill(Box const& item)
{
    const LexicalType type = item.getLexicalClass()->type();
    return item.childCount() == 0 && (type == InfixToken || type == WhitespaceToken);
}

// In the grid, what is selected stands in that item.
int itemWith(Selection const& selection, FoundGrid const& found)
{
    const int left = selection.left() - found.start, right = selection.last() - found.start;
    return found.grid->indexOf(found.grid->selectionBlock(left, right).first());
}

}

int MoveToGridItem(Selection& selection, bool isForward)
{
    if (selection.type <= SelectNone)
        return 0;
    const FoundGrid found = gridAround(selection, selection.left(), selection.last());
    if (!found)
        return 0;
    int item = itemWith(selection, found);
    Box& present = *found.grid->child(item);
    if (isForward &&
        hasPlaceholderAhead(present, selection.last() - present.characterOffsetInAncestor(selection.root)))
        return 0;
    do
        item += isForward ? 1 : -1;
    while (item >= 0 && item < found.grid->childCount() &&
           (found.grid->nextRealItem(item) != item || isNothingToFill(*found.grid->child(item))));
    if (item < 0 || item >= found.grid->childCount())
        return 0;
    selection.selectBox(found.grid->child(item), true);
    return 1;
}

int AddGridRow(Selection& selection)
{
    if (selection.type <= SelectNone || !gridAround(selection, selection.left(), selection.last()))
        return 0;
    NewRow(selection, 1);
    const FoundGrid grown = gridAround(selection, selection.left(), selection.last());
    if (grown)
        selection.selectBox(grown.grid->child(itemWith(selection, grown) / grown.grid->columnCount() *
                                              grown.grid->columnCount()),
                            false);
    return 1;
}

bool FillGridItems(Selection& selection, std::vector<std::vector<BoxSlot>> rows)
{
    Box const* const selected = selection.type > SelectNone ? selection.computeSelectedBox() : nullptr;
    const FoundGrid found =
        selected ? gridAround(selection, selection.left(), selection.last()) : FoundGrid();
    if (!found || !found.grid->spans().all().empty())
        return false;
    GridBox const& grid = *found.grid;
    // A caret beside what stands there replaces nothing.
    const bool isItem = selected == grid.child(itemWith(selection, found)) &&
                        (selection.isRange() || selected->characterCount == 0);
    if (!IsPlaceholder(*selected) && !isItem)
        return false;
    const GridPlace first = grid.placeOf(itemWith(selection, found));
    // A table that was made for them gets their size.
    const bool isNew = first.row + first.column == 0 && isEmptyGrid(grid);
    int columns = isNew ? 1 : grid.columnCount();
    for (auto const& row : rows)
        columns = std::max(columns, first.column + int(row.size()));
    const int lastRow = std::max(isNew ? 0 : grid.rowCount(), first.row + int(rows.size()));
    std::vector<BoxSlot> items;
    for (int row = 0; row < lastRow; ++row)
        for (int column = 0; column < columns; ++column) {
            const std::size_t i = std::size_t(row - first.row), j = std::size_t(column - first.column);
            if (i < rows.size() && j < rows[i].size())
                items.push_back(std::move(rows[i][j]));
            else if (row < grid.rowCount() && column < grid.columnCount())
                items.push_back(grid.child(grid.indexOf({row, column}))->clone());
            else
                items.push_back(grid.newDefaultItem());
        }
    BoxSlot filled = MakeGridBox(items, columns, BoxOptionsRef(grid.optionValues()));
    const int end = filled->characterCount;
    selection.setRange(found.start, found.start + grid.characterCount);
    replaceAndSelect(selection, std::move(filled), {end, 0}, false);
    return true;
}

int EndOfOpenEntry(Selection const& selection)
{
    int place = 0;
    if (!selection.isCaret() || gridToExtend(selection, place))
        return -1;
    const int end = operandAtCaret(selection).openEnd;
    // A case goes on behind its commas.
    const bool endsCase =
        end < 0 && selection.last() == selection.root->characterCount && endOfCase(selection);
    return endsCase ? selection.last() : end;
}

int NewRow(Selection& selection, int count)
{
    return addGridRowOrColumn(selection, count, GridAxis::Rows);
}

int NewColumn(Selection& selection, int count)
{
    return addGridRowOrColumn(selection, count, GridAxis::Columns);
}

int MakeSelectionSpanning(Selection& selection, int count)
{
    const FoundGrid found =
        selection.isRange() ? gridAround(selection, selection.left(), selection.last()) : FoundGrid();
    if (!found)
        return count;
    const GridBlock block =
        found.grid->selectionBlock(selection.left() - found.start, selection.last() - found.start);
    if (block.isOnePlace())
        return count;
    BoxSlot merged = MergeGridItems(*found.grid, block);
    const bool isWholeGrid =
        block.rowCount() == found.grid->rowCount() && block.columnCount() == found.grid->columnCount();
    if (isWholeGrid) {
        selection.setRange(found.start, found.start + found.grid->characterCount);
        BoxSlot content = std::move(merged->children()[0]);
        content->parent = nullptr;
        merged = std::move(content);
    } else {
        found.grid->selectItems(selection, found.start, block);
    }
    ReplaceSelectionOnScreen(selection, std::move(merged), 0, 0, false);
    return 1;
}

int MakeSelectionNotSpan(Selection& selection, int count)
{
    if (selection.type <= SelectNone)
        return count;
    const FoundGrid found = gridAround(selection, selection.left(), selection.last());
    if (!found)
        return count;
    const GridPlace place =
        found.grid->selectionBlock(selection.left() - found.start, selection.last() - found.start).first();
    const int item = found.grid->indexOf(place);
    GridBlock const* const span = found.grid->spans().at(item);
    if (!span)
        return count;
    BoxSlot items = SplitGridItem(*found.grid, item);
    found.grid->selectItems(selection, found.start, *span);
    const int start = selection.left(), end = start + items->child(0)->characterCount;
    ReplaceSelectionOnScreen(selection, std::move(items), 0, 0, false);
    selection.setRange(start, end);
    selection.restructureAndCompute(RetryNearest);
    return 1;
}
