// The font in which a text sets the characters of a style: raised and lowered ones are smaller, and stand
// GetNoteFontVerticalShift off the baseline.
#pragma once

struct sCellStyle;
struct sNoteFont;

sNoteFont* TextFont(sCellStyle const* style);
