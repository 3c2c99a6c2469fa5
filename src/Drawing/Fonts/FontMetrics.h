// The measures of a font that typesetting lives on, and those of every character in it. All are worked out
// once; afterwards the width of a character costs a look into a table.
#pragma once

#include "Drawing/Fonts/MeasuredFont.h"

#include <string>
#include <vector>

// Works the metrics out when the font has none yet.
inline FontMetrics const& GetFontMetrics(Font* font)
{
    return MeasurementsOf(font);
}

// Of the font itself, whatever stands in for characters that it lacks.
FixCoord GetFontAscent(Font* font);
FixCoord GetFontDescent(Font* font);
void GetFontAscentDescent(Font* font, FixCoord& ascent, FixCoord& descent);
FixCoord GetFontLineHeight(Font* font);
FixCoord GetFontUnderlineOffset(Font* font);
FixCoord GetFontUnderlineThickness(Font* font);

// A character may lie beyond U+FFFF.
inline FixCoord GetWidthOfCharacter(Font* font, char32_t character)
{
    return MeasurementsOf(font).advance(character);
}
// The ink, with the pen at the origin.
Rect GetCharacterBounds(Font* font, char32_t character);
// How far a slanted character leans out over its advance; 0 in an upright font.
FixCoord GetItalicCorrection(Font* font, char32_t character);

std::string GetPostScriptFontName(Font* font);
// Sorted.
std::vector<std::string> GetInstalledFontFamilies();

// 0 whole points, 1 and 2 exact positions.
int GetTextRenderingMode();
// Gives the evaluator the measures of the context's font.
void RegisterFontValues();
// Forgets all that was measured, after the options say otherwise about fonts; it comes back on use.
void RebuildFontTables();
