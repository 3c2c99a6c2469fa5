// Deletes from any place within a structure to the end of the line.
#include "Boxes/Inspection/BoxCheck.h"
#include "Editing/FormulaEditor.h"
#include "Editing/ReplaceSelection.h"
#include "EditingScript.h"
#include "Support/Boxes.h"
#include "Support/FailedAssertions.h"

#include <gtest/gtest.h>

namespace {

class RangeCutTest : public testing::TestWithParam<char const*>
{
protected:
    static void SetUpTestSuite() { test::gatherFailedAssertions(); }
    static void TearDownTestSuite() { SetAssertionReporter(nullptr); }
};

TEST_P(RangeCutTest, LeavesSoundBoxes)
{
    int length = 1;
    for (int left = 0; left < length; ++left) {
        FormulaEditor editor(ReadFormula(GetParam(), DefaultSheetStyle("Input")));
        const std::string before = test::editorText(editor);
        length = editor.root().characterCount;
        Selection selection(&editor.root(), nullptr);
        selection.setRange(left, length);
        ReplaceSelection(selection, nullptr);
        EXPECT_EQ(CheckBoxTree(editor.root()) + test::takeFailedAssertions(), "")
            << "from " << left << " in " << before;
    }
}

INSTANTIATE_TEST_SUITE_P(
    Editing, RangeCutTest,
    testing::Values(
        R"(RowBox[{"a", "+", ItemBox[RowBox[{"b", "+", FractionBox["1", "2"]}]], "+", "c"}])",
        R"(RowBox[{StyleBox[SuperscriptBox[RowBox[{"b", "+", "d"}], "2"], FontSize -> 20], "+", "c"}])",
        R"(RowBox[{AdjustmentBox[RowBox[{"b", FractionBox["1", "2"]}], BoxBaselineShift -> 1], "+", "c"}])"));

}
