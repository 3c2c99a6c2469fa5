// Copies of cells and of whole notebooks, for whoever changes how something shows, or takes it elsewhere,
// while people go on with the original.
#pragma once

#include "Notebook/Notebook.h"

#include <string>
#include <vector>

// The copy looks as the original and is as trusted, also when that has closed, and nothing in it acts.
void BecomeCopyOf(Notebook const& original, Notebook& copy);

// Behind the cells that the notebook has, in their order, with the groups that are among them. From then on
// it is a copy itself.
void CopyCells(std::vector<Cell*> const& originals, Notebook& notebook);

// Without a window, and with the values that the original shows. Null when the original
// has closed while a kernel was asked for them.
LiveOwner<Notebook> CopyNotebook(Notebook& original);

// Nobody works in the cell, which is what the text says from then on.
void SetTextOfCopy(Cell& cell, std::string text);
