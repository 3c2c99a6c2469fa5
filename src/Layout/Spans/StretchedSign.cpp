#include "Layout/Spans/StretchedSign.h"

#include "Drawing/Fonts/CompositeFont.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/GlyphMetrics.h"
#include "Options/CellStyle.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

namespace {

double orElse(double value, double automatic)
{
    return value == OptionCode::Automatic ? automatic : value;
}

// Any longer and sums of lengths would no longer be safe.
constexpr FixCoord LongestSign = 1 << 28;

FixCoord rounded(double sixteenths)
{
    return std::clamp(PointsToFixCoord(sixteenths / FixCoordsPerPoint), -LongestSign, LongestSign);
}

FixCoord ruleThickness(FontMetrics const& metrics, SpanOptions const& options)
{
    return options.lineThickness < 0 ? metrics.thickness : rounded(options.lineThickness * metrics.thickness);
}

class SizeLimits
{
public:
    SizeLimits(StretchyCharacter const& character, SpanOptions const& options)
        : least(orElse(options.minSize, character.minSize)), most(orElse(options.maxSize, character.maxSize))
    {}

    bool areSet() const { return least > 0 || most >= 0; }
    double apply(double length, double unit) const
    {
        if (most >= 0)
            length = std::min(length, std::max(most, least) * unit);
        return std::max(length, least * unit);
    }

private:
    double const least, most;
};

// How far a sign shall reach above and below the baseline, by what stands beside it.
class HeightRules
{
public:
    HeightRules(StretchyCharacter const& character, SpanOptions const& options, Font* spanFont)
        : options(options), font(GetFontMetrics(spanFont)), limits(character, options),
          isSymmetric(options.isSymmetric && character.character != RadicalSignCharacter),
          axis(isSymmetric ? font.axisOffset : 0)
    {}

    bool staysPlain() const
    {
        const bool hasNothingHigh = options.isLargeOperator ? !options.isDisplayed : options.coversLetters;
        return hasNothingHigh && isSymmetric && !limits.areSet();
    }

    struct Height
    {
        FixCoord ascent, descent;

        FixCoord whole() const { return ascent + descent; }
    };
    Height asked(FixCoord ascent, FixCoord descent, Font* spanFont) const
    {
        const FixCoord farther = std::max(ascent - axis, descent + axis);
        double above = adjustedAscent(isSymmetric ? farther : ascent);
        double below = adjustedDescent(isSymmetric ? farther : descent);
        if (limits.areSet()) {
            // Both parts keep their relation.
            const double parenthesis = GetCharacterBounds(spanFont, u'(').height();
            const double whole = above + below, allowed = limits.apply(whole, parenthesis);
            above = whole > 0 ? above * allowed / whole : allowed / 2;
            below = allowed - above;
        }
        return {rounded(above) + axis, rounded(below) - axis};
    }

private:
    double adjustedAscent(double ascent) const
    {
        return adjusted(ascent, options.ascentFactor, options.ascentOffset);
    }
    double adjustedDescent(double descent) const
    {
        return adjusted(descent, options.descentFactor, options.descentOffset);
    }
    double adjusted(double length, double factor, double offset) const
    {
        return std::max({0.0, orElse(factor, 1) * length, length + orElse(offset, 0) * font.xHeight});
    }

    SpanOptions const& options;
    FontMetrics const& font;
    SizeLimits const limits;

public:
    bool const isSymmetric;
    FixCoord const axis;
};

SpanOptions::Rounding roundingOf(CellStyle const* style)
{
    switch (GetCellStyleKeyword<SpanCharacterRounding>(style, StyleOption::SpanCharacterRounding)) {
    case SpanCharacterRounding::LineWrapParts:
    case SpanCharacterRounding::Ceiling:
        return SpanOptions::Rounding::Ceiling;
    case SpanCharacterRounding::Floor:
        return SpanOptions::Rounding::Floor;
    default:
        return SpanOptions::Rounding::Round;
    }
}

}

