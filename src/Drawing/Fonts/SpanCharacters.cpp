#include "Drawing/Fonts/SpanCharacters.h"

#include "Drawing/Fonts/Faces/FontFace.h"
#include "Drawing/Fonts/Faces/FormulaFont.h"
#include "Drawing/Fonts/FontMapping.h"

#include <unordered_map>

namespace {

constexpr Unicode HorizontalRule = 0x2500;
constexpr Unicode VerticalRule = 0x2502;

using SpanTable = std::unordered_map<Unicode, SpanChar>;
SpanTable unicodeToSpanCharTable;
SpanTable scriptSpanCharTable;

const SpanChar* lookup(SpanTable const& table, Unicode character)
{
    const auto found = table.find(character);
    const bool canStretch =
        found != table.end() && (found->second.isRule() || found->second.sizeGlyphs[0] != 0);
    return canStretch ? &found->second : nullptr;
}

std::uint8_t pieceFlagsOf(StretchGlyphs const& glyphs)
{
    if (!glyphs.extender)
        return SpanChar::NoExtender;
    return std::uint8_t((glyphs.top ? SpanChar::TopPiece : 0) | (glyphs.middle ? SpanChar::MiddlePiece : 0) |
                        (glyphs.bottom ? SpanChar::BottomPiece : 0));
}

}

StretchGlyphs GetStretchGlyphs(char32_t character, bool vertical, bool isLargeOperator)
{
    FormulaFont* const formulas = FontFace::get(FormulaFamily(), {}).formulaFont();
    return formulas ? formulas->stretchGlyphs(character, vertical, isLargeOperator) : StretchGlyphs();
}

void AddSpanChar(Unicode character, SpanKind kind, int fontIndex, StretchGlyphs const& glyphs, double minSize,
                 double maxSize)
{
    SpanChar span;
    span.character = character;
    span.kind = character == HorizontalRule ? SpanKind::HorizontalLine
                : character == VerticalRule ? SpanKind::VerticalLine
                                            : kind;
    span.fontIndex = std::uint8_t(fontIndex);
    span.pieceFlags = pieceFlagsOf(glyphs);
    span.sizeCount = std::uint8_t(glyphs.sizeCount);
    span.sizeGlyphs = glyphs.sizes;
    if (glyphs.sizeCount == 0)
        span.sizeGlyphs[0] = glyphs.extender;
    span.topGlyph = glyphs.top;
    span.middleGlyph = glyphs.middle;
    span.bottomGlyph = glyphs.bottom;
    span.extenderGlyph = glyphs.extender;
    span.minSize = minSize;
    span.maxSize = maxSize;
    (kind == SpanKind::Script ? scriptSpanCharTable : unicodeToSpanCharTable)[character] = span;
}

const SpanChar* LookupSpanChar(Unicode character)
{
    return lookup(unicodeToSpanCharTable, character);
}

const SpanChar* LookupScriptSpanChar(Unicode character)
{
    return lookup(scriptSpanCharTable, character);
}
