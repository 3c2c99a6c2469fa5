// The units in which the caret steps, selections grow and text is deleted.
#pragma once

#include "Boxes/BoxSearch.h"

class Selection;

enum class MotionUnit
{
    Character, // also one of a structure
    Word,      // a token or a structure, with the space before it
    Expression // the largest box that begins there
};

enum class UnitUse
{
    Move,
    Extend,
    Delete
};

// Whether the box only keeps together what stands beside it, as a bracket and its matrix. Nobody sees a
// joiner: whatever passes it goes on.
bool IsJoiner(Box const& box);
// Whether the box is one unit.
bool IsWordMotionUnit(Box const& box);
bool IsExpressionMotionUnit(Box const& box);

// The unit that begins at the place, or ends there. Within a token it is the rest of it, so the range can be
// shorter than the box. Nothing at the ends of the root.
FoundBox FindUnit(Box const& root, int place, bool isForward, MotionUnit unit);

// Moves the selection over the next unit, or takes it into the selection. What the parser has put between
// operands is passed over; so is structure, unless it is to be deleted. Answers the unit, and the root when a
// caret has come to its end; nothing when there is no unit, and the selection stays as it was.
FoundBox PassUnit(Selection& selection, MotionUnit unit, bool isForward, UnitUse use);
