// The height of lines of text, with the space that the style puts between them.
#pragma once

#include "Foundation/Geometry.h"

struct sCellStyle;

// The extra space that LineSpacing adds to a line of that height.
FixCoord LineSpacingForHeight(sCellStyle const* style, FixCoord height);
