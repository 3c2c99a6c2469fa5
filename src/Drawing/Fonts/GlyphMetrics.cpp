#include "Drawing/Fonts/GlyphMetrics.h"

#include "Drawing/Fonts/FontMapping.h"
#include "Drawing/Fonts/MeasuredFont.h"
#include "Drawing/Fonts/PlatformFont.h"
#include "Drawing/GraphicsPath.h"

namespace {

// A code belongs to the font itself, or, for a composite font's character, to the component that draws it.
struct GlyphPlace
{
    const PlatformFont& font;
    char32_t code;
};

GlyphPlace placeOf(Font* font, std::uint16_t code)
{
    MeasuredFont& measured = MeasurementsOf(font);
    if (!font->description.isComposite)
        return {measured.component(FontChainPlaces::TextFont), code};
    const CharacterGlyph glyph = measured.glyph(code);
    return {measured.component(glyph.component), glyph.code};
}

}

Rect GetGlyphInkBounds(Font* font, std::uint16_t code)
{
    const GlyphPlace glyph = placeOf(font, code);
    return glyph.font.inkBounds(glyph.code);
}

GlyphMetrics GetGlyphMetrics(Font* font, std::uint16_t code)
{
    const GlyphPlace glyph = placeOf(font, code);
    const Rect ink = glyph.font.inkBounds(glyph.code);
    return {-ink.top, ink.bottom, glyph.font.advanceInLayout(glyph.code), glyph.font.advance(glyph.code)};
}

FixCoord GetGlyphOverhang(Font* font, std::uint16_t code)
{
    const GlyphPlace glyph = placeOf(font, code);
    return glyph.font.italicCorrection(glyph.code);
}

CountedRef<GraphicsPath> GetGlyphOutline(Font* font, std::uint16_t code)
{
    const GlyphPlace glyph = placeOf(font, code);
    return glyph.font.outline(glyph.code);
}
