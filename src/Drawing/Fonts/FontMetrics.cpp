#include "Drawing/Fonts/FontMetrics.h"

#include "Drawing/Fonts/CompositeFont.h"
#include "Drawing/Fonts/FontMapping.h"
#include "Drawing/Fonts/MacBaseFont.h"

FixCoord GetNoteFontAscent(sNoteFont* font)
{
    return GetNoteFontMetrics(font).ascent;
}

FixCoord GetNoteFontDescent(sNoteFont* font)
{
    return GetNoteFontMetrics(font).descent;
}

void GetNoteFontAscentDescent(sNoteFont* font, FixCoord& ascent, FixCoord& descent)
{
    NoteFontMetrics const& metrics = GetNoteFontMetrics(font);
    ascent = metrics.ascent;
    descent = metrics.descent;
}

FixCoord GetNoteFontLineHeight(sNoteFont* font)
{
    return GetNoteFontAscent(font) + GetNoteFontDescent(font);
}

// Parts of the size, so that the lines under letters and signs of several fonts are one.
FixCoord GetNoteFontUnderlineOffset(sNoteFont* font)
{
    return FixCoord(GetNoteFontSize(font) * GetNoteFontMagnificationRatio(font) * 2 / 15);
}

FixCoord GetNoteFontUnderlineThickness(sNoteFont* font)
{
    return FixCoord(GetNoteFontSize(font) * GetNoteFontMagnificationRatio(font) / 13);
}

NRect GetCharacterBounds(sNoteFont* font, char32_t character)
{
    return MeasurementsOf(font).ink(character);
}

FixCoord GetItalicCorrection(sNoteFont* font, char32_t character)
{
    MeasuredFont& measured = MeasurementsOf(font);
    const CharacterGlyph glyph = measured.glyph(character);
    const bool isUpright = font->slant == PlainFontSlant && glyph.component <= FontChainPlaces::PlainFont;
    return isUpright ? 0 : measured.component(glyph.component).italicCorrection(glyph.code);
}

std::string GetPostScriptFontName(sNoteFont* font)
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
