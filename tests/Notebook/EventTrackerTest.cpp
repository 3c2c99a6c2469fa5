// Who steers something in a notebook by keys and clicks: an animation, a polygon that grows from click to
// click.
#include "Platform/EventTracker.h"

#include "Drawing/BackEnds/MeasuringGraphics.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Input/PointerPlace.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CommandNumbers.h"
#include "Platform/MousePress.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>

namespace {

class NotingTracker final : public EventTracker
{
public:
    NotingTracker(Cell& cell, std::string& log)
        : EventTracker(cell.notebook().window(), cell.notebook(), cell), log(log)
    {}

    bool trackKeyDown(DesktopWindow*, DesktopEvent const&, CommandRecord const& record) override
    {
        log += std::string(CommandName(record.command)) + ' ';
        return record.command != CommandOrOption::MoveNext;
    }
    bool trackMouseDown(DesktopWindow*, DesktopEvent const* event) override
    {
        const PointerPlace place(*event);
        log += place.cell.get() == cell.get() ? "press " : "press elsewhere ";
        return true;
    }
    void trackDraw(DesktopWindow*, Graphics&) override { log += "draw "; }

private:
    void letGo() override { log += "end "; }

    std::string& log;
};

class EventTrackerTest : public testing::Test
{
protected:
    ~EventTrackerTest() override
    {
        if (tracker)
            tracker->dispose();
    }
    std::string take() { return std::exchange(log, {}); }
    void key(char const* name)
    {
        DesktopEvent event = KeyPress(name);
        window->view().handleEvent(event);
    }
    void press(Cell const& cell)
    {
        NotebookView& view = window->view();
        const Point corner = view.placeOf(cell);
        DesktopEvent event(EventKind::MouseDown);
        event.button = MouseButton::Primary;
        event.window = window.get();
        event.view = &view;
        event.location = view.convertPoint({corner.x + 1600, corner.y + 160}, nullptr);
        view.handleEvent(event);
    }

    LiveOwner<Notebook> const notebook = test::makeNotebook(R"(Cell["One", "Text"], Cell["Two", "Text"])");
    CountedRef<NotebookWindow> const window = CountedRef<NotebookWindow>::make(*notebook);
    Cell &first = *notebook->cells.first(), &last = *notebook->cells.last();
    std::string log;
    LiveRef<NotingTracker> const tracker = StartTracker<NotingTracker>(first, log);
};

}

TEST_F(EventTrackerTest, HearsKeysAndPressesBeforeTheNotebook)
{
    SelectContent(*notebook, first, 0, 0);
    key("a");
    key("Right");
    EXPECT_EQ(take(), "InsertChar MoveNext ");
    EXPECT_EQ(test::cellsText(*notebook),
              "    Cell[\"One\", \"Text\"]   <1,1>\n    Cell[\"Two\", \"Text\"]\n");
    press(first);
    press(last);
    EXPECT_EQ(take(), "press press elsewhere ");
    EXPECT_FALSE(IsMousePressed());
    EXPECT_EQ(notebook->selection.anchorCell, &first);
    NullGraphics graphics;
    window->view().drawTo(graphics);
    EXPECT_NE(take().find("draw "), std::string::npos);
}

TEST_F(EventTrackerTest, KeepsItsCellAndEndsWithIt)
{
    SelectContent(*notebook, first, 0, 0);
    TypeTextAtSelection(*notebook, u"9");
    EXPECT_EQ(test::cellsText(*notebook).find('9'), std::string::npos) << "nobody else may change it now";
    CellListEdit(*notebook, CellListEdit::Undo::None).remove(first);
    EXPECT_EQ(take(), "");
    SelectContent(*notebook, last, 0, 0);
    key("a");
    EXPECT_EQ(take(), "end ");
    EXPECT_FALSE(tracker);
    EXPECT_EQ(test::cellsText(*notebook), "    Cell[\"aTwo\", \"Text\"]   <1,1>\n");
}
