// A character stretched to a height or a width: one of the ready sizes that the formula font has of it, or
// pieces put together; U+2500 and U+2502 are plain rules. Brackets, arrows and large operators are boxes
// around such a sign (Layout/Spans/SpanBox.h). A box that draws signs of its own holds them as they are:
//
//     StretchedSign brace(FindStretchyCharacter(u'{'));
//     brace.stretchToHeight(style->font, SpanOptions::of(style), ascent, descent);
//     ... its width is known now ...
//     brace.draw(style, x, y);
#pragma once

#include "Drawing/Fonts/StretchMeasures.h"
#include "Options/OptionValue.h"

class GraphicsPath;
class Graphics;
struct CellStyle;

// How the size of a sign follows from what it shall cover.
struct SpanOptions
{
    static SpanOptions of(CellStyle const* style, bool isLargeOperator = false);
    // At least what it shall cover, from the lower end up.
    static SpanOptions exact();

    enum class Rounding : std::uint8_t
    {
        Round,
        Floor,
        Ceiling
    };
    Rounding rounding = Rounding::Round;
    bool isSymmetric = true; // around the axis
    bool isLargeOperator = false;
    bool isDisplayed = false;   // in a formula by itself, where large operators are larger
    bool coversLetters = false; // whatever scripts they have, brackets do not grow with them
    // In heights of a parenthesis, or, for what grows sideways, in ems. Automatic is what the character says;
    // below 0 there is no limit.
    double minSize = OptionCode::Automatic, maxSize = OptionCode::Automatic;
    double lineThickness = OptionCode::Automatic; // of rules, times that of the font
    // It covers this part of what it shall cover, or all but so much, whichever is more. Offsets are in
    // heights of an x, or in ems. For a width the first factor counts and both offsets.
    double ascentFactor = OptionCode::Automatic, descentFactor = OptionCode::Automatic;
    double ascentOffset = OptionCode::Automatic, descentOffset = OptionCode::Automatic;
};

class StretchedSign
{
public:
    // An upright rule stands for null.
    explicit StretchedSign(StretchyCharacter const* character);

    StretchyCharacter const& character() const { return *span; }

    // The font is that of the text around the sign, and of the same size each time.
    // As it stands in a line with nothing to cover:
    void takePlainSize(Font* font, SpanOptions const& options);
    void stretchToHeight(Font* font, SpanOptions const& options, FixCoord newAscent, FixCoord newDescent);
    void stretchToWidth(Font* font, SpanOptions const& options, FixCoord newWidth);

    FixCoord width = 0, ascent = 0, descent = 0;

    // How far it leans out over its width.
    FixCoord italicCorrection(Font* font) const;
    // From the lower end up to the baseline of the lowest glyph.
    FixCoord glyphDescent() const;

    // On the current drawing object. What lies outside the clip, if there is one, may be left out.
    void draw(Graphics& graphics, CellStyle const* style, FixCoord x, FixCoord y,
              Rect const* clip = nullptr) const;
    // As one shape, so that no seam can show; null when the font has no outlines that fit together.
    CountedRef<GraphicsPath> outline(Font* font, FixCoord x, FixCoord y) const;

private:
    static constexpr std::int16_t Joined = -1;

    int chooseSize(FixCoord length, SpanOptions const& options) const;
    void takeSize(int size);
    // Answers the length of the joined pieces, which is all that is left to be set.
    FixCoord join(FixCoord length, SpanOptions::Rounding rounding);
    void moveLowerEnd(FixCoord newDescent);
    void centerOn(FixCoord axis);
    void drawPieces(Graphics& graphics, FixCoord x, FixCoord y, Rect const* clip) const;

    FixCoord lengthOf(Rect const& rect) const { return span->isVertical() ? rect.height() : rect.width(); }

    StretchyCharacter const* span;
    CountedRef<StretchMeasures const> glyphs; // null for a rule
    FixCoord left = 0;                        // of what is drawn, from the origin of its glyphs
    FixCoord glyphShift = 0;                  // of a ready size's baseline, downward
    std::int16_t sizeIndex = 0;
};

// The sign of a root and the bar over what stands under it, drawn as one shape.
class RadicalSign
{
public:
    RadicalSign();

    // At least so high above and below the baseline of the root. What its sizes are higher stands above.
    void stretch(Font* font, FixCoord newAscent, FixCoord newDescent);

    // To where the bar begins.
    FixCoord width() const { return sign.width; }
    FixCoord ascent() const { return sign.ascent; }
    FixCoord descent() const { return sign.descent; }
    // Where an index stands in the crook, above the sign's lower end.
    FixCoord crookHeight() const { return crook; }

    void draw(Graphics& graphics, CellStyle const* style, FixCoord x, FixCoord y, FixCoord barLength) const;

private:
    void drawLines(Graphics& graphics, CellStyle const* style, FixCoord x, FixCoord y,
                   FixCoord barLength) const;

    StretchedSign sign;
    FixCoord thickness = 0, crook = 0;
};
