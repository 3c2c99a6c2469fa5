#include "Drawing/Fonts/SpanCharacters.h"

#include "Drawing/Fonts/Faces/FontFace.h"
#include "Drawing/Fonts/Faces/FormulaFont.h"
#include "Drawing/Fonts/FontMapping.h"
#include "Resources/CharacterPages.h"

#include <unordered_map>

namespace {

constexpr Unicode HorizontalRule = 0x2500;
constexpr Unicode VerticalRule = 0x2502;

// Every character that a formula is made of is looked up here.
struct SpanTable
{
    std::unordered_map<Unicode, SpanChar> records;
    CharacterPages<SpanChar const*> stretched;

    void add(SpanChar const& span)
    {
        SpanChar& record = records[span.character] = span;
        stretched.set(span.character, record.isRule() || record.sizeGlyphs[0] != 0 ? &record : nullptr);
    }
};
SpanTable spanTable;
SpanTable scriptSpanTable;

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
    FontFace& face = FontFace::get(FormulaFamily(), {});
    FormulaFont* const formulas = face.formulaFont();
    if (!formulas)
        return {};
    const StretchGlyphs glyphs = formulas->stretchGlyphs(character, vertical, isLargeOperator);
    face.noteSizes(character, std::span(glyphs.sizes).first(std::size_t(glyphs.sizeCount)));
    return glyphs;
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
    (kind == SpanKind::Script ? scriptSpanTable : spanTable).add(span);
}

const SpanChar* LookupSpanChar(Unicode character)
{
    return spanTable.stretched[character];
}

const SpanChar* LookupScriptSpanChar(Unicode character)
{
    return scriptSpanTable.stretched[character];
}
