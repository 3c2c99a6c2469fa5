// Cells become a file that other programs read.
#pragma once

#include "Notebook/Clipboard/SystemClipboard.h"
#include "Platform/Dialogs/DesktopAlert.h"

// Whether what others get holds the cells of closed groups, as the solutions of exercises.
AlertButton AskAboutHiddenCells(Notebook const& notebook);

// The argument names the format, or the file and the format. What it leaves open the user chooses.
bool SaveSelectionSpecial(Notebook& notebook, CommandRecord const& record);
// The same of all cells. The notebook stays with its own file.
bool SaveNotebookSpecial(Notebook& notebook, CommandRecord const& record);
bool SaveNotebookInForm(Notebook& notebook, std::string const& path, ClipboardFormat form);
