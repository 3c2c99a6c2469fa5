#include "Editing/Selecting/FindReplace.h"

#include "Boxes/BoxSearch.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/Inspection/FormulaSheet.h"
#include "Editing/FormulaEditor.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Editing/Syntax/WrittenStructures.h"
#include "RandomScript.h"
#include "Support/Boxes.h"
#include "TreeText.h"

#include <gtest/gtest.h>

namespace {

BoxSlot boxes(std::string_view text)
{
    return ReadFormula(text, DefaultSheetStyle("Input"));
}

TEST(FindReplace, ReadsStructuresThatAreWrittenInALine)
{
    constexpr struct
    {
        char16_t const *typed, *found;
        char const* formula;
    } cases[] = {
        {u"Subscript[m, (i+1)/2]^2", u"w1", "SuperscriptBox{SubscriptBox{m FractionBox{{i + 1} 2}} 2}"},
        {u"Sqrt[x]/y+1", u"w1", "{FractionBox{SqrtBox{x} y} + 1}"},
        {u"Subscript[m, 1]/2", u"w1/2", "{SubscriptBox{m 1} / 2}"},
        {u"f[\"x^2\"]", u"w1", "{f [ TextBox{\" x ^ 2 \"} ]}"},
    };
    for (auto const& [typed, found, formula] : cases)
        EXPECT_EQ(test::treeText(*TokenizeAndCreate(WithRawStructures(typed, found))), formula);
}

TEST(FindReplace, MatchesTextWithoutWhatTheSystemPutsIn)
{
    const auto match = [](std::u16string_view text, std::u16string_view pattern, bool ignoresCase = false) {
        return MatchAt(text, pattern, ignoresCase);
    };
    EXPECT_EQ(match(u"abc", u"ab"), 2);
    EXPECT_EQ(match(u"Abc", u"ab"), 0);
    EXPECT_EQ(match(u"\u00C4bc", u"\u00E4B", true), 2);
    EXPECT_EQ(match(u"a\uF3AE+b", u"a+b"), 4) << "all that was passed over belongs to the match";
    EXPECT_EQ(match(u"a+b", u"a\uF3AE+b"), 3);
    EXPECT_EQ(match(u"\uF3AEa", u"a"), 0);
    EXPECT_EQ(match(u"a", u"ab"), 0);
    EXPECT_EQ(match(u"a", u""), 0);
}

TEST(FindReplace, SelectsTheNextMatch)
{
    FormulaEditor editor(boxes("alpha+beta*Alp+Sqrt[alp]"));
    Selection& selection = editor.selection();
    const auto places = [&](FindRequest const& find) {
        std::vector<int> found;
        for (int i = 0; i < 4 && FindNextMatch(selection, find); ++i)
            found.push_back(selection.left());
        return found;
    };
    FindRequest find(boxes("alp"));
    EXPECT_EQ(places(find), (std::vector{0, 20}));
    find.ignoresCase = find.wraps = true;
    EXPECT_EQ(places(find), (std::vector{0, 11, 20, 0}));
    find.isForward = false;
    EXPECT_EQ(places(find), (std::vector{20, 11, 0, 20}));
    EXPECT_FALSE(FindNextMatch(selection, FindRequest(boxes("gamma"))));
    EXPECT_EQ(selection.left(), 20) << "it stays where nothing is found";
}

TEST(FindReplace, ReplacesOnceEvenWhereTheNewTextHoldsThePattern)
{
    struct Case
    {
        char const* content;
        char const* pattern;
        char const* replacement;
        char const* expected;
    };
    constexpr Case cases[] = {
        {"a+b*a+a", "a", "aa", "{aa + {b * aa} + aa}"},
        {"a+b*a", "a", "FractionBox[\"a\", \"2\"]", "{FractionBox{a 2} + {b * FractionBox{a 2}}}"},
        {"x1+x2", "x", "y", "{y1 + y2}"},
        {"RowBox[{\"x\", \"+\", FractionBox[\"x\", SuperscriptBox[\"x\", \"2\"]]}]", "x", "yz",
         "{yz + FractionBox{yz SuperscriptBox{yz 2}}}"},
        {"x+\"x\"", "x", "y", "{y + TextBox{\" y \"}}"},
        {"f[\"x, x\",x]", "x", "yz", "{f [ {TextBox{\" yz , ␣ yz \"} , yz} ]}"},
        {"a+b+a", "+a", "", "{a + b}"},
        {"2*x+x-x", "x", "a+b", "{{2 * {( {a + b} )}} + a + b - {( {a + b} )}}"},
        {"RowBox[{\"2\", \" \", \"x\", \"+\", FractionBox[\"x\", SuperscriptBox[\"x\", \"2\"]]}]", "x", "a+b",
         "{{2 ␣ {( {a + b} )}} + FractionBox{{a + b} SuperscriptBox{{( {a + b} )} 2}}}"},
        {"f[x]+\"x\"+xy", "x", "a+b", "{{f [ {a + b} ]} + TextBox{\" a + b \"} + a + by}"},
    };
    for (Case const& each : cases)
        for (const bool isForward : {true, false})
            for (const int caret : {0, 2, 100}) {
                FormulaEditor editor(boxes(each.content));
                editor.selection().setCaret(caret);
                editor.selection().restructureAndCompute(RetryNearest);
                FindRequest find(boxes(each.pattern), boxes(each.replacement));
                find.wraps = true;
                find.isForward = isForward;
                EXPECT_TRUE(ReplaceMatches(editor.selection(), find, true));
                EXPECT_EQ(test::treeText(*editor.root().content()), each.expected)
                    << each.content << (isForward ? " forward from " : " backward from ") << caret;
            }
}

TEST(FindReplace, AllAtOnceIsOneAfterTheOther)
{
    constexpr char const* replacements[] = {"yz", "FractionBox[\"y\", \"2\"]", "y+z", "-y"};
    for (unsigned seed = 0; seed < 200; ++seed) {
        const std::string formula = test::RandomFormula(seed).make(3);
        FindRequest find(boxes("x"), boxes(replacements[seed % std::size(replacements)]));
        FormulaEditor atOnce(boxes(formula)), oneByOne(boxes(formula));
        const int count = ReplaceMatches(atOnce.selection(), find, true);
        int steps = 0;
        while (ReplaceMatches(oneByOne.selection(), find, false))
            ++steps;
        EXPECT_EQ(count, steps) << formula;
        EXPECT_EQ(FlattenTree(atOnce.root().content()), FlattenTree(oneByOne.root().content())) << formula;
    }
}

}
