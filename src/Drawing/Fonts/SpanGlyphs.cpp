#include "Drawing/Fonts/SpanGlyphs.h"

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
void widen(NRect& ink, sNoteFont* font, std::uint16_t glyph)
{
    ink.left = std::min(ink.left, 0);
    ink.right = std::max(ink.right, GetGlyphMetrics(font, glyph).advance);
}

}

sNoteFont* SpanGlyphFont(SpanChar const& character, sNoteFont* font)
{
    return GetComponentNoteFont(GetSpanNoteFont(font), character.fontIndex);
}

FERef<SpanGlyphs const> SpanGlyphs::of(SpanChar const& character, sNoteFont* font)
{
    sNoteFont* const spanFont = GetSpanNoteFont(font);
    FERef<SpanGlyphs const>& known = MeasurementsOf(spanFont).spanGlyphs[&character];
    if (!known) {
        FERef<SpanGlyphs> measured = FERef<SpanGlyphs>::make();
        measured->measure(character, SpanGlyphFont(character, font));
        if (character.kind == SpanKind::Vertical)
            measured->useTextCharacter(character.character, spanFont);
        known = std::move(measured);
    }
    return known;
}

void SpanGlyphs::useTextCharacter(Unicode character, sNoteFont* textFont)
{
    isFirstOfText = GetCharacterComponent(textFont, character).component <= FontChainPlaces::PlainFont;
    if (!isFirstOfText)
        return;
    sizes[0] = GetCharacterBounds(textFont, character);
    sizes[0].left = std::min(sizes[0].left, 0);
    sizes[0].right = std::max(sizes[0].right, GetWidthOfCharacter(textFont, character));
}

void SpanGlyphs::measure(SpanChar const& character, sNoteFont* font)
{
    sizeCount = std::max<int>(character.sizeCount, 1);
    for (std::size_t i = 0; i < std::size_t(sizeCount); ++i) {
        sizes[i] = GetGlyphInkBounds(font, character.sizeGlyphs[i]);
        widen(sizes[i], font, character.sizeGlyphs[i]);
    }
    if (!(character.pieceFlags & SpanChar::NoExtender))
        measurePieces(character, font);
}

// Ends keep the font's space only where nothing is joined to them.
void SpanGlyphs::measurePieces(SpanChar const& character, sNoteFont* font)
{
    const bool isVertical = character.kind == SpanKind::Vertical;
    const auto lengthOf = [&](NRect const& rect) { return isVertical ? rect.height() : rect.width(); };
    const auto pullIn = [&](NRect& rect) {
        FixCoord& end = isVertical ? rect.bottom : rect.right;
        end -= std::clamp(lengthOf(rect) - 1, 0, Overlap);
    };
    struct Piece
    {
        std::uint16_t glyph;
        NRect& rect;
    };
    Piece const pieces[] = {
        {character.topGlyph, top}, {character.middleGlyph, middle}, {character.bottomGlyph, bottom}};

    extender = GetGlyphInkBounds(font, character.extenderGlyph);
    canJoin = lengthOf(extender) > 0;
    if (!canJoin) {
        ReportErrorToKernel(TextResource::spanboxBadFont, character.character, GetNoteFontFamily(font),
                            FixCoordToPoints(GetNoteFontSize(font)), character.extenderGlyph);
        return;
    }
    smallestJoined = extender;
    FixCoord length = 0;
    for (auto const& [glyph, rect] : pieces) {
        if (!glyph)
            continue;
        rect = GetGlyphInkBounds(font, glyph);
        NRect wide = rect;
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
