// What only pixels can do, and the stack of ports.
#include "Drawing/BackEnds/RectangleGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Port.h"
#include "Images/NBitmap.h"
#include "Images/PixelAccess.h"
#include "Support/Desktop.h"

#include <gtest/gtest.h>

namespace {

constexpr FixCoord pt = FixCoordsPerPoint;

constexpr NRect points(int left, int top, int right, int bottom)
{
    return {left * pt, top * pt, right * pt, bottom * pt};
}

class Surface : public testing::Test
{
protected:
    void SetUp() override
    {
        test::loadFonts();
        bitmap = NBitmap::create(side, side, false);
        graphics = CreateGraphics(nullptr, bitmap->pixels->getGWorld(), true);
    }

    std::uint32_t pixel(int x, int y)
    {
        return GetBitmapPixel(bitmap.get(), std::uint32_t(x), std::uint32_t(y)) & 0xFFFFFF;
    }
    std::vector<std::uint32_t> pixels()
    {
        std::vector<std::uint32_t> all;
        for (int i = 0; i < side * side; ++i)
            all.push_back(pixel(i % side, i / side));
        return all;
    }

    static constexpr int side = 60;
    static constexpr RGBColor red{0xFFFF, 0, 0};
    FERef<NBitmap> bitmap;
    std::unique_ptr<NGraphics> graphics;
};

}

TEST_F(Surface, togglesBackToWhatWasThere)
{
    graphics->setForeground(red);
    graphics->paintOval(points(5, 5, 50, 40));
    const std::vector<std::uint32_t> before = pixels();
    const auto toggle = [&] {
        graphics->highlightRect(points(10, 10, 30, 30), false, true, false);
        graphics->highlightRect(points(0, 0, 60, 60), true, false, false);
        graphics->highlightOval(points(20, 20, 55, 55));
        graphics->gsave();
        Transform2D turned;
        turned.rotateAbout(0.7, 30, 30);
        graphics->concatTransform(turned);
        graphics->clipToRect(points(20, 20, 50, 50), true);
        graphics->invertRect(points(10, 10, 40, 40));
        graphics->grestore();
    };
    toggle();
    EXPECT_NE(pixels(), before);
    toggle();
    EXPECT_EQ(pixels(), before);
}

TEST_F(Surface, fillsPixelsWithoutBlur)
{
    graphics->setForeground(red);
    graphics->paintRect(points(10, 10, 20, 20));
    const NPoint line[] = {{30 * pt, 10 * pt}, {30 * pt, 20 * pt}};
    graphics->setLineCap(LineCap::Butt);
    graphics->polyLine(line);
    constexpr std::uint32_t paper = 0xFFFFFF, ink = 0xFF0000;
    EXPECT_EQ(pixel(9, 15), paper);
    EXPECT_EQ(pixel(10, 10), ink);
    EXPECT_EQ(pixel(19, 19), ink);
    EXPECT_EQ(pixel(20, 15), paper);
    EXPECT_EQ(pixel(29, 15), paper);
    EXPECT_EQ(pixel(30, 15), ink);
    EXPECT_EQ(pixel(31, 15), paper);
}

// Two drawing objects share the painter of a surface and do not inherit each other's clip or colour.
TEST_F(Surface, servesSeveralObjectsInTurn)
{
    const std::unique_ptr<NGraphics> other = CreateGraphics(nullptr, bitmap->pixels->getGWorld(), true);
    graphics->setForeground(red);
    graphics->clipToRect(points(0, 0, 10, 10), true);
    graphics->paintRect(points(0, 0, 60, 60));
    other->paintRect(points(20, 20, 30, 30));
    graphics->paintRect(points(0, 0, 60, 60));
    EXPECT_EQ(pixel(25, 25), 0u);
    EXPECT_EQ(pixel(5, 5), 0xFF0000u);
    EXPECT_EQ(pixel(40, 40), 0xFFFFFFu);
}

TEST_F(Surface, hasPortsThatNest)
{
    RectangleGraphics inner;
    EXPECT_EQ(GetCurrentGraphics(), nullptr);
    {
        const PortScope port(*graphics);
        PushClipRect(points(0, 0, 20, 20), true);
        {
            const PortScope nested(inner);
            const ClipScope clip(points(5, 5, 10, 10));
            EXPECT_EQ(GetCurrentGraphics(), &inner);
            GetCurrentGraphics()->paintRect(points(0, 0, 60, 60));
        }
        EXPECT_EQ(GetCurrentGraphics(), graphics.get());
        EXPECT_EQ(graphics->getState()->getClipBounds(), points(0, 0, 20, 20));
    }
    EXPECT_EQ(inner.getBounds(), points(5, 5, 10, 10));
    EXPECT_EQ(graphics->getState()->getClipBounds(), LargeNRect) << "a clip left open goes with its port";
    PopPort();
    PopClip();
    PushClipRect(points(0, 0, 1, 1), true);
    EXPECT_EQ(GetCurrentGraphics(), nullptr);
}

TEST(DrawingPurpose, nests)
{
    PushCurrentGraphics(DrawingPurpose::CellPDF);
    PushCurrentGraphics(DrawingPurpose::PrintedPage);
    EXPECT_EQ(GetDrawingPurpose(), DrawingPurpose::PrintedPage);
    PopCurrentGraphics();
    EXPECT_EQ(GetDrawingPurpose(), DrawingPurpose::CellPDF);
    PopCurrentGraphics();
    EXPECT_EQ(GetDrawingPurpose(), DrawingPurpose::Screen);
}
