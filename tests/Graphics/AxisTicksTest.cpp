#include "Graphics/Decorations/AxisTicks.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/String.h"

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

std::string textOf(ExprObject const& label)
{
    if (label.isString())
        return ExprToUnicode(&label).toUTF8();
    std::string text;
    ExprObject const& parts = label.isCallOf("RowBox", 1) ? *label.part(1) : label;
    for (int i = 1; i <= parts.length(); ++i)
        text += (label.isCallOf("SuperscriptBox") && i == 2 ? "^" : "") + textOf(*parts.part(i));
    return text;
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

TEST(Ticks, SayNumbersOfOneLineAlike)
{
    struct
    {
        double from, to;
        char const* labels;
    } const cases[] = {
        {0, 1, "0.0 0.2 0.4 0.6 0.8 1.0"},
        {0, 2e6, "0 0.5×10^6 1.0×10^6 1.5×10^6 2.0×10^6"},
        {0, 5e6, "0 1×10^6 2×10^6 3×10^6 4×10^6 5×10^6"},
        {-3e-5, 0, "-3.0×10^-5 -2.5×10^-5 -2.0×10^-5 -1.5×10^-5 -1.0×10^-5 -0.5×10^-5 0"},
        {1000000, 1000004, "1000000 1000001 1000002 1000003 1000004"},
        {1e-305, 2e-305, ""},
    };
    for (auto const& [from, to, labels] : cases) {
        PlotInterval range;
        range.min = from;
        range.max = to;
        std::string said;
        for (Tick const& tick : AutomaticTicks(range))
            if (tick.label)
                said += (said.empty() ? "" : " ") + textOf(*tick.label);
        EXPECT_EQ(said, labels);
    }
}
