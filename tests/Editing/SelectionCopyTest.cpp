#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/Inspection/FormulaSheet.h"
#include "Editing/FormulaEditor.h"
#include "Editing/SelectionQueries.h"
#include "Support/Boxes.h"
#include "TreeText.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

TEST(SelectionCopy, PartsOfStringsWithHiddenQuotesAreStrings)
{
    struct Case
    {
        int left, right;
        std::string_view expected; // with ' for a quote
    };
    constexpr Case cases[] = {{2, 11, "'one two'"}, {4, 7, "'ne '"}, {3, 6, "one"},
                              {0, 2, "x+"},         {0, 3, "x+"},    {0, 5, "x+'on'"}};
    CellStyle* const style = DefaultSheetStyle("Output");
    FormulaEditor editor(ReadFormula(R"(RowBox[{"x", "+", "\"one two\""}])", style), style);
    for (Case const& each : cases) {
        Selection selection(&editor.root(), nullptr);
        selection.setRange(each.left, each.right);
        std::u16string text = FlattenTree(CopySelectedBoxes(selection).get());
        text.pop_back();
        std::ranges::replace(text, InvisibleQuoteCharacter, u'\'');
        EXPECT_EQ(ToUTF8(text), each.expected) << each.left << " to " << each.right;
    }
}

TEST(SelectionCopy, KnowsWhatStandsAroundARange)
{
    // Places: a 0, + 1, the string 2 to 9, + 9, the root 10 to 13.
    FormulaEditor editor(ReadFormula(
        R"(RowBox[{StyleBox[StyleBox["a", FontSize -> 9], "Text"], "+", "\"b + c\"", "+", SqrtBox["d"]}])",
        DefaultSheetStyle("Input")));
    Box& root = editor.root();

    const auto isInText = [&root](int left, int right) {
        Selection selection(&root, nullptr);
        selection.setRange(left, right);
        return selection.isInsideTextBox();
    };
    EXPECT_TRUE(isInText(3, 4));
    EXPECT_TRUE(isInText(3, 6));
    EXPECT_FALSE(isInText(2, 9)) << "the whole string is code";

    const auto isStructure = [](Box const& box) { return box.is(BoxFlag::StructureUnit); };
    EXPECT_FALSE(FindOuterBox(root, 0, 9, isStructure));
    EXPECT_EQ(FindOuterBox(root, 0, 10, isStructure).right, 13) << "touching is enough";
    EXPECT_EQ(EnclosingCellOrGraphics(root, 11, 12).box, &root);
}

TEST(SelectionCopy, TellsPlainTextFromStructure)
{
    struct Case
    {
        std::string_view formula;
        bool isPlain, isPlainWithLargeOperators;
    };
    constexpr Case cases[] = {{"f[a+b]", true, true},
                              {"\u2211x", false, true},
                              {R"(RowBox[{"a", "+", SqrtBox["b"]}])", false, false}};
    for (Case const& each : cases) {
        FormulaEditor editor(ReadFormula(each.formula, DefaultSheetStyle("Input")));
        EXPECT_EQ(IsPlainTextBox(editor.root(), false), each.isPlain) << each.formula;
        EXPECT_EQ(IsPlainTextBox(editor.root(), true), each.isPlainWithLargeOperators) << each.formula;
    }
}

TEST(SelectionCopy, DividesBetweenStructures)
{
    FormulaEditor editor(ReadFormula("a+b\nf[c]", DefaultSheetStyle("Input")));
    Selection selection(&editor.root(), nullptr);
    const auto divided = [&](int left, int right) {
        if (left == right)
            selection.setCaret(left);
        else
            selection.setRange(left, right);
        const DividedBoxes parts = DivideAtSelection(selection);
        const auto content = [](BoxSlot const& part) {
            return part ? test::treeText(*BoxShownContent(part.get())) : "nothing";
        };
        return content(parts.before) + " | " + content(parts.selected) + " | " + content(parts.after);
    };
    EXPECT_EQ(divided(0, 0), "nothing | nothing | {{a + b} ↵ {f [ c ]}}");
    EXPECT_EQ(divided(3, 3), "{a + b} | nothing | {f [ c ]}") << "the line break goes";
    EXPECT_EQ(divided(4, 4), "{a + b} | nothing | {f [ c ]}");
    EXPECT_EQ(divided(1, 3), "a | {+ b} | {f [ c ]}");
    constexpr struct
    {
        char const* formula;
        int place;
    } cases[] = {{R"(FractionBox["a", "b"])", 1},
                 {R"(TagBox[RowBox[{"a", "+", "b"}], Foo])", 2},
                 {R"(RowBox[{"a", "+", FooBox["lost"], "+", "b"}])", 3}};
    for (auto const& [formula, place] : cases) {
        editor.setContent(ReadFormula(formula, DefaultSheetStyle("Input")));
        selection.reset(&editor.root(), nullptr);
        const std::string parts = divided(place, place);
        EXPECT_TRUE(parts == "nothing | nothing | nothing" || parts.find("Foo") != parts.npos)
            << formula << ": " << parts;
    }
}

}
