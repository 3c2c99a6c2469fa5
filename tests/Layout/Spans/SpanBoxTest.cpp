#include "Layout/Spans/SpanBox.h"

#include "Boxes/FormatPass.h"
#include "Boxes/FunctionInfo.h"
#include "Boxes/HitTest.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CodeStructure.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Editing/Selection.h"
#include "Expressions/LexicalClass.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/CharacterSyntax.h"
#include "Support/BoxText.h"
#include "Support/StyleWith.h"

namespace {

constexpr Unicode Sum = 0x2211, Arrow = 0x2192;

class SpanBoxes : public testing::Test
{
protected:
    SpanBoxes() { style = GetBaseCellStyle(); }

    BoxSlot formula(std::string_view text) const
    {
        BoxSlot box = test::boxFromText(text);
        FormatBox(box, style);
        return box;
    }

    CellStyle* style;
};

// Its partner is a character of the text in front of the formula.
TEST_F(SpanBoxes, StayAsSmallAsTheBracketOfCodeThatTheyClose)
{
    const auto bracketHeight = [this](char const* text) {
        const BoxSlot row = formula(text);
        Box const& bracket = *row->child(row->childCount() - 1);
        return bracket.ascent + bracket.descent;
    };
    constexpr char const *closing = R"-(RowBox[{FractionBox["x", "2"], ")"}])-",
                         *closed = R"-(RowBox[{"(", FractionBox["x", "2"], ")"}])-";
    const FixCoord grown = bracketHeight(closed);
    EXPECT_EQ(bracketHeight(closing), grown);
    style = test::styleWith(
        style, "{TraditionalFunctionNotation -> True, CommonDefaultFormatTypes -> {\"Input\" -> TextForm}}");
    EXPECT_EQ(bracketHeight(closed), grown);
    EXPECT_LT(bracketHeight(closing), grown);
}

// The style decides anew each time, and every form has the same character.
TEST_F(SpanBoxes, ChangePlacesWithPlainTokens)
{
    CellStyle* const plainFont =
        test::styleWith(style, "{PrivateFontOptions -> {\"OperatorSubstitution\" -> False}}");
    const auto isStretched = [](BoxSlot const& box) { return box->is(BoxFlag::Span); };
    for (const Unicode character : {Unicode('('), Sum}) {
        LexicalClass const* const lexicalClass =
            character == Sum ? LexicalClassFor(Sum) : OpenParenLexicalClass;
        BoxSlot box = BasicBox::create(character, lexicalClass, style);
        EXPECT_TRUE(isStretched(box));
        for (int turn = 0; turn < 2; ++turn) {
            FormatBox(box, plainFont);
            EXPECT_FALSE(isStretched(box));
            EXPECT_EQ(character, box->characters().front());
            EXPECT_GT(box->ascent + box->descent, 0);
            FormatBox(box, style);
            EXPECT_TRUE(isStretched(box));
        }
    }

    BoxSlot arrow = BasicBox::create(Arrow, LexicalClassFor(Arrow), style);
    FormatBox(arrow, SetCellStyleBool(style, StyleOption::ShowSpecialCharacters, false));
    EXPECT_EQ(u"\\[RightArrow]", arrow->characters());
    FormatBox(arrow, style);
    EXPECT_TRUE(isStretched(arrow));
}

TEST_F(SpanBoxes, AreTextInAText)
{
    EXPECT_FALSE(IsShownStretched('(', SymbolLexicalClass, style));
    EXPECT_FALSE(IsShownStretched('(', DefaultLexicalClass, style));
    EXPECT_FALSE(IsShownStretched('a', SymbolLexicalClass, style));
    EXPECT_TRUE(IsShownStretched(0x23DE, SymbolLexicalClass, style));
}

// In a text font of its own a large operator has one size; by itself it is set larger, on the same axis.
TEST_F(SpanBoxes, LargeOperatorsOfTextFontsStandOnTheAxis)
{
    CellStyle* const plainFont =
        test::styleWith(style, "{PrivateFontOptions -> {\"OperatorSubstitution\" -> False}}");
    const FixCoord axis = GetFontMetrics(plainFont->font).axisOffset;
    FixCoord heights[2];
    for (const int level : {0, 1}) {
        CellStyle* const leveled = SetCellStyleScriptLevel(plainFont, level, false);
        const BoxSlot sum = BasicBox::create(Sum, LexicalClassFor(Sum), leveled);
        heights[level] = sum->ascent + sum->descent;
        EXPECT_NEAR(sum->ascent - axis, sum->descent + axis, 1);
    }
    EXPECT_GT(heights[0], 3 * heights[1] / 2);
}

TEST_F(SpanBoxes, TakeTheCaretBeforeOrBehind)
{
    const BoxSlot row = formula(R"-(RowBox[{"(", FractionBox["a", "b"], ")"}])-");
    Box const* const bracket = row->child(0);
    ASSERT_TRUE(bracket->is(BoxTypeNumber::VerticalSpanBox));
    EXPECT_GT(bracket->ascent, row->child(1)->ascent / 2);
    const struct
    {
        FixCoord x;
        int caret;
    } cases[] = {{1, 0}, {bracket->width - 1, 1}, {row->width - 1, row->characterCount}};
    for (auto const& [x, caret] : cases) {
        Selection selection(row.get(), {});
        const Point point = {x, bracket->descent - 1};
        HitTest info(point, row.get());
        row->selectAtPoint(point, 0, selection, info);
        EXPECT_EQ(caret, selection.left()) << x;
        EXPECT_EQ(caret, selection.right()) << x;
    }
}

TEST_F(SpanBoxes, NameWhatACallMisses)
{
    FunctionInfo function; // of a, b and c
    for (char const* const name : {"a", "b", "c"})
        function.arguments.patterns.emplace_back().name = name;
    const FunctionInfo unknown;
    using enum StyleOption;
    CellStyle* const named =
        SetCellStyleBool(style, AutoStyleOptionsHighlightMissingArgumentsWithTemplate, true);
    const auto widthOf = [&](CellStyle* how, MissingArguments const* missing) {
        BoxSlot bracket = CreateSpanBoxForCharacter(']', CloseBracketLexicalClass);
        FormatPass info;
        info.handed.code.missing = missing;
        bracket->format(bracket, how, 0, &info);
        EXPECT_EQ(bracket->width, bracket->clone()->width);
        const FixCoord width = bracket->width;
        info.handed.code.missing = nullptr;
        bracket->format(bracket, how, 0, &info);
        return width - bracket->width;
    };
    const FixCoord wedge = GetFontMetrics(style->font).emWidth / 2;
    const struct
    {
        MissingArguments missing;
        std::u16string_view names;
    } cases[] = {{{&function, 2, false}, u", c"},
                 {{&function, 2, true}, u" b, c"},
                 {{&function, 0, false}, u"a, b, c"},
                 {{&unknown, 1, false}, u""},
                 {{&function, 5, false}, u""}};
    for (auto const& [missing, names] : cases) {
        const FixCoord expected = names.empty() ? wedge : GetWidthOfString(style->font, names);
        EXPECT_EQ(expected, widthOf(named, &missing));
        EXPECT_EQ(wedge, widthOf(style, &missing));
    }
}
}
