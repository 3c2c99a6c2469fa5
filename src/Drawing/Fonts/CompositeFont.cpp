#include "Drawing/Fonts/CompositeFont.h"

#include "Drawing/Fonts/Faces/FontFace.h"
#include "Drawing/Fonts/Faces/GlyphSet.h"
#include "Drawing/Fonts/FontMapping.h"
#include "Drawing/Fonts/PlatformFont.h"
#include "Foundation/InternedStrings.h"

namespace {

// A font whose codes are not characters has no stand-ins.
bool canBeComposite(const Font* font)
{
    return !font->encoding ||
           (font->encoding != GlyphSet::MathGlyphs && font->encoding != GlyphSet::PrivateShapes);
}

Font* withComposite(Font* font, bool isComposite)
{
    FontDescription description = font->description;
    description.isComposite = isComposite;
    return FontFromDescription(description);
}

Font* withKerning(Font* font, bool isKerned)
{
    FontDescription description = font->description;
    description.isKerned = isKerned;
    return FontFromDescription(description);
}

Font* makeComponent(Font* font, int index)
{
    Font* component = withComposite(font, false);
    if (index == FontChainPlaces::TextFont)
        return component;
    component = withKerning(component, false);
    const MeasuredFont::ComponentName name = MeasurementsOf(font).componentName(index);
    component = SetFontFamily(component, InternText(name.family));
    if (!FontFace::isInstalledSlanted(name.family))
        component = SetFontSlant(component, PlainFontSlant);
    return SetFontCharacterEncoding(component, name.encoding.empty() ? nullptr : InternText(name.encoding));
}

}

Font* GetCompositeFont(Font* font)
{
    if (IsCompositeFont(font) || !canBeComposite(font))
        return font;
    FontCache& cache = FontCache::of(font);
    if (!cache.composite)
        cache.composite = withComposite(font, true);
    return cache.composite;
}

Font* GetRunningTextFont(Font* font)
{
    FontCache& cache = FontCache::of(font);
    if (!cache.runningText)
        cache.runningText = withKerning(GetCompositeFont(font), true);
    return cache.runningText;
}

bool IsCompositeFont(const Font* font)
{
    return font->description.isComposite;
}

Font* GetComponentFont(Font* font, int index)
{
    if (!IsCompositeFont(font) || index < 0)
        return font;
    FontCache& cache = FontCache::of(font);
    if (std::size_t(index) >= cache.components.size())
        cache.components.resize(std::size_t(index) + 1);
    if (!cache.components[std::size_t(index)]) {
        Font* const component = makeComponent(font, index);
        cache.components[std::size_t(index)] = component;
    }
    return cache.components[std::size_t(index)];
}

Font* GetStretchyFont(Font* font)
{
    FontCache& cache = FontCache::of(font);
    if (!cache.span)
        cache.span = GetCompositeFont(SetFontOperatorSource(font, OperatorSource::ProgramFonts));
    return cache.span;
}

CharacterGlyph GetCharacterComponent(Font* font, char32_t character)
{
    return MeasurementsOf(font).glyph(character);
}
