// The layout of rows: which style each child has, which sign stands for a product, and where everything goes.
#include "Boxes/BoxTree.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/LayoutMoment.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/AutoStyle.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CodeStructure.h"
#include "Boxes/Tokens/TextBox.h"
#include "Editing/Syntax/LexicalClasses.h"
#include "Editing/Syntax/LexToken.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Foundation/TextResourceNames.h"
#include "Layout/Formulas/ScriptLevels.h"
#include "Layout/Formulas/ScriptsBox.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/CharacterSyntax.h"

#include <algorithm>
#include <optional>

namespace {

bool isOn(CellStyle const* style, StyleOption option)
{
    return GetCellStyleBool(style, option);
}

CellStyle* withoutAutoStyles(CellStyle* style)
{
    style = SetCellStyleBool(style, StyleOption::ShowAutoStyles, false);
    style = SetCellStyleBool(style, StyleOption::ShowSyntaxStyles, false);
    return SetCellStyleBool(style, StyleOption::AutoNumberFormatting, false);
}

// Which style each child of a row is laid out with: comments, strings and the names of messages are no code.
class ChildStyles
{
public:
    ChildStyles(RowBox const& row, CellStyle* style, FormatPass& info)
        : row(row), info(info), outer(style), isString(row.is(BoxTypeNumber::TextBox)),
          isCodeRow(IsCodeStyle(style))
    {
        Box const* const first = StripWrapperBoxes(row.child(0));
        const std::u16string_view opening =
            first->is(BoxTypeNumber::BasicBox) ? first->characters() : std::u16string_view();
        const bool isEscape =
            !isString && (opening.starts_with(AliasDelimiterCharacter) || opening == u"\\[");
        if (isString || isEscape || row.isComment())
            style = TextBoxStyle(style, !isEscape);
        if (isString) {
            body = highlighted(style, StyleOption::AutoStyleOptionsHighlightStrings,
                               StyleOption::AutoStyleOptionsStringStyle, TextResource::autoStyleReasonString);
        } else if (row.isComment() && isCodeRow) {
            body =
                highlighted(style, StyleOption::AutoStyleOptionsHighlightComments,
                            StyleOption::AutoStyleOptionsCommentStyle, TextResource::autoStyleReasonComment);
        } else {
            body = isEscape && isCodeRow ? withoutAutoStyles(style) : style;
        }
    }

    CellStyle* of(int index, Box const& child, LexicalClass const* lexicalClass)
    {
        if (isString)
            return ofStringPart(index, child, lexicalClass);
        const bool isMessageMark = lexicalClass->type() == InfixToken && child.characters() == u"::";
        messageMarks += isMessageMark;
        return messageMarks == 0 || row.isComment() ? body : ofMessageName(isMessageMark);
    }

private:
    // Laid over the style, or without any automatic style when that highlighting is off.
    CellStyle* highlighted(CellStyle* style, StyleOption isHighlighted, StyleOption highlight,
                           TextResource reason)
    {
        return ShowsSyntaxStyles(style) && isOn(style, isHighlighted) ? layOver(style, highlight, reason)
                                                                      : withoutAutoStyles(style);
    }

    CellStyle* layOver(CellStyle* style, StyleOption highlight, TextResource reason)
    {
        AutoStyle automatic(row, style, info);
        automatic.layOver(highlight, reason);
        return automatic.style();
    }

    // Quotes are no part of the text, and boxes in a string keep the style around it.
    CellStyle* ofStringPart(int index, Box const& child, LexicalClass const* lexicalClass)
    {
        const bool isQuote =
            index == 0 || (index + 1 == row.childCount() && lexicalClass == DoubleQuoteLexicalClass);
        if (isQuote)
            return outer;
        if (StripWrapperBoxes(&child)->is(BoxTypeNumber::BasicBox))
            return body;
        if (!boxesInString)
            boxesInString =
                highlighted(outer, StyleOption::AutoStyleOptionsHighlightStrings,
                            StyleOption::AutoStyleOptionsStringStyle, TextResource::autoStyleReasonString);
        return boxesInString;
    }

