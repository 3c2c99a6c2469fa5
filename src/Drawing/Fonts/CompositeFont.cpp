#include "Drawing/Fonts/CompositeFont.h"

#include "Drawing/Fonts/Faces/FontFace.h"
#include "Drawing/Fonts/Faces/GlyphSet.h"
#include "Drawing/Fonts/FontMapping.h"
#include "Drawing/Fonts/MacBaseFont.h"
#include "Foundation/InternedStrings.h"

namespace {

// A font whose codes are not characters has no stand-ins.
bool canBeComposite(const sNoteFont* font)
{
    return !font->encoding ||
           (font->encoding != GlyphSet::MathGlyphs && font->encoding != GlyphSet::PrivateShapes);
}

sNoteFont* withComposite(sNoteFont* font, bool isComposite)
{
    NoteFontDescription description = font->description;
    description.isComposite = isComposite;
    return NoteFontFromDescription(description);
}

sNoteFont* withKerning(sNoteFont* font, bool isKerned)
{
    NoteFontDescription description = font->description;
    description.isKerned = isKerned;
    return NoteFontFromDescription(description);
}

sNoteFont* makeComponent(sNoteFont* font, int index)
{
    sNoteFont* component = withComposite(font, false);
    if (index == FontChainPlaces::TextFont)
        return component;
    component = withKerning(component, false);
    const MeasuredFont::ComponentName name = MeasurementsOf(font).componentName(index);
    component = SetNoteFontFamily(component, InternCString(name.family));
    if (!FontFace::isInstalledSlanted(name.family))
        component = SetNoteFontSlant(component, PlainFontSlant);
    return SetNoteFontCharacterEncoding(component,
                                        name.encoding.empty() ? nullptr : InternCString(name.encoding));
}

}

sNoteFont* GetCompositeNoteFont(sNoteFont* font)
{
    if (IsCompositeNoteFont(font) || !canBeComposite(font))
        return font;
    NoteFontCache& cache = NoteFontCache::of(font);
    if (!cache.composite)
        cache.composite = withComposite(font, true);
    return cache.composite;
}

sNoteFont* GetRunningTextFont(sNoteFont* font)
{
    NoteFontCache& cache = NoteFontCache::of(font);
    if (!cache.runningText)
        cache.runningText = withKerning(GetCompositeNoteFont(font), true);
    return cache.runningText;
}

bool IsCompositeNoteFont(const sNoteFont* font)
{
    return font->description.isComposite;
}

sNoteFont* GetComponentNoteFont(sNoteFont* font, int index)
{
    if (!IsCompositeNoteFont(font) || index < 0)
        return font;
    NoteFontCache& cache = NoteFontCache::of(font);
    if (std::size_t(index) >= cache.components.size())
        cache.components.resize(std::size_t(index) + 1);
    if (!cache.components[std::size_t(index)]) {
        sNoteFont* const component = makeComponent(font, index);
        cache.components[std::size_t(index)] = component;
    }
    return cache.components[std::size_t(index)];
}

sNoteFont* GetSpanNoteFont(sNoteFont* font)
{
    NoteFontCache& cache = NoteFontCache::of(font);
    if (!cache.span)
        cache.span = GetCompositeNoteFont(SetNoteFontFirstKey(font, OperatorSource::ProgramFonts));
    return cache.span;
}

CharacterGlyph GetCharacterComponent(sNoteFont* font, char32_t character)
{
    return MeasurementsOf(font).glyph(character);
}
