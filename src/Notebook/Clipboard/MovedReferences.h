// Links, numbers and values of other notebooks in what is pasted: they name files beside the notebook, and
// mean the same ones wherever they come to stand.
#pragma once

#include "Notebook/Clipboard/Clipboard.h"

// Copies of the same, which name the files as seen from the notebook. False where that changes nothing.
bool TakeWithFilesSeenFrom(Notebook const& notebook, Clipboard const& copied, Clipboard& moved);
