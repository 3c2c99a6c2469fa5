// Tokens that look different from what is typed.
#include "Boxes/Tokens/TokenDisplay.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/DefaultSheet.h"
#include "Boxes/Inspection/FormulaSheet.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Support/BoxText.h"
#include "Support/FirstBox.h"

namespace {

// All tokens as they are shown, side by side.
std::u16string shown(char const* formula, CellStyle* style)
{
    BoxSlot box = ReadFormula(formula, style);
    FormatBox(box, style);
    std::u16string text;
    for (Box* leaf = BoxFirstLeaf(box.get()); leaf; leaf = test::nextBox(leaf)) {
        if (!leaf->is(BoxTypeNumber::BasicBox))
            continue;
        auto const& token = static_cast<BasicBox const&>(*leaf);
        const TokenDisplay display(token);
        text += display.shownText(0, token.characterCount);
        EXPECT_EQ(token.width, display.extent().width()) << formula;
    }
    return text;
}

TEST(TokenDisplay, HasMinusSignsInFormulas)
{
    CellStyle* const formula = DefaultSheetStyle("Output", "TraditionalForm");
    EXPECT_EQ(shown("a-b", formula), u"a\u2212b");
    EXPECT_EQ(shown("-a", formula), u"\u2212a");
    EXPECT_EQ(shown("a->b--", formula), u"a->b--");
    EXPECT_EQ(shown("\"a-b\"", formula), u"\uF3B5a-b\uF3B5");
    EXPECT_EQ(shown("(*a-b*)c", formula), u"(*a-b*)c");
    // The words of tables have hyphens, and their numbers signs.
    CellStyle* const words = SetCellStyleBool(SetCellStyleBool(formula, StyleOption::AutoSpacing, false),
                                              StyleOption::SingleLetterItalics, false);
    EXPECT_EQ(shown(R"(GridBox[{{RowBox[{"P", "-", "17"}], RowBox[{"-", "12"}]}}])", words), u"P-17\u221212");
    // Code in a monospaced font stays as typed, and so does what is written.
    EXPECT_EQ(shown("a-b", DefaultSheetStyle("Code", "InputForm")), u"a-b");
    EXPECT_EQ(test::expressionText(*ReadFormula("a-b", formula)), R"(RowBox[{"a", "-", "b"}])");
}

bool showsProduct(char const* formula, char const* style, char const* form)
{
    return shown(formula, DefaultSheetStyle(style, form)).find(SpaceTimesCharacter) != std::u16string::npos;
}

TEST(TokenDisplay, HasGapsBetweenNumbersWhereFormulasAreReadAndSignsWhereTheyAreResults)
{
    for (char const* const numbers :
         {"2 500", "109 737.3", "2 50",
          R"(RowBox[{SuperscriptBox["2", "3"], " ", SuperscriptBox["5", "2"]}])"}) {
        EXPECT_FALSE(showsProduct(numbers, "DisplayFormula", "StandardForm")) << numbers;
        EXPECT_TRUE(showsProduct(numbers, "Output", "TraditionalForm")) << numbers;
    }
}

TEST(TokenDisplay, HasNoProductsInPlanesSpaceGroupsAndIndices)
{
    for (char const* const signs : {
             R"(RowBox[{OverscriptBox["1", "_"], "10"}])",
             R"(RowBox[{"1", " ", "0", " ", OverscriptBox["1", "_"], " ", "0"}])",
             R"(RowBox[{SubscriptBox["2", "1"], SubscriptBox["2", "1"], "2"}])",
             R"(RowBox[{FractionBox["1", "2"], " ", FractionBox["1", "2"]}])",
             R"(SubscriptBox["a", RowBox[{"1", " ", "2"}]])",
         })
        EXPECT_FALSE(showsProduct(signs, "Output", "TraditionalForm")) << signs;
    // Nor gaps that nobody typed.
    EXPECT_EQ(shown(R"(RowBox[{"Fm", OverscriptBox["3", "_"], "m"}])",
                    DefaultSheetStyle("DisplayFormula", "StandardForm"))
                  .find(TypedSpaceCharacter),
              std::u16string::npos);
    EXPECT_TRUE(showsProduct(R"(RowBox[{"2", " ", FractionBox["1", "2"]}])", "Output", "TraditionalForm"));
}

}
