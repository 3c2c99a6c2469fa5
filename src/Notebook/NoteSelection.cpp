#include "Notebook/NoteSelection.h"

#include "Boxes/CellServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Notebook/NoteCommands.h"
#include "Options/Dynamic/SelectionOver.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/MenuRefresh.h"

#include <algorithm>
#include <utility>

namespace {

// From the first cell to the last one, however many there are.
void showAgain(cellRecord& first, cellRecord& last)
{
    Notebook& notebook = first.notebook();
    // What a closed group hides shows in the icon of its head.
    cellRecord* head = &first;
    while (head->isHidden && head->parentCell)
        head = head->parentCell;
    if (head != &first)
        notebook.invalidate(*head, CellBounds(*head));
    NRect area = CellBounds(first);
    if (&first != &last)
        area.bottom = BoundedFixCoord(notebook.cells.topOf(last) - notebook.cells.topOf(first) +
                                      std::int64_t(last.measures.height));
    notebook.invalidate(first, area);
}

void showAgain(cellRecord& cell)
{
    showAgain(cell, cell);
}

// Gives each cell the level that the function names.
template <class Level>
void mark(cellRecord& first, cellRecord& last, Level level)
{
    bool isChanged = false;
    for (cellRecord* cell = &first; cell; cell = cell == &last ? nullptr : cell->node.next) {
        const std::int16_t marked = std::int16_t(level(*cell));
        isChanged |= std::exchange(cell->selectionLevel, marked) != marked;
    }
    if (!isChanged)
        return;
    if (&first == &last && first.isLinked())
        first.notebook().cells.contributionChanged(first);
    else if (first.isLinked())
        first.notebook().cells.contributionsChanged(first, last);
    showAgain(first, last);
}

// Marks of what lies partly outside of its graphic reach beyond the cell.
void showSelected(NoteSelection& selection)
{
    cellRecord& cell = *selection.theCell;
    Selection* const boxes = SelectionInBoxes(selection);
    if (boxes && boxes->isGraphicsSelection())
        cell.notebook().invalidate(cell, GetCellServices().visibleContentRect(cell));
    showAgain(cell);
}

// An inline cell looks different while it is edited.
void restyle(cellRecord* cell)
{
    if (!cell || !cell->isInline())
        return;
    cell->forgetStyle();
    CellChanged(*cell, CellChange::Layout);
}

void changed(Notebook& notebook)
{
    if (notebook.display)
        notebook.display->selectionChanged();
    RefreshNotebookCurrentValues(&notebook);
    InvalidateMenus(MenuRefresh::Checks | MenuRefresh::Enabling);
}

NoteSelection& begin(Notebook& notebook, NoteSelection::Type type)
{
    NoteDeselect(notebook);
    notebook.selection.type = type;
    return notebook.selection;
}

// A group that is selected as a whole shows that at its own bracket.
cellRecord& settleLevels(CellList const& cells, cellRecord& cell)
{
    if (CellIsGroupHead(cell)) {
        cellRecord& last = LastCellOfGroup(cell);
        const int size = cells.indexOf(last) - cells.indexOf(cell) + 1;
        if (cells.selectedBetween(cell, last) == size) {
            const int depth = CellGroupDepth(cell);
            mark(cell, last, [&](cellRecord const& member) { return CellGroupDepth(member) - depth + 1; });
            return last;
        }
    }
    mark(cell, cell, [](cellRecord const&) { return 0; });
    return cell;
}

void selectMarked(Notebook& notebook, cellRecord& anchor)
{
    notebook.selection.type = NoteSelection::Range;
    notebook.selection.cellPart = NoteSelection::OnCell;
    notebook.selection.theCell = &anchor;
    NoteNormalizeSelection(notebook);
}

// In palettes there is nowhere to type.
bool maySelect(Notebook& notebook)
{
    sCellStyle const* const style = notebook.style();
    return GetCellStyleBool(style, CellStyleCommand::WindowClickSelect) &&
           GetCellStyleBool(style, CellStyleCommand::Selectable);
}

}

void NoteDeselect(Notebook& notebook)
{
    ForgetAliasToCome();
    if (cellRecord* const first = notebook.cells.nextSelected())
        mark(*first, *notebook.cells.previousSelected(), [](cellRecord const&) { return -1; });
    NoteSelection before = std::exchange(notebook.selection, {});
    if (before.theCell)
        showSelected(before);
    if (before.type == NoteSelection::Content)
        restyle(before.theCell);
    changed(notebook);
}

void NoteSelectGap(Notebook& notebook, cellRecord& cell, NoteSelection::CellPart part, int level)
{
    NoteSelection& selection = begin(notebook, NoteSelection::Cell);
    selection.theCell = &cell;
    selection.cellPart = part;
    if (!selection.isGap())
        mark(cell, cell, [&](cellRecord const&) { return level; });
    showAgain(cell);
    changed(notebook);
}