SpanOptions SpanOptions::of(CellStyle const* style, bool isLargeOperator)
{
    using enum StyleOption;
    FloatRect const& adjustments = GetCellStyleFloatRect(style, SpanAdjustments);
    SpanOptions options;
    options.rounding = isLargeOperator ? Rounding::Round : roundingOf(style);
    options.isSymmetric = GetCellStyleBool(style, SpanSymmetric);
    options.isLargeOperator = isLargeOperator;
    options.isDisplayed = isLargeOperator && GetCellStyleInt(style, ScriptLevel) <= 0;
    options.minSize = GetCellStyleDouble(style, SpanMinSize);
    options.maxSize = GetCellStyleDouble(style, SpanMaxSize);
    options.lineThickness = GetCellStyleDouble(style, SpanLineThickness);
    options.ascentFactor = adjustments.left;
    options.descentFactor = adjustments.right;
    options.ascentOffset = adjustments.bottom;
    options.descentOffset = adjustments.top;
    return options;
}

SpanOptions SpanOptions::exact()
{
    SpanOptions options;
    options.rounding = Rounding::Ceiling;
    options.isSymmetric = false;
    options.ascentFactor = options.descentFactor = 1;
    options.ascentOffset = options.descentOffset = 0;
    return options;
}

StretchedSign::StretchedSign(StretchyCharacter const* character) : span(character)
{
    static constexpr StretchyCharacter uprightRule = {.character = 0x2502, .kind = StretchKind::VerticalLine};
    if (!span)
        span = &uprightRule;
}

void StretchedSign::takePlainSize(Font* font, SpanOptions const& options)
{
    FontMetrics const& metrics = GetFontMetrics(GetStretchyFont(font));
    if (span->isRule()) {
        const FixCoord thickness = ruleThickness(metrics, options);
        width = span->isVertical() ? thickness : 0;
        descent = span->isVertical() ? 0 : thickness / 2;
        ascent = span->isVertical() ? 0 : thickness - descent;
        return;
    }
    glyphs = StretchMeasures::of(*span, font);
    takeSize(options.isDisplayed && glyphs->sizeCount > 1 ? 1 : 0);
    if (options.isLargeOperator)
        centerOn(metrics.axisOffset);
}

void StretchedSign::stretchToHeight(Font* font, SpanOptions const& options, FixCoord newAscent,
                                    FixCoord newDescent)
{
    newAscent = std::clamp(newAscent, 0, LongestSign);
    newDescent = std::clamp(newDescent, 0, LongestSign);
    FontMetrics const& metrics = GetFontMetrics(GetStretchyFont(font));
    const HeightRules rules(*span, options, GetStretchyFont(font));
    const HeightRules::Height asked = rules.asked(newAscent, newDescent, GetStretchyFont(font));
    if (span->isRule()) {
        width = ruleThickness(metrics, options);
        ascent = asked.ascent;
        descent = asked.descent;
        return;
    }

    glyphs = StretchMeasures::of(*span, font);
    const int size = rules.staysPlain() ? 0 : chooseSize(asked.whole(), options);
    if (size == Joined) {
        const FixCoord length = join(asked.whole(), options.rounding);
        descent = rules.isSymmetric ? length / 2 - rules.axis : asked.descent;
        ascent = length - descent;
    } else {
        takeSize(size);
        if (!rules.isSymmetric)
            moveLowerEnd(newDescent + (asked.whole() - newAscent - newDescent) / 2);
    }
    if (options.isLargeOperator)
        centerOn(metrics.axisOffset);
}

void StretchedSign::stretchToWidth(Font* font, SpanOptions const& options, FixCoord newWidth)
{
    FontMetrics const& metrics = GetFontMetrics(GetStretchyFont(font));
    const double offset = orElse(options.ascentOffset, 0) + orElse(options.descentOffset, 0);
    const double wanted =
        std::max(orElse(options.ascentFactor, 1) * newWidth, newWidth + offset * metrics.emWidth);
    const FixCoord length = rounded(std::max(SizeLimits(*span, options).apply(wanted, metrics.emWidth), 0.0));

    takePlainSize(font, options);
    if (!glyphs) {
        width = length;
        return;
    }
    const int size = chooseSize(length, options);
    if (size == Joined)
        width = join(length, options.rounding);
    else
        takeSize(size);
}

