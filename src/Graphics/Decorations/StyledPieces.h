// What the decorations of a graphic share: their options, read where they are settled, and the styles of
// their pieces.
#pragma once

#include "Boxes/Box.h"
#include "Expressions/ExprObject.h"
#include "Options/OptionValue.h"

#include <span>

// The value in force. What a kernel has made of an option stands behind it, in a FrontEndValueCache.
ExprObject const* SettledOption(FullFormPlusCache const& option);

// The pieces, box expressions, as one element in the styles of that axis or side, the own over the default.
// Null without pieces.
BoxSlot StyledPieces(std::span<ExprRef const> pieces, FullFormPlusCache const& defaults,
                     FullFormPlusCache const& own, int index);

// Null when all of them are.
BoxSlot ListOfPieces(std::vector<BoxSlot> pieces);
