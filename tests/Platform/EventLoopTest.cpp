#include "Platform/Waiting.h"

#include "Foundation/System/CallbackTimer.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/System/Threads.h"
#include "Platform/DesktopWindow.h"
#include "Platform/EventLoop.h"
#include "Platform/ModalDialogs.h"

#include <gtest/gtest.h>
#include <thread>
#include <unistd.h>

namespace {

int passes = 0;
int mousePasses = 0;

class EventLoopTest : public testing::Test
{
protected:
    EventLoopTest()
    {
        static constexpr IdleTask tasks[] = {{[] { ++passes; }}, {[] { ++mousePasses; }, true}};
        runFor(0); // what others have left for later
        SetIdleTasks(tasks);
        passes = mousePasses = 0;
    }
    ~EventLoopTest() override { SetIdleTasks({}); }
};

}

TEST_F(EventLoopTest, AnyNumberOfPostsMakesOneIdlePass)
{
    for (int i = 0; i < 10; ++i)
        RequestIdlePass();
    runFor(30);
    EXPECT_EQ(1, passes);

    // A post during the pass makes another one.
    static constexpr IdleTask tasks[] = {{[] {
        if (++passes < 5)
            RequestIdlePass();
    }}};
    SetIdleTasks(tasks);
    RequestIdlePass();
    runFor(30);
    EXPECT_EQ(5, passes);
}

TEST_F(EventLoopTest, WaitingCallersLeaveTheMouseForLater)
{
    DoIdleTasks(true);
    EXPECT_EQ(1, passes);
    EXPECT_EQ(0, mousePasses);
}

TEST_F(EventLoopTest, OtherThreadsCallInOrder)
{
    std::vector<int> calls;
    const auto mainThread = std::this_thread::get_id();
    std::thread other([&] {
        for (int i = 0; i < 100; ++i)
            CallOnMainThread([&, i] {
                EXPECT_EQ(mainThread, std::this_thread::get_id());
                calls.push_back(i);
            });
    });
    other.join();
    ASSERT_TRUE(runUntil([&] { return calls.size() == 100; }));
    EXPECT_TRUE(std::ranges::is_sorted(calls));
}

TEST_F(EventLoopTest, TimersFireAndEndWithinTheirOwnCall)
{
    int once = 0, often = 0;
    CallbackTimer single(0.01, false, [&](CallbackTimer&) { ++once; });
    std::unique_ptr<CallbackTimer> repeating;
    repeating = std::make_unique<CallbackTimer>(0.005, true, [&](CallbackTimer&) {
        if (++often == 3)
            repeating.reset();
    });
    ASSERT_TRUE(runUntil([&] { return often == 3 && once == 1; }));
    runFor(30);
    EXPECT_EQ(3, often);
    EXPECT_EQ(1, once);
}

TEST_F(EventLoopTest, AWatcherCallsWhileDataWait)
{
    int ends[2];
    ASSERT_EQ(0, pipe(ends));
    std::string read;
    std::unique_ptr<MainLoop::Watcher> watcher;
    watcher = GetMainLoop()->watch(ends[0], [&] {
        char byte;
        ASSERT_EQ(1, ::read(ends[0], &byte, 1));
        read += byte;
        if (byte == '!')
            watcher.reset();
    });
    ASSERT_EQ(3, write(ends[1], "ab!", 3));
    EXPECT_TRUE(runUntil([&] { return !watcher; }));
    EXPECT_EQ("ab!", read);
    close(ends[0]);
    close(ends[1]);
}

TEST_F(EventLoopTest, HidingAModalWindowEndsItsLoop)
{
    for (const bool isShownBefore : {false, true}) {
        const auto window =
            CountedRef<DesktopDialog>::make(WindowClass::Modal, CloseBox, Rect{0, 0, 1600, 800});
        window->setVisible(isShownBefore);
        CallbackTimer answer(0.01, false, [&](CallbackTimer&) {
            EXPECT_TRUE(window->isVisible());
            EXPECT_TRUE(IsModalLoopRunning());
            EXPECT_FALSE(IsNestedModalLoop());
            window->cancel();
        });
        RunModalLoop(window.get());
        EXPECT_FALSE(window->isVisible());
    }
}

TEST_F(EventLoopTest, AWindowThatGoesMakesAnIdlePass)
{
    for (const bool isHidden : {false, true}) {
        CountedRef<DesktopWindow> window =
            CountedRef<DesktopWindow>::make(WindowClass::Document, CloseBox, Rect{0, 0, 1600, 800});
        window->setVisible(true);
        runFor(30);
        passes = 0;
        if (isHidden)
            window->setVisible(false);
        else
            window = nullptr;
        runFor(30);
        EXPECT_LT(0, passes) << isHidden;
    }
}