// The pieces take over where they come closer than the largest size.
int StretchedSign::chooseSize(FixCoord length, SpanOptions const& options) const
{
    using enum SpanOptions::Rounding;
    const int last = glyphs->sizeCount - 1;
    const FixCoord largest = lengthOf(glyphs->largest());
    if (glyphs->canJoin) {
        const FixCoord joined = lengthOf(glyphs->smallestJoined) + lengthOf(glyphs->extender);
        const bool isSmaller = joined < largest || options.rounding == Ceiling;
        const FixCoord limit = isSmaller                   ? largest
                               : options.rounding == Floor ? joined
                                                           : (largest + joined) / 2;
        if (length > limit)
            return Joined;
    }
    if (options.isDisplayed && last >= 2)
        return length > largest ? last : 1;

    const auto lengthAt = [this](int size) { return lengthOf(glyphs->sizes[std::size_t(size)]); };
    int size = 0;
    // An accent is no wider than what it covers.
    if (span->kind == StretchKind::Script) {
        while (size < last && lengthAt(size + 1) <= length)
            ++size;
        return size;
    }
    while (size < last && lengthAt(size) < length)
        ++size;
    const bool isTooLarge =
        options.rounding == Floor ||
        (options.rounding == Round && size > 0 && length - lengthAt(size - 1) < lengthAt(size) - length);
    return size > 0 && isTooLarge ? size - 1 : size;
}

void StretchedSign::takeSize(int size)
{
    Rect const& rect = glyphs->sizes[std::size_t(size)];
    left = rect.left;
    width = rect.width();
    ascent = -rect.top;
    descent = rect.bottom;
    glyphShift = 0;
    sizeIndex = std::int16_t(size);
}

// Less than a whole extender more than the ends need is rounded, all other lengths are exact.
FixCoord StretchedSign::join(FixCoord length, SpanOptions::Rounding rounding)
{
    using enum SpanOptions::Rounding;
    Rect const& smallest = glyphs->smallestJoined;
    left = smallest.left;
    width = smallest.width();
    ascent = -smallest.top;
    descent = smallest.bottom;
    glyphShift = 0;
    sizeIndex = Joined;

    const bool hasTwoRuns = span->pieceFlags & StretchyCharacter::MiddlePiece;
    const FixCoord step = lengthOf(glyphs->extender) * (hasTwoRuns ? 2 : 1);
    const FixCoord excess = length - lengthOf(smallest);
    if (excess >= step)
        return length;
    const bool addsOne = excess > 0 && (rounding == Ceiling || (rounding == Round && 2 * excess >= step));
    return lengthOf(smallest) + (addsOne ? step : 0);
}

void StretchedSign::moveLowerEnd(FixCoord newDescent)
{
    const FixCoord shift = newDescent - descent;
    glyphShift += shift;
    descent += shift;
    ascent -= shift;
}

void StretchedSign::centerOn(FixCoord axis)
{
    moveLowerEnd((ascent + descent) / 2 - axis);
}

FixCoord StretchedSign::italicCorrection(Font* font) const
{
    if (span->isRule())
        return 0;
    if (sizeIndex == 0 && glyphs && glyphs->isFirstOfText)
        return GetItalicCorrection(font, span->character);
    Font* const glyphFont = StretchGlyphFont(*span, font);
    if (sizeIndex != Joined)
        return GetGlyphOverhang(glyphFont, span->sizeGlyphs[std::size_t(sizeIndex)]);
    // It leans as the largest size does; the pieces may not say so.
    FixCoord overhang = 0;
    const std::uint16_t largest = span->sizeGlyphs[std::size_t(glyphs->sizeCount - 1)];
    for (const std::uint16_t piece : {largest, span->topGlyph, span->middleGlyph, span->bottomGlyph})
        if (piece)
            overhang = std::max(overhang, GetGlyphOverhang(glyphFont, piece));
    return overhang;
}

FixCoord StretchedSign::glyphDescent() const
{
    if (!glyphs)
        return 0;
    // The lowest piece looks like the lower end of the largest size.
    return (sizeIndex == Joined ? glyphs->largest() : glyphs->sizes[std::size_t(sizeIndex)]).bottom;
}
