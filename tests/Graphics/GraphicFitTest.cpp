#include "Graphics/Ranges/GraphicFit.h"
#include "Options/OptionValue.h"

#include <gtest/gtest.h>

#include <random>

namespace {

ImageRangeRequest axisRequest(double min = 0, double max = 10)
{
    ImageRangeRequest request;
    request.range.fill({min, max});
    return request;
}

TEST(ImageRangeTest, FindsTheScaleAtWhichAllFits)
{
    ImageRangeRequest request = axisRequest();
    EXPECT_EQ(ImageRangeProbe(request).fitToLength(100).scale, 10);
    EXPECT_EQ(ImageRangeProbe(request).fitToScale(10).length, 100);

    ImageRangeProbe withOffset(request);
    withOffset.addPlace({10, 0}, {20, 0}, {});
    EXPECT_EQ(withOffset.fitToLength(100).scale, 8);
    EXPECT_EQ(withOffset.fitToLength(100).offset, 0);
    // Only where the other axis counts.
    ImageRangeProbe up(axisRequest());
    up.addPlace({10, 10}, {20, 0}, {});
    EXPECT_EQ(up.fitToLength(100).scale, 8);

    request.low = {.isPadded = true, .padding = 5};
    const ImageRangeProbe::Fit padded = ImageRangeProbe(request).fitToLength(100);
    EXPECT_EQ(padded.scale, 9.5);
    EXPECT_EQ(padded.offset, 5);

    // What is wider than the picture leaves no room for the plot.
    withOffset.addPlace({0, 0}, {-200, 0}, {});
    const ImageRangeProbe::Fit crowded = withOffset.fitToLength(110);
    EXPECT_LT(crowded.scale, 1e-30);
    EXPECT_EQ(crowded.offset, 100);
}

// Against what is true by definition: at the scale found all lies inside, and touches both ends.
TEST(ImageRangeTest, FitsRandomContentExactly)
{
    std::mt19937 random(1);
    const auto number = [&random](double most) {
        return std::uniform_real_distribution<>(-most, most)(random);
    };
    for (int round = 0; round < 2000; ++round) {
        ImageRangeProbe probe(axisRequest());
        std::vector<std::pair<double, double>> places = {{0, 0}, {10, 0}};
        const int count = 1 + round % 200;
        for (int i = 0; i < count; ++i) {
            places.emplace_back(5 + number(5), number(30));
            probe.addPlace({places.back().first, 0}, {places.back().second, 0}, {});
        }
        const ImageRangeProbe::Fit fit = probe.fitToLength(100);
        double least = 1e9, most = -1e9;
        for (auto const& [plain, offset] : places) {
            least = std::min(least, plain * fit.scale + offset + fit.offset);
            most = std::max(most, plain * fit.scale + offset + fit.offset);
        }
        ASSERT_NEAR(least, 0, 1e-6) << round;
        ASSERT_NEAR(most, 100, 1e-6) << round;
        ASSERT_NEAR(probe.fitToScale(fit.scale).length, 100, 1e-6) << round;
    }
}

class GraphicFitTest : public testing::Test
{
protected:
    GraphicFitTest()
    {
        request.measure = [this](int axis, double unitsPerWidth, double pointsPerWidth) {
            ImageRangeRequest measuring = axisRequest(0, 1);
            measuring.range = {request.x, request.y, {}};
            measuring.axis = axis;
            measuring.unitsPerWidth = unitsPerWidth;
            measuring.pointsPerWidth = pointsPerWidth;
            ImageRangeProbe probe(measuring);
            probe.addPlace({request.x.min, request.y.min}, {}, around);
            probe.addPlace({request.x.max, request.y.max}, {}, around);
            return probe;
        };
    }

    GraphicFitRequest request;
    LengthValue around;
};

TEST_F(GraphicFitTest, KeepsTheFormOfThePlot)
{
    struct
    {
        PlotInterval x, y;
        double aspectRatio;
        GraphicFitRequest::Length width, height;
        FloatPoint image, plot;
    } const cases[] = {
        // As wide as usual, or as high when the plot is higher than that.
        {{0, 1}, {0, 1}, 0, {360}, {432}, {360, 360}, {360, 360}},
        {{0, 1}, {0, 2}, 0, {360}, {432}, {216, 432}, {216, 432}},
        {{0, 100}, {0, 1}, 0.5, {360}, {432}, {360, 180}, {360, 180}},
        // One length is given, the other follows.
        {{0, 1}, {0, 3}, 0, {200, 200}, {432, 0, true}, {200, 600}, {200, 600}},
        // Both are: the plot shrinks in one direction, unless it may fill all.
        {{0, 1}, {0, 1}, 0, {300, 300}, {200, 200}, {300, 200}, {200, 200}},
        {{0, 1}, {0, 9}, GraphicFitRequest::FullAspect, {300, 300}, {200, 200}, {300, 200}, {300, 200}},
        // At least so high.
        {{0, 10}, {0, 1}, 0, {300, 300}, {200, 100}, {300, 100}, {300, 30}},
    };
    for (auto const& each : cases) {
        request.x = each.x;
        request.y = each.y;
        request.aspectRatio = each.aspectRatio;
        request.width = each.width;
        request.height = each.height;
        const GraphicFit fit = FitGraphic(request);
        const auto isNear = [](FloatPoint const& a, FloatPoint const& b) {
            return std::abs(a.x - b.x) < 1e-9 && std::abs(a.y - b.y) < 1e-9;
        };
        const std::string what = std::to_string(fit.image.x) + " " + std::to_string(fit.image.y) + ", plot " +
                                 std::to_string(fit.plot.x) + " " + std::to_string(fit.plot.y);
        EXPECT_TRUE(isNear(fit.image, each.image) && isNear(fit.plot, each.plot))
            << &each - cases << ": " << what;
    }
}

TEST_F(GraphicFitTest, LeavesRoomForThickLines)
{
    request.width = {100, 100};
    request.height = {432, 0, true};
    around.points = 5;
    GraphicFit fit = FitGraphic(request);
    EXPECT_NEAR(fit.scale.x, 90, 1e-9);
    EXPECT_NEAR(fit.offset.y, 5, 1e-9);
    EXPECT_NEAR(fit.image.y, 100, 1e-9);

    // A part of the plot's width is as thick up as across.
    around = {0, 0.05, 0};
    request.y = {0, 1000};
    request.aspectRatio = 1;
    fit = FitGraphic(request);
    EXPECT_NEAR(fit.scale.x, 100 / 1.1, 1e-9);
    EXPECT_NEAR(fit.offset.y, 0.05 * fit.scale.x, 1e-9);
    request.aspectRatio = GraphicFitRequest::FullAspect;
    request.height = {50, 50};
    fit = FitGraphic(request);
    EXPECT_NEAR(fit.offset.y, 0.05 * fit.scale.x, 1e-9);
}

}
