// Edits at random places of formulas: the boxes stay in order, and stand where a layout of the whole would
// put them.
#include "Boxes/BoxDataBox.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/BoxCheck.h"
#include "Boxes/Inspection/BoxDump.h"
#include "Editing/EditReport.h"
#include "Editing/Selection.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Support/BoxText.h"
#include "Support/FailedAssertions.h"
#include "Synaptor/LinkText.h"

#include <gtest/gtest.h>

#include <random>

namespace {

void layOut(BoxSlot& root, CellStyle* style)
{
    FormatPass info;
    info.setFormatWidth(PointsToFixCoord(150));
    root->format(root, style, 0, &info);
}

class TypingTest : public testing::TestWithParam<char const*>
{
protected:
    static void SetUpTestSuite() { test::gatherFailedAssertions(); }
    static void TearDownTestSuite() { SetAssertionReporter(nullptr); }
};

TEST_P(TypingTest, LeavesWhatAFreshLayoutGives)
{
    CellStyle* const style = DefaultSheetStyle();
    std::mt19937 random{3};
    BoxSlot root = MakeBoxDataBox(test::boxFromText(GetParam()));
    layOut(root, style);
    for (int edit = 0; edit < 200; ++edit) {
        const std::string before = test::expressionText(*root);
        const int start = int(random() % unsigned(root->characterCount + 1));
        const int end = std::min(start + (random() % 3 == 0 ? int(random() % 4) : 0), root->characterCount);
        // A selection takes in whole structures.
        Selection selection(root.get(), nullptr);
        selection.setRange(start, end);
        selection.restructureAndCompute(RetryNearest);
        const int left = selection.left(), right = selection.right();
        constexpr char16_t typed[] = u"ax2+-()[]{},; =/^\"\n";
        const std::u16string_view text(typed + random() % 19, left < right ? 0 : 1);
        BoxSlot replacement = text.empty() ? nullptr : TokenizeAndCreate(text, style);
        const std::string action =
            std::to_string(left) + "-" + std::to_string(right) + " " + EncodeLinkText(text) + " in " + before;
        EditReport update({}, nullptr);
        CharacterRange selected;
        ASSERT_TRUE(root->replace(root, left, right, replacement, selected, &update)) << action;
        ASSERT_EQ(test::takeFailedAssertions() + CheckBoxTree(*root), "") << action;
        ASSERT_TRUE(selected.start >= 0 && selected.end() <= root->characterCount)
            << selected.start << ' ' << selected.length << " after " << action;
        const std::string incremental = DumpBoxTree(*root);
        root->setNeedsFormatRecursive();
        layOut(root, style);
        ASSERT_EQ(incremental, DumpBoxTree(*root)) << "edit " << edit << ": " << action;
    }
}

INSTANTIATE_TEST_SUITE_P(
    Boxes, TypingTest,
    testing::Values(R"(RowBox[{"a", "+", "b"}])", R"(RowBox[{FractionBox["a", SqrtBox["x"]], "+", "1"}])",
                    R"-(RowBox[{RowBox[{"f", "[", RowBox[{"x", ",", "y"}], "]"}], "=",
                                             SuperscriptBox["x", RowBox[{"n", "-", "1"}]]}])-",
                    R"(StyleBox[RowBox[{"a", "+", SuperscriptBox["b", "2"]}], FontSize -> 20])",
                    R"(RowBox[{FrameBox["ab"], "+", RotationBox["c", BoxRotation -> 1]}])",
                    R"(RowBox[{FrameBox[""], "+", GridBox[{{ItemBox["b"], "c"}}]}])",
                    R"(RowBox[{FrameBox[""], "+", ItemBox["b"], "+", ButtonBox["b"]}])",
                    R"(RowBox[{PaneBox["ab", ImageSize -> {50, 20}], "-",
                                             PaneBox["abc", ImageSize -> {20, 20}, ImageSizeAction -> "ShrinkToFit"]}])",
                    R"(RowBox[{TagBox[RowBox[{"a", "b"}], t, AutoDelete -> True], "+", TagBox["c", u]}])",
                    R"(FormBox[RowBox[{InterpretationBox["d", e], "+", "f"}], TraditionalForm])",
                    R"-(RowBox[{"x", TemplateBox[{"a", "b"}, "t",
                                             Wrapper -> (RowBox[{"(", FractionBox[#, #2], ")", #}]&)]}])-"));
}
