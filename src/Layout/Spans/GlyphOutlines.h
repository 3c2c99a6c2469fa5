// Outlines of glyphs, joined to one shape: where two pieces of a sign meet no seam can show.
#pragma once

#include "Foundation/CountedObject.h"
#include "Foundation/Geometry.h"

class GraphicsPath;
struct Font;

// With the glyph's origin at the point; null for a glyph without outline. The code is one of the font's
// encoding.
CountedRef<GraphicsPath> CreateGlyphOutline(Font* font, std::uint16_t glyph, FixCoord x, FixCoord y);

// Joins the first shape with one that lies below it, or, when horizontal, to the right of it: their edges
// that face each other go, and their ends are connected. Null when the edges do not match.
CountedRef<GraphicsPath> MergeOutlines(GraphicsPath const& first, GraphicsPath const& second,
                                       bool isHorizontal);
