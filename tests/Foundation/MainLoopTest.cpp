#include "Foundation/NTimer.h"
#include "Foundation/Processes.h"
#include "Foundation/Signals.h"
#include "Foundation/Threads.h"
#include "Support/PlainMainLoop.h"

#include <csignal>
#include <gtest/gtest.h>
#include <thread>

namespace {

TEST(Timers, FireOnceOrAgainAndAgain)
{
    test::PlainMainLoop loop;
    int once = 0, often = 0;
    const NCallbackTimer single(0.01, false, [&once](NCallbackTimer&) { ++once; });
    const NCallbackTimer repeating(0.01, true, [&often](NCallbackTimer&) { ++often; });
    EXPECT_TRUE(loop.runUntil([&] { return often >= 3; }));
    EXPECT_EQ(once, 1);

    NTimer::setAllSuspended(true);
    const int before = often;
    loop.runFor(0.05);
    EXPECT_EQ(often, before);

    // The one that is done stays silent.
    NTimer::setAllSuspended(false);
    EXPECT_TRUE(loop.runUntil([&] { return often >= before + 3; }));
    EXPECT_EQ(once, 1);
}

TEST(Timers, ACallbackMayDeleteItsTimer)
{
    test::PlainMainLoop loop;
    std::unique_ptr<NCallbackTimer> timer;
    timer = std::make_unique<NCallbackTimer>(0.01, true, [&timer](NCallbackTimer&) { timer.reset(); });
    EXPECT_TRUE(loop.runUntil([&timer] { return !timer; }));
}

TEST(Threads, WorkReachesTheMainThreadInOrder)
{
    test::PlainMainLoop loop;
    std::string order;
    std::thread([&order] {
        for (char c : {'a', 'b', 'c'})
            CallOnMainThread([&order, c] { order += c; });
    }).join();
    EXPECT_EQ(order, "");
    EXPECT_TRUE(loop.runUntil([&order] { return order == "abc"; }));
}

TEST(Threads, ConditionsCountTheirNotifications)
{
    NCondition condition;
    condition.notify();
    condition.notify();
    EXPECT_TRUE(condition.wait(0));
    EXPECT_TRUE(condition.wait(0));
    EXPECT_FALSE(condition.wait(0.01));
    std::thread other([&condition] { condition.notify(); });
    EXPECT_TRUE(condition.wait(-1));
    other.join();
}

TEST(Signals, ReachTheirHandlerOnTheLoop)
{
    static int received;
    received = 0;
    test::PlainMainLoop loop;
    ASSERT_TRUE(FESetSignalHandler(SIGUSR1, [](int signal) { received += signal; }));
    std::raise(SIGUSR1);
    std::raise(SIGUSR1);
    EXPECT_EQ(received, 0);
    EXPECT_TRUE(loop.runUntil([] { return received == 2 * SIGUSR1; }));
    SignalHandler previous = nullptr;
    EXPECT_TRUE(FEResetSignalHandler(SIGUSR1, &previous));
    EXPECT_NE(previous, nullptr);
    EXPECT_FALSE(FESetSignalHandler(-1, previous));
}

}
