#include "Layout/Formulas/RadicalBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/HitTest.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Editing/EditReport.h"
#include "Editing/Selection.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Layout/Formulas/ScriptLevels.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Options/CommandNumbers.h"
#include "Options/KeywordTypes.h"
#include "Resources/CharacterSyntax.h"

#include <algorithm>

static constexpr Unicode SquareRootSign = 0x221A;

void RadicalBoxOptions::computeLocalValues()
{
    // The two types have the same options in another order.
    using enum CommandOrOption;
    const bool isSquare = shared()->typeNumber == int(BoxTypeNumber::SqrtBox);
    hasLinearForm = option(isSquare ? SqrtBoxOptionsMultilineFunction : RadicalBoxOptionsMultilineFunction)
                        ->keywordValue<MultilineFunction>() != MultilineFunction::None;
    if (!isSquare)
        rootIndexPosition = option(RadicalBoxOptionsExponentPosition)->doublePairValue();
}

void RadicalBox::layOut(FontMetrics const& font)
{
    fitSign(font);
    placeParts(font);
}

bool RadicalBox::hasLinearForm() const
{
    return options().hasLinearForm;
}

// The square root sign before the body, or the body to the power of 1/n.
void RadicalBox::addLinearSigns(LinearSigns& signs) const
{
    if (!rootIndex()) {
        LexicalClass const* const root = LexicalClassFor(SquareRootSign);
        signs.add(0, SquareRootSign, root);
        signs.open(0, root->precedence + 1);
        signs.close(0, root->precedence + 1);
        return;
    }
    signs.open(0, PowerLexicalClass->precedence + 1);
    signs.close(0, PowerLexicalClass->precedence + 1);
    signs.add(1, u'^', PowerLexicalClass);
    signs.add(1, u'(', OpenParenLexicalClass);
    signs.add(1, u'1', NumberLexicalClass);
    signs.add(1, u'/', DivideLexicalClass);
    signs.open(1, DivideLexicalClass->precedence + 1);
    signs.close(1, DivideLexicalClass->precedence + 1);
    signs.add(2, u')', CloseParenLexicalClass);
}

CellStyle* RadicalBox::childStyle(CellStyle* style, int index, FormatPass*) const
{
    const int level = ScriptLevelOf(style);
    if (index == 0)
        return PartStyleAtScriptLevel(style, level, true);
    return PartStyleAtScriptLevel(style, level < 2 ? level + 3 : level + 2, false);
}

FormatLimits RadicalBox::childFormatLimits(FormatLimits const& own) const
{
    return {false, own.width, own.height};
}

// The sign covers the body and the gap under the bar. What its ready sizes are too high goes half above and
// half below; within other formulas the gap takes a share first.
void RadicalBox::fitSign(FontMetrics const& font)
{
    // Roots of low letters are all alike.
    const FixCoord bodyAscent = std::max(body()->ascent, font.digitHeight);
    const FixCoord bodyDescent =
        body()->descent > font.descenderDepth + font.thickness ? body()->descent : font.descenderDepth / 2;

    const FixCoord gapByItself = font.thickness + font.xHeight / 4;
    const FixCoord gapWithinFormula = font.thickness + font.thickness / 4;
    const bool isByItself = IsFormulaByItself(ScriptLevelOf(resolvedStyle));
    const FixCoord gap = isByItself ? gapByItself : gapWithinFormula;
    const FixCoord mostGapAdded = isByItself ? 0 : std::max((font.xHeight - font.thickness) / 4, 0);

    const FixCoord covered = bodyAscent + gap + font.thickness;
    sign.stretch(resolvedStyle->font, covered, bodyDescent);
    const FixCoord excess = sign.ascent() + sign.descent() - covered - bodyDescent;
    const FixCoord gapAdded = std::clamp(excess, 0, mostGapAdded);
    const FixCoord above = (excess - gapAdded) / 2;
    const FixCoord below = excess - gapAdded - above;

    ascent = covered + gapAdded + above + font.thickness;
    descent = std::max(bodyDescent + below, body()->descent);
    signBaseline = bodyDescent + below - sign.descent();
}

void RadicalBox::placeParts(FontMetrics const& font)
{
    const FixCoord leastBodyWidth = 3 * font.emWidth / 10;
    barLength = font.thickness + std::max(body()->width, leastBodyWidth) + font.thickness;
    signX = 0;
    if (rootIndex()) {
        signX = std::max(-rootIndexPlace(font).x, 0);
        ascent = std::max(ascent, rootIndex()->ascent - rootIndexPlace(font).y + font.thickness);
    }
    width = signX + sign.width() + barLength;
}