void NoteSelectGapBefore(Notebook& notebook, cellRecord* cell)
{
    if (cell && !cell->isHidden)
        return NoteSelectGap(notebook, *cell, NoteSelection::AboveCell);
    cellRecord* const previous = cell ? notebook.cells.previousShown(*cell) : notebook.cells.last();
    if (!previous)
        return NoteSelectStart(notebook);
    cellRecord* const shown = previous->isHidden ? notebook.cells.previousShown(*previous) : previous;
    NoteSelectGap(notebook, shown ? *shown : *previous, NoteSelection::BelowCell);
}

void NoteSelectStart(Notebook& notebook)
{
    if (cellRecord* const first = notebook.cells.first()) {
        if (!maySelect(notebook))
            return NoteDeselect(notebook);
        return NoteSelectGap(notebook, *first, NoteSelection::AboveCell);
    }
    begin(notebook, NoteSelection::EmptyNotebook);
    changed(notebook);
}

void NoteSelectBracket(Notebook& notebook, cellRecord& cell, int level)
{
    const CellSpan group = level > 0 ? CellGroupRangeAtLevel(cell, level) : CellSpan();
    if (!group.first)
        return NoteSelectGap(notebook, cell, NoteSelection::OnCell);
    NoteSelection& selection = begin(notebook, NoteSelection::Range);
    selection.theCell = group.first;
    selection.cellPart = NoteSelection::OnCell;
    const int depth = CellGroupDepth(*group.first);
    mark(*group.first, *group.last,
         [&](cellRecord const& member) { return CellGroupDepth(member) - depth + 1; });
    changed(notebook);
}

void NoteSelectContent(Notebook& notebook, cellRecord& cell, int start, int end)
{
    LayoutCell(cell);
    const CellScope scope(cell);
    std::unique_ptr<ContentSelection> selection = scope.shown().makeSelection();
    if (selection)
        scope.shown().select(*selection, start, end);
    NoteSelectContent(notebook, cell, std::move(selection));
}

// Where there is no place inside of an inline cell, it is selected in the content around it.
static void selectInHost(Notebook& notebook, cellRecord& cell)
{
    cellRecord& host = *cell.parentCell;
    const ContentSelection::Range place = CellScope(host).shown().rangeOfInlineCell(cell);
    NoteSelectContent(notebook, host, place.start, place.end);
}

void NoteSelectContent(Notebook& notebook, cellRecord& cell, std::unique_ptr<ContentSelection> content)
{
    if (!content && cell.isInline() && cell.parentCell)
        return selectInHost(notebook, cell);
    if (!content)
        return NoteSelectGap(notebook, cell, NoteSelection::OnCell);
    CellScope(cell).shown().showItself();
    NoteSelection& selection = begin(notebook, NoteSelection::Content);
    selection.theCell = &cell;
    selection.content = std::move(content);
    restyle(&cell);
    showSelected(selection);
    changed(notebook);
}

// Where one page shows at a time, only its cells.
static CellSpan allCells(Notebook& notebook)
{
    CellList const& cells = notebook.cells;
    CellSpan all{cells.first(), cells.last()};
    const bool isOnePage = notebook.isOn(CellStyleCommand::ScrollingOptionsPagewiseDisplay);
    if (!isOnePage || !notebook.display)
        return all;
    cellRecord* shown = all.first;
    while (shown && notebook.display->visibleRect(*shown).top >= shown->measures.height)
        shown = cells.nextShown(*shown);
    if (!shown)
        return all;
    const int page = cells.pageBreaksBefore(*shown);
    while (cells.pageBreaksBefore(*all.first) < page)
        all.first = all.first->node.next;
    while (cells.pageBreaksBefore(*all.last) > page)
        all.last = all.last->node.previous;
    return all;
}

void NoteSelectAllCells(Notebook& notebook)
{
    if (!maySelect(notebook))
        return;
    if (notebook.cells.isEmpty())
        return NoteSelectStart(notebook);
    const CellSpan all = allCells(notebook);
    NoteSelectRange(notebook, *all.first, *all.last);
}

void NoteSelectCells(Notebook& notebook, std::span<const LiveRef<cellRecord>> cells)
{
    NoteDeselect(notebook);
    cellRecord* first = nullptr;
    for (LiveRef<cellRecord> const& cell : cells) {
        if (!cell)
            continue;
        mark(*cell, *cell, [](cellRecord const&) { return 0; });
        if (!first)
            first = cell.get();
    }
    if (first)
        selectMarked(notebook, *first);
}

void NoteSelectRange(Notebook& notebook, cellRecord& from, cellRecord& to)
{
    NoteDeselect(notebook);
    NoteMarkCells(notebook, from, to);
    selectMarked(notebook, from);
}

