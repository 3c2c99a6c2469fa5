// A press of the mouse goes on while the program lives on.
#include "Platform/Waiting.h"

#include "Platform/DesktopView.h"
#include "Platform/DesktopWindow.h"
#include "Platform/EventLoop.h"
#include "Platform/EventUtilities.h"
#include "Platform/MousePress.h"

#include <gtest/gtest.h>
#include <QTest>
#include <QWidget>
#include <QWindow>

namespace {

constexpr Rect Place{1600, 1600, 1600 + 200 * 16, 1600 + 100 * 16};

struct PressLog
{
    std::vector<Point> drags;
    int ends = 0, cancels = 0, deletions = 0;
    Point end; // the last
    std::function<void()> onDrag;
};

class NotingPress final : public MousePress
{
public:
    explicit NotingPress(PressLog& log) : log_(log) {}
    ~NotingPress() override { ++log_.deletions; }
    void dragTo(DesktopEvent const& event) override
    {
        log_.drags.push_back(GetEventPosition(event.view, 1, &event));
        if (log_.onDrag)
            log_.onDrag();
    }
    void end(DesktopEvent const& event) override
    {
        ++log_.ends;
        log_.end = GetEventPosition(event.view, 1, &event);
    }
    void cancel() override { ++log_.cancels; }

private:
    PressLog& log_;
};

class PressedView final : public DrawnView
{
public:
    PressedView(DesktopWindow* window, PressLog& log) : DrawnView(window, window->contentBounds()), log_(log)
    {}
    bool handleEvent(DesktopEvent& event) override
    {
        if (!event.isInput() || event.kind == EventKind::MouseMoved) // on the way to the press
            return false;
        if (event.kind != EventKind::MouseMoved) // without a button held
            kinds.push_back(event.kind);
        if (event.kind == EventKind::MouseDown)
            BeginMousePress(this, std::make_unique<NotingPress>(log_));
        return true;
    }
    std::vector<EventKind> kinds;

private:
    PressLog& log_;
};

class MousePressTest : public testing::Test
{
protected:
    void SetUp() override
    {
        window = CountedRef<DesktopWindow>::make(WindowClass::Document, StandardWindowAttributes, Place);
        view = CountedRef<PressedView>::make(window.get(), log);
        window->setVisible(true);
        window->select();
        window->setFocus(view.get());
        ASSERT_TRUE(runUntil([&] { return window->isActive(); }));
        view->kinds.clear();
        QTest::mousePress(desktopWindow(), Qt::LeftButton, {}, {20, 20});
        ASSERT_TRUE(IsMousePressed());
    }
    QWindow* desktopWindow() const { return window->toolkitWidget()->windowHandle(); }

    PressLog log;
    CountedRef<DesktopWindow> window;
    CountedRef<PressedView> view;
};

}

TEST_F(MousePressTest, GetsMovementsAndTheReleaseWhileKeysWait)
{
    // Movements that wait come as one, and the press is fed while the mouse rests.
    DesktopEvent movement(EventKind::MouseDragged);
    movement.button = MouseButton::Primary;
    movement.window = window.get();
    for (const int x : {30, 40}) {
        movement.location = {Place.left + x * 16, Place.top + 30 * 16};
        movement.post();
    }
    ASSERT_TRUE(runUntil([&] { return std::ranges::count(log.drags, Point{640, 480}) >= 3; }));
    EXPECT_EQ(0, std::ranges::count(log.drags, Point{480, 480}));

    QTest::keyClick(desktopWindow(), Qt::Key_A);
    QTest::mouseClick(desktopWindow(), Qt::RightButton, {}, {50, 50});
    runFor(60);
    EXPECT_EQ(std::vector{EventKind::MouseDown}, view->kinds);
    EXPECT_EQ(0, log.ends);

    QTest::mouseRelease(desktopWindow(), Qt::LeftButton, {}, {50, 50});
    EXPECT_EQ(1, log.ends);
    EXPECT_EQ(1, log.deletions);
    ASSERT_TRUE(runUntil([&] { return view->kinds.size() == 3; }));
    EXPECT_EQ((std::vector{EventKind::MouseDown, EventKind::KeyDown, EventKind::KeyUp}), view->kinds);
    EXPECT_FALSE(IsMousePressed());
}

