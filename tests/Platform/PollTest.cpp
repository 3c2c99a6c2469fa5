// Looking at waiting input may happen in the midst of a walk through the document: nothing may change
// meanwhile.
#include "Platform/Waiting.h"

#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/System/MainLoop.h"
#include "Platform/DesktopView.h"
#include "Platform/DesktopWindow.h"
#include "Platform/EventLoop.h"
#include "Platform/EventUtilities.h"
#include "Platform/UserInterrupt.h"
#include "Platform/WriterFirst.h"

#include <gtest/gtest.h>
#include <QShortcut>
#include <QTest>
#include <QWheelEvent>
#include <QWidget>
#include <QWindow>

namespace {

class CountingView final : public DrawnView
{
public:
    using DrawnView::DrawnView;
    int drawings = 0;

protected:
    void draw(Graphics&, Rect const&) override { ++drawings; }
};

class ClosingWindow final : public DesktopWindow
{
public:
    using DesktopWindow::DesktopWindow;
    bool isCloseRequested = false;
    void closeRequested() override { isCloseRequested = true; }
};

class TypedView final : public DrawnView
{
public:
    using DrawnView::DrawnView;
    std::string typed;
    DesktopWindow* broughtByShortcut = nullptr;

    bool handleEvent(DesktopEvent& event) override
    {
        if (event.kind != EventKind::KeyDown)
            return true;
        if (!(event.modifiers & CtrlKey))
            typed += event.text.toUTF8();
        else if (broughtByShortcut)
            broughtByShortcut->select();
        return true;
    }
};

class ClickedView final : public DrawnView
{
public:
    using DrawnView::DrawnView;
    std::vector<int> clicks;
    std::vector<FixCoord> places; // from the left, of all but movements
    int releases = 0;

    bool handleEvent(DesktopEvent& event) override
    {
        if (event.kind == EventKind::MouseDown)
            clicks.push_back(event.clickCount);
        if (event.kind == EventKind::MouseDown || event.kind == EventKind::MouseUp ||
            event.kind == EventKind::MouseWheel)
            places.push_back(GetEventPosition(this, 1, &event).x / FixCoordsPerPoint);
        releases += event.kind == EventKind::MouseUp;
        return true;
    }
};

CountedRef<DesktopWindow> makeWindow(WindowClass kind)
{
    return CountedRef<DesktopWindow>::make(kind, StandardWindowAttributes, Rect{0, 0, 3200, 1600});
}

bool bringUp(DesktopWindow& window, DesktopView* typedInto)
{
    window.setVisible(true);
    window.select();
    window.setFocus(typedInto);
    return runUntil([&] { return window.isActive(); });
}

}

