// Which font draws a character. A composite font is a font record with its chain of stand-ins: the font
// itself, the fonts that the character tables list, and the system's fonts as they were needed.
#pragma once

#include "Drawing/Fonts/MeasuredFont.h"

sNoteFont* GetCompositeNoteFont(sNoteFont* font);
bool IsCompositeNoteFont(const sNoteFont* font);
// The composite font whose letters are kerned, for texts that people read. Formulas and code keep to the
// advances.
sNoteFont* GetRunningTextFont(sNoteFont* font);
// The font itself when it is not composite.
sNoteFont* GetComponentNoteFont(sNoteFont* font, int index);
// The composite font whose operators come from the program's own fonts, so that they can stretch.
sNoteFont* GetSpanNoteFont(sNoteFont* font);

CharacterGlyph GetCharacterComponent(sNoteFont* font, char32_t character);