// In the crook of the sign: its right end lies over the sign's first third, its lower edge just above the
// stroke there.
Point RadicalBox::rootIndexPlace(FontMetrics const& font) const
{
    FloatPoint const& distance = options().rootIndexPosition;
    const FixCoord crookX =
        signX + sign.width() / 3 + font.thickness + RoundedLength(distance.x * font.emWidth);
    const FixCoord crookY = signBaseline + sign.descent() - sign.crookHeight();
    return {crookX - rootIndex()->width,
            crookY - RoundedLength(distance.y * font.xHeight) - rootIndex()->descent};
}

Point RadicalBox::placeOfPart(int index) const
{
    FontMetrics const& font = FontMetricsOf(*this);
    return index == 0 ? Point{signX + sign.width() + font.thickness, 0} : rootIndexPlace(font);
}

void RadicalBox::drawOwnSigns(int x, int y, DrawingWalk& data) const
{
    sign.draw(data.graphics, resolvedStyle, x + signX, y + signBaseline, barLength);
}

bool RadicalBox::isBesideBody(FixCoord x) const
{
    const FixCoord bodyX = pointOffsetToChild(0).x;
    return x < bodyX / 2 || x > (bodyX + body()->width + width) / 2;
}

Box const* RadicalBox::boxAtPoint(Point point) const
{
    if (rootIndex() || isAlongLine())
        return ConcreteBox::boxAtPoint(point);
    if (isBesideBody(point.x))
        return this;
    const FixCoord x = point.x - pointOffsetToChild(0).x;
    return body()->boxAtPoint(
        {ClampBetween(x, 0, body()->width), ClampBetween(point.y, -body()->ascent, body()->descent)});
}

// The outer half of the sign and of what the bar is too long belongs to the line around, the inner half to
// the body.
Box const* RadicalBox::selectAtPoint(Point point, int position, Selection& selection, HitTest& info) const
{
    if (rootIndex() || isAlongLine() || info.isAbsolute || info.selectsUnits)
        return ConcreteBox::selectAtPoint(point, position, selection, info);
    if (!isBesideBody(point.x)) {
        const FixCoord bodyX = pointOffsetToChild(0).x;
        point.x = ClampBetween(point.x, bodyX, bodyX + body()->width);
        return ConcreteBox::selectAtPoint(point, position, selection, info);
    }
    const bool isBehind = point.x > width / 2;
    info.boxPath.push_back(this);
    selection.highlightSuppressed = !IsFreelySelectable(resolvedStyle);
    selection.setCaret(isBehind ? position + characterCount : position);
    selection.motionSide = isBehind ? Selection::BehindBox : Selection::BeforeBox;
    return this;
}

Unicode RadicalBox::structureCharacter(int gap) const
{
    if (gap == 0)
        return RawRadical;
    return rootIndex() ? RawOtherscript : StructureCharacter;
}

LexicalClass const* RadicalBox::getLexicalClass() const
{
    static constexpr LexicalClass operand = {
        .lexicalType = OperandToken, .precedence = 820, .breakBefore = true, .breakAfter = true};
    return &operand;
}

// An index that is still to be filled goes with the character before it too.
bool RadicalBox::dropsRootIndex(int left, int right, bool isDeletion) const
{
    if (!rootIndex() || !IsPlaceholder(*rootIndex()))
        return false;
    const int start = characterOffsetToChild(1);
    const bool isExponent = left == start && right == start + rootIndex()->characterCount;
    return (left == start - 1 && right == start) || (isExponent && isDeletion);
}

bool RadicalBox::replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                         EditReport* update)
{
    const bool isSign = left == 0 && right == 1;
    if (isSign && !rootIndex())
        return false;
    if (!dropsRootIndex(left, right, !replacement))
        return ReplaceInParts(*this, left, right, replacement, selected, update);

    const bool selectsBody = IsPlaceholder(*body());
    selected = selectsBody ? CharacterRange{1, body()->characterCount}
                           : CharacterRange{1 + body()->characterCount, 0};
    BoxSlot content[] = {std::move(slots[0])};
    Box* const outer = parent;
    slot = CreateBox(BoxTypeNumber::SqrtBox, content, OptionsForOtherType(options(), BoxTypeNumber::SqrtBox));
    slot->parent = outer;
    slot->invalidateFormat();
    if (update)
        update->valid = NothingReported;
    return true;
}

BoxSlot RadicalBox::splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement,
                                int& shift, SplitOptions const& info)
{
    const bool isSign = left == 0 && right == 1;
    const bool isWholeSquareRoot =
        !rootIndex() && !replacement && (isSign || PartDeletedWith(*this, left, right) == 0);
    if (isWholeSquareRoot) {
        UnwrapLines(slots[0]);
        shift = isSign ? -body()->characterCount : -1;
        return isSign ? std::move(slots[0]) : MakeEmptyOperand();
    }
    if (BoxSlot remaining = TakeRemainingPart(self, left, right, replacement.get(), shift))
        return remaining;
    return ConcreteBox::splitAround(std::move(self), left, right, line, std::move(replacement), shift, info);
}
