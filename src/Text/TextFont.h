// The font in which a text sets the characters of a style: raised and lowered ones are smaller, and stand
// GetFontVerticalShift off the baseline.
#pragma once

struct CellStyle;
struct Font;

Font* TextFont(CellStyle const* style);
