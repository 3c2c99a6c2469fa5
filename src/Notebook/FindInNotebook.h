// Searching a notebook from the selection on, and selecting what is found.
#pragma once

#include "Cells/CellContent.h"

class Notebook;

void InitFindCommands();

// What the user looks for, in all notebooks, and how.
struct FindTexts
{
    std::u16string text, replacement;
};
FindTexts& CurrentFind();
ContentQuery CurrentQuery();
// From now on the user looks for what is selected. False, and nothing changes, when nothing is.
bool LookForSelection(Notebook& notebook);

// Goes on at the other end when nothing was found on the way. A match in a closed group opens it until the
// next match is elsewhere. False, with the selection as it was, when there is none.
bool FindInNotebook(Notebook& notebook, ContentQuery const& query);
// Whether it stands anywhere in the cell; nothing is selected.
bool IsInCell(Cell& cell, ContentQuery const& query);
bool FindNextInNotebook(Notebook& notebook);
bool FindPreviousInNotebook(Notebook& notebook);
