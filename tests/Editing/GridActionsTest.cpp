// The commands for grids, as somebody who writes a formula gives them.
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxTree.h"
#include "Boxes/Inspection/BoxCheck.h"
#include "Editing/EditingActions.h"
#include "Editing/FormulaEditor.h"
#include "Expressions/WriteExpr.h"
#include "Options/CommandNumbers.h"

#include <gtest/gtest.h>

namespace {

struct Outcome
{
    std::string boxes;
    int left, right;

    friend bool operator==(Outcome const&, Outcome const&) = default;
    friend std::ostream& operator<<(std::ostream& stream, Outcome const& outcome)
    {
        return stream << outcome.boxes << " " << outcome.left << "-" << outcome.right;
    }
};

Outcome after(std::u16string_view formula, int left, int right, EditingAction action)
{
    FormulaEditor editor(ParseBoxText(formula));
    Selection& selection = editor.selection();
    if (left == right)
        selection.setCaret(left);
    else
        selection.setRange(left, right);
    selection.restructureAndCompute(RetryNearest);
    action(selection, 1);
    EXPECT_EQ(CheckBoxTree(editor.root(), BoxState::LaidOut), "");
    std::string text = ExprToString(ExpressionFromBox(*BoxShownContent(&editor.root())).get());
    std::erase(text, '"');
    for (std::size_t at; (at = text.find("\\[Placeholder]")) != text.npos;)
        text.replace(at, 14, "#");
    return {text, selection.left(), selection.last()};
}

TEST(GridActions, AddRowsAndColumns)
{
    constexpr char16_t grid[] = uR"(GridBox[{{"a", "b"}, {"c", "d"}}])";
    EXPECT_EQ(after(grid, 2, 2, NewRow), (Outcome{"GridBox[{{a, b}, {#, #}, {c, d}}]", 5, 6}));
    EXPECT_EQ(after(grid, 1, 1, NewRow), (Outcome{"GridBox[{{#, #}, {a, b}, {c, d}}]", 1, 2}));
    EXPECT_EQ(after(grid, 2, 2, NewColumn), (Outcome{"GridBox[{{a, #, b}, {c, #, d}}]", 3, 4}));
    EXPECT_EQ(after(grid, 9, 9, NewColumn), (Outcome{"GridBox[{{a, b, #}, {c, d, #}}]", 11, 12}));
    // Outside of a grid they begin one.
    EXPECT_EQ(after(u"\"a\"", 1, 1, NewRow), (Outcome{"GridBox[{{a}, {#}}]", 3, 4}));
    EXPECT_EQ(after(uR"(FractionBox["a", "b"])", 5, 5, NewRow),
              (Outcome{"GridBox[{{FractionBox[a, b]}, {#}}]", 7, 8}));
    EXPECT_EQ(after(u"\"a\"", 0, 1, NewColumn), (Outcome{"GridBox[{{a, #}}]", 3, 4}));
}

TEST(GridActions, GoFromSideToSideOfEquations)
{
    constexpr char16_t equations[] = uR"(GridBox[{{"a", "=", "b"}, {"c", "=", "d"}, {" ", "=", "e"}}])";
    constexpr std::pair<int, int> stops[] = {{1, 5}, {5, 7}, {7, 11}, {11, 17}};
    for (auto const& [from, to] : stops) {
        EXPECT_EQ(after(equations, from, from + 1, FindEditingAction(CommandOrOption::Tab)).left, to);
        EXPECT_EQ(
            after(equations, to, to + 1, FindEditingAction(CommandOrOption::MovePreviousPlaceHolder)).left,
            from);
    }
}

TEST(GridActions, MergeAndSplitItems)
{
    constexpr char16_t grid[] = uR"(GridBox[{{"a", "b", "x"}, {"#", "c", "y"}}])";
    EXPECT_EQ(after(grid, 1, 4, MakeSelectionSpanning).boxes,
              "GridBox[{{RowBox[{a,  , b}], \\[LeftSpanMarker], x}, {#, c, y}}]");
    EXPECT_EQ(after(uR"(GridBox[{{"a", "\[LeftSpanMarker]"}, {"c", "d"}}])", 2, 2, MakeSelectionNotSpan),
              (Outcome{"GridBox[{{a, #}, {c, d}}]", 1, 2}));
    EXPECT_EQ(after(grid, 1, 2, MakeSelectionSpanning).boxes, "GridBox[{{a, b, x}, {#, c, y}}]");
}

}
