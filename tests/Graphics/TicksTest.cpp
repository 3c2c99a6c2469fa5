#include "Graphics/Decorations/Ticks.h"
#include "Expressions/MakeExpr.h"

#include <gtest/gtest.h>

#include <limits>
#include <numeric>

namespace {

std::vector<Tick> ticksAt(std::vector<double> const& places, double from, double to)
{
    PlotInterval range;
    range.min = from;
    range.max = to;
    return ReadTicks(MakeListExpr(std::span<double const>(places)).get(), range);
}

}

TEST(Ticks, StandWhereTheyAreGiven)
{
    const std::vector<Tick> ticks = ticksAt({3, 1, 1, 7, -2}, 0, 5);
    ASSERT_EQ(ticks.size(), 3U);
    EXPECT_EQ(ticks.front().place, 3);
    EXPECT_EQ(ticks.back().place, 1);
}

TEST(Ticks, OfACrowdCoverNoOther)
{
    std::vector<double> places(1'000'000);
    std::iota(places.begin(), places.end(), 0);
    const std::vector<Tick> ticks = ticksAt(places, 0, 1e6);
    EXPECT_GT(ticks.size(), 2000U);
    EXPECT_LT(ticks.size(), 10000U);
    EXPECT_GT(ticks.back().place, 999000);

    constexpr double most = std::numeric_limits<double>::max();
    EXPECT_EQ(ticksAt(places, -most, most).size(), 1U);
    EXPECT_EQ(ticksAt(places, 5, 5).size(), 1U);
}
