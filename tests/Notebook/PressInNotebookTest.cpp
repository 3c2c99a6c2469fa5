// Clicks and drags in notebooks, and how they scroll meanwhile.
#include "Notebook/Input/NotebookClicks.h"

#include "Cells/InlinePlacement.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Typeset/ControlClicks.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Input/AutoScroll.h"
#include "Notebook/StyleCommands.h"
#include "Notebook/View/CellBrackets.h"
#include "Notebook/View/GroupOpeners.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CommandNumbers.h"
#include "Platform/DesktopEvent.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>

namespace {

constexpr FixCoord OnePoint = FixCoordsPerPoint;

// A place in the bracket of the cell's group so many levels out.
Point bracketPoint(Cell const& cell, int level)
{
    for (FixCoord x = CellBounds(cell).right; x > 0; x -= OnePoint)
        if (BracketLevelAt(cell, x) == level)
            return {x, CellBounds(cell).bottom / 2};
    ADD_FAILURE() << "no bracket at level " << level;
    return {};
}

std::string selected(Notebook const& notebook)
{
    std::string text;
    for (Cell const& cell : notebook.cells)
        text += cell.selectionLevel >= 0 ? '#' : '.';
    NotebookSelection const& selection = notebook.selection;
    if (selection.isGap())
        text += (selection.cellPart == NotebookSelection::AboveCell ? " above " : " below ") +
                std::to_string(notebook.cells.indexOf(*selection.anchorCell));
    else if (selection.type == NotebookSelection::Content)
        text += " in " + std::to_string(notebook.cells.indexOf(*selection.anchorCell));
    return text;
}

class NoteClickTest : public testing::Test
{
protected:
    std::string press(int cell, Point point, unsigned modifiers = 0, int clickCount = 1)
    {
        drag = PressInNotebook(*notebook, {notebook->cells.at(cell), point, clickCount, modifiers});
        window->view().update();
        return selected(*notebook);
    }
    std::string pressBracket(int cell, int level, unsigned modifiers = 0, int clickCount = 1)
    {
        return press(cell, bracketPoint(*notebook->cells.at(cell), level), modifiers, clickCount);
    }
    std::string dragToBracket(int cell, int level)
    {
        const Point place = window->view().placeOf(*notebook->cells.at(cell));
        const Point point = bracketPoint(*notebook->cells.at(cell), level);
        drag->dragTo(window->view(), {place.x + point.x, place.y + point.y});
        return selected(*notebook);
    }

    // Cells 1 to 3 are a group, and 0 to 4 with it.
    LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell["Title", "Title"], Cell["One", "Section"], Cell["a", "Text"], Cell["b", "Text"],
           Cell["Two", "Section"])");
    CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    std::unique_ptr<NotebookPress> drag;
};

}

TEST_F(NoteClickTest, SelectsWhatIsUnderTheMouse)
{
    window->view().update();
    const Rect content = notebook->cells.at(2)->frame.content;
    EXPECT_EQ(press(2, {content.left + OnePoint, content.top + OnePoint}), "..... in 2");
    EXPECT_EQ(press(2, {content.left, 0}), "..... above 2");
    EXPECT_EQ(press(4, {content.left, CellBounds(*notebook->cells.at(4)).bottom - 1}), "..... below 4");
    EXPECT_EQ(pressBracket(2, 0), "..#..");
    EXPECT_EQ(pressBracket(2, 1), ".###.");
    EXPECT_EQ(pressBracket(2, 2), "#####");
}

TEST_F(NoteClickTest, ExtendsAndAddsWithKeys)
{
    window->view().update();
    pressBracket(3, 0);
    EXPECT_EQ(pressBracket(1, 0, ShiftKey), ".###.") << "upwards";
    pressBracket(2, 0);
    EXPECT_EQ(pressBracket(4, 0, ShiftKey), "..###");
    EXPECT_EQ(pressBracket(3, 0, CtrlKey), "..#.#") << "one less";
    EXPECT_EQ(pressBracket(0, 0, CtrlKey), "#.#.#") << "one more";
    EXPECT_EQ(pressBracket(2, 0, AltKey), "..##.") << "all texts";
    EXPECT_EQ(pressBracket(4, 0, AltKey | ShiftKey), ".####") << "and the sections";
}

