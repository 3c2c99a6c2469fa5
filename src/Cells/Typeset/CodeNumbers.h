// Numbers that are shown with fewer digits than they have, or written as only this program's language has
// them: 1.5`*^3 is 1.5e3 in others.
#pragma once

#include "Boxes/BoxSlot.h"

class Box;
struct sCellStyle;

// The tree as code of that style has it, with all digits; null where no such number is in it.
BoxSlot WithNumbersOfCode(Box const& root, sCellStyle* style);
