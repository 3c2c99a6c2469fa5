// The one selection of a notebook: inside a cell's content, at a place between or on cells, a range of cells,
// or the insertion point of a notebook without any. Only the functions here change it; they invalidate what
// looks different, and refresh what depends on the selection.
#pragma once

#include "Cells/Cell.h"
#include "Cells/ContentSelection.h"

#include <memory>
#include <span>
#include <vector>

class Notebook;

struct NotebookSelection
{
    enum Type
    {
        None = 0,
        Content = 1, // inside anchorCell
        AtCell = 2,  // at cellPart of anchorCell
        Range = 3,   // the cells with a selectionLevel
        EmptyNotebook = 4
    };
    enum CellPart
    {
        NoPart = 0,
        AboveCell = 1,
        BelowCell = 2,
        OnCell = 3,
        OnHeaderLine = 4,
        OnSound = 5,
        OnCellLabel = 6
    };
    Type type = None;
    CellPart cellPart = NoPart;
    Cell* anchorCell = nullptr; // where the selection began; null for None and EmptyNotebook
    std::unique_ptr<ContentSelection> content;
    int clickCount = 0;
    bool isCaretShown = true; // it blinks
    // The cell that typing would make at a gap, from when somebody asks for its style or changes it; it
    // stands in no list.
    CellOwner prospectiveCell;

    bool isGap() const { return type == AtCell && (cellPart == AboveCell || cellPart == BelowCell); }
};

void DeselectAll(Notebook& notebook);
void SelectGap(Notebook& notebook, Cell& cell, NotebookSelection::CellPart part, int level = 0);
// In front of the cell, null for the end of the notebook.
void SelectGapBefore(Notebook& notebook, Cell* cell);
// Before the first cell, or in the empty notebook.
void SelectNotebookStart(Notebook& notebook);
// The cell, or with a level its group.
void SelectBracket(Notebook& notebook, Cell& cell, int level = 0);
// The content's selection goes to the place from `start` to `end`.
void SelectContent(Notebook& notebook, Cell& cell, int start, int end);
void SelectContent(Notebook& notebook, Cell& cell, std::unique_ptr<ContentSelection> selection);
void SelectAllCells(Notebook& notebook);
void SelectCells(Notebook& notebook, std::span<const LiveRef<Cell>> cells);
// All from one cell to the other; the selection began at the first.
void SelectCellRange(Notebook& notebook, Cell& from, Cell& to);
// From the content to the cell, from there to the group around it, at last to all cells; and back inside.
void SelectEnclosingGroup(Notebook& notebook);
void ToggleBracketAndContent(Notebook& notebook);

// A caret in a group or cell that was closed goes to its bracket, a gap behind what shows of the group.
void KeepSelectionShown(Notebook& notebook);

// Single marks, as Command-clicks and drags set them. When they are done NormalizeSelection makes a
// selection of them: whole groups are seen as such, a single cell is no range.
void MarkCells(Notebook& notebook, Cell& first, Cell& last);
void UnmarkCells(Notebook& notebook, Cell& first, Cell& last);
void NormalizeSelection(Notebook& notebook);

// The first and last cell that a command on the selection concerns; null for gaps.
Cell* FirstSelectedCell(Notebook const& notebook);
Cell* LastSelectedCell(Notebook const& notebook);
// All that a command on the selection concerns, in their order: the selected ones, or the one around the
// caret.
std::vector<Cell*> SelectedCells(Notebook const& notebook);
// Whether whole cells are selected, not something inside one.
bool SelectionIsCellRange(Notebook const& notebook);
// Between the first and the last selected cell another one is not.
bool IsSelectionDiscontiguous(Notebook const& notebook);

// A place at a cell: one of its gaps or the cell itself, with a level its group.
struct CellPlace
{
    Cell* cell = nullptr;
    NotebookSelection::CellPart part = NotebookSelection::OnCell;
    int level = 0;
};
struct CellSpan
{
    Cell *first = nullptr, *last = nullptr; // both null when it is empty
};
CellSpan CellGroupSpanAtLevel(Cell& cell, int level);
// The cells between two places.
CellSpan CellsBetween(CellPlace const& a, CellPlace const& b);

// A selection that is to come back later, as far as its cells are still there.
struct RememberedSelection
{
    std::vector<LiveRef<Cell>> cells; // that are selected, or the one of the place
    NotebookSelection::CellPart part = NotebookSelection::NoPart;
    ContentSelection::Range range; // inside the cell, when there is no part

    bool isInside(Cell const& cell) const
    {
        return part == NotebookSelection::NoPart && cells.size() == 1 && cells.front().get() == &cell;
    }
};
RememberedSelection RememberSelection(Notebook const& notebook);
void RestoreSelection(Notebook& notebook, RememberedSelection const& saved);

// A path gives the place in each group from the outermost one in, from 1, or from the end when it is
// negative.
enum class PathSelection
{
    Select = 1,
    Add = 2,
    Extend = 3
};
// False, after a message, when the notebook has no cell there.
bool SelectCellsByPath(Notebook& notebook, std::span<const int> path, PathSelection mode);
