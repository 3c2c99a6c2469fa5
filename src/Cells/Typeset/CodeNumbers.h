// Numbers that are shown with fewer digits than they have, or written as only this program's language has
// them: 1.5`*^3 is 1.5e3 in others, and the list {1, 2} is [1, 2]. Results show texts without their quotes.
#pragma once

#include "Boxes/BoxSlot.h"

class Box;
struct CellStyle;

// The tree as code of that style has it, with all digits and quotes; null where nothing of that is in it.
BoxSlot WithValuesOfCode(Box const& root, CellStyle* style);
