#include "Notebook/NotebookSelection.h"

#include "Boxes/CellServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Notebook/CellGroups.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/Notebook.h"
#include "Options/Dynamic/SelectionOver.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/MenuRefresh.h"

#include <algorithm>
#include <utility>

namespace {

// From the first cell to the last one, however many there are.
void showAgain(Cell& first, Cell& last)
{
    Notebook& notebook = first.notebook();
    // What a closed group hides shows in the icon of its head.
    Cell* head = &first;
    while (head->isHidden && head->parentCell)
        head = head->parentCell;
    if (head != &first)
        notebook.invalidate(*head, CellBounds(*head));
    Rect area = CellBounds(first);
    if (&first != &last)
        area.bottom = BoundedFixCoord(notebook.cells.topOf(last) - notebook.cells.topOf(first) +
                                      std::int64_t(last.measures.height));
    notebook.invalidate(first, area);
}

void showAgain(Cell& cell)
{
    showAgain(cell, cell);
}

// Gives each cell the level that the function names.
template <class Level>
void mark(Cell& first, Cell& last, Level level)
{
    bool isChanged = false;
    for (Cell* cell = &first; cell; cell = cell == &last ? nullptr : cell->node().next) {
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
void showSelected(NotebookSelection& selection)
{
    Cell& cell = *selection.anchorCell;
    Selection* const boxes = SelectionInBoxes(selection);
    if (boxes && boxes->isGraphicsSelection())
        cell.notebook().invalidate(cell, GetCellServices().visibleContentRect(cell));
    showAgain(cell);
}

// An inline cell looks different while it is edited.
void restyle(Cell* cell)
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
    UpdateSelectionOver(&notebook);
    InvalidateMenus(MenuRefresh::Checks | MenuRefresh::Enabling);
}

NotebookSelection& begin(Notebook& notebook, NotebookSelection::Type type)
{
    DeselectAll(notebook);
    notebook.selection.type = type;
    return notebook.selection;
}

// A group that is selected as a whole shows that at its own bracket.
Cell& settleLevels(CellList const& cells, Cell& cell)
{
    if (CellIsGroupHead(cell)) {
        Cell& last = LastCellOfGroup(cell);
        const int size = cells.indexOf(last) - cells.indexOf(cell) + 1;
        if (cells.selectedBetween(cell, last) == size) {
            const int depth = CellGroupDepth(cell);
            mark(cell, last, [&](Cell const& member) { return CellGroupDepth(member) - depth + 1; });
            return last;
        }
    }
    mark(cell, cell, [](Cell const&) { return 0; });
    return cell;
}

void selectMarked(Notebook& notebook, Cell& anchor)
{
    notebook.selection.type = NotebookSelection::Range;
    notebook.selection.cellPart = NotebookSelection::OnCell;
    notebook.selection.anchorCell = &anchor;
    NormalizeSelection(notebook);
}

// In palettes there is nowhere to type.
bool maySelect(Notebook& notebook)
{
    CellStyle const* const style = notebook.style();
    return GetCellStyleBool(style, StyleOption::WindowClickSelect) &&
           GetCellStyleBool(style, StyleOption::Selectable);
}

}

void DeselectAll(Notebook& notebook)
{
    ForgetAliasToCome();
    if (Cell* const first = notebook.cells.nextSelected())
        mark(*first, *notebook.cells.previousSelected(), [](Cell const&) { return -1; });
    NotebookSelection before = std::exchange(notebook.selection, {});
    if (before.anchorCell)
        showSelected(before);
    if (before.type == NotebookSelection::Content)
        restyle(before.anchorCell);
    changed(notebook);
}

void SelectGap(Notebook& notebook, Cell& cell, NotebookSelection::CellPart part, int level)
{
    NotebookSelection& selection = begin(notebook, NotebookSelection::AtCell);
    selection.anchorCell = &cell;
    selection.cellPart = part;
    if (!selection.isGap())
        mark(cell, cell, [&](Cell const&) { return level; });
    showAgain(cell);
    changed(notebook);
}

void SelectGapBefore(Notebook& notebook, Cell* cell)
{
    if (cell && !cell->isHidden)
        return SelectGap(notebook, *cell, NotebookSelection::AboveCell);
    Cell* const previous = cell ? notebook.cells.previousShown(*cell) : notebook.cells.last();
    if (!previous)
        return SelectNotebookStart(notebook);
    Cell* const shown = previous->isHidden ? notebook.cells.previousShown(*previous) : previous;
    SelectGap(notebook, shown ? *shown : *previous, NotebookSelection::BelowCell);
}

void SelectNotebookStart(Notebook& notebook)
{
    if (Cell* const first = notebook.cells.first()) {
        if (!maySelect(notebook))
            return DeselectAll(notebook);
        return SelectGap(notebook, *first, NotebookSelection::AboveCell);
    }
    begin(notebook, NotebookSelection::EmptyNotebook);
    changed(notebook);
}

void SelectBracket(Notebook& notebook, Cell& cell, int level)
{
    const CellSpan group = level > 0 ? CellGroupSpanAtLevel(cell, level) : CellSpan();
    if (!group.first)
        return SelectGap(notebook, cell, NotebookSelection::OnCell);
    NotebookSelection& selection = begin(notebook, NotebookSelection::Range);
    selection.anchorCell = group.first;
    selection.cellPart = NotebookSelection::OnCell;
    const int depth = CellGroupDepth(*group.first);
    mark(*group.first, *group.last, [&](Cell const& member) { return CellGroupDepth(member) - depth + 1; });
    changed(notebook);
}

void SelectContent(Notebook& notebook, Cell& cell, int start, int end)
{
    LayoutCell(cell);
    const CellScope scope(cell);
    std::unique_ptr<ContentSelection> selection = scope.shown().makeSelection();
    if (selection)
        scope.shown().select(*selection, start, end);
    SelectContent(notebook, cell, std::move(selection));
}

// Where there is no place inside of an inline cell, it is selected in the content around it.
static void selectInHost(Notebook& notebook, Cell& cell)
{
    Cell& host = *cell.parentCell;
    const ContentSelection::Range place = CellScope(host).shown().rangeOfInlineCell(cell);
    SelectContent(notebook, host, place.start, place.end);
}

void SelectContent(Notebook& notebook, Cell& cell, std::unique_ptr<ContentSelection> content)
{
    if (!content && cell.isInline() && cell.parentCell)
        return selectInHost(notebook, cell);
    if (!content)
        return SelectGap(notebook, cell, NotebookSelection::OnCell);
    CellScope(cell).shown().showItself();
    NotebookSelection& selection = begin(notebook, NotebookSelection::Content);
    selection.anchorCell = &cell;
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
    const bool isOnePage = notebook.isOn(StyleOption::ScrollingOptionsPagewiseDisplay);
    if (!isOnePage || !notebook.display)
        return all;
    Cell* shown = all.first;
    while (shown && notebook.display->visibleRect(*shown).top >= shown->measures.height)
        shown = cells.nextShown(*shown);
    if (!shown)
        return all;
    const int page = cells.pageBreaksBefore(*shown);
    while (cells.pageBreaksBefore(*all.first) < page)
        all.first = all.first->node().next;
    while (cells.pageBreaksBefore(*all.last) > page)
        all.last = all.last->node().previous;
    return all;
}

void SelectAllCells(Notebook& notebook)
{
    if (!maySelect(notebook))
        return;
    if (notebook.cells.isEmpty())
        return SelectNotebookStart(notebook);
    const CellSpan all = allCells(notebook);
    SelectCellRange(notebook, *all.first, *all.last);
}

void SelectCells(Notebook& notebook, std::span<const LiveRef<Cell>> cells)
{
    DeselectAll(notebook);
    Cell* first = nullptr;
    for (LiveRef<Cell> const& cell : cells) {
        if (!cell)
            continue;
        mark(*cell, *cell, [](Cell const&) { return 0; });
        if (!first)
            first = cell.get();
    }
    if (first)
        selectMarked(notebook, *first);
}

void SelectCellRange(Notebook& notebook, Cell& from, Cell& to)
{
    DeselectAll(notebook);
    MarkCells(notebook, from, to);
    selectMarked(notebook, from);
}

void SelectEnclosingGroup(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (selection.type == NotebookSelection::Content)
        return SelectGap(notebook, *selection.anchorCell, NotebookSelection::OnCell);
    Cell* cell =
        selection.type == NotebookSelection::Range ? notebook.cells.nextSelected() : selection.anchorCell;
    if (cell && selection.isGap() && selection.cellPart == NotebookSelection::AboveCell)
        cell = notebook.cells.previousShown(*cell);
    if (!cell)
        return SelectAllCells(notebook);
    const int level = std::max<int>(cell->selectionLevel, 0);
    if (CellIsGroupHead(*cell) && level < CellGroupDepth(*cell))
        SelectBracket(notebook, *cell, level + 1);
    else if (!CellIsGroupHead(*cell) && cell->parentCell)
        SelectBracket(notebook, *cell->parentCell, 1);
    else
        SelectAllCells(notebook);
}

void ToggleBracketAndContent(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (selection.type == NotebookSelection::Range)
        SelectGap(notebook, *notebook.cells.nextSelected(), NotebookSelection::OnCell);
    else if (selection.type == NotebookSelection::AtCell && !selection.isGap())
        SelectContent(notebook, *selection.anchorCell, 0, 0);
}

void KeepSelectionShown(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (selection.type == NotebookSelection::Range || !selection.anchorCell)
        return;
    Cell& cell = OutermostCell(*selection.anchorCell);
    if (!cell.isHidden) {
        if (selection.content && CellIsClosed(cell))
            SelectBracket(notebook, cell);
        return;
    }
    if (selection.isGap())
        return SelectGapBefore(notebook, &cell);
    Cell* head = &cell;
    while (head->isHidden && head->parentCell)
        head = head->parentCell;
    SelectBracket(notebook, *head, 1);
}

void MarkCells(Notebook& notebook, Cell& first, Cell& last)
{
    const bool isForward = notebook.cells.indexOf(first) <= notebook.cells.indexOf(last);
    mark(isForward ? first : last, isForward ? last : first,
         [](Cell const& cell) { return std::max<int>(cell.selectionLevel, 0); });
}

void UnmarkCells(Notebook& notebook, Cell& first, Cell& last)
{
    const bool isForward = notebook.cells.indexOf(first) <= notebook.cells.indexOf(last);
    mark(isForward ? first : last, isForward ? last : first, [](Cell const&) { return -1; });
}

void NormalizeSelection(Notebook& notebook)
{
    NotebookSelection& selection = notebook.selection;
    if (selection.type != NotebookSelection::Range)
        return;
    CellList const& cells = notebook.cells;
    Cell* const first = cells.nextSelected();
    if (!first)
        return DeselectAll(notebook);
    for (Cell* cell = first; cell;) {
        Cell const* const next = settleLevels(cells, *cell).node().next;
        cell = next ? cells.nextSelected(next) : nullptr;
    }
    if (!selection.anchorCell || selection.anchorCell->selectionLevel < 0)
        selection.anchorCell = first;
    if (cells.totals().selected == 1 && first->selectionLevel == 0) {
        selection.type = NotebookSelection::AtCell;
        selection.cellPart = NotebookSelection::OnCell;
        selection.anchorCell = first;
    }
    changed(notebook);
}

Cell* FirstSelectedCell(Notebook const& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (selection.type == NotebookSelection::Range)
        return notebook.cells.nextSelected();
    return selection.isGap() ? nullptr : selection.anchorCell;
}

Cell* LastSelectedCell(Notebook const& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    return selection.type == NotebookSelection::Range ? notebook.cells.previousSelected()
                                                      : selection.anchorCell;
}

std::vector<Cell*> SelectedCells(Notebook const& notebook)
{
    Cell* const first = FirstSelectedCell(notebook);
    if (!first)
        return {};
    if (notebook.selection.type != NotebookSelection::Range)
        return {first};
    std::vector<Cell*> cells;
    Cell const* const last = notebook.cells.previousSelected();
    for (Cell* cell = first; cell; cell = cell == last ? nullptr : cell->node().next)
        if (cell->selectionLevel >= 0)
            cells.push_back(cell);
    return cells;
}

bool SelectionIsCellRange(Notebook const& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    return selection.type == NotebookSelection::Range ||
           (selection.type == NotebookSelection::AtCell && !selection.isGap());
}

bool IsSelectionDiscontiguous(Notebook const& notebook)
{
    if (notebook.selection.type != NotebookSelection::Range)
        return false;
    CellList const& cells = notebook.cells;
    return cells.indexOf(*cells.previousSelected()) - cells.indexOf(*cells.nextSelected()) + 1 !=
           cells.totals().selected;
}
