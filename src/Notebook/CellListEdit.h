// A change of a notebook's cells: they come, go, move into other groups or get another style, and one Undo
// takes all of it back. Whoever changes the cells of a notebook that someone works in does it through this.
//
//     const std::vector<Cell*> cells = SelectedCells(notebook);
//     DeselectAll(notebook);
//     {
//         CellListEdit edit(notebook);
//         for (Cell* const cell : cells)
//             edit.remove(*cell);
//     } // The cells are grouped again; now others can be selected.
//     SelectGapBefore(notebook, next);
#pragma once

#include "Cells/Cell.h"
#include "Editing/Undo.h"
#include "Notebook/LaterEdits.h"
#include "Notebook/NotebookSelection.h"

#include <optional>
#include <vector>

class CellsUndo;

class CellListEdit
{
public:
    enum class Undo
    {
        Recorded,
        None // what kernels write is no change of the user's
    };
    explicit CellListEdit(Notebook& notebook, Undo undo = Undo::Recorded);
    CellListEdit(Notebook& notebook, LaterEdits const& later);
    // Groups again what the change reaches.
    ~CellListEdit();
    CellListEdit(CellListEdit const&) = delete;
    CellListEdit& operator=(CellListEdit const&) = delete;

    // In front of the other cell, null for the end.
    Cell& insert(CellOwner cell, Cell* next);
    void remove(Cell& cell);
    // The new one takes the old one's place, group and state.
    Cell& replace(Cell& cell, CellOwner successor);
    // For notebooks that are grouped by hand.
    void setParent(Cell& cell, Cell* parent);
    void setGroupState(Cell& head, GroupState state);
    void setNotebookStyle(CellStyle* style);
    void setStyleDefinitions(ExprRef definitions);
    // As its expression, or as what it is. It stays as it was where its text makes no cell.
    void showAsText(Cell& cell, bool asText);
    // The cell has had these before.
    void tagsChanged(Cell& cell, std::vector<std::string> before);
    void setLabel(Cell& cell, std::u16string label);
    void markErrors(Cell& cell, bool hasErrors);
    // As it would stand in a file.
    void setContent(Cell& cell, ExprObject const* written);
    // The cell's named style, and the options that it sets itself.
    void setStyle(Cell& cell, char const* name, CellStyle* own);

private:
    std::shared_ptr<CellsUndo> steps;
    std::size_t firstStep = 0;
    std::optional<UndoScope> undo;
};
