#include "Drawing/Fonts/StretchMeasures.h"

#include "Drawing/Fonts/CompositeFont.h"
#include "Drawing/Fonts/FontMapping.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/GlyphMetrics.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"

namespace {

// Pieces that stand edge to edge by these measures overlap by so much, so that no gap shows.
constexpr FixCoord Overlap = FixCoordsPerPoint / 2;

// By the space that the font keeps beside the glyph.
void widen(Rect& ink, Font* font, std::uint16_t glyph)
{
    ink.left = std::min(ink.left, 0);
    ink.right = std::max(ink.right, GetGlyphMetrics(font, glyph).advance);
}

}

Font* StretchGlyphFont(StretchyCharacter const& character, Font* font)
{
    return GetComponentFont(GetStretchyFont(font), character.fontIndex);
}

CountedRef<StretchMeasures const> StretchMeasures::of(StretchyCharacter const& character, Font* font)
{
    Font* const spanFont = GetStretchyFont(font);
    CountedRef<StretchMeasures const>& known = MeasurementsOf(spanFont).stretchMeasures[&character];
    if (!known) {
        CountedRef<StretchMeasures> measured = CountedRef<StretchMeasures>::make();
        measured->measure(character, StretchGlyphFont(character, font));
        if (character.kind == StretchKind::Vertical)
            measured->useTextCharacter(character.character, spanFont);
        known = std::move(measured);
    }
    return known;
}

void StretchMeasures::useTextCharacter(Unicode character, Font* textFont)
{
    isFirstOfText = GetCharacterComponent(textFont, character).component <= FontChainPlaces::PlainFont;
    if (!isFirstOfText)
        return;
    sizes[0] = GetCharacterBounds(textFont, character);
    sizes[0].left = std::min(sizes[0].left, 0);
    sizes[0].right = std::max(sizes[0].right, GetWidthOfCharacter(textFont, character));
}

void StretchMeasures::measure(StretchyCharacter const& character, Font* font)
{
    sizeCount = std::max<int>(character.sizeCount, 1);
    for (std::size_t i = 0; i < std::size_t(sizeCount); ++i) {
        sizes[i] = GetGlyphInkBounds(font, character.sizeGlyphs[i]);
        widen(sizes[i], font, character.sizeGlyphs[i]);
    }
    if (!(character.pieceFlags & StretchyCharacter::NoExtender))
        measurePieces(character, font);
}

// Ends keep the font's space only where nothing is joined to them.
void StretchMeasures::measurePieces(StretchyCharacter const& character, Font* font)
{
    const bool isVertical = character.kind == StretchKind::Vertical;
    const auto lengthOf = [&](Rect const& rect) { return isVertical ? rect.height() : rect.width(); };
    const auto pullIn = [&](Rect& rect) {
        FixCoord& end = isVertical ? rect.bottom : rect.right;
        end -= std::clamp(lengthOf(rect) - 1, 0, Overlap);
    };
    struct Piece
    {
        std::uint16_t glyph;
        Rect& rect;
    };
    Piece const pieces[] = {
        {character.topGlyph, top}, {character.middleGlyph, middle}, {character.bottomGlyph, bottom}};

    extender = GetGlyphInkBounds(font, character.extenderGlyph);
    canJoin = lengthOf(extender) > 0;
    if (!canJoin) {
        ReportErrorOfObject(TextResource::spanboxBadFont, character.character, GetFontFamily(font),
                            FixCoordToPoints(GetFontSize(font)), character.extenderGlyph);
        return;
    }
    smallestJoined = extender;
    FixCoord length = 0;
    for (auto const& [glyph, rect] : pieces) {
        if (!glyph)
            continue;
        rect = GetGlyphInkBounds(font, glyph);
        Rect wide = rect;
        widen(wide, font, glyph);
        if (isVertical || &rect == &top)
            rect.left = wide.left;
        if (isVertical || &rect == &bottom)
            rect.right = wide.right;
        if (&rect != &bottom)
            pullIn(rect);
        smallestJoined.unionWith(rect);
        length += lengthOf(rect);
    }
    if (length == 0)
        widen(smallestJoined, font, character.extenderGlyph);
    else if (isVertical)
        smallestJoined.top = smallestJoined.bottom - length;
    else
        smallestJoined.right = smallestJoined.left + length;
    pullIn(extender);
}
