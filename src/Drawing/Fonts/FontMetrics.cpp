#include "Drawing/Fonts/FontMetrics.h"

#include "Drawing/Fonts/CompositeFont.h"
#include "Drawing/Fonts/FontMapping.h"
#include "Drawing/Fonts/PlatformFont.h"

FixCoord GetFontAscent(Font* font)
{
    return GetFontMetrics(font).ascent;
}

FixCoord GetFontDescent(Font* font)
{
    return GetFontMetrics(font).descent;
}

void GetFontAscentDescent(Font* font, FixCoord& ascent, FixCoord& descent)
{
    FontMetrics const& metrics = GetFontMetrics(font);
    ascent = metrics.ascent;
    descent = metrics.descent;
}

FixCoord GetFontLineHeight(Font* font)
{
    return GetFontAscent(font) + GetFontDescent(font);
}

// Parts of the size, so that the lines under letters and signs of several fonts are one.
FixCoord GetFontUnderlineOffset(Font* font)
{
    return FixCoord(GetFontSize(font) * GetFontMagnificationRatio(font) * 2 / 15);
}

FixCoord GetFontUnderlineThickness(Font* font)
{
    return FixCoord(GetFontSize(font) * GetFontMagnificationRatio(font) / 13);
}

Rect GetCharacterBounds(Font* font, char32_t character)
{
    return MeasurementsOf(font).ink(character);
}

FixCoord GetItalicCorrection(Font* font, char32_t character)
{
    MeasuredFont& measured = MeasurementsOf(font);
    const CharacterGlyph glyph = measured.glyph(character);
    const bool isUpright = font->slant == PlainFontSlant && glyph.component <= FontChainPlaces::PlainFont;
    return isUpright ? 0 : measured.component(glyph.component).italicCorrection(glyph.code);
}

std::string GetPostScriptFontName(Font* font)
{
    if (font->postScriptName && *font->postScriptName)
        return font->postScriptName;
    std::string name = MeasurementsOf(font).component(FontChainPlaces::TextFont).postScriptName();
    if (!name.empty())
        return name;
    for (const char* letter = font->family; *letter; ++letter)
        if (*letter != ' ')
            name += *letter;
    const bool isBold = IsBoldFontWeight(font->weight), isItalic = font->slant != PlainFontSlant;
    if (isBold || isItalic)
        name += isBold && isItalic ? "-BoldItalic" : isBold ? "-Bold" : "-Italic";
    return name;
}
