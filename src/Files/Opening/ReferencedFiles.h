// Notebooks in whose files others look up the numbers of cells.
#pragma once

#include <string>

class Notebook;
struct Cell;

// The open one, else one that nobody sees and in which nothing acts. Null where there is none.
Notebook* NotebookInFile(std::string const& path);
// By its name in another notebook, which may not look everywhere.
Notebook* FindReferencedNotebook(Notebook const& from, std::string const& name);

// Beside the notebook's file, else beside where that lay before it was saved elsewhere: what was written
// there is still in it, and comes back by Undo. Empty where there is none.
std::string FindFileBeside(Notebook const& notebook, std::string const& name,
                           bool (*isThere)(std::string const& path));
// Its file is about to lie in another folder.
void RememberFolder(Notebook const& notebook);
// The user has shown the file that the notebook knows by this name. What lay beside it is found there, too,
// and when the notebook is saved it has the new names.
void RememberFileLocation(Notebook& notebook, std::string const& name, std::string const& path);
// Whether it is still where the user has shown it.
bool IsRememberedFileThere(Notebook const& notebook, std::string const& name);
// What the copy holds names the same files.
void ReferToSameFiles(Notebook& copy, Notebook const& original);

// Whether all names in the notebook are told from that folder, empty for that of a notebook without a file.
bool NamesFilesAsSeenFrom(Notebook const& notebook, std::string const& folder);
// The whole path of the file for which a name stands there. Empty where there is none, where the notebook may
// not look, and for whole paths that the user has chosen.
std::string FileMeantBy(Notebook const& notebook, std::string const& name);

// The cell shows something of another notebook. It is laid out again when any notebook counts anew or closes,
// and when another program has written such a file.
void RememberReferringCell(Cell& cell);
void UpdateReferringCells();
void FollowReferencedFiles();
