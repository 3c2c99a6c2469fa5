// What the glyphs of a stretched character measure in a font: its ready sizes and its pieces. Worked out once
// for each font and character, and kept for all signs that need it.
#pragma once

#include "Drawing/Fonts/StretchyCharacters.h"
#include "Foundation/CountedObject.h"
#include "Foundation/Geometry.h"

struct Font;

class StretchMeasures : public CountedObject
{
public:
    // The font is that of the text around the sign.
    static CountedRef<StretchMeasures const> of(StretchyCharacter const& character, Font* font);

    // Relative to the origin of each glyph on its baseline, with the space that the font keeps beside it.
    std::array<Rect, StretchyCharacter::MostSizes> sizes;
    int sizeCount = 1;
    // The first size is the text font's own character, so that a bracket beside words or code looks as they
    // do.
    bool isFirstOfText = false;
    Rect const& largest() const { return sizes[std::size_t(sizeCount - 1)]; }

    // Whether it has pieces that go together to any length.
    bool canJoin = false;
    // Empty for a piece that the character lacks.
    Rect top, middle, bottom, extender; // or left, middle, right
    // The pieces without any extender, as far as height and width go.
    Rect smallestJoined;

private:
    void measure(StretchyCharacter const& character, Font* font);
    void useTextCharacter(Unicode character, Font* textFont);
    void measurePieces(StretchyCharacter const& character, Font* font);
};

// The component of the font that holds the character's glyphs, with the colour of the font.
Font* StretchGlyphFont(StretchyCharacter const& character, Font* font);
