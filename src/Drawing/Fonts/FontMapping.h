// The fonts that the character tables list, and what private characters look like. For the sources of this
// floor only.
#pragma once

#include "Resources/CharacterTables.h"

#include <span>
#include <string>
#include <string_view>

struct FontChainPlaces
{
    // The mapping counts its fonts from the one that stands for the text font itself.
    static constexpr int TextFont = 0;
    static constexpr int PlainFont = 1;
};

// The internal font's frame for a character that no font has.
constexpr Unicode AbsentGlyph = 64;
// In every font, the code of characters that only steer the text.
constexpr Unicode NoGlyph = 0;

std::span<const FontMappingFont> MappedFonts();
// Behind the mapping's fonts stand the internal one, then the system's that stood in so far.
int InternalFontIndex();
// Adds the characters that stretch anew, after the fonts have changed.
void InstallStretchyCharacters();

// The family that shows most characters which text fonts lack.
std::string_view PlainTextFamily(bool isMonospaced);
// The family that formulas are set in.
std::string_view FormulaFamily();

// The characters that a private character is drawn as; empty for one that needs none.
std::u32string_view PrivateCharacterShape(char32_t character);
// The text for those who know no private characters.
std::u16string WithPrivateCharactersAsDrawn(std::u16string_view text);
