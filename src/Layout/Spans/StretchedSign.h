// A character stretched to a height or a width: one of the ready sizes that the formula font has of it, or
// pieces put together; U+2500 and U+2502 are plain rules. Brackets, arrows and large operators are boxes
// around such a sign (Layout/Spans/SpanBox.h). A box that draws signs of its own holds them as they are:
//
//     StretchedSign brace(*LookupSpanChar(u'{'));
//     brace.stretchToHeight(font, SpanOptions::of(style), ascent, descent);
//     ... brace.width is known now ...
//     brace.draw(style, x, y);
#pragma once

#include "Drawing/Fonts/SpanGlyphs.h"
#include "Options/OptionValue.h"

class NGConcretePath;
struct sCellStyle;

// How the size of a sign follows from what it shall cover.
struct SpanOptions
{
    static SpanOptions of(sCellStyle const* style, bool isLargeOperator = false);

    enum class Rounding : std::uint8_t
    {
        Round,
        Floor,
        Ceiling
    };
    Rounding rounding = Rounding::Round;
    bool isSymmetric = true; // around the axis
    bool isLargeOperator = false;
    bool isDisplayed = false; // in a formula by itself, where large operators are larger
    // In heights of a parenthesis, across in ems. Automatic is what the character itself says.
    double minSize = OptionCode::Automatic, maxSize = OptionCode::Automatic;
    double lineThickness = OptionCode::Automatic; // of rules, times that of the font
    // The sign covers so much of what is asked for, or misses so much of it, whichever is more.
    double ascentFactor = 1, descentFactor = 1;
    double ascentOffset = 0, descentOffset = 0; // in heights of an x, across in ems
};

class StretchedSign
{
public:
    explicit StretchedSign(SpanChar const& character) : span(&character) {}

    SpanChar const& character() const { return *span; }
    bool isVertical() const
    {
        return span->kind == SpanKind::Vertical || span->kind == SpanKind::VerticalLine;
    }
    bool isRule() const
    {
        return span->kind == SpanKind::HorizontalLine || span->kind == SpanKind::VerticalLine;
    }

    // As it stands in a line with nothing to cover.
    void takePlainSize(sNoteFont* font, SpanOptions const& options);
    void stretchToHeight(sNoteFont* font, SpanOptions const& options, FixCoord newAscent,
                         FixCoord newDescent);
    void stretchToWidth(sNoteFont* font, SpanOptions const& options, FixCoord newWidth);

    FixCoord width = 0, ascent = 0, descent = 0;

    // The last glyph leans out so far over its advance.
    FixCoord italicCorrection(sNoteFont* font) const;
    // How far the glyph that stands lowest reaches below its own baseline.
    FixCoord glyphDescent() const;

    // On the current drawing object, in the colour of the style's font. What lies outside the clip, if there
    // is one, may be left out.
    void draw(sCellStyle const* style, FixCoord x, FixCoord y, NRect const* clip = nullptr) const;
    // As one shape: the joined pieces without a seam. One end may be left open for more to be joined to it.
    // Null when the font has no outlines that fit together.
    FERef<NGConcretePath> outline(sNoteFont* font, FixCoord x, FixCoord y, bool hasStart = true,
                                  bool hasEnd = true) const;

private:
    static constexpr std::int16_t Joined = -1;

    SpanChar const* span;
    FERef<SpanGlyphs const> glyphs;
    FixCoord glyphShift = 0;    // of the glyph's baseline, downward
    std::int16_t sizeIndex = 0; // or Joined
};

// The sign of a root with the bar over what stands under it, drawn as one shape.
class RadicalSign
{
public:
    // Whether there is a font that has it.
    static bool isAvailable();

    // At least this high. The sign's own extent is around its own baseline, which may stand elsewhere than
    // the baseline of the root.
    void stretch(sNoteFont* font, FixCoord newAscent, FixCoord newDescent);
    // Where the sign ends and the bar begins.
    FixCoord width() const { return sign.width; }
    FixCoord ascent() const { return sign.ascent; }
    FixCoord descent() const { return sign.descent; }
    FixCoord barThickness() const { return thickness; }
    // Where an index stands in the crook, above the sign's lower end.
    FixCoord crookHeight() const { return sign.glyphDescent(); }

    // From the sign's left end on its baseline.
    void draw(sCellStyle const* style, FixCoord x, FixCoord y, FixCoord barLength) const;

private:
    StretchedSign sign{*LookupSpanChar(0xF3A6)};
    FixCoord thickness = 0;
};
