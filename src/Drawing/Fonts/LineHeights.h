// The height of lines of text, with the space that the style puts between them.
#pragma once

#include "Foundation/Geometry.h"

struct CellStyle;

// The extra space that LineSpacing adds to a line of that height.
FixCoord LineSpacingForHeight(CellStyle const* style, FixCoord height);

// Of the style's font, in whole points unless it is an outline font. The extra space of LineSpacing goes to
// the third, or half to each of the others.
void GetStyleFontAscentDescent(CellStyle const* style, FixCoord& ascent, FixCoord& descent,
                               FixCoord* extra = nullptr);
FixCoord GetStyleLineHeight(CellStyle const* style);
