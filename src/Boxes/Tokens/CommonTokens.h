// The tokens that the program itself puts into formulas.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Foundation/Text/PrivateCharacters.h"

// Stands wherever a box is required and none exists.
BoxSlot MakeEmptyOperand();
BoxSlot MakeImplicitTimes();
BoxSlot MakeScriptBase();
BoxSlot MakeSpaceToken();
// To be filled by whoever types or pastes there.
BoxSlot MakePlaceholderToken(bool takesSelection = false);
