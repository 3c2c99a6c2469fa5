// The one selection of a notebook: inside a cell's content, at a place between or on cells, a range of cells,
// or the insertion point of a notebook without any. Only the functions here change it; they invalidate what
// looks different, and refresh what depends on the selection.
#pragma once

#include "Cells/ContentSelection.h"
#include "Foundation/LiveRef.h"

#include <memory>

class Notebook;
struct cellRecord;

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

    bool isGap() const { return type == Cell && (cellPart == AboveCell || cellPart == BelowCell); }
};

void NoteDeselect(Notebook& notebook);
void NoteSelectGap(Notebook& notebook, cellRecord& cell, NoteSelection::CellPart part, int level = 0);
// Before the first cell, or in the empty notebook.
void NoteSelectStart(Notebook& notebook);
// The cell, or with a level its group.
void NoteSelectBracket(Notebook& notebook, cellRecord& cell, int level = 0);
// The content's selection goes to the place from `start` to `end`.
void NoteSelectContent(Notebook& notebook, cellRecord& cell, int start, int end);
void NoteSelectContent(Notebook& notebook, cellRecord& cell, std::unique_ptr<ContentSelection> selection);
void NoteSelectAllCells(Notebook& notebook);

// The first and last cell that a command on the selection concerns; null for gaps.
cellRecord* FirstSelectedCell(Notebook const& notebook);
cellRecord* LastSelectedCell(Notebook const& notebook);
