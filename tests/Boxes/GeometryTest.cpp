#include "Boxes/BoxStyles.h"
#include "Boxes/CoordinateFrames.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Options/GlobalStyles.h"

#include <gtest/gtest.h>

#include <random>

namespace {

constexpr GraphicPlacement Plot = {
    .width = 1600, .ascent = 800, .plot = {0, 0, 100, 50}, .xScale = 10, .yScale = 5, .xMax = 10, .yMax = 10};

GraphicCoordinate coordinate(std::initializer_list<CoordinatePart> parts, double x, double y)
{
    GraphicCoordinate point;
    for (const CoordinatePart part : parts)
        point.parts |= std::uint8_t(part);
    double* const where = point.has(CoordinatePart::Scaled)   ? point.scaled
                          : point.has(CoordinatePart::Offset) ? point.offset
                                                              : point.plain;
    where[0] = x;
    where[1] = y;
    return point;
}

void expectPoint(FloatPoint point, double x, double y)
{
    EXPECT_NEAR(point.x, x, 1e-9);
    EXPECT_NEAR(point.y, y, 1e-9);
}

TEST(CoordinateFramesTest, MapsEveryKindOfCoordinate)
{
    using enum CoordinatePart;
    CoordinateFrames frames;
    expectPoint(frames.pointToDrawing(coordinate({Plain}, 3, 4)), 3, 4);
    frames.pushGraphic(Plot);
    expectPoint(frames.pointToDrawing(coordinate({Plain}, 0, 0)), 0, 50);
    expectPoint(frames.pointToDrawing(coordinate({Plain}, 10, 10)), 100, 0);
    expectPoint(frames.pointToDrawing(coordinate({Scaled}, 0.5, 0.5)), 50, 25);
    expectPoint(frames.pointToDrawing(coordinate({Scaled, ImageScaled}, 1, 1)), 100, 0);
    expectPoint(frames.pointToDrawing(coordinate({Offset}, 2, 3)), 2, 47);
    expectPoint(frames.mixedPointToDrawing(5, CoordinateKind::Plain, 1, CoordinateKind::ImageScaled), 50, 0);

    // Offsets keep their size in a plot that is drawn larger.
    frames.pushPlainTransform({2, 0, 0, 2, 0, 0});
    expectPoint(frames.vectorToDrawing(coordinate({Offset}, 2, 3)), 2, -3);
    expectPoint(frames.pointToDrawing(coordinate({Plain}, 1, 1)), 20, 40);
    frames.popFrame();
    frames.popFrame();
    EXPECT_TRUE(frames.keepsPlaces());
}

TEST(BoxAlignmentTest, PutsPointsOfBoxesOnPointsOfText)
{
    CellStyle* const style = GetBaseCellStyle();
    const FixCoord axis = GetFontMetrics(style->font).axisOffset;
    struct Case
    {
        double position, reference;
        FixCoord ascent;
    };
    constexpr auto at = [](BaselinePosition position) { return double(position); };
    const Case cases[] = {
        {at(BaselinePosition::Bottom), at(BaselinePosition::Baseline), 100},
        {at(BaselinePosition::Top), at(BaselinePosition::Baseline), 0},
        {at(BaselinePosition::Baseline), at(BaselinePosition::Baseline), 70},
        {at(BaselinePosition::Axis), at(BaselinePosition::Axis), 50 + 2 * axis},
        {at(BaselinePosition::Automatic), at(BaselinePosition::Axis), 50 + axis},
        {at(BaselinePosition::Center), at(BaselinePosition::Baseline), 50},
        {0.5, 0, 50 - GetFontDescent(style->font)},
    };
    for (Case const& each : cases) {
        FixCoord ascent = 70, descent = 30;
        ComputeBoxAlignment(style, {each.position, each.reference}, ascent, descent);
        EXPECT_EQ(ascent, each.ascent) << each.position;
        EXPECT_EQ(ascent + descent, 100);
    }
}

}
