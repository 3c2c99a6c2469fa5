// Cut, copy, clear and paste: of what is selected in a cell, and of whole cells.
#pragma once

#include "Cells/InsertionSettings.h"
#include "Notebook/Clipboard/Clipboard.h"
#include "Notebook/Clipboard/ContentPieces.h"

struct CommandRecord;

// False, and the clipboard stays as it is, when nothing is selected.
bool CopySelection(Notebook& notebook, Clipboard& clipboard);
// The cells, also when something inside of one is selected.
bool CopySelectedCells(Notebook& notebook, Clipboard& clipboard);
bool CutSelection(Notebook& notebook, Clipboard& clipboard);
bool ClearSelection(Notebook& notebook);
// Of a single formula in another form than the StandardForm that it is to go into; null for any other.
char const* FormToKeep(Notebook& notebook, Clipboard const& clipboard);
// In the place of what is selected.
bool PasteFromClipboard(Notebook& notebook, Clipboard const& clipboard, InsertionSettings const& use = {});
// A sound alone becomes that of a picture, behind the one that it has. False for anything else, and where the
// cell may not be changed.
bool PasteSoundsOnto(Cell& cell, Clipboard const& clipboard);
// What is in the clipboard comes to stand in front of the next cell, null for the end, and the others go.
bool ReplaceCells(Notebook& notebook, std::vector<Cell*> const& replaced, Clipboard const& clipboard,
                  Cell* next, InsertionSettings const& use);

// Where the selection goes once something has been put in; behind it where no place is named. Commands have
// the name as their argument.
SelectionAfterInsert PlacementFromName(std::string_view name);
SelectionAfterInsert PlacementOf(CommandRecord const& record);
// The commands from Cut to SelectionSaveSpecial, on the record's clipboard or the application's.
bool DoClipboardCommand(Notebook& notebook, CommandRecord const& record);
