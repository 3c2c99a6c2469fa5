// The same content in the place of many parts of a formula at once. The line is divided between two of them,
// again and again, until each stands in a short line of its own; where these meet, the tokens are scanned
// once more. So it takes the time of a few readings of the formula, however many parts there are.
#pragma once

#include "Boxes/Box.h"

// The ranges are counted in the formula, in order and apart from one another; without a replacement they are
// deleted. Nothing is laid out.
void ReplaceRanges(BoxSlot& formula, std::span<CharacterRange const> ranges, Box const* replacement);
