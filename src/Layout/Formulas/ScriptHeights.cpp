#include "Layout/Formulas/ScriptHeights.h"

#include "Boxes/BoxTree.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Expressions/LexicalClass.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Layout/Formulas/ScriptLevels.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

namespace {

// What the scripts stand at: behind a closing bracket that one alone, whatever it holds.
Box const& signBefore(Box const& base)
{
    Box const* const content = StripWrapperBoxes(&base);
    Box const* const last = content->is(BoxFlag::Row) ? content->child(content->childCount() - 1) : nullptr;
    return last && last->getLexicalClass()->type() == ClosingToken ? *last : base;
}

// One sign, a variable or a digit. Scripts keep the same heights beside all of them.
bool isLetter(Box const& base, FontMetrics const& font)
{
    Box const* const content = StripWrapperBoxes(&base);
    const bool isStretched = content->is(BoxFlag::Span) && content->ascent > font.parenthesisHeight;
    return content->is(BoxFlag::Leaf) && content->characterCount <= 1 &&
           !content->getLexicalClass()->marked && !isStretched;
}

// Between raised and lowered scripts, and between raised ones and the baseline.
FixCoord leastGap(FontMetrics const& font)
{
    return font.xHeight / 4;
}

// Lowered scripts end below it, and where they are high raised ones begin above it.
FixCoord heightBetweenScripts(FontMetrics const& font)
{
    return 4 * font.xHeight / 5;
}

// In heights of an x.
double usualRise(CellStyle const* style)
{
    constexpr double byItself = 0.9, withinFormula = 0.8, cramped = 0.6;
    if (ScriptLevelOf(style) == 0)
        return byItself;
    return GetCellStyleBool(style, StyleOption::CrampedStyle) ? cramped : withinFormula;
}

FixCoord superscriptRise(CellStyle const* style, Box const& base, ScriptLine const& line)
{
    FontMetrics const& font = GetFontMetrics(style->font);
    if (IsRaisedByFont(*line.first, style->font))
        return isLetter(base, font) ? 0 : std::max(base.ascent - font.parenthesisHeight, 0);
    const FixCoord rise =
        std::max(RoundedLength(usualRise(style) * font.xHeight), line.descent + leastGap(font));
    if (isLetter(base, font))
        return rise;
    // Its letters end where the base does.
    const int smallerLevel = ScriptLevelWithin(ScriptLevelWithin(ScriptLevelOf(style)));
    const double letterHeight = ScriptLevelSizeRatio(line.first->resolvedStyle, smallerLevel) *
                                FontMetricsOf(*line.first).lowercaseAscenderHeight;
    return std::max(rise, base.ascent - RoundedLength(letterHeight) + font.thickness);
}

FixCoord subscriptDrop(CellStyle const* style, Box const& base, ScriptLine const& line, bool isBelowOther)
{
    FontMetrics const& font = GetFontMetrics(style->font);
    const FixCoord scriptXHeight = FontMetricsOf(*line.first).xHeight;
    const FixCoord dropAlone = std::max(scriptXHeight / 2, line.ascent - heightBetweenScripts(font));
    const FixCoord drop = isBelowOther ? 3 * scriptXHeight / 4 : dropAlone;
    return isLetter(base, font) ? drop : std::max(drop, base.descent + font.thickness / 2);
}

}

bool IsRaisedByFont(Box const& script, Font* font)
{
    constexpr std::u16string_view raised = u"\u2032\u2033\u2034\u2035\u2036\u2037\u2057*\u00B0";
    Box const* const content = StripWrapperBoxes(&script);
    if (content->is(BoxFlag::Row))
        return std::ranges::all_of(content->children(),
                                   [font](BoxSlot const& part) { return IsRaisedByFont(*part, font); });
    const FixCoord lowest = -GetFontMetrics(font).xHeight / 2;
    return content->is(BoxFlag::Leaf) && !content->characters().empty() &&
           std::ranges::all_of(content->characters(), [=](Unicode character) {
               return raised.find(character) != raised.npos &&
                      GetCharacterBounds(font, character).bottom < lowest;
           });
}

void ScriptLine::add(Box const& script)
{
    if (!first)
        first = &script;
    ascent = std::max(ascent, script.ascent);
    descent = std::max(descent, script.descent);
}

ScriptHeights::ScriptHeights(CellStyle const* style, Box const& wholeBase, ScriptLine const& upper,
                             ScriptLine const& lower)
{
    Box const& base = signBefore(wholeBase);
    FontMetrics const& font = GetFontMetrics(style->font);
    FloatPoint const& shifts = GetCellStyleFloatPoint(style, StyleOption::ScriptBaselineShifts);
    const auto wanted = [&](double shift) {
        return RoundedLength(shift * font.xHeight) + font.thickness / 2;
    };
    if (!upper.isEmpty())
        rise = shifts.y == OptionCode::Automatic ? superscriptRise(style, base, upper) : wanted(shifts.y);
    if (!lower.isEmpty())
        drop = shifts.x == OptionCode::Automatic ? subscriptDrop(style, base, lower, !upper.isEmpty())
                                                 : wanted(shifts.x);
    if (upper.isEmpty() || lower.isEmpty() || IsRaisedByFont(*upper.first, style->font))
        return;

    const FixCoord gap = rise - upper.descent + drop - lower.ascent;
    if (const FixCoord missing = leastGap(font) - gap; missing > 0) {
        // The lower ones go down, then both up as far as the upper ones hang low.
        drop += missing;
        const FixCoord hanging = std::max(heightBetweenScripts(font) - (rise - upper.descent), 0);
        rise += hanging;
        drop -= hanging;
    }
}
