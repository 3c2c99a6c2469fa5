// What the glyphs of a stretched character measure in a font: its ready sizes and its pieces. Worked out once
// for each font and character, and kept for all signs that need it.
#pragma once

#include "Drawing/Fonts/SpanCharacters.h"
#include "Foundation/FEObject.h"
#include "Foundation/Geometry.h"

struct sNoteFont;

class SpanGlyphs : public FERefCountedObject
{
public:
    // The font is that of the text around the sign.
    static FERef<SpanGlyphs const> of(SpanChar const& character, sNoteFont* font);

    // Relative to the origin of each glyph on its baseline, ink and the space that the font keeps beside it.
    // The first ready size is the character as it stands in a line of text.
    std::array<NRect, SpanChar::MostSizes> sizes;
    int sizeCount = 1;
    NRect top, middle, bottom, extender; // left, middle, right; empty for a piece that it lacks
    // Of the pieces without any extender; of a character without pieces its largest size.
    NRect smallestJoined;

private:
    void measure(SpanChar const& character, sNoteFont* glyphFont);
};

// The component of the font that holds the character's glyphs, with the colour of the font.
sNoteFont* SpanGlyphFont(SpanChar const& character, sNoteFont* font);
