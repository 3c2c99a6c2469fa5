// The one selection of a notebook: inside a cell's content, at a place between or on cells, a range of cells,
// or the insertion point of a notebook without any. Only the functions here change it; they invalidate what
// looks different, and refresh what depends on the selection.
#pragma once

#include "Cells/CellRecord.h"
#include "Cells/ContentSelection.h"

#include <memory>
#include <span>
#include <vector>

class Notebook;

struct NoteSelection
{
    enum Type
    {
        None = 0,
        Content = 1, // inside theCell
        Cell = 2,    // at cellPart of theCell
        Range = 3,   // the cells with a selectionLevel
        EmptyNotebook = 4
    };
    enum CellPart
    {
        NoPart = 0,
        AboveCell = 1,
        BelowCell = 2,
        OnCell = 3,
        OnName = 4,
        OnSound = 5,
        OnCellLabel = 6
    };
    Type type = None;
    CellPart cellPart = NoPart;
    cellRecord* theCell = nullptr; // where the selection began; null for None and EmptyNotebook
    std::unique_ptr<ContentSelection> content;
    int clickCount = 0;
    bool isCaretShown = true; // it blinks
    // The cell that typing would make at a gap, from when somebody asks for its style or changes it; it
    // stands in no list.
    CellHandle prospectiveCell;

    bool isGap() const { return type == Cell && (cellPart == AboveCell || cellPart == BelowCell); }
};

void NoteDeselect(Notebook& notebook);
void NoteSelectGap(Notebook& notebook, cellRecord& cell, NoteSelection::CellPart part, int level = 0);
// In front of the cell, null for the end of the notebook.
void NoteSelectGapBefore(Notebook& notebook, cellRecord* cell);
// Before the first cell, or in the empty notebook.
void NoteSelectStart(Notebook& notebook);
// The cell, or with a level its group.
void NoteSelectBracket(Notebook& notebook, cellRecord& cell, int level = 0);
// The content's selection goes to the place from `start` to `end`.
void NoteSelectContent(Notebook& notebook, cellRecord& cell, int start, int end);
void NoteSelectContent(Notebook& notebook, cellRecord& cell, std::unique_ptr<ContentSelection> selection);
void NoteSelectAllCells(Notebook& notebook);
void NoteSelectCells(Notebook& notebook, std::span<const LiveRef<cellRecord>> cells);
// All from one cell to the other; the selection began at the first.
void NoteSelectRange(Notebook& notebook, cellRecord& from, cellRecord& to);
// From the content to the cell, from there to the group around it, at last to all cells; and back inside.
void NoteSelectEnclosingGroup(Notebook& notebook);
void NoteToggleBracketAndContent(Notebook& notebook);

// A caret in a group or cell that was closed goes to its bracket, a gap behind what shows of the group.
void NoteKeepSelectionShown(Notebook& notebook);

// Single marks, as Command-clicks and drags set them. When they are done NoteNormalizeSelection makes a
// selection of them: whole groups are seen as such, a single cell is no range.
void NoteMarkCells(Notebook& notebook, cellRecord& first, cellRecord& last);
void NoteUnmarkCells(Notebook& notebook, cellRecord& first, cellRecord& last);
void NoteNormalizeSelection(Notebook& notebook);

// The first and last cell that a command on the selection concerns; null for gaps.
cellRecord* FirstSelectedCell(Notebook const& notebook);
cellRecord* LastSelectedCell(Notebook const& notebook);
// All that a command on the selection concerns, in their order: the selected ones, or the one around the
// caret.
std::vector<cellRecord*> SelectedCells(Notebook const& notebook);
// Whether whole cells are selected, not something inside one.
bool SelectionIsCellRange(Notebook const& notebook);
// Between the first and the last selected cell another one is not.
bool NoteSelectionHasGaps(Notebook const& notebook);

// A place at a cell: one of its gaps or the cell itself, with a level its group.
struct CellPlace
{
    cellRecord* cell = nullptr;
    NoteSelection::CellPart part = NoteSelection::OnCell;
    int level = 0;
};
struct CellSpan
{
    cellRecord *first = nullptr, *last = nullptr; // both null when it is empty
};
CellSpan CellGroupRangeAtLevel(cellRecord& cell, int level);
// The cells between two places.
CellSpan NoteSelectionSpan(CellPlace const& a, CellPlace const& b);

// A selection that is to come back later, as far as its cells are still there.
struct SavedSelection
{
    std::vector<LiveRef<cellRecord>> cells; // that are selected, or the one of the place
    NoteSelection::CellPart part = NoteSelection::NoPart;
    ContentSelection::Range range; // inside the cell, when there is no part

    bool isInside(cellRecord const& cell) const
    {
        return part == NoteSelection::NoPart && cells.size() == 1 && cells.front().get() == &cell;
    }
};
SavedSelection NoteSaveSelection(Notebook const& notebook);
void NoteRestoreSelection(Notebook& notebook, SavedSelection const& saved);

// A path gives the place in each group from the outermost one in, from 1, or from the end when it is
// negative.
enum class PathSelection
{
    Select = 1,
    Add = 2,
    Extend = 3
};
// False, after a message, when the notebook has no cell there.
bool NoteSelectCellsByPath(Notebook& notebook, std::span<const int> path, PathSelection mode);
