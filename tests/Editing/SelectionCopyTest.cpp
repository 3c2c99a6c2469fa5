#include "Boxes/BoxTree.h"
#include "Boxes/Inspection/FormulaSheet.h"
#include "Boxes/Traversal.h"
#include "Editing/FormulaEditor.h"
#include "Editing/SelectionQueries.h"
#include "Support/Boxes.h"
#include "TreeText.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

class SelectionCopy : public testing::Test
{
protected:
    static void SetUpTestSuite() { test::loadBoxes(); }
};

TEST_F(SelectionCopy, PartsOfStringsWithHiddenQuotesAreStrings)
{
    struct Case
    {
        int left, right;
        std::string_view expected; // with ' for a quote
    };
    constexpr Case cases[] = {{2, 11, "'one two'"}, {4, 7, "'ne '"}, {3, 6, "one"},
                              {0, 2, "x+"},         {0, 3, "x+"},    {0, 5, "x+'on'"}};
    sCellStyle* const style = DefaultSheetStyle("Output");
    FormulaEditor editor(ReadFormula(R"(RowBox[{"x", "+", "\"one two\""}])", style), style);
    for (Case const& each : cases) {
        Selection selection(&editor.root(), nullptr);
        selection.setRange(each.left, each.right);
        std::u16string text = FlattenTree(SelectionToBoxCopy(selection).get());
        text.pop_back();
        std::ranges::replace(text, InvisibleQuoteCharacter, u'\'');
        EXPECT_EQ(ToUTF8(text), each.expected) << each.left << " to " << each.right;
    }
}

TEST_F(SelectionCopy, DividesBetweenStructures)
{
    FormulaEditor editor(ReadFormula("a+b\nf[c]", DefaultSheetStyle("Input")));
    Selection selection(&editor.root(), nullptr);
    const auto divided = [&](int left, int right) {
        if (left == right)
            selection.setCursor(left);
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
    editor.setContent(ReadFormula("FractionBox[\"a\", \"b\"]", DefaultSheetStyle("Input")));
    selection.reset(&editor.root(), nullptr);
    EXPECT_EQ(divided(1, 1), "nothing | nothing | nothing") << "not inside a structure";
}

}
