// Links, numbers and values of other notebooks in what is pasted: they name files beside the notebook, and
// mean the same ones wherever they come to stand.
#pragma once

#include "Notebook/Clipboard/Clipboard.h"

// Copies of the same, which name the files as seen from the folder of a notebook, empty for one without a
// file. False where that changes nothing.
bool TakeWithFilesSeenFrom(std::string const& folder, Clipboard const& copied, Clipboard& moved);
