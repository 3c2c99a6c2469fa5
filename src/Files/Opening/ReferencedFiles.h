// Notebooks in whose files others look up the numbers of cells.
#pragma once

#include <string>

class Notebook;

// The open one, else one that nobody sees and in which nothing acts. Null when there is no such file, or the
// notebook that asks may not look there.
Notebook* FindReferencedNotebook(Notebook const& from, std::string const& name);
