#include "Drawing/Fonts/StretchyCharacters.h"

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
    std::unordered_map<Unicode, StretchyCharacter> records;
    CharacterPages<StretchyCharacter const*> stretched;

    void add(StretchyCharacter const& span)
    {
        StretchyCharacter& record = records[span.character] = span;
        stretched.set(span.character, record.isRule() || record.sizeGlyphs[0] != 0 ? &record : nullptr);
    }
};
SpanTable spanTable;
SpanTable scriptSpanTable;

std::uint8_t pieceFlagsOf(StretchGlyphs const& glyphs)
{
    if (!glyphs.extender)
        return StretchyCharacter::NoExtender;
    return std::uint8_t((glyphs.top ? StretchyCharacter::TopPiece : 0) |
                        (glyphs.middle ? StretchyCharacter::MiddlePiece : 0) |
                        (glyphs.bottom ? StretchyCharacter::BottomPiece : 0));
}

}

StretchGlyphs GetStretchGlyphs(char32_t character, StretchUse use)
{
    FontFace& face = FontFace::get(FormulaFamily(), {});
    FormulaFont* const formulas = face.formulaFont();
    if (!formulas)
        return {};
    const StretchGlyphs glyphs = formulas->stretchGlyphs(character, use);
    face.noteSizes(character, std::span(glyphs.sizes).first(std::size_t(glyphs.sizeCount)));
    return glyphs;
}

void AddStretchyCharacter(Unicode character, StretchKind kind, int fontIndex, StretchGlyphs const& glyphs,
                          double minSize, double maxSize)
{
    StretchyCharacter span;
    span.character = character;
    span.kind = character == HorizontalRule ? StretchKind::HorizontalLine
                : character == VerticalRule ? StretchKind::VerticalLine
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
    (kind == StretchKind::Script ? scriptSpanTable : spanTable).add(span);
}

const StretchyCharacter* FindStretchyCharacter(Unicode character)
{
    return spanTable.stretched[character];
}

const StretchyCharacter* FindStretchyScriptCharacter(Unicode character)
{
    return scriptSpanTable.stretched[character];
}
