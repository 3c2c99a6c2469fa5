// Which font draws a character. A composite font is a font record with its chain of stand-ins: the font
// itself, the fonts that the character tables list, and the system's fonts as they were needed.
#pragma once

#include "Foundation/Types.h"

struct sNoteFont;

sNoteFont* GetCompositeNoteFont(sNoteFont* font);
bool IsCompositeNoteFont(const sNoteFont* font);
// The font itself when it is not composite.
sNoteFont* GetComponentNoteFont(sNoteFont* font, int index);
sNoteFont* GetBaseNoteFont(sNoteFont* font);
// The composite font whose operators come from the program's own fonts, so that they can stretch.
sNoteFont* GetSpanNoteFont(sNoteFont* font);

struct CharacterGlyph
{
    int component = 0;
    std::uint32_t code = 0; // in the component's encoding
};

CharacterGlyph GetCharacterComponent(sNoteFont* font, char32_t character);
// Whether the font itself shows the character.
bool NoteFontHasGlyph(sNoteFont* font, char32_t character);
