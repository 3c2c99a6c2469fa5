#include "Layout/Formulas/FractionBox.h"

#include "Boxes/BoxWalks.h"
#include "Boxes/FormatFrame.h"
#include "Drawing/Graphics.h"
#include "Drawing/LegibleText.h"
#include "Drawing/Rules.h"
#include "Expressions/LexicalClass.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Layout/Formulas/ScriptLevels.h"
#include "Options/CommandNumbers.h"
#include "Options/KeywordTypes.h"

#include <algorithm>

namespace {

// Of the option MultilineFunction.

// Above and below the axis, in thicknesses of the font's rules.
struct FractionGaps
{
    double toLetters;
    int toPart;       // at least, and once the thickness of the rule
    int betweenParts; // at least, without a rule
};
constexpr FractionGaps GapsByItself = {3.5, 2, 7}, GapsWithinFormula = {1.5, 0, 3};

// Beside the rule, so that it does not meet its neighbours'.
FixCoord sideBearing(FontMetrics const& font)
{
    return font.emWidth / 9;
}

}

void FractionBoxOptions::computeLocalValues()
{
    using enum CommandOrOption;
    isBeveled = option(FractionBoxOptionsBeveled)->boolValue();
    const double line = option(FractionBoxOptionsFractionLine)->doubleValue();
    ruleThickness = line == OptionCode::Automatic ? 1 : std::max(line, 0.0);
    hasRule = ruleThickness > 0;
    changesScriptLevel = option(FractionBoxOptionsAllowScriptLevelChange)->boolValue();
    multilineFunction = option(FractionBoxOptionsMultilineFunction)->keywordValue<MultilineFunction>();
    const auto alignmentOf = [this](CommandOrOption command) {
        constexpr double left = double(FractionAlignment::Left), right = double(FractionAlignment::Right);
        const double alignment = option(command)->doubleValue();
        return alignment > right || alignment < left ? 0 : alignment;
    };
    alignments[0] = alignmentOf(FractionBoxOptionsNumeratorAlignment);
    alignments[1] = alignmentOf(FractionBoxOptionsDenominatorAlignment);
    const double written = option(FractionBoxOptionsOverhang)->doubleValue();
    overhang = written == OptionCode::Automatic ? 0.25 : written;
}

void FractionBox::layOut(FontMetrics const& font)
{
    if (options().isBeveled)
        layOutBeveled(font);
    else
        layOutStacked(font);
}

bool FractionBox::hasLinearForm() const
{
    return options().hasRule && options().multilineFunction == MultilineFunction::Automatic;
}

void FractionBox::addLinearSigns(LinearSigns& signs) const
{
    const int precedence = DivideLexicalClass->precedence;
    signs.open(0, precedence);
    signs.close(0, precedence);
    signs.add(1, u'/', DivideLexicalClass);
    signs.open(1, precedence + 1);
    signs.close(1, precedence + 1);
}

int FractionBox::partLevel(CellStyle const* style) const
{
    const int level = ScriptLevelOf(style);
    if (!options().changesScriptLevel)
        return level;
    return options().isBeveled && level < 1 ? level + 2 : level + 1;
}

CellStyle* FractionBox::childStyle(CellStyle* style, int index, FormatPass*) const
{
    return PartStyleAtScriptLevel(style, partLevel(style), index == 1);
}

FormatLimits FractionBox::childFormatLimits(FormatLimits const& own) const
{
    if (options().multilineFunction != MultilineFunction::LineWrapParts)
        return {false, own.width, own.height};
    const FixCoord margins = int(2 * options().overhang + 4) * FontMetricsOf(*this).emWidth;
    return {true, own.width == UnboundedWidth ? own.width : std::max(own.width - margins, 0), own.height};
}

FixCoord FractionBox::ruleThickness(FontMetrics const& font) const
{
    return RoundedLength(options().ruleThickness * font.thickness);
}

// The rule lies on the axis. Letters stand at the same distances from it in all fractions of a line, with
// room for small scripts; what is taller moves away as far as it must.
void FractionBox::layOutStacked(FontMetrics const& font)
{
    const int level = ScriptLevelOf(resolvedStyle);
    FractionGaps const& gaps = IsFormulaByItself(level) ? GapsByItself : GapsWithinFormula;
    const FixCoord axis = font.axisOffset;
    const FixCoord rule = ruleThickness(font);

    const FixCoord gapToLetters = RoundedLength(gaps.toLetters * font.thickness);
    FixCoord rise = axis + gapToLetters + roomBelowNumerator(font, level);
    FixCoord drop = gapToLetters - axis + roomAboveDenominator(level);
    if (rule > 0) {
        const FixCoord leastGap = rule + gaps.toPart * font.thickness;
        rise = std::max(rise, axis + rule / 2 + leastGap + numerator()->descent);
        drop = std::max(drop, rule / 2 - axis + leastGap + denominator()->ascent);
    } else {
        const FixCoord gap = rise - numerator()->descent + drop - denominator()->ascent;
        const FixCoord missing = std::max(gaps.betweenParts * font.thickness - gap, 0);
        rise += missing / 2;
        drop += missing / 2;
    }
    setMetrics(ruleWidth() + 2 * sideBearing(font), numerator()->ascent + rise,
               denominator()->descent + drop);
}

