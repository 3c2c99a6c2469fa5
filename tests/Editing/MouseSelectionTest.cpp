#include "Boxes/Inspection/FormulaSheet.h"
#include "EditingScript.h"
#include "Support/Boxes.h"

#include <gtest/gtest.h>

namespace {

TEST(MouseSelection, RedrawsOnlyWhatADragAdds)
{
    test::loadBoxes();
    FormulaEditor editor(ReadFormula("alpha+beta+gamma", DefaultSheetStyle("Input")));
    test::EditingScript script(editor);
    const auto send = [&](EventKind kind, char const* place) {
        MacEvent event(kind);
        event.clickCount = 1;
        event.location = script.pointOf(place);
        editor.handleEvent(event);
    };
    send(EventKind::MouseDown, "0.2");
    send(EventKind::MouseDragged, "7.8");
    const FixCoord before = editor.selection().screenBounds().right;
    editor.takeChangedArea();
    send(EventKind::MouseDragged, "8.8");
    const NRect changed = editor.takeChangedArea();
    EXPECT_GE(changed.left, before - 2 * FixCoordsPerPoint);
    EXPECT_GE(changed.right, editor.selection().screenBounds().right);
    send(EventKind::MouseDragged, "8.81");
    EXPECT_EQ(editor.takeChangedArea(), EmptyRect) << "nothing else is selected";
}

TEST(MouseSelection, FindsTheBoxUnderAPoint)
{
    test::loadBoxes();
    FormulaEditor editor(
        ReadFormula(R"(RowBox[{"alpha", "+", FractionBox["b", "c"]}])", DefaultSheetStyle("Input")));
    const std::pair<char const*, char const*> cases[] = {{"0.1", "alpha"},    {"4.9", "alpha"}, {"5.4", "+"},
                                                         {"5.6", "+"},        {"7.3", "b"},     {"9.7", "c"},
                                                         {"300,5", "nothing"}};
    for (auto const& [place, expected] : cases) {
        Box const* const box =
            SelectionFromPoint(editor.selection(), test::EditingScript(editor).pointOf(place));
        EXPECT_EQ(box ? test::treeText(*box) : "nothing", expected) << place;
        EXPECT_EQ(editor.selection().isRange(), box != nullptr) << place;
    }
}

TEST(MouseSelection, ShowsTheCaretWhereverItGoes)
{
    test::loadBoxes();
    FormulaEditor editor(ReadFormula("alpha+beta", DefaultSheetStyle("Input")));
    test::EditingScript script(editor);
    for (char const* const step :
         {"Right", "End", "click:2.2*2", "click:1.2", "Left", "drag:1.2-4.8", "Right"}) {
        script.run(step);
        EXPECT_TRUE(editor.selection().highlightShown) << step;
        EXPECT_TRUE(editor.selection().isRange() || editor.selection().caretShown) << step;
    }
}

}