TEST_F(MousePressTest, EndsAfterTheMovementThatRunsALoop)
{
    log.onDrag = [&] {
        log.onDrag = nullptr;
        QTest::mouseRelease(desktopWindow(), Qt::LeftButton, {}, {50, 50});
        runFor(60);
        EXPECT_EQ(0, log.ends);
    };
    ASSERT_TRUE(runUntil([&] { return log.ends == 1; }));
    EXPECT_EQ(1u, log.drags.size());
}

// The desktop tells the release to a window that the dialog blocks, so the press never hears of it.
TEST_F(MousePressTest, LeavesTheInputBehindItsReleaseToTheDialogOfAMovement)
{
    const auto dialog = CountedRef<DesktopWindow>::make(WindowClass::Modal, StandardWindowAttributes, Place);
    PressLog within;
    const auto pressed = CountedRef<PressedView>::make(dialog.get(), within);
    const auto inDialog = [&] { return dialog->toolkitWidget()->windowHandle(); };
    log.onDrag = [&] {
        QTimer::singleShot(0, dialog->toolkitWidget(), [&] {
            dialog->setFocus(pressed.get());
            QTest::mouseRelease(desktopWindow(), Qt::LeftButton, {}, {50, 50});
            runFor(120);
            QTest::keyClick(inDialog(), Qt::Key_A);
            QTest::mousePress(inDialog(), Qt::LeftButton, {}, {20, 20});
            runUntil([&] { return within.drags.size() > 1; });
            QTest::mouseRelease(inDialog(), Qt::LeftButton, {}, {20, 20});
            runFor(60);
            QuitModalLoop(dialog.get());
        });
        RunModalLoop(dialog.get());
    };
    ASSERT_TRUE(runUntil([&] { return log.deletions == 1; }));
    EXPECT_EQ((std::vector{EventKind::KeyDown, EventKind::KeyUp, EventKind::MouseDown}), pressed->kinds);
    EXPECT_LT(1u, within.drags.size());
    EXPECT_EQ(1, within.ends);
    EXPECT_FALSE(IsMousePressed());
}

// A movement may take long, and a dialog may ask whether to wait on.
TEST_F(MousePressTest, EndsWhereTheButtonWasLetGoWhileSomebodyPolled)
{
    const auto dialog = CountedRef<DesktopWindow>::make(WindowClass::Modal, StandardWindowAttributes, Place);
    for (const bool opensDialog : {false, true}) {
        if (opensDialog)
            QTest::mousePress(desktopWindow(), Qt::LeftButton, {}, {20, 20});
        bool hasPolled = false;
        log.onDrag = [&] {
            if (std::exchange(hasPolled, true))
                return;
            QTimer::singleShot(0, [&] {
                QTest::mouseMove(desktopWindow(), {40, 40});
                QTest::mouseRelease(desktopWindow(), Qt::LeftButton, {}, {50, 50});
                QTest::mouseMove(desktopWindow(), {150, 90});
            });
            FindQueuedEvent([](DesktopEvent const&) { return false; });
            if (!opensDialog)
                return;
            QTimer::singleShot(120, [&] { QuitModalLoop(dialog.get()); });
            RunModalLoop(dialog.get());
            dialog->setVisible(false);
        };
        log.ends = 0;
        ASSERT_TRUE(runUntil([&] { return log.ends == 1; }));
        EXPECT_EQ((Point{50 * 16, 50 * 16}), log.end) << opensDialog;
        runFor(60);
        EXPECT_FALSE(IsMousePressed());
    }
}

TEST_F(MousePressTest, IsCancelledWithItsView)
{
    window = nullptr;
    ASSERT_TRUE(runUntil([&] { return log.deletions == 1; }));
    EXPECT_EQ(1, log.cancels);
    EXPECT_EQ(0, log.ends);
    EXPECT_FALSE(IsMousePressed());
}
