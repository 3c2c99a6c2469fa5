#include "Boxes/Inspection/FormulaSheet.h"
#include "EditingScript.h"
#include "Platform/MacEvent.h"
#include "Support/Boxes.h"

#include <gtest/gtest.h>

namespace {

constexpr StepPlace inCharacter(double place)
{
    return {place, 0, true};
}

TEST(MouseSelection, RedrawsOnlyWhatADragAdds)
{
    FormulaEditor editor(ReadFormula("alpha+beta+gamma", DefaultSheetStyle("Input")));
    const auto send = [&](EventKind kind, double place) {
        MacEvent event(kind);
        event.clickCount = 1;
        event.location = FormulaPlayer(editor).pointAt(inCharacter(place));
        editor.handleEvent(event);
    };
    send(EventKind::MouseDown, 0.2);
    send(EventKind::MouseDragged, 7.8);
    const FixCoord before = editor.selection().screenBounds().right;
    editor.takeChangedArea();
    send(EventKind::MouseDragged, 8.8);
    const NRect changed = editor.takeChangedArea();
    EXPECT_GE(changed.left, before - 2 * FixCoordsPerPoint);
    EXPECT_GE(changed.right, editor.selection().screenBounds().right);
    send(EventKind::MouseDragged, 8.81);
    EXPECT_EQ(editor.takeChangedArea(), EmptyRect) << "nothing else is selected";
}

TEST(MouseSelection, FindsTheBoxUnderAPoint)
{
    FormulaEditor editor(
        ReadFormula(R"(RowBox[{"alpha", "+", FractionBox["b", "c"]}])", DefaultSheetStyle("Input")));
    const std::pair<StepPlace, char const*> cases[] = {
        {inCharacter(0.1), "alpha"}, {inCharacter(4.9), "alpha"}, {inCharacter(5.4), "+"},
        {inCharacter(5.6), "+"},     {inCharacter(7.3), "b"},     {inCharacter(9.7), "c"},
        {{300, 5}, "nothing"}};
    for (auto const& [place, expected] : cases) {
        Box const* const box = SelectionFromPoint(editor.selection(), FormulaPlayer(editor).pointAt(place));
        EXPECT_EQ(box ? test::treeText(*box) : "nothing", expected) << place.x;
        EXPECT_EQ(editor.selection().isRange(), box != nullptr) << place.x;
    }
}

TEST(MouseSelection, ShowsTheCaretWhereverItGoes)
{
    FormulaEditor editor(ReadFormula("alpha+beta", DefaultSheetStyle("Input")));
    FormulaPlayer player(editor);
    for (char const* const step : {"Right", "End", "@:2.2*2", "@:1.2", "Left", "@:1.2-4.8", "Right"}) {
        player.play(step);
        EXPECT_TRUE(editor.selection().highlightShown) << step;
        EXPECT_TRUE(editor.selection().isRange() || editor.selection().caretShown) << step;
    }
}

}
