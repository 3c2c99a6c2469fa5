#include "Notebook/Animation/FrameOrder.h"

#include <gtest/gtest.h>

#include <string>

namespace {

std::string played(FrameOrder order, int count)
{
    std::string frames = std::to_string(order.current() + 1);
    for (int i = 1; i < count; ++i)
        frames += std::to_string(order.next() + 1);
    return frames;
}

TEST(FrameOrder, FollowsTheModeThatWasChosenOrIsRemembered)
{
    const std::vector<FrameCycle> plain(4);
    constexpr struct
    {
        AnimationMode mode;
        char const* frames;
    } cases[] = {
        {AnimationMode::Forward, "1234123412"},
        {AnimationMode::ForwardOnly, "1234123412"},
        {AnimationMode::Backward, "4321432143"},
        {AnimationMode::BackAndForth, "1234321234"},
    };
    for (auto const& each : cases) {
        EXPECT_EQ(played({plain, each.mode}, 10), each.frames);
        if (each.mode == AnimationMode::Forward)
            continue;
        const std::vector<FrameCycle> remembered = CyclesForMode(4, each.mode);
        EXPECT_EQ(ModeOfCycles(remembered), each.mode);
        FrameOrder again(remembered, AnimationMode::AsRemembered);
        again.setMode(AnimationMode::AsRemembered, each.mode != AnimationMode::Backward);
        again.show(each.mode == AnimationMode::Backward ? 3 : 0);
        EXPECT_EQ(played(again, 10), each.frames);
    }
    EXPECT_EQ(ModeOfCycles(plain), AnimationMode::Forward);
}

TEST(FrameOrder, JumpsAsOftenAsAFrameAsks)
{
    std::vector<FrameCycle> cycles(5);
    cycles[0] = {FrameCycle::Endless, 1}; // turns what comes back to it
    cycles[2] = {2, -2};                  // twice back to the first frame, then on
    EXPECT_EQ(played({cycles, AnimationMode::AsRemembered}, 12), "123123123451");
    cycles[2] = {FrameCycle::Endless, -9}; // beyond the first
    EXPECT_EQ(played({cycles, AnimationMode::AsRemembered}, 5), "12312");
}

}
