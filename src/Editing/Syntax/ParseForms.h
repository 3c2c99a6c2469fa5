// Boxes that the parser builds in the place of operators: those of linear syntax, and those of operators that
// the character table gives a pattern.
#pragma once

#include "Boxes/Box.h"

struct LexicalClass;

// Of the operator at that place among its operands, which are moved out of the span. What cannot be built
// stays text.
BoxSlot BuildActiveForm(LexicalClass const* info, std::span<BoxSlot> boxes, int place);
// The operator's pattern with the operands in the place of its slots.
BoxSlot BuildBoxFromPattern(LexicalClass const* info, std::span<BoxSlot> boxes, int place);