TEST_F(NoteClickTest, DragsSelectionsOutAndBack)
{
    window->view().update();
    pressBracket(2, 0);
    EXPECT_EQ(dragToBracket(4, 0), "..###");
    EXPECT_EQ(dragToBracket(3, 0), "..##.");
    EXPECT_EQ(dragToBracket(1, 0), ".##..") << "beyond where it began";
    EXPECT_EQ(dragToBracket(2, 0), "..#..");

    press(2, {notebook->cells.at(2)->frame.content.left, 0});
    EXPECT_EQ(dragToBracket(3, 0), "..##.") << "from a gap";
    EXPECT_EQ(dragToBracket(1, 0), ".#...");

    SetCellGroupOpen(*notebook->cells.at(1), false);
    window->view().update();
    pressBracket(0, 0);
    EXPECT_EQ(dragToBracket(1, 0), "####.") << "with what is hidden";
    pressBracket(1, 0);
    EXPECT_EQ(dragToBracket(4, 0), ".####");
}

TEST_F(NoteClickTest, OpensAndClosesGroupsByTwoClicks)
{
    window->view().update();
    pressBracket(2, 1);
    pressBracket(2, 1, 0, 2);
    EXPECT_TRUE(notebook->cells.at(2)->isHidden);
    EXPECT_EQ(
        press(1, {notebook->cells.at(1)->frame.content.left, CellBounds(*notebook->cells.at(1)).bottom - 1}),
        "..... above 4")
        << "behind what is hidden";
    pressBracket(1, 1, 0, 2);
    EXPECT_FALSE(notebook->cells.at(2)->isHidden);
    // All of the group is selected now, which is another bracket.
    pressBracket(3, 0);
    pressBracket(3, 0, 0, 2);
    EXPECT_TRUE(notebook->cells.at(2)->isHidden);
    EXPECT_FALSE(notebook->cells.at(3)->isHidden);
}

// Else the next key would take them all.
TEST_F(NoteClickTest, TakesOneOfSeveralThatWereSelected)
{
    window->view().update();
    pressBracket(2, 2);
    EXPECT_EQ(pressBracket(2, 0), "..#..");
    pressBracket(2, 0);
    pressBracket(3, 0, ShiftKey);
    EXPECT_EQ(pressBracket(3, 0), "...#.");
    pressBracket(3, 0, 0, 2);
    EXPECT_TRUE(notebook->cells.at(1)->isHidden);
    EXPECT_FALSE(notebook->cells.at(2)->isHidden) << "both were selected before the two clicks";
    EXPECT_FALSE(notebook->cells.at(3)->isHidden);
}

// As an exercise with its parts, whose solution goes.
TEST_F(NoteClickTest, HidesTheRestOfAGroupWhoseHeadingIsSelectedWithOthers)
{
    window->view().update();
    pressBracket(1, 0);
    pressBracket(2, 0, ShiftKey);
    pressBracket(2, 0);
    pressBracket(2, 0, 0, 2);
    std::string shown;
    for (Cell const& cell : notebook->cells)
        shown += cell.isHidden ? '.' : '#';
    EXPECT_EQ(shown, "###.#");
}

TEST_F(NoteClickTest, OpensGroupsWhenTheOpenerIsReleased)
{
    Cell& head = *notebook->cells.at(1);
    SelectBracket(*notebook, head);
    SetOptionInScope(*notebook, OptionScope::SelectionCell, CommandOrOption::ShowGroupOpener,
                     ParseStringToExpr("True").get());
    window->view().update();
    const Rect opener = head.frame.opener;
    const Point inside = {opener.left + OnePoint, opener.top + OnePoint};
    const auto releaseAt = [&](Point point) {
        press(1, inside);
        const Point place = window->view().placeOf(head);
        drag->release(window->view(), {place.x + point.x, place.y + point.y});
        return CellGroupState(head) == GroupState::Open;
    };
    EXPECT_TRUE(releaseAt({opener.right + 10 * OnePoint, opener.top})) << "beside it nothing happens";
    EXPECT_FALSE(releaseAt(inside));
    EXPECT_TRUE(releaseAt(inside));
}

