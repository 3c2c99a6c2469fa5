#include "Controls/ExtentHistory.h"
#include "Options/OptionValue.h"

#include <gtest/gtest.h>

TEST(ExtentHistory, LetsABoxShrinkAfterTheDelay)
{
    ExtentHistory history;
    const auto widthAt = [&](double time, FixCoord width, double delay) {
        Rect extent = {0, -10, width, 2};
        const bool mayShrink = history.widen(extent, delay, time);
        EXPECT_EQ(mayShrink, delay != OptionCode::Infinity && extent.right != width) << time;
        return extent.right;
    };
    EXPECT_EQ(widthAt(100, 50, 2), 50);
    EXPECT_EQ(widthAt(100.5, 20, 2), 50);
    EXPECT_EQ(widthAt(101, 30, 2), 50);
    EXPECT_EQ(widthAt(102.6, 20, 2), 30);
    EXPECT_EQ(widthAt(103.5, 20, 2), 20);

    history = {};
    EXPECT_EQ(widthAt(0, 50, OptionCode::Infinity), 50);
    EXPECT_EQ(widthAt(1e6, 20, OptionCode::Infinity), 50);
}
