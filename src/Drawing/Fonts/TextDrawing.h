// Runs of text in a font. Measured and drawn text agree: every character stands at the sum of the advances
// before it. Positions and counts are in 16-bit units; a surrogate pair is one character, whose first half
// has the advance.
#pragma once

#include "Drawing/Fonts/GlyphMetrics.h"
#include "Foundation/Geometry.h"
#include "Foundation/Types.h"

#include <span>
#include <string_view>

class MacWindow;
struct RGBColor;
struct sNoteFont;
struct TypedColor;

// 8-bit text is in the font's encoding.
FixCoord GetWidthOfString(sNoteFont* font, std::u16string_view text);
FixCoord GetWidthOfString(sNoteFont* font, std::string_view text);
// The same in 1/65536 of a point.
Fixed GetHRWidthOfString(sNoteFont* font, std::u16string_view text);
Fixed GetHRWidthOfString(sNoteFont* font, std::string_view text);

// The ink along the run, with the pen at the origin.
NRect GetUnicodeTextBounds(sNoteFont* font, std::u16string_view text);
NRect GetByteTextBounds(sNoteFont* font, std::string_view text);

// Where each character begins and the last one ends: one position more than there are units. Answers the
// number of blanks.
int MeasureText(sNoteFont* font, std::u16string_view text, std::span<FixCoord> positions);
int MeasureText(sNoteFont* font, std::string_view text, std::span<FixCoord> positions);
int CountSpaces(std::u16string_view text);

// 2 for a surrogate pair, else 1: of the character that begins the text, and of the one that ends at a place.
int CharacterUnits(const Unicode* characters, int remaining);
int CharacterUnitsBefore(const Unicode* characters, int position);

// Makes the font current on the current drawing object, with its colour and opacity.
void SetCurrentDrawingFont(MacWindow* window, sNoteFont* font);
// The one set last; null while fonts are off.
sNoteFont* GetCurrentNoteFont();
// These have the font set again before the next text unless it has the given looks. A null background and a
// negative opacity are not compared.
void CheckDrawingFontColor(RGBColor const& color, const RGBColor* background, double opacity,
                           double backgroundOpacity);
void CheckDrawingFontTypedColor(TypedColor const& color, const TypedColor* background);
void MarkFontStateStale();

// Draws at the current point, which moves to the end of the text.
void UnicodeDrawText(MacWindow* window, sNoteFont* font, std::u16string_view text);
// A piece of a line: `extra` is spread over the blanks, or over all characters when there is none. With
// `fillBackground` the band from `above` to `below` the baseline is filled first. Answers the advance.
FixCoord DrawTextRun(MacWindow* window, FixCoord x, FixCoord baseline, sNoteFont* font, FixCoord above,
                     FixCoord below, std::u16string_view text, FixCoord extra, bool fillBackground);

// Added after each glyph while the overlapping pieces of a stretched character are drawn; else 0.
inline FixCoord ExtraGlyphSpacing = 0;