    // f::usage, f::usage::language: what follows the marks is text, and there are two marks at most.
    CellStyle* ofMessageName(bool isMark)
    {
        const bool isExcess = messageMarks > 2 && ShowsSyntaxStyles(body) &&
                              isOn(body, StyleOption::AutoStyleOptionsHighlightExcessArguments);
        if (isExcess)
            return layOver(SetCellStyleBool(body, StyleOption::ShowSyntaxStyles, false),
                           StyleOption::AutoStyleOptionsExcessArgumentStyle,
                           TextResource::autoStyleReasonExcessArgument);
        return isMark ? body
                      : layOver(withoutAutoStyles(body), StyleOption::AutoStyleOptionsStringStyle,
                                TextResource::autoStyleReasonString);
    }

    RowBox const& row;
    FormatPass& info;
    CellStyle* const outer;
    bool const isString, isCodeRow;
    CellStyle* body = nullptr;
    CellStyle* boxesInString = nullptr;
    int messageMarks = 0;
};

// In which a_1 2 has two numbers, and no product of them.
bool isIndex(RowBox const& row)
{
    return row.parent && row.parent->is(BoxFlag::Scripts) &&
           static_cast<ScriptsBox const&>(*row.parent).lowerScript() == &row;
}

// Which character shows the product of two neighbours: nothing, a space, or a sign between numbers.
class ProductSigns
{
public:
    ProductSigns(RowBox& row, CellStyle const* style)
        : row(row), isSpaced(isOn(style, StyleOption::AutoSpacing)),
          showsSign(isOn(style, StyleOption::AutoMultiplicationSymbol) && !isIndex(row)),
          isZeroWidth(isOn(style, StyleOption::ZeroWidthTimes)),
          isAsInBooks(isOn(style, StyleOption::TraditionalFunctionNotation)),
          isInScript(ScriptLevelOf(style) > 1)
    {}

    void update(int index, LexicalClass const* lexicalClass)
    {
        if (lexicalClass != InvisibleWhitespaceLexicalClass && lexicalClass != WhitespaceLexicalClass &&
            lexicalClass != ImplicitTimesLexicalClass)
            return;
        Box* const box = StripWrapperBoxes(row.child(index));
        if (!box->is(BoxTypeNumber::BasicBox))
            return;
        auto& token = static_cast<BasicBox&>(*box);
        const Unicode sign = signFor(index, lexicalClass, token.characterCount);
        const auto differs = [sign](Unicode each) { return each != sign && isProductSign(each); };
        if (std::ranges::none_of(token.characters(), differs))
            return;
        std::u16string text(token.characters());
        std::ranges::replace_if(text, differs, sign);
        token.setCharacters(text);
    }

private:
    enum class Factor
    {
        Other,
        Number,
        NumberFraction
    };
    enum class Numbers
    {
        Unread,
        Factors,
        Names
    };

    static bool isProductSign(Unicode character)
    {
        return character == u' ' || character == ImplicitTimesCharacter || IsSpaceVariant(character);
    }

    // What stands beside the sign, of the one before it the end.
    Box const* factorBefore(int index) const { return outermost(row.child(index - 1), true); }
    Box const* factorBehind(int index) const { return outermost(row.child(index + 1), false); }

    static Box const* outermost(Box const* box, bool isLast)
    {
        while (box && (box->is(BoxFlag::PassThrough) || box->is(BoxTypeNumber::RowBox)))
            box = box->child(isLast ? box->childCount() - 1 : 0);
        return box;
    }

