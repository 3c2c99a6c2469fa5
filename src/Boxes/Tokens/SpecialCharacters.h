// Special characters by name: a style that does not show them shows \[Alpha] in their place.
#pragma once

#include "Boxes/Box.h"

// The style decides otherwise than the one that the token was last laid out with.
bool ShowsSpecialCharactersAnew(CellStyle const* before, CellStyle const* now);
// The token with its characters named, or with the named ones as such; null when that changes nothing. The
// selection of the layout stays with its characters.
BoxSlot ConvertSpecialCharacters(Box const& token, CellStyle const* style, int position, FormatPass& info);
