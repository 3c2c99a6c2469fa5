// Looking at waiting input may happen in the midst of a walk through the document: nothing may change
// meanwhile.
#include "Platform/Waiting.h"

#include "Foundation/System/MainLoop.h"
#include "Platform/EventUtilities.h"
#include "Platform/MacView.h"
#include "Platform/MacWindow.h"

#include <gtest/gtest.h>
#include <QTest>
#include <QWidget>
#include <QWindow>

namespace {

class CountingView final : public MacCustomView
{
public:
    using MacCustomView::MacCustomView;
    int drawings = 0;

protected:
    void draw(NGraphics&, NRect const&) override { ++drawings; }
};

class ClosingWindow final : public MacWindow
{
public:
    using MacWindow::MacWindow;
    bool isCloseRequested = false;
    void closeRequested() override { isCloseRequested = true; }
};

class ClickedView final : public MacCustomView
{
public:
    using MacCustomView::MacCustomView;
    std::vector<int> clicks;
    int releases = 0;

    bool handleEvent(MacEvent& event) override
    {
        if (event.kind == EventKind::MouseDown)
            clicks.push_back(event.clickCount);
        releases += event.kind == EventKind::MouseUp;
        return true;
    }
};

}

TEST(PollTest, ClicksMeanwhileStayWhatTheyAre)
{
    const auto window =
        FERef<MacWindow>::make(WindowClass::Document, StandardWindowAttributes, NRect{0, 0, 3200, 1600});
    const auto view = FERef<ClickedView>::make(window.get(), window->contentBounds());
    window->setVisible(true);
    window->select();
    ASSERT_TRUE(runUntil([&] { return window->isActive(); }));
    runFor(20);

    QWindow* const target = window->toolkitWidget()->windowHandle();
    std::size_t seenMeanwhile = 0;
    const auto clickMeanwhile = [&](std::function<void()> const& click) {
        view->clicks.clear();
        view->releases = 0;
        QTimer::singleShot(0, click);
        FindQueuedEvent([](MacEvent const&) { return false; });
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
}

TEST(PollTest, OnlyInputIsSeen)
{
    const auto window =
        FERef<ClosingWindow>::make(WindowClass::Document, StandardWindowAttributes, NRect{0, 0, 3200, 1600});
    const auto view = FERef<CountingView>::make(window.get(), window->contentBounds());
    window->setVisible(true);
    window->select();
    ASSERT_TRUE(runUntil([&] { return view->drawings > 0 && window->isActive(); }));
    runFor(20);
    view->drawings = 0;

    std::string calls;
    GetMainLoop()->call([&] { calls += 'a'; });
    MacEvent key(EventKind::KeyDown);
    key.text = NString(u"k");
    key.window = window.get();
    key.post();
    view->invalidate();
    window->toolkitWidget()->resize(300, 200);
    window->toolkitWidget()->close();
    EXPECT_TRUE(
        FindQueuedEvent([](MacEvent const& event) { return event.text == std::u16string_view(u"k"); }));
    FindQueuedEvent([](MacEvent const&) { return false; });
    GetMainLoop()->call([&] { calls += 'b'; });
    EXPECT_EQ("", calls);
    EXPECT_EQ(0, view->drawings);

    ASSERT_TRUE(runUntil([&] { return view->drawings > 0 && calls.size() == 2; }));
    EXPECT_EQ("ab", calls);
    EXPECT_TRUE(runUntil([&] { return window->isCloseRequested; }));
    EXPECT_EQ((NRect{0, 0, 4800, 3200}), window->contentBounds());
}
