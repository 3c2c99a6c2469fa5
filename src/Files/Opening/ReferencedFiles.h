// Notebooks in whose files others look up the numbers of cells.
#pragma once

#include <string>

class Notebook;
struct cellRecord;

// The open one, else one that nobody sees and in which nothing acts. Null where there is none.
Notebook* NotebookInFile(std::string const& path);
// In the notebook's folder, under a name in the notebook. Empty where there is none, and where it may not
// look.
std::string FileBeside(Notebook const& notebook, std::string const& name);
// By its name in another notebook, which may not look everywhere.
Notebook* FindReferencedNotebook(Notebook const& from, std::string const& name);

// The cell shows something of another notebook. It is laid out again when any notebook counts anew or closes,
// and when another program has written such a file.
void RememberReferringCell(cellRecord& cell);
void UpdateReferringCells();
void FollowReferencedFiles();
