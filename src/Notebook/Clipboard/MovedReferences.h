// Links, numbers and values of other cells, in what is pasted and around it: all of them mean the same cells
// as before.
#pragma once

#include "Notebook/Clipboard/Clipboard.h"

#include <string>
#include <vector>

class CellListEdit;

// Copies of the same, which name the files as seen from the folder of a notebook, empty for one without a
// file. False where that changes nothing.
bool TakeWithFilesSeenFrom(std::string const& folder, Clipboard const& copied, Clipboard& moved);

// Copies of the same, which share no tag that somebody refers to with the cells of the notebook, but for
// those that they replace. What refers to them among the copies follows. False where that changes nothing.
bool TakeWithOwnTags(Notebook& notebook, std::vector<Cell*> const& replaced, Clipboard const& copied,
                     Clipboard& renamed);

// Copies of the same, whose references to cells that do not come along mean no other cells that have the same
// tags here. They show that there is nothing yet, or find it where it came before. False where that changes
// nothing.
bool TakeWithoutFalseReferences(Notebook& notebook, Clipboard const& copied, Clipboard& renamed);

// Who copies cells to another place and deletes them where they were has moved them: what refers to those
// that are about to go means their copies from then on, as long as these say the same.
void PassTagsToCopies(Notebook& notebook, std::vector<Cell*> const& deleted, CellListEdit& edit);
