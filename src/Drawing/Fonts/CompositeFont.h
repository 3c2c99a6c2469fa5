// Which font draws a character. A composite font is a font record with its chain of stand-ins: the font
// itself, the fonts that the character tables list, and the system's fonts as they were needed.
#pragma once

#include "Drawing/Fonts/MeasuredFont.h"

Font* GetCompositeFont(Font* font);
bool IsCompositeFont(const Font* font);
// The composite font whose letters are kerned, for texts that people read. Formulas and code keep to the
// advances.
Font* GetRunningTextFont(Font* font);
// The font itself when it is not composite.
Font* GetComponentFont(Font* font, int index);
// The composite font whose operators come from the program's own fonts, so that they can stretch.
Font* GetStretchyFont(Font* font);

CharacterGlyph GetCharacterComponent(Font* font, char32_t character);
