// Something else in the place of many parts of a formula at once. The line is divided between two of them,
// again and again, until each stands in a short line of its own; where these meet, the tokens are scanned
// once more. So it takes the time of a few readings of the formula, however many parts there are.
#pragma once

#include "Boxes/Box.h"

#include <vector>

struct ReplacedRange : CharacterRange
{
    Box const* replacement; // null for what is deleted
};

// The ranges are counted in the formula, in order and apart from one another. Nothing is laid out.
void ReplaceRanges(BoxSlot& formula, std::vector<ReplacedRange> ranges);