TEST(PollTest, ClicksMeanwhileStayWhatTheyAre)
{
    const auto window = makeWindow(WindowClass::Document);
    const auto view = CountedRef<ClickedView>::make(window.get(), window->contentBounds());
    window->setVisible(true);
    window->select();
    ASSERT_TRUE(runUntil([&] { return window->isActive(); }));
    runFor(20);

    QWindow* const target = window->toolkitWidget()->windowHandle();
    std::size_t seenMeanwhile = 0;
    const auto clickMeanwhile = [&](std::function<void()> const& click) {
        view->clicks.clear();
        view->places.clear();
        view->releases = 0;
        QTimer::singleShot(0, click);
        FindQueuedEvent([](DesktopEvent const&) { return false; });
        seenMeanwhile = view->clicks.size();
        runFor(100);
    };
    clickMeanwhile([&] { QTest::mouseClick(target, Qt::LeftButton, {}, {50, 50}); });
    EXPECT_EQ(0u, seenMeanwhile);
    EXPECT_EQ((std::vector<int>{1}), view->clicks);
    EXPECT_EQ(1, view->releases);
    clickMeanwhile([&] { QTest::mouseDClick(target, Qt::LeftButton, {}, {90, 60}); });
    EXPECT_EQ((std::vector<int>{1, 2}), view->clicks);
    EXPECT_EQ(2, view->releases);
    clickMeanwhile([&] {
        QTest::mousePress(target, Qt::LeftButton, {}, {20, 60});
        QTest::mouseRelease(target, Qt::LeftButton, {}, {40, 60});
        QTest::mouseMove(target, {60, 60});
        QWheelEvent turn({80, 60}, target->mapToGlobal(QPointF(80, 60)), {}, {0, 120}, {}, {},
                         Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(target, &turn);
        QTest::mouseMove(target, {100, 60});
    });
    EXPECT_EQ((std::vector<FixCoord>{20, 40, 80}), view->places);
}

TEST(PollTest, WhoTypesOnStopsWhatIsWorthAShortPauseAlone)
{
    const auto window = makeWindow(WindowClass::Document);
    const auto view = CountedRef<TypedView>::make(window.get(), window->contentBounds());
    ASSERT_TRUE(bringUp(*window, view.get()));
    MarkStartupComplete();
    const auto isStoppedByKey = [&](std::chrono::milliseconds pause) {
        PauseScope scope(pause);
        QTimer::singleShot(0, [&] { QTest::keyClick(window->toolkitWidget()->windowHandle(), Qt::Key_A); });
        const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(500);
        while (!IsUserInterrupting() && std::chrono::steady_clock::now() < end) {
        }
        return scope.hasInterrupted();
    };
    EXPECT_TRUE(isStoppedByKey(std::chrono::milliseconds(50)));
    EXPECT_FALSE(isStoppedByKey(std::chrono::hours(1)));
    EXPECT_FALSE(IsUserInterrupting());
    runFor(60);
    EXPECT_EQ("aa", view->typed);
}

TEST(PollTest, KeysMeanwhileWaitForADialogThatNoneOfThemHasBrought)
{
    const auto window = makeWindow(WindowClass::Document), dialog = makeWindow(WindowClass::Modal);
    const auto view = CountedRef<TypedView>::make(window.get(), window->contentBounds());
    const auto inDialog = CountedRef<TypedView>::make(dialog.get(), dialog->contentBounds());
    ASSERT_TRUE(bringUp(*window, view.get()));

    QTimer::singleShot(0, [&] { QTest::keyClick(window->toolkitWidget()->windowHandle(), Qt::Key_A); });
    FindQueuedEvent([](DesktopEvent const&) { return false; });
    QTimer::singleShot(0, dialog->toolkitWidget(), [&] {
        dialog->setFocus(inDialog.get());
        runFor(60);
        QTest::keyClick(dialog->toolkitWidget()->windowHandle(), Qt::Key_B);
        runFor(60);
        QuitModalLoop(dialog.get());
    });
    RunModalLoop(dialog.get());
    dialog->setVisible(false);
    runFor(60);
    EXPECT_EQ("a", view->typed);
    EXPECT_EQ("b", inDialog->typed);

    dialog->setVisible(true);
    view->broughtByShortcut = dialog.get();
    QTimer::singleShot(0, [&] {
        QWindow* const typedInto = window->toolkitWidget()->windowHandle();
        QTest::keyClick(typedInto, Qt::Key_A);
        QTest::keyClick(typedInto, Qt::Key_O, Qt::ControlModifier);
        QTest::keyClick(typedInto, Qt::Key_B);
    });
    FindQueuedEvent([](DesktopEvent const&) { return false; });
    runFor(60);
    EXPECT_EQ("aa", view->typed);
    EXPECT_EQ("bb", inDialog->typed);
}

// The desktop gives the keyboard back only a moment after the dialog has gone.
TEST(PollTest, ShortcutsMeanwhileWaitForTheKeyboardToComeBackFromADialog)
{
    const auto window = makeWindow(WindowClass::Document), dialog = makeWindow(WindowClass::Modal);
    const auto view = CountedRef<TypedView>::make(window.get(), window->contentBounds());
    ASSERT_TRUE(bringUp(*window, view.get()));
    const QShortcut shortcut(QKeySequence(Qt::CTRL | Qt::Key_R), window->toolkitWidget(),
                             [&] { view->typed += '!'; });
    QTimer::singleShot(0, [&] {
        QWindow* const typedInto = window->toolkitWidget()->windowHandle();
        QTest::keyClick(typedInto, Qt::Key_A);
        QTest::keyClick(typedInto, Qt::Key_R, Qt::ControlModifier);
    });
    FindQueuedEvent([](DesktopEvent const&) { return false; });
    const auto other = makeWindow(WindowClass::Document);
    QTimer::singleShot(50, dialog->toolkitWidget(), [&] { QuitModalLoop(dialog.get()); });
    RunModalLoop(dialog.get());
    other->setVisible(true);
    other->select();
    dialog->setVisible(false);
    runFor(60);
    window->select();
    runFor(60);
    EXPECT_EQ("a!", view->typed);
}

TEST(PollTest, WhoWritesOnHasNotSeenTheDialogOfAKernel)
{
    constexpr struct
    {
        Qt::KeyboardModifier before; // a command is no writing
        bool hasWaited;              // while the program was busy
        bool isClicked;
        int pause;
        char const* written;
        char const* answered;
    } cases[] = {{Qt::NoModifier, false, false, 1100, "ab\r", "c"},
                 {Qt::NoModifier, true, false, 1100, "ab\r", "c"},
                 {Qt::NoModifier, false, true, 0, "a", "b\rc"},
                 {Qt::ControlModifier, false, false, 0, "", "b\rc"}};
    for (auto const& each : cases) {
        const auto window = makeWindow(WindowClass::Document), dialog = makeWindow(WindowClass::Modal);
        const auto view = CountedRef<TypedView>::make(window.get(), window->contentBounds());
        const auto inDialog = CountedRef<TypedView>::make(dialog.get(), dialog->contentBounds());
        ASSERT_TRUE(bringUp(*window, view.get()));
        const auto type = [&] {
            QWindow* const typedInto = window->toolkitWidget()->windowHandle();
            QTest::mouseClick(typedInto, Qt::LeftButton, {}, {20, 20});
            QTest::keyClick(typedInto, Qt::Key_A, each.before);
        };
        if (each.hasWaited) {
            QTimer::singleShot(0, type);
            FindQueuedEvent([](DesktopEvent const&) { return false; });
        } else {
            type();
        }

        QTimer::singleShot(0, dialog->toolkitWidget(), [&] {
            QWindow* const shown = dialog->toolkitWidget()->windowHandle();
            dialog->setFocus(inDialog.get());
            if (each.isClicked)
                QTest::mouseClick(shown, Qt::LeftButton, {}, {20, 20});
            QTest::keyClick(shown, Qt::Key_B);
            QTest::keyClick(shown, Qt::Key_Return);
            runFor(each.pause);
            QTest::keyClick(shown, Qt::Key_C);
            QuitModalLoop(dialog.get());
        });
        {
            const WriterFirst writerFirst;
            RunModalLoop(dialog.get());
        }
        dialog->setVisible(false);
        runFor(60);
        EXPECT_EQ(each.written, view->typed);
        EXPECT_EQ(each.answered, inDialog->typed);
    }
}

TEST(PollTest, OnlyInputIsSeen)
{
    const auto window = CountedRef<ClosingWindow>::make(WindowClass::Document, StandardWindowAttributes,
                                                        Rect{0, 0, 3200, 1600});
    const auto view = CountedRef<CountingView>::make(window.get(), window->contentBounds());
    window->setVisible(true);
    window->select();
    ASSERT_TRUE(runUntil([&] { return view->drawings > 0 && window->isActive(); }));
    runFor(20);
    view->drawings = 0;

    std::string calls;
    GetMainLoop()->call([&] { calls += 'a'; });
    DesktopEvent key(EventKind::KeyDown);
    key.text = String(u"k");
    key.window = window.get();
    key.post();
    view->invalidate();
    window->toolkitWidget()->resize(300, 200);
    window->toolkitWidget()->close();
    EXPECT_TRUE(
        FindQueuedEvent([](DesktopEvent const& event) { return event.text == std::u16string_view(u"k"); }));
    FindQueuedEvent([](DesktopEvent const&) { return false; });
    GetMainLoop()->call([&] { calls += 'b'; });
    EXPECT_EQ("", calls);
    EXPECT_EQ(0, view->drawings);

    ASSERT_TRUE(runUntil([&] { return view->drawings > 0 && calls.size() == 2; }));
    EXPECT_EQ("ab", calls);
    EXPECT_TRUE(runUntil([&] { return window->isCloseRequested; }));
    EXPECT_EQ((Rect{0, 0, 4800, 3200}), window->contentBounds());
}
