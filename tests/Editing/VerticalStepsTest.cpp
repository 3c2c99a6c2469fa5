// Up and Down lead from everywhere in a formula of several lines to its first and its last one.
#include "Boxes/Inspection/FormulaSheet.h"
#include "Editing/FormulaEditor.h"
#include "Editing/SelectionQueries.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Options/CommandNumbers.h"
#include "RandomScript.h"
#include "Support/Boxes.h"

#include <gtest/gtest.h>

namespace {

std::string threeLines(unsigned seed)
{
    std::string lines;
    for (unsigned i = 0; i < 3; ++i)
        lines += (i ? R"(, "\n", RowBox[{)" : "RowBox[{") +
                 test::RandomFormula(seed * 3 + i).make(int(seed % 3)) + "}]";
    return "RowBox[{" + lines + "}]";
}

// Where the caret stops.
int endOfWay(FormulaEditor& editor, int start, CommandOrOption step)
{
    constexpr int mostSteps = 60;
    Selection& selection = editor.selection();
    selection.setCaret(start);
    selection.sideOfLine = Selection::NoLineSide;
    selection.goalX = -1;
    selection.restructureAndCompute(RetryNearest);
    for (int i = 0, before = -1; i < mostSteps && selection.left() != before; ++i) {
        before = selection.left();
        editor.doCommand(step);
    }
    return selection.left();
}

TEST(VerticalSteps, ArriveFromEverywhere)
{
    constexpr int narrow = 120, wide = 600;
    for (const unsigned seed : {0, 1, 2, 3, 47, 53, 97, 119, 205, 239}) {
        FormulaEditor editor(ReadFormula(threeLines(seed), DefaultSheetStyle("Input")), nullptr,
                             PointsToFixCoord(seed % 2 ? narrow : wide));
        const int length = editor.root().characterCount;
        for (int start = 0; start <= length; ++start) {
            const int top = endOfWay(editor, start, CommandOrOption::MovePreviousLine);
            const int bottom = endOfWay(editor, start, CommandOrOption::MoveNextLine);
            const auto lines = static_cast<LineWrapBox const*>(editor.root().child(0))->lines();
            ASSERT_LE(top, lines.front().characterCount) << "up from " << start << " in formula " << seed;
            ASSERT_GE(bottom, length - lines.back().characterCount)
                << "down from " << start << " in formula " << seed;
        }
    }
}

TEST(VerticalSteps, TakeEachLineOfAWideFraction)
{
    constexpr std::string_view sum =
        R"(RowBox[{"alpha", "+", "beta", "+", "gamma", "+", "delta", "+", "zeta"}])";
    FormulaEditor editor(ReadFormula("FractionBox[" + std::string(sum) + ", " + std::string(sum) + "]",
                                     DefaultSheetStyle("Input")),
                         nullptr, PointsToFixCoord(100));
    const auto lines = static_cast<LineWrapBox const*>(editor.root().child(0))->lines();
    ASSERT_GT(lines.size(), 4u);
    for (const CommandOrOption step : {CommandOrOption::MovePreviousLine, CommandOrOption::MoveNextLine}) {
        const bool isDown = step == CommandOrOption::MoveNextLine;
        Selection& selection = editor.selection();
        selection.setCaret(isDown ? 1 : editor.root().characterCount - 1);
        selection.goalX = -1;
        selection.restructureAndCompute(RetryNearest);
        for (std::size_t i = 1; i < lines.size(); ++i) {
            const FixCoord before = selection.caretPoint.y;
            editor.doCommand(step);
            const FixCoord way = std::abs(selection.caretPoint.y - before);
            EXPECT_GT(way, 0) << i;
            EXPECT_LT(way, 2 * lines[1].advance) << i;
        }
    }
}

}
