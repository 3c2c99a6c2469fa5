// Which values a control gives for a place of the pointer.
#include "Controls/ControlValues.h"
#include "Controls/Animation.h"
#include "Controls/TickSpacing.h"
#include "Expressions/ParseExpr.h"

#include <gtest/gtest.h>

namespace {

struct Snapped
{
    double minimum, maximum, step, value;
    int positions;
    char const* exclusions;
    double expected;
};

}

TEST(ControlValues, SnapToWhatIsAllowed)
{
    constexpr double open = OptionCode::Infinity;
    const Snapped cases[] = {
        {0, 1, 0.1, 0.26, 0, "{}", 0.3},
        {0, 1, 0.3, 1.2, 0, "{}", 0.9},
        {0, 0.9, 0.3, 0.95, 0, "{}", 0.9},
        {0, 10, 1, 3.2, 0, "{3, 4}", 5},
        {0, 10, 1, 10, 0, "{10, 9}", 8},
        {10, 0, 1, 7.4, 0, "{}", 7},
        {10, 0, 1, 10, 0, "10", 9},
        {0, 1, 0, 0.12345, 0, "{}", 0.12345},
        {0, open, 0, 12.5, 100, "{}", 12.5},
        {0, open, 2, 7.2, 0, "{}", 8},
        {2, 2, 1, 5, 0, "{}", 2},
        {0, 1, 0, 0.12345, 200, "{}", 0.122},
    };
    for (Snapped const& each : cases) {
        FloatIterator range;
        range.minimum = each.minimum;
        range.maximum = each.maximum;
        range.step = each.step;
        EXPECT_NEAR(
            SnapControlValue(range, each.value, each.positions, ParseStringToExpr(each.exclusions).get()),
            each.expected, 1e-9)
            << each.minimum << " " << each.maximum << " " << each.step << " " << each.value;
    }
}

TEST(ControlValues, TicksStandAtTidyPlaces)
{
    struct Ticks
    {
        double minimum, maximum;
        int most;
        double step, first;
        int firstMajor, minorTicks;
    };
    for (Ticks const& each : {Ticks{0, 1, 5, 0.1, 0, 0, 5}, Ticks{0, 100, 8, 5, 0, 0, 4},
                              Ticks{-0.3, 0.3, 5, 0.05, -0.3, 2, 4}, Ticks{0.07, 1, 5, 0.05, 0.1, 2, 4}}) {
        const TickSpacing ticks = ComputeTickSpacing(each.minimum, each.maximum, each.most);
        EXPECT_NEAR(ticks.step, each.step, 1e-12);
        EXPECT_NEAR(ticks.first, each.first, 1e-12);
        EXPECT_EQ(ticks.firstMajor, each.firstMajor);
        EXPECT_EQ(ticks.minorTicks, each.minorTicks);
    }
}

TEST(ControlValues, OfEndlessRunsStayOnTheirSideOfTheBound)
{
    Animation run;
    run.minimum = 2;
    run.maximum = OptionCode::Infinity;
    EXPECT_EQ(run.at(3).value, 5);
    run.direction = AnimationDirection::Backward;
    EXPECT_EQ(run.at(3).value, 2);
    EXPECT_EQ(run.at(-3).value, 5);
}
