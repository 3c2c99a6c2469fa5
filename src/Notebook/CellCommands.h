// What commands do to whole cells: to those that are selected, and to nothing else. Each is one Undo.
#pragma once

#include "Cells/Cell.h"

#include <optional>
#include <vector>

class Notebook;
struct NotebookSelection;

void InitCellCommands();

// The style of the cell that would be made at the selection: what the heading around it asks for.
char const* DefaultNewCellStyleName(Notebook& notebook);
// Whoever asks for or sets options at a gap means this cell.
Cell& MakeProspectiveCell(Notebook& notebook);
// A new cell at the selection, with the caret in it; null when the notebook may not be changed.
Cell* NewCellAtSelection(Notebook& notebook);
// The caret goes behind all that the cell holds.
void SelectEndOfCell(Cell& cell);
// In front of which cell new ones stand, behind the selection or at the gap; null for the end.
Cell* PlaceForNewCell(Notebook const& notebook);
Cell& InsertCellAtSelection(Notebook& notebook, CellOwner cell);
// Whole cells that are selected stay, and what is put in next stands below them. Only pasting replaces cells.
void SelectGapBehindCells(Notebook& notebook);

// Only the label of a cell, or the line above it: the cell stays where it is cleared.
bool IsLabelSelected(NotebookSelection const& selection);
// What becomes of the cells that are taken out: those that are only moved keep what refers to them.
enum class ClearedCells
{
    Deleted,
    Moved
};
// Takes the selected cells out, or only empties the selected label. The caret stands there then.
bool ClearSelectedCells(Notebook& notebook, ClearedCells cleared);
bool DuplicateSelectedCells(Notebook& notebook);
// Results that the user has put somewhere without the input that they answer are his own: it would take what
// is evaluated above them for its old ones.
void KeepLoneResults(std::vector<LiveRef<Cell>> const& copies);
// A new cell behind the selected one, with a copy of its content but none of its options.
bool CopyContentToNewCell(Notebook& notebook);
// The selected cells become one, in the style of the first.
bool MergeSelectedCells(Notebook& notebook);
// What is selected becomes a cell of its own, and so does what stands behind it.
bool SplitCellAtSelection(Notebook& notebook);
// Where the style asks for it (ReturnCreatesNewCell), Return goes on in a new cell, and Backspace at the
// start of one joins it to the one before. False where they mean what they mean elsewhere.
bool StartCellByReturn(Notebook& notebook);
bool JoinWithPreviousCell(Notebook& notebook);
// Who chooses a style for the line that he has just begun means that line alone. False elsewhere.
bool StartCellOnNewLine(Notebook& notebook, char const* styleName);
// As their expressions, or, when all are, as what they are again.
bool ToggleCellFormat(Notebook& notebook);
// Into a picture, or through a kernel into another form of formula or text.
bool ConvertSelectedCells(Notebook& notebook, std::string_view format);

// Pictures get their own size and place again, and show as a whole.
bool ShowPicturesInNormalSize(Notebook& notebook);
bool PlaySelectedMovies(Notebook& notebook);

// From then on the user groups the cells of the notebook.
bool GroupSelectedCells(Notebook& notebook);
bool UngroupSelectedCells(Notebook& notebook);
// A kernel may fill the group when it opens. False when the group has gone meanwhile.
bool SetGroupOpen(Notebook& notebook, Cell& head, bool isOpen);
// Opens the cell, and the groups that hide it, for somebody who is led there. What was closed can be closed
// again when he goes on.
struct OpenedCell
{
    LiveRef<Cell> cell;
    std::optional<GroupState> group; // that it heads; else it was closed itself
};
std::vector<OpenedCell> ShowContentOfCell(Cell& cell);
void CloseAgain(std::vector<OpenedCell> const& opened);
// Every group that has its head in the selection.
bool SetSelectedGroupsOpen(Notebook& notebook, bool isOpen);
// Only the selected cells of the groups around them go on to show.
bool CloseGroupsAroundSelection(Notebook& notebook);
