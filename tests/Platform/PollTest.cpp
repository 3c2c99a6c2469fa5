// Looking at waiting input may happen in the midst of a walk through the document: nothing may change
// meanwhile.
#include "Platform/Waiting.h"

#include "Foundation/System/MainLoop.h"
#include "Platform/EventUtilities.h"
#include "Platform/MacView.h"
#include "Platform/MacWindow.h"

#include <gtest/gtest.h>
#include <QWidget>

namespace {

class CountingView final : public MacCustomView
{
public:
    using MacCustomView::MacCustomView;
    int drawings = 0;

protected:
    void draw(NGraphics*, NRect const&) override { ++drawings; }
};

class ClosingWindow final : public MacWindow
{
public:
    using MacWindow::MacWindow;
    bool isCloseRequested = false;
    void closeRequested() override { isCloseRequested = true; }
};

}

TEST(PollTest, OnlyInputIsSeen)
{
    test::desktop();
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
