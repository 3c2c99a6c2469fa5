#include "Controls/Animation.h"
#include "Notebook/ChangeTime.h"
#include "Notebook/Notebook.h"

#include <gtest/gtest.h>

#include <atomic>
#include <ctime>
#include <sys/syscall.h>
#include <unistd.h>

static std::atomic<long> secondsSetBack = 0;

// The calendar of this test program alone can be set.
extern "C" int clock_gettime(clockid_t clock, timespec* now) noexcept
{
    const long result = syscall(SYS_clock_gettime, clock, now);
    if (clock == CLOCK_REALTIME)
        now->tv_sec -= secondsSetBack;
    return int(result);
}

TEST(SettingTheClock, StopsNothing)
{
    constexpr double hour = 3600, moment = 60;
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    NoteNotebookChange(*notebook);
    const double changed = NotebookChangeTime(*notebook);
    const AnimationClock animation;
    for (const double setBack : {hour, -hour}) {
        secondsSetBack = long(setBack);
        EXPECT_NEAR(GetCurrentTime1900(), changed - setBack, moment);
        EXPECT_GE(animation.time(), 0);
        EXPECT_LT(animation.time(), moment);
        EXPECT_GE(SecondsSinceChange(*notebook), 0);
        EXPECT_LT(SecondsSinceChange(*notebook), moment);
    }
    secondsSetBack = 0;
}
