// Runs of text in a font. Measured and drawn text agree: every character stands where a TextPen puts it.
// Positions and counts are in 16-bit units; a surrogate pair is one character, whose first half
// has the advance.
#pragma once

#include "Drawing/Fonts/GlyphMetrics.h"
#include "Foundation/Geometry.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/Types.h"

#include <span>
#include <string_view>

class Graphics;
struct Font;

FixCoord GetWidthOfString(Font* font, std::u16string_view text);

// The ink along the run, with the pen at the origin.
Rect GetUnicodeTextBounds(Font* font, std::u16string_view text);

// Where each character begins and the last one ends: one position more than there are units. Answers the
// number of blanks.
int MeasureText(Font* font, std::u16string_view text, std::span<FixCoord> positions);
int CountSpaces(std::u16string_view text);
// Places where justified text gets its room: behind blanks, and behind ideographs, which have none between
// them.
int CountGaps(std::u16string_view text);

// 2 for a surrogate pair, else 1: of the character that begins the text, and of the one that ends at a place.
constexpr int CharacterUnits(const Unicode* characters, int remaining)
{
    return IsHighSurrogate(characters[0]) && remaining > 1 && IsLowSurrogate(characters[1]) ? 2 : 1;
}
constexpr int CharacterUnitsBefore(const Unicode* characters, int position)
{
    return position > 1 ? CharacterUnits(characters + position - 2, 2) : 1;
}

// Calls visit(character, units) for each character in turn.
template <class Visit>
void ForEachCharacter(std::u16string_view text, Visit&& visit)
{
    for (std::size_t at = 0; at < text.size();) {
        const int units = CharacterUnits(text.data() + at, int(text.size() - at));
        visit(units == 2 ? JoinSurrogates(text[at], text[at + 1]) : char32_t(text[at]), units);
        at += std::size_t(units);
    }
}

// Draws at the current point, which moves to the end of the text.
void DrawTextAtCurrentPoint(Graphics& graphics, Font* font, std::u16string_view text);
// A piece of a line: `extra` is spread over the gaps, or over all characters when there is none. With
// `fillBackground` the band from `above` to `below` the baseline is filled first. Answers the advance.
FixCoord DrawTextRun(Graphics& graphics, FixCoord x, FixCoord baseline, Font* font, FixCoord above,
                     FixCoord below, std::u16string_view text, FixCoord extra, bool fillBackground);
// Where its characters stand, as in MeasureText.
void MeasureTextRun(Font* font, std::u16string_view text, FixCoord extra, std::span<FixCoord> positions);

// Added after each glyph while the overlapping pieces of a stretched character are drawn; else 0.
inline FixCoord ExtraGlyphSpacing = 0;