    static Factor factorOf(Box const* box)
    {
        if (!box)
            return Factor::Other;
        if (box->is(BoxTypeNumber::FractionBox)) {
            const bool isOfNumbers = std::ranges::all_of(box->children(), [](BoxSlot const& part) {
                return part && !part->is(BoxTypeNumber::RowBox) &&
                       factorOf(outermost(part.get(), false)) == Factor::Number;
            });
            return isOfNumbers ? Factor::NumberFraction : Factor::Other;
        }
        LexicalClass const* const lexicalClass = box->getLexicalClass();
        return lexicalClass == NumberLexicalClass || lexicalClass == MarkedNumberLexicalClass ||
                       lexicalClass == PlaceholderLexicalClass
                   ? Factor::Number
                   : Factor::Other;
    }

    // The planes (1 -1 0) with a bar for the minus, the space group P2₁2₁2 and periodic decimals are no
    // products: a number with a bar or an index is a name, and so are those beside it.
    bool hasNumberAsName()
    {
        const auto isName = [](BoxSlot const& child) {
            Box const* const box = StripWrapperBoxes(child.get());
            return box->is(BoxFlag::Scripts) && !box->is(BoxTypeNumber::SuperscriptBox) &&
                   box->getLexicalClass() == NumberLexicalClass;
        };
        if (numbers == Numbers::Unread)
            numbers = std::ranges::any_of(row.children(), isName) ? Numbers::Names : Numbers::Factors;
        return numbers == Numbers::Names;
    }

    // The bracket that begins ]a,b[ has nothing to close.
    bool isBehindLoneBracket(int index) const
    {
        Box const* const bracket = factorBefore(index);
        if (!isAsInBooks || !bracket || bracket->getLexicalClass()->type() != ClosingToken ||
            !bracket->parent->is(BoxTypeNumber::RowBox))
            return false;
        const std::span<BoxSlot const> before =
            bracket->parent->children().first(std::size_t(bracket->parent->childIndex(bracket)));
        return std::ranges::none_of(before,
                                    [](BoxSlot const& each) { return LexicalClassOf(*each)->opens(); }) ||
               LexicalClassOf(*before.back())->type() == InfixToken;
    }

    // Two fractions are told apart without one.
    bool needsSign(int index)
    {
        const Factor before = factorOf(factorBefore(index));
        if (before == Factor::Other)
            return false;
        const Factor behind = factorOf(factorBehind(index));
        return (behind == Factor::Number || (behind == Factor::NumberFraction && before == Factor::Number)) &&
               !hasNumberAsName();
    }

    // Of R266.50, which is a name and a number.
    bool isInAmount(int index) const
    {
        Box const* const behind = isAsInBooks ? factorBehind(index) : nullptr;
        if (!behind || !behind->characters().starts_with(u'.'))
            return false;
        Box const* const before = factorBefore(index);
        return before && !before->characters().empty() && IsASCIIDigit(before->characters().back());
    }

    // Of x_1, which is a name with its index.
    bool isInIndexedName(int index) const
    {
        Box const* const before = factorBefore(index);
        return before && before->characters().ends_with(u'_');
    }

    // Of f(x), which code shows as it was typed.
    bool isBeforeArguments(int index) const
    {
        Box const *const before = row.child(index - 1), *const behind = factorBehind(index);
        return !isAsInBooks && before && IsFunction(*before) && behind && behind->characters() == u"(";
    }

    // In scripts only words and numbers keep apart: a_ij has two indices, and e^2πix four factors.
    bool isClosedInScript(int index) const
    {
        const auto isWord = [](Box const* factor) {
            const std::u16string_view text = factor ? factor->characters() : std::u16string_view();
            return text.size() > 1 && !IsASCIIDigit(text.front());
        };
        Box const *const before = factorBefore(index), *const behind = factorBehind(index);
        return isAsInBooks && isInScript && !isWord(before) && !isWord(behind) &&
               (factorOf(before) == Factor::Other || factorOf(behind) == Factor::Other);
    }

