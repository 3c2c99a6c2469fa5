// Measures and outlines of glyphs by their code in a component font, for the pieces of stretched characters.
// A code is what the font's encoding says: a character, or the number of a glyph.
#pragma once

#include "Foundation/FEObject.h"
#include "Foundation/Geometry.h"

class NGConcretePath;
struct sNoteFont;

// 1/65536 of a point.
using Fixed = std::int32_t;

struct GlyphMetrics
{
    FixCoord ascent = 0;
    FixCoord descent = 0;
    FixCoord advance = 0;
    Fixed rawAdvance = 0;
};

NRect GetGlyphInkBounds(sNoteFont* font, std::uint16_t code);
GlyphMetrics GetGlyphMetrics(sNoteFont* font, std::uint16_t code);
// How far the ink reaches beyond the advance; never negative.
FixCoord GetGlyphOverhang(sNoteFont* font, std::uint16_t code);
// At the origin; null for a glyph without outline.
FERef<NGConcretePath> GetGlyphOutline(sNoteFont* font, std::uint16_t code);
