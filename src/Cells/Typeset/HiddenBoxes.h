// Words that the option ShowContents hides: they take their room, and nobody sees them.
#pragma once

#include "Boxes/BoxSlot.h"

class Box;
struct CellStyle;

bool AreWordsHidden(CellStyle const* style);

// The tree as it shows, for whoever reads it as text; null where nothing in it is hidden.
BoxSlot WithoutHiddenBoxes(Box const& root);
