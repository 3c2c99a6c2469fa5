#include "Drawing/Fonts/GlyphMetrics.h"

#include "Drawing/Fonts/FontMapping.h"
#include "Drawing/Fonts/MacBaseFont.h"
#include "Drawing/Fonts/MeasuredFont.h"
#include "Drawing/NGPath.h"

namespace {

// A code belongs to the font itself, or, for a composite font's character, to the component that draws it.
struct GlyphPlace
{
    const MacBaseFont& font;
    char32_t code;
};

GlyphPlace placeOf(sNoteFont* font, std::uint16_t code)
{
    MeasuredFont& measured = MeasurementsOf(font);
    if (!font->description.isComposite)
        return {measured.component(FontChainPlaces::TextFont), code};
    const CharacterGlyph glyph = measured.glyph(code);
    return {measured.component(glyph.component), glyph.code};
}

}

NRect GetGlyphInkBounds(sNoteFont* font, std::uint16_t code)
{
    const GlyphPlace glyph = placeOf(font, code);
    return glyph.font.inkBounds(glyph.code);
}

GlyphMetrics GetGlyphMetrics(sNoteFont* font, std::uint16_t code)
{
    const GlyphPlace glyph = placeOf(font, code);
    const NRect ink = glyph.font.inkBounds(glyph.code);
    return {-ink.top, ink.bottom, glyph.font.advanceInLayout(glyph.code), glyph.font.advance(glyph.code)};
}

FixCoord GetGlyphOverhang(sNoteFont* font, std::uint16_t code)
{
    const GlyphPlace glyph = placeOf(font, code);
    return glyph.font.italicCorrection(glyph.code);
}

FERef<NGConcretePath> GetGlyphOutline(sNoteFont* font, std::uint16_t code)
{
    const GlyphPlace glyph = placeOf(font, code);
    return glyph.font.outline(glyph.code);
}
