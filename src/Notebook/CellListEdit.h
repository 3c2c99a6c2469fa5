// A change of a notebook's cells: they come, go, move into other groups or get another style, and one Undo
// takes all of it back. Whoever changes the cells of a notebook that someone works in does it through this.
//
//     const std::vector<cellRecord*> cells = SelectedCells(notebook);
//     NoteDeselect(notebook);
//     {
//         CellListEdit edit(notebook);
//         for (cellRecord* const cell : cells)
//             edit.remove(*cell);
//     } // The cells are grouped again; now others can be selected.
//     NoteSelectGapBefore(notebook, next);
#pragma once

#include "Cells/CellRecord.h"
#include "Editing/Undo.h"
#include "Notebook/LaterEdits.h"
#include "Notebook/NoteSelection.h"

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
    cellRecord& insert(CellHandle cell, cellRecord* next);
    void remove(cellRecord& cell);
    // The new one takes the old one's place, group and state.
    cellRecord& replace(cellRecord& cell, CellHandle successor);
    // For notebooks that are grouped by hand.
    void setParent(cellRecord& cell, cellRecord* parent);
    void setGroupState(cellRecord& head, GroupState state);
    void setNotebookStyle(sCellStyle* style);
    void setStyleDefinitions(ExprRef definitions);
    // As its expression, or as what it is. It stays as it was where its text makes no cell.
    void showAsText(cellRecord& cell, bool asText);
    // The cell has had these before.
    void tagsChanged(cellRecord& cell, std::vector<std::string> before);
    void setLabel(cellRecord& cell, std::u16string label);
    void markErrors(cellRecord& cell, bool hasErrors);
    // As it would stand in a file.
    void setContent(cellRecord& cell, ExprObject const* written);
    // Its named style, and the options that it sets itself.
    void setStyle(cellRecord& cell, char const* name, sCellStyle* own);

private:
    std::shared_ptr<CellsUndo> steps;
    std::size_t firstStep = 0;
    std::optional<UndoScope> undo;
};
