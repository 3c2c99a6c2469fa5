#include "Boxes/Inspection/FormulaSheet.h"
#include "EditingScript.h"
#include "Platform/DesktopEvent.h"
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
        DesktopEvent event(kind);
        event.clickCount = 1;
        event.location = FormulaPlayer(editor).pointAt(inCharacter(place));
        editor.handleEvent(event);
    };
    send(EventKind::MouseDown, 0.2);
    send(EventKind::MouseDragged, 7.8);
    const FixCoord before = editor.selection().screenBounds().right;
    editor.takeChangedArea();
    send(EventKind::MouseDragged, 8.8);
    const Rect changed = editor.takeChangedArea();
    EXPECT_GE(changed.left, before - 2 * FixCoordsPerPoint);
    EXPECT_GE(changed.right, editor.selection().screenBounds().right);
    send(EventKind::MouseDragged, 8.81);
    EXPECT_EQ(editor.takeChangedArea(), EmptyRect) << "nothing else is selected";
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