TEST_F(NoteClickTest, KeepsToContentsInFinishedNotebooks)
{
    window->view().update();
    SetOptionInScope(*notebook, OptionScope::NotebookDefault, CommandOrOption::Deployed,
                     ParseStringToExpr("True").get());
    const std::string before = selected(*notebook);
    EXPECT_EQ(pressBracket(2, 0), before);
    EXPECT_EQ(pressBracket(2, 1, CtrlKey), before);
}

TEST(PressInNotebook, WorksControlsInTheLabelsOfAFrame)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell["text", "Text", CellFrameLabels->{{None, Cell[BoxData[CheckboxBox[False]]]}, {None, None}}])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    NotebookView& view = window->view();
    view.update();
    Cell& cell = *notebook->cells.first();
    const Rect label = cell.attached->rects[AttachedCells::RightLabel];
    const Point middle = {(label.left + label.right) / 2, (label.top + label.bottom) / 2};
    ASSERT_TRUE(FindControlAt(cell, middle));
    const Point corner = view.placeOf(cell);
    const std::unique_ptr<NotebookPress> press = PressInNotebook(*notebook, {&cell, middle, 1, 0});
    ASSERT_TRUE(press);
    press->release(view, {corner.x + middle.x, corner.y + middle.y});
    EXPECT_NE(WriteCellText(*cell.attached->cells[AttachedCells::RightLabel]).find("CheckboxBox[True"),
              std::string::npos);
}

TEST(AutoScroll, GoesFasterFurtherOutAndLater)
{
    const Rect inner = {0, 0, 800 * OnePoint, 600 * OnePoint};
    const auto way = [&](Point mouse, AutoScrollSpeed const& speed, double from, double until) {
        AutoScroll scroll(speed);
        FixCoord sum = 0;
        for (double time = 0; time < until; time += 0.05)
            if (const Point step = scroll.stepFor(mouse, inner, time); time >= from)
                sum += step.x + step.y;
        return sum / OnePoint;
    };
    const Point below = {100, 608 * OnePoint}, above = {100, -8 * OnePoint};
    EXPECT_EQ(way({100, 100}, {}, 0, 5), 0) << "inside";
    const FixCoord late = way(below, {}, 9, 10);
    EXPECT_NEAR(late, 60, 4) << "a tenth of the height in a second";
    EXPECT_LT(way(below, {}, 0, 1), late);
    EXPECT_EQ(way(above, {}, 9, 10), -late) << "up as fast as down";
    EXPECT_LT(way({100, 600 * OnePoint + 4}, {}, 9, 10), late);

    AutoScroll scroll{{}};
    EXPECT_EQ(scroll.stepFor(below, inner, 0).y, 0) << "nothing at first";
    scroll.stepFor(below, inner, 10);
    EXPECT_LE(scroll.stepFor(below, inner, 1000).y, 24 * OnePoint) << "a pause makes no leap";
    AutoScroll wild{{1e9, 1e300, 1e-300, 1e300}};
    wild.stepFor(below, inner, 0);
    EXPECT_LE(wild.stepFor(below, inner, 1e9).y, inner.height());
}

TEST_F(NoteClickTest, SelectsFormulasInTextsFromInsideOut)
{
    notebook = test::makeNotebook(
        R"(Cell[TextData[{"Text ", Cell[BoxData[FractionBox["x", "y"]]], " and more"}], "Text"])");
    window = CountedRef<NotebookWindow>::make(*notebook);
    window->view().update();
    Cell& text = *notebook->cells.at(0);
    Point point = {0, CellBounds(text).bottom / 2};
    while (&InnermostCellAt(text, point) == &text && point.x < CellBounds(text).right)
        point.x += OnePoint;
    press(0, point);
    ASSERT_TRUE(notebook->selection.anchorCell->isInline());

    const FixCoord height = text.measures.height;
    test::runNotebookSteps(*notebook, "!ExpandSelection*2 \"z\"");
    window->view().update();
    EXPECT_LT(text.measures.height, height);
    test::runNotebookSteps(*notebook, "!Undo");
    window->view().update();
    EXPECT_EQ(text.measures.height, height);

    press(0, point);
    const Point place = window->view().placeOf(text);
    drag->dragTo(window->view(), {place.x + point.x + 60 * OnePoint, place.y + point.y});
    EXPECT_EQ(notebook->selection.anchorCell, &text) << "with the formula as a whole";
}