    Unicode signFor(int index, LexicalClass const* lexicalClass, int length)
    {
        const bool isBetweenNumbers = showsSign && needsSign(index);
        if (isSpaced && isBetweenNumbers && length == 1)
            return SpaceTimesCharacter;
        const bool isImplicit = lexicalClass == ImplicitTimesLexicalClass;
        Box const* const before = row.child(index - 1);
        const bool isBehindIndex = isImplicit && before && ScriptsBoxHasEmptyBase(*before); // of ²³⁸U
        const bool isInvisible = isImplicit || (isSpaced && lexicalClass == InvisibleWhitespaceLexicalClass);
        if (isBehindIndex ||
            (isImplicit && (isBehindLoneBracket(index) || hasNumberAsName() || isInAmount(index) ||
                            isInIndexedName(index) || isBeforeArguments(index))) ||
            (isInvisible && (isZeroWidth || isClosedInScript(index))))
            return ZeroWidthTimesCharacter;
        return !isSpaced && !isImplicit ? u' ' : TypedSpaceCharacter;
    }

    RowBox& row;
    bool const isSpaced, showsSign, isZeroWidth, isAsInBooks, isInScript;
    Numbers numbers = Numbers::Unread;
};

// In a string a space is no product.
void makeSpacesPlain(Box& child)
{
    Box* const box = StripWrapperBoxes(&child);
    if (!box->is(BoxTypeNumber::BasicBox) || std::ranges::none_of(box->characters(), IsSpaceVariant))
        return;
    std::u16string text(box->characters());
    std::ranges::replace_if(text, IsSpaceVariant, u' ');
    static_cast<BasicBox*>(box)->setCharacters(text);
}

bool canStretch(Box const& child)
{
    return child.is(BoxFlag::StretchCarrier) && child.containsStretchableSpan();
}

// The other form of its class is a large operator.
bool isLargeOperator(Box const& child)
{
    return child.getLexicalClass()->marked;
}

// Its partner stands in the code in front of the formula, and does not grow.
bool closesBracketOfCode(std::span<BoxSlot const> row, int index, CellStyle const* style)
{
    const auto opens = [](BoxSlot const& each) { return LexicalClassOf(*each)->opens(); };
    return LexicalClassOf(*row[std::size_t(index)])->type() == ClosingToken && IsOtherLanguage(style) &&
           std::ranges::none_of(row.first(std::size_t(index)), opens);
}

// Of ⟨φ| = …, whose bar stands somewhere in what follows; nothing closes it.
bool beginsBra(std::span<BoxSlot const> row, int index)
{
    constexpr Unicode leftAngleBracket = 0x27E8;
    return LexicalClassOf(*row[std::size_t(index)]) == LexicalClassFor(leftAngleBracket) &&
           LexicalClassOf(*row.back())->type() != ClosingToken;
}

struct Extent
{
    FixCoord ascent = 0, descent = 0;
    bool growsBrackets = false;

    void include(FixCoord otherAscent, FixCoord otherDescent)
    {
        ascent = std::max(ascent, otherAscent);
        descent = std::max(descent, otherDescent);
    }
    void include(Box const& box)
    {
        include(box.ascent, box.descent);
        growsBrackets |= box.has(GrowsBrackets);
    }
};

}

bool RowBox::needsFormat(CellStyle const* style, FormatPass const* info) const
{
    // What stretched inside is told to the parent each time.
    return NaryBox::needsFormat(style, info) || (info && has(ReportsStretch));
}

void RowBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    const FormatPass::StretchReport inside = formatChildren(frame);
    recomputeMarks();
    if (IsLeftToNextPass(*this))
        return;
    const FixCoord ascentBefore = ascent, descentBefore = descent;
    placeChildren(inside, *info);
    // Brackets that have grown with their content may stand on other lines than it.
    const auto stretches = [](BoxSlot const& child) { return canStretch(*child); };
    if ((ascent != ascentBefore || descent != descentBefore) && std::ranges::any_of(children(), stretches))
        info->noteChange(offset, offset + characterCount);
}