FixCoord FractionBox::roomBelowNumerator(FontMetrics const& font, int level) const
{
    constexpr double withoutRule = 0.3; // of the height of an x
    const bool isByItself = IsFormulaByItself(level);
    if (!isByItself && !options().hasRule)
        return RoundedLength(withoutRule * font.xHeight);
    const double subscriptDepth =
        isByItself ? ScriptLevelSizeRatio(resolvedStyle, ScriptLevelWithin(level)) * font.descenderDepth : 0;
    return RoundedLength(subscriptDepth) + font.thickness;
}

FixCoord FractionBox::roomAboveDenominator(int level) const
{
    FontMetrics const& font = FontMetricsOf(*denominator());
    if (level > 1)
        return font.digitHeight;
    CellStyle* const partStyle = childStyle(resolvedStyle, 1, nullptr);
    CellStyle* const scriptStyle = StyleAtScriptLevel(partStyle, ScriptLevelWithin(ScriptLevelOf(partStyle)));
    const FixCoord superscriptRise = 3 * font.xHeight / 5;
    return GetFontMetrics(scriptStyle->font).digitHeight + superscriptRise;
}

FixCoord FractionBox::ruleWidth() const
{
    return std::max(numerator()->width, denominator()->width);
}

// The numerator at the top left, the denominator at the bottom right.
void FractionBox::layOutBeveled(FontMetrics const& font)
{
    const FixCoord rule = ruleThickness(font);
    const FixCoord rise = numerator()->descent + rule + font.xHeight / 2;
    const FixCoord drop = rule + font.xHeight / 4;
    const FixCoord aboveDenominator = denominator()->ascent - drop;
    const FixCoord gap = rule + font.emWidth / 4 + heightOverStroke(aboveDenominator);
    setMetrics(numerator()->width + gap + denominator()->width,
               std::max(numerator()->ascent + rise, aboveDenominator), denominator()->descent + drop);
}

// The stroke may lean over a digit. What of the denominator is higher makes way for it.
FixCoord FractionBox::heightOverStroke(FixCoord aboveDenominator) const
{
    return std::max(aboveDenominator - FontMetricsOf(*denominator()).digitHeight, 0);
}

Point FractionBox::placeOfPart(int index) const
{
    Box const* const part = child(index);
    if (!part)
        return {};
    const bool isNumerator = index == 0;
    const FixCoord y = isNumerator ? part->ascent - ascent : descent - part->descent;
    if (options().isBeveled)
        return {isNumerator ? 0 : width - part->width, y};
    const FixCoord room = ruleWidth() - part->width;
    return {(width - ruleWidth()) / 2 + FixCoord(room * (options().alignments[index] + 1) / 2), y};
}

void FractionBox::drawOwnSigns(int x, int y, DrawingWalk& data) const
{
    Graphics& graphics = data.graphics;
    if (!options().hasRule)
        return;
    FontMetrics const& font = FontMetricsOf(*this);
    const FixCoord rule = ruleThickness(font);
    graphics.setForeground(ShownFontColor(resolvedStyle->font));
    if (!options().isBeveled) {
        const FixCoord left = x + (width - ruleWidth()) / 2, top = y - font.axisOffset - rule / 2;
        PaintRule(graphics, {left, top, left + ruleWidth(), top + rule});
        return;
    }
    // A slope of 45 degrees, where there is room for it.
    const FixCoord inset = font.emWidth / 10;
    const FixCoord middle = x + numerator()->width - inset;
    const bool isHigh = heightOverStroke(denominator()->ascent + denominator()->descent - descent) > 0;
    const FixCoord right = x + width - (isHigh ? denominator()->width + rule / 2 : 2 * inset);
    graphics.setLineWidth(rule);
    graphics.moveTo(std::max(middle - descent, x + 2 * inset), y + descent);
    graphics.lineTo(std::min(middle + ascent, right), y - ascent);
    graphics.drawPath(PathPaint::Stroke);
}

// What is above the axis belongs to the numerator.
int FractionBox::closestChild(Point point, ChildOffsets& place) const
{
    if (options().isBeveled || isAlongLine())
        return ConcreteBox::closestChild(point, place);
    const int index = point.y < -FontMetricsOf(*this).axisOffset ? 0 : 1;
    place = {pointOffsetToChild(index), characterOffsetToChild(index)};
    return index;
}

bool FractionBox::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                          EditReport* update)
{
    return ReplaceInParts(*this, left, right, replacement, selected, update);
}

BoxSlot FractionBox::splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement,
                                 int& shift, SplitOptions const& info)
{
    if (BoxSlot remaining = TakeRemainingPart(self, left, right, replacement.get(), shift))
        return remaining;
    return ConcreteBox::splitAround(std::move(self), left, right, line, std::move(replacement), shift, info);
}

bool FractionBox::equal(Box const& other, BoxComparison how) const
{
    FractionBoxOptions const& others = static_cast<FractionBox const&>(other).options();
    const bool hasSameRule = options().hasRule == others.hasRule &&
                             (!how.isStrict || options().ruleThickness == others.ruleThickness);
    return hasSameRule && ConcreteBox::equal(other, how);
}

LexicalClass const* FractionBox::getLexicalClass() const
{
    static constexpr LexicalClass operand = {
        .lexicalType = OperandToken, .precedence = 590, .breakBefore = true, .breakAfter = true};
    return &operand;
}
