#include "Graphics/Ranges/PlotRange.h"
#include "Expressions/ParseExpr.h"
#include "Graphics/Coordinates/CoordinateArray.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

constexpr PlotRangeEnd All, Automatic = {PlotRangeEnd::Automatic};
constexpr double Infinite = std::numeric_limits<double>::infinity();

constexpr PlotRangeEnd fixed(double value)
{
    return {PlotRangeEnd::Fixed, value};
}

// Both axes alike, without padding.
PlotRangeRequest request(PlotRangeEnd low = All, PlotRangeEnd high = All)
{
    PlotRangeRequest request;
    request.axes.fill({low, high, {PlotRangePadding::None}, {PlotRangePadding::None}});
    return request;
}

PlotRange rangeOf(PlotRangeRequest const& request, std::vector<FloatPoint> const& points)
{
    PlotRangeProbe probe(request);
    for (FloatPoint const& point : points)
        probe.addPoint(point.x, point.y);
    return probe.range();
}

std::vector<FloatPoint> diagonal(double first, double last, double also)
{
    std::vector<FloatPoint> points = {{also, also}};
    for (double value = first; value <= last; ++value)
        points.push_back({value, value});
    return points;
}

TEST(PlotRangeTest, CoversWhatTheEndsAskFor)
{
    struct
    {
        char const* what;
        PlotRangeEnd low, high;
        std::vector<FloatPoint> points;
        PlotInterval x, y;
    } const cases[] = {
        {"nothing", All, All, {}, {-1, 1}, {-1, 1}},
        {"nothing, automatically", Automatic, Automatic, {}, {0, 1}, {0, 1}},
        {"nothing beside a fixed end", fixed(3), All, {}, {1.5, 4.5}, {1.5, 4.5}},
        {"all points", All, All, {{1, 2}, {4, -3}}, {1, 4}, {-3, 2}},
        {"one point in the middle of a square", All, All, {{3, 5}}, {0.5, 5.5}, {2.5, 7.5}},
        {"the same below 0", All, All, {{-3, -5}}, {-5.5, -0.5}, {-7.5, -2.5}},
        {"one point, automatically", Automatic, Automatic, {{3, 5}}, {0, 6}, {0, 10}},
        {"without a value far out, from 0",
         Automatic,
         Automatic,
         diagonal(1, 19, 1000),
         {0, 36.5},
         {0, 36.5}},
        {"few values are never left out", Automatic, Automatic, diagonal(50, 59, 1000), {0, 1000}, {0, 1000}},
        {"far from 0", Automatic, Automatic, diagonal(51, 61, 70), {51, 70}, {51, 70}},
        {"an empty range", fixed(2), fixed(2), {}, {1, 3}, {1, 3}},
        {"a reversed one", fixed(5), fixed(1), {}, {0, 6}, {0, 6}},
        {"no numbers", All, All, {{1, 1}, {NAN, Infinite}, {2, 3}}, {1, 2}, {1, 3}},
        {"more than there is", fixed(-Infinite), fixed(1e308), {}, {-1e300, 1e300}, {-1e300, 1e300}},
    };
    for (auto const& each : cases) {
        const PlotRange range = rangeOf(request(each.low, each.high), each.points);
        EXPECT_EQ(range[0], each.x) << each.what << ": " << range[0].min << " " << range[0].max;
        EXPECT_EQ(range[1], each.y) << each.what << ": " << range[1].min << " " << range[1].max;
    }
}

TEST(PlotRangeTest, BringsTheOriginIntoView)
{
    PlotRangeRequest asked = request();
    for (auto& axis : asked.axes)
        axis.showsOrigin = true;
    EXPECT_EQ(rangeOf(asked, {{2, -5}, {5, -2}})[0], (PlotInterval{0, 5}));
    EXPECT_EQ(rangeOf(asked, {{2, -5}, {5, -2}})[1], (PlotInterval{-5, 0}));
    asked.axes[0].low = fixed(1);
    EXPECT_EQ(rangeOf(asked, {{2, 2}, {5, 5}})[0], (PlotInterval{1, 5}));
}

class PlotRangePaddingTest : public testing::Test
{
protected:
    static PlotRange padded(char const* padding, double aspectRatio = 0, PlotRangeEnd end = All)
    {
        PlotRangeRequest asked = request(end, All);
        ReadPlotRangePadding(ParseStringToExpr(padding).get(), asked);
        asked.aspectRatio = aspectRatio;
        return rangeOf(asked, {{0, 0}, {10, 5}});
    }
    static void expect(PlotInterval const& range, double min, double max)
    {
        EXPECT_NEAR(range.min, min, 1e-9);
        EXPECT_NEAR(range.max, max, 1e-9);
    }
};

TEST_F(PlotRangePaddingTest, IsAsAsked)
{
    expect(padded("Automatic")[0], -10 * 0.02 / 0.96, 10 + 10 * 0.02 / 0.96);
    expect(padded("Automatic")[1], -0.2, 5.2);
    expect(padded("{{1, Scaled[0.1]}, 2}")[0], -1, 10 + 0.1 * 11 / 0.9);
    expect(padded("{{1, Scaled[0.1]}, 2}")[1], -2, 7);
    expect(padded("None")[0], 0, 10);
    // A list that says nothing of an axis leaves it to the program.
    expect(padded("{{}}")[1], -0.2, 5.2);
    // A fixed end has none of its own.
    expect(padded("Automatic", 0, fixed(-1))[0], -1, 10 + 11 * 0.02 / 0.98);
    // In a flat picture equal room on all sides would leave none for the plot.
    expect(padded("Automatic", 0.01)[1], -5 * 0.02 / 0.96, 5 + 5 * 0.02 / 0.96);
    // As much as there is.
    EXPECT_LT(padded("Scaled[1]")[0].min, -1e299);
    EXPECT_LT(padded("\"word\"")[0].min, 0);
}

}
