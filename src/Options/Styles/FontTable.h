// What the styles do with all fonts: make the first ones, and free those that nothing uses.
#pragma once

void InitNoteFonts();
void ClearFontMarks();
void SweepNoteFonts();