FormatPass::StretchReport RowBox::formatChildren(FormatFrame& frame)
{
    FormatPass& info = frame.info();
    CellStyle* const style = frame.style();
    ChildStyles styles(*this, style, info);
    ProductSigns signs(*this, style);
    const bool isString = is(BoxTypeNumber::TextBox);
    std::optional<RowCodeStructure> structure;
    if (IsCodeStyle(style) && ShowsSyntaxStyles(style))
        structure.emplace(*this, style, info);

    const FormatLimits extent = childFormatLimits(frame.extent());
    LayoutMoment* const moment = LayoutMoment::current();
    int character = frame.offset();
    FormatPass::StretchReport inside;
    for (int i = 0; i < childCount(); ++i) {
        Box& each = *children()[std::size_t(i)];
        if (moment && moment->endsBefore(*this, character, info))
            break;
        LexicalClass const* const lexicalClass = LexicalClassOf(each);
        if (isString)
            makeSpacesPlain(each);
        else
            signs.update(i, lexicalClass);
        CellStyle* childStyle = styles.of(i, each, lexicalClass);
        if (structure)
            childStyle = structure->beforeChild(i, childStyle);
        info.stretched = {};
        frame.formatChild(i, childStyle, extent);
        if (info.stretched.isSet)
            inside = info.stretched;
        if (structure)
            structure->afterChild(i);
        character += children()[std::size_t(i)]->characterCount;
    }
    set(OpensScope, structure && structure->opensContext());
    return inside;
}

// What can stretch grows to the height of what stands beside it. A call's bracket begins a new stretch of the
// row: what closes it is as high as the arguments, not as the function.
void RowBox::placeChildren(FormatPass::StretchReport const& inside, FormatPass& info)
{
    const bool isString = is(BoxTypeNumber::TextBox);
    const std::span<BoxSlot> all = children();
    LexicalSpacing spacing(kind, resolvedStyle);
    FixCoord rowWidth = 0;
    Extent whole, segment;
    int lastStretched = -1;
    bool reportsStretch = false;
    for (std::size_t i = 0; i < all.size(); ++i) {
        Box& child = *all[i];
        LexicalClass const* const lexicalClass = LexicalClassOf(child);
        rowWidth += spacing.before(child, lexicalClass) + child.width;
        const LexicalType type = lexicalClass->type();
        const bool stretches = canStretch(child);
        if (i > 0 && type == CallOpeningToken && !isString) {
            whole.include(segment.ascent, segment.descent);
            segment = {};
        }
        const bool isLast = i + 1 == all.size();
        const bool waits =
            stretches && !isString && (!isLast || type > OpeningToken || isLargeOperator(child));
        if (waits) {
            lastStretched = int(i);
            reportsStretch = reportsStretch || isLargeOperator(child);
        } else {
            segment.include(child);
        }
    }
    whole.include(segment.ascent, segment.descent);

    Extent target = segment;
    if (reportsStretch && inside.isSet)
        target = {inside.ascent, inside.descent, segment.growsBrackets};
    info.handed.coversLetters = !target.growsBrackets;
    for (int i = 0; i <= lastStretched; ++i) {
        BoxSlot& slot = all[std::size_t(i)];
        if (!canStretch(*slot))
            continue;
        const bool staysSmall = closesBracketOfCode(all, i, resolvedStyle) || beginsBra(all, i);
        const Extent height = staysSmall ? Extent() : target;
        rowWidth -= slot->width;
        slot->resize(slot, slot->width, height.ascent, height.descent, &info);
        slot->parent = this;
        slot->set(BoxMark::IsNew);
        rowWidth += slot->width;
        whole.include(slot->ascent, slot->descent);
    }
    setMetrics(rowWidth, whole.ascent, whole.descent);
    set(ReportsStretch, reportsStretch);
    info.stretched = {reportsStretch, target.ascent, target.descent};
}