void NoteSelectEnclosingGroup(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (selection.type == NoteSelection::Content)
        return NoteSelectGap(notebook, *selection.theCell, NoteSelection::OnCell);
    cellRecord* cell =
        selection.type == NoteSelection::Range ? notebook.cells.nextSelected() : selection.theCell;
    if (cell && selection.isGap() && selection.cellPart == NoteSelection::AboveCell)
        cell = notebook.cells.previousShown(*cell);
    if (!cell)
        return NoteSelectAllCells(notebook);
    const int level = std::max<int>(cell->selectionLevel, 0);
    if (CellIsGroupHead(*cell) && level < CellGroupDepth(*cell))
        NoteSelectBracket(notebook, *cell, level + 1);
    else if (!CellIsGroupHead(*cell) && cell->parentCell)
        NoteSelectBracket(notebook, *cell->parentCell, 1);
    else
        NoteSelectAllCells(notebook);
}

void NoteToggleBracketAndContent(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (selection.type == NoteSelection::Range)
        NoteSelectGap(notebook, *notebook.cells.nextSelected(), NoteSelection::OnCell);
    else if (selection.type == NoteSelection::Cell && !selection.isGap())
        NoteSelectContent(notebook, *selection.theCell, 0, 0);
}

void NoteKeepSelectionShown(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (selection.type == NoteSelection::Range || !selection.theCell)
        return;
    cellRecord& cell = OutermostCell(*selection.theCell);
    if (!cell.isHidden) {
        if (selection.content && CellIsClosed(cell))
            NoteSelectBracket(notebook, cell);
        return;
    }
    if (selection.isGap())
        return NoteSelectGapBefore(notebook, &cell);
    cellRecord* head = &cell;
    while (head->isHidden && head->parentCell)
        head = head->parentCell;
    NoteSelectBracket(notebook, *head, 1);
}

void NoteMarkCells(Notebook& notebook, cellRecord& first, cellRecord& last)
{
    const bool isForward = notebook.cells.indexOf(first) <= notebook.cells.indexOf(last);
    mark(isForward ? first : last, isForward ? last : first,
         [](cellRecord const& cell) { return std::max<int>(cell.selectionLevel, 0); });
}

void NoteUnmarkCells(Notebook& notebook, cellRecord& first, cellRecord& last)
{
    const bool isForward = notebook.cells.indexOf(first) <= notebook.cells.indexOf(last);
    mark(isForward ? first : last, isForward ? last : first, [](cellRecord const&) { return -1; });
}

void NoteNormalizeSelection(Notebook& notebook)
{
    NoteSelection& selection = notebook.selection;
    if (selection.type != NoteSelection::Range)
        return;
    CellList const& cells = notebook.cells;
    cellRecord* const first = cells.nextSelected();
    if (!first)
        return NoteDeselect(notebook);
    for (cellRecord* cell = first; cell;) {
        cellRecord const* const next = settleLevels(cells, *cell).node.next;
        cell = next ? cells.nextSelected(next) : nullptr;
    }
    if (!selection.theCell || selection.theCell->selectionLevel < 0)
        selection.theCell = first;
    if (cells.totals().selected == 1 && first->selectionLevel == 0) {
        selection.type = NoteSelection::Cell;
        selection.cellPart = NoteSelection::OnCell;
        selection.theCell = first;
    }
    changed(notebook);
}

cellRecord* FirstSelectedCell(Notebook const& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (selection.type == NoteSelection::Range)
        return notebook.cells.nextSelected();
    return selection.isGap() ? nullptr : selection.theCell;
}

cellRecord* LastSelectedCell(Notebook const& notebook)
{
    NoteSelection const& selection = notebook.selection;
    return selection.type == NoteSelection::Range ? notebook.cells.previousSelected() : selection.theCell;
}

std::vector<cellRecord*> SelectedCells(Notebook const& notebook)
{
    cellRecord* const first = FirstSelectedCell(notebook);
    if (!first)
        return {};
    if (notebook.selection.type != NoteSelection::Range)
        return {first};
    std::vector<cellRecord*> cells;
    cellRecord const* const last = notebook.cells.previousSelected();
    for (cellRecord* cell = first; cell; cell = cell == last ? nullptr : cell->node.next)
        if (cell->selectionLevel >= 0)
            cells.push_back(cell);
    return cells;
}

bool SelectionIsCellRange(Notebook const& notebook)
{
    NoteSelection const& selection = notebook.selection;
    return selection.type == NoteSelection::Range ||
           (selection.type == NoteSelection::Cell && !selection.isGap());
}

bool NoteSelectionHasGaps(Notebook const& notebook)
{
    if (notebook.selection.type != NoteSelection::Range)
        return false;
    CellList const& cells = notebook.cells;
    return cells.indexOf(*cells.previousSelected()) - cells.indexOf(*cells.nextSelected()) + 1 !=
           cells.totals().selected;
}
