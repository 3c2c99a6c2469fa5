// Measures and outlines of glyphs by their code in a component font, for the pieces of stretched characters.
// A code is what the font's encoding says: a character, or the number of a glyph.
#pragma once

#include "Foundation/CountedObject.h"
#include "Foundation/Geometry.h"

class GraphicsPath;
struct Font;

// 1/65536 of a point.
using FineCoord = std::int32_t;

struct GlyphMetrics
{
    FixCoord ascent = 0;
    FixCoord descent = 0;
    FixCoord advance = 0;
    FineCoord fineAdvance = 0;
};

Rect GetGlyphInkBounds(Font* font, std::uint16_t code);
GlyphMetrics GetGlyphMetrics(Font* font, std::uint16_t code);
// How far the ink reaches beyond the advance; never negative.
FixCoord GetGlyphOverhang(Font* font, std::uint16_t code);
// At the origin; null for a glyph without outline.
CountedRef<GraphicsPath> GetGlyphOutline(Font* font, std::uint16_t code);
