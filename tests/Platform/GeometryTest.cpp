// Options that place windows, and the places that options are made of.
#include "Platform/Waiting.h"

#include "Drawing/Screens.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/WindowGeometry.h"

#include <gtest/gtest.h>

namespace {

constexpr WindowGeometryOptions Both{StyleOption::WindowMargins, StyleOption::WindowSize};
constexpr int Automatic = OptionCode::AutomaticSize;

// In points.
constexpr Rect points(int left, int top, int right, int bottom)
{
    return {left * 16, top * 16, right * 16, bottom * 16};
}

CellStyle* style(Point const& size, Rect const& margins)
{
    return SetCellStyleRect(SetCellStylePoint(GetBaseCellStyle(), Both.size, size), Both.margins, margins);
}

constexpr Rect NoMargins{Automatic, Automatic, Automatic, Automatic};

}

TEST(GeometryTest, SizesAndMarginsPlaceTheWindow)
{
    const Rect screen = GetMainScreenBounds(), now = points(10, 20, 110, 70);
    const auto place = [&](Point size, Rect margins) {
        const Rect found = ComputeWindowRect(now, style(size, margins), Both, {points(0, 0, 640, 400), [] {
                                                                                   return Point{1600, 800};
                                                                               }});
        return Rect{found.left - screen.left, found.top - screen.top, found.right - screen.left,
                    found.bottom - screen.top};
    };
    const auto sizeOf = [&](int code) { return place({code, code}, {0, Automatic, Automatic, 0}); };
    EXPECT_EQ(points(0, 0, 100, 50).width(), sizeOf(Automatic).width());
    EXPECT_EQ(128 * 16, sizeOf(OptionCode::TinyMargin).width());
    EXPECT_EQ(1600, sizeOf(OptionCode::FitSize).width());
    EXPECT_EQ(400 * 16, sizeOf(OptionCode::MediumMargin).height());

    const Point size{200 * 16, 100 * 16};
    EXPECT_EQ(points(5, 7, 205, 107), place(size, {5 * 16, 7 * 16, Automatic, Automatic}));
    const Rect centred = place(size, NoMargins);
    EXPECT_NEAR(centred.left, screen.width() - centred.right, 32);
    const Rect atEnd = place(size, {Automatic, Automatic, 5 * 16, 7 * 16});
    EXPECT_EQ(screen.width() - 5 * 16, atEnd.right);
    EXPECT_EQ(screen.height() - 7 * 16, atEnd.bottom);
    // Both edges of an automatic size keep their distances.
    EXPECT_EQ((Rect{160, 160, screen.width() - 160, screen.height() - 160}),
              place({Automatic, Automatic}, {160, 160, 160, 160}));
    EXPECT_EQ((Rect{0, 0, screen.width(), screen.height()}), place({OptionCode::FullSize, 0}, NoMargins));
}

TEST(GeometryTest, ThePlaceIsRecordedFromTheNearerEdges)
{
    const Rect screen = GetMainScreenBounds();
    const Rect nearRight{screen.right - 210 * 16, screen.top + 320, screen.right - 160,
                         screen.top + 100 * 16};
    CellStyle* const untouched = style({Automatic, Automatic}, NoMargins);
    EXPECT_EQ(untouched, SetWindowGeometryOptions(nearRight, untouched, Both));

    CellStyle* const recorded = SetWindowGeometryOptions(nearRight, untouched, Both, {true, true});
    EXPECT_EQ((Rect{Automatic, 320, 160, Automatic}), GetCellStyleRect(recorded, Both.margins));
    EXPECT_EQ(nearRight, ComputeWindowRect(points(0, 0, 10, 10), recorded, Both));
    // A dialog may have neither option.
    EXPECT_EQ(untouched, SetWindowGeometryOptions(nearRight, untouched, {}, {true, true}));
}
