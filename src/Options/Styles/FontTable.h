// What the styles do with all fonts: make the first ones, and free those that nothing uses.
#pragma once

void InitFonts();
void ClearFontMarks();
void SweepFonts();
