// What only pixels can do, and the stack of ports.
#include "Drawing/BackEnds/MeasuringGraphics.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingLimit.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/GlyphMetrics.h"
#include "Drawing/GraphicsPath.h"
#include "Drawing/Rules.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/ProgramState.h"
#include "Foundation/TextResourceNames.h"
#include "Images/Bitmap.h"
#include "Images/PixelAccess.h"
#include "Options/TypedColor.h"

#include <gtest/gtest.h>
#include <QPainter>
#include <QPainterPath>
#include <random>

namespace {

constexpr FixCoord pt = FixCoordsPerPoint;

constexpr Rect points(int left, int top, int right, int bottom)
{
    return {left * pt, top * pt, right * pt, bottom * pt};
}

class Surface : public testing::Test
{
protected:
    void SetUp() override
    {
        bitmap = Bitmap::create(side, side, false);
        graphics = CreateGraphics(nullptr, bitmap->pixels->drawingSurface(), true);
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
    CountedRef<Bitmap> bitmap;
    std::unique_ptr<Graphics> graphics;
};

}

TEST_F(Surface, togglesBackToWhatWasThere)
{
    graphics->setForeground(red);
    graphics->paintOval(points(5, 5, 50, 40));
    const std::vector<std::uint32_t> before = pixels();
    const auto toggle = [&] {
        graphics->highlightFrame(points(0, 0, 60, 60));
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

TEST_F(Surface, takesNoMoreOfWhatTakesTooLong)
{
    const std::vector<std::uint32_t> before = pixels();
    const auto draw = [&] {
        graphics->setForeground(red);
        graphics->paintOval(points(5, 5, 50, 40));
    };
    const bool wasAlone = std::exchange(NoDialogMode, false);
    {
        const DrawingLimit limit(std::chrono::seconds(-1));
        draw();
    }
    EXPECT_EQ(pixels(), before);
    EXPECT_EQ(GetLastError().number, int(TextResource::pictureLeftOut));
    NoDialogMode = wasAlone;
    draw();
    EXPECT_NE(pixels(), before);
}

// The author of a document could have given it more dashes than anybody can wait for.
TEST_F(Surface, takesNoMoreOfOneLineEither)
{
    std::vector<Point> zigzag;
    for (int i = 0; i < 1500; ++i)
        zigzag.push_back({i * pt / 25, i % 2 * 60 * pt});
    graphics->setLineWidth(50 * pt);
    const bool wasAlone = std::exchange(NoDialogMode, false);
    const auto start = std::chrono::steady_clock::now();
    for (const FixCoord dash : {1, 20'000 * pt}) {
        const DrawingLimit limit(std::chrono::seconds(1));
        const FixCoord dashes[] = {dash};
        graphics->setDashing(dashes);
        graphics->polyLine(zigzag);
        graphics->flush();
    }
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
    NoDialogMode = wasAlone;
}

TEST_F(Surface, dashesLinesOfManyPoints)
{
    std::vector<Point> line;
    for (int i = 0; i <= 1000; ++i)
        line.push_back({i * pt / 20, 10 * pt});
    const FixCoord dashes[] = {7 * pt, 3 * pt};
    graphics->setLineWidth(4 * pt);
    graphics->setLineCap(LineCap::Butt);
    graphics->setDashing(dashes);
    graphics->polyLine(line);
    graphics->flush();
    for (int x = 0; x < 50; ++x)
        EXPECT_EQ(pixel(x, 10), x % 10 < 7 ? 0 : 0xFFFFFFu) << x;
}

// Most of the line is far away, where nobody waits for its dashes.
TEST_F(Surface, dashesLinesThatGoFarOut)
{
    constexpr int far = 20'000; // a whole number of dashes and gaps
    const FixCoord dashes[] = {7 * pt, 3 * pt};
    graphics->setLineWidth(4 * pt);
    graphics->setLineCap(LineCap::Butt);
    graphics->setDashing(dashes);
    const Point way[] = {
        {-far * pt, 10 * pt}, {far * pt, 10 * pt}, {far * pt, 30 * pt}, {-far * pt, 30 * pt}};
    graphics->polyLine(way);
    graphics->flush();
    for (int x = 0; x < side; ++x) {
        EXPECT_EQ(pixel(x, 10), x % 10 < 7 ? 0 : 0xFFFFFFu) << x;
        EXPECT_EQ(pixel(side - 1 - x, 30), x % 10 < 7 ? 0 : 0xFFFFFFu) << x;
    }
}

// Smooth edges too: each step from the ground to the letter stays a step of the same kind.
TEST_F(Surface, tintsTheGroundAndLeavesLettersReadable)
{
    constexpr std::uint16_t full = 0xFFFF;
    SetSystemColorFunction([](char const*) { return RGBColor{0x3838, 0x7575, 0xD7D7}; });
    for (const bool isDark : {false, true}) {
        const std::uint16_t ground = isDark ? 0x2020 : full, letter = isDark ? full : 0;
        Font* const font = SetFontBackground(GetDefaultFont(), TypedColor(RGBColor{ground, ground, ground}));
        graphics->setFont(font);
        constexpr int steps = 10;
        for (int i = 0; i <= steps; ++i) {
            const auto level = std::uint16_t(ground + (letter - ground) * i / steps);
            graphics->setForeground({level, level, level});
            graphics->paintRect(points(i, 0, i + 1, 10));
        }
        const auto brightness = [&](int x) { return qGray(pixel(x, 5)); };
        const int letterBefore = brightness(steps);
        graphics->highlightRect(points(0, 0, 60, 60));
        EXPECT_NE(qRed(pixel(0, 5)), qBlue(pixel(0, 5))) << "the ground has a colour";
        EXPECT_NEAR(letterBefore, brightness(steps), 8);
        for (int i = 1; i <= steps; ++i)
            EXPECT_EQ(isDark, brightness(i) > brightness(i - 1)) << i;
    }
    SetSystemColorFunction(nullptr);
}

TEST_F(Surface, rulesFillWholePixels)
{
    graphics->setForeground({});
    Transform2D moved;
    moved.translate(0, 0.3125);
    graphics->concatTransform(moved);
    int y = 3 * pt;
    for (const FixCoord thickness : {3, 10, 15, 16, 30}) {
        PaintRule(*graphics, {5 * pt, y, 40 * pt, y + thickness});
        y += 5 * pt + 7;
    }
    int black = 0;
    for (int row = 0; row < side; ++row) {
        EXPECT_TRUE(pixel(20, row) == 0 || pixel(20, row) == 0xFFFFFF) << row;
        black += pixel(20, row) == 0;
    }
    EXPECT_EQ(black, 6);
}

TEST_F(Surface, fillsPixelsWithoutBlur)
{
    graphics->setForeground(red);
    graphics->paintRect(points(10, 10, 20, 20));
    const Point line[] = {{30 * pt, 10 * pt}, {30 * pt, 20 * pt}};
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

TEST_F(Surface, drawsSharpLinesOfEveryWidth)
{
    constexpr std::uint32_t paper = 0xFFFFFF, ink = 0;
    graphics->setLineCap(LineCap::Butt);
    for (int density : {1, 2}) {
        bitmap->pixels->drawingSurface()->setScale(density);
        for (int i = 0; i < 12; ++i) {
            constexpr FixCoord places[] = {15 * pt, 15 * pt + 5, 15 * pt + 12};
            const int lineWidth = 1 + i / 3;
            const FixCoord x = places[i % 3];
            graphics->eraseRect(points(0, 0, 60, 60), 0);
            graphics->setLineWidth(lineWidth * pt);
            const Point line[] = {{x, 0}, {x, 20 * pt}};
            graphics->polyLine(line);
            graphics->flush();
            int dark = 0;
            for (int column = 0; column < side; ++column) {
                const std::uint32_t shown = pixel(column, 10);
                EXPECT_TRUE(shown == ink || shown == paper) << lineWidth << " from " << x << " at " << column;
                dark += shown == ink;
            }
            EXPECT_EQ(dark, lineWidth * density);
        }
    }
}

TEST_F(Surface, drawsDots)
{
    graphics->setLineWidth(3 * pt);
    graphics->setLineCap(LineCap::Round);
    const FixCoord dots[] = {0, 6 * pt};
    graphics->setDashing(dots);
    const Point line[] = {{10 * pt, 10 * pt}, {50 * pt, 10 * pt}};
    graphics->polyLine(line);
    for (int x = 10; x < 50; x += 6) {
        EXPECT_LT(pixel(x, 10), 0x404040u) << x;
        EXPECT_EQ(pixel(x + 3, 10), 0xFFFFFFu) << x;
    }
}

// A long line is painted in pieces, and shows neither gaps nor caps between them.
TEST_F(Surface, drawsLongWideLinesWhole)
{
    constexpr int count = 4000;
    std::vector<Point> ring;
    for (int i = 0; i < count; ++i) {
        const double angle = 2 * 3.14159265358979 * i / count;
        ring.push_back(
            {PointsToFixCoord(30 + 20 * std::cos(angle)), PointsToFixCoord(30 + 20 * std::sin(angle))});
    }
    graphics->setLineWidth(4 * pt);
    const auto differences = [&](std::vector<std::uint32_t> const& expected) {
        const std::vector<std::uint32_t> shown = pixels();
        int different = 0;
        for (std::size_t i = 0; i < shown.size(); ++i)
            different += std::abs(int(shown[i] & 0xFF) - int(expected[i] & 0xFF)) > 80;
        return different;
    };
    graphics->frameOval(points(10, 10, 50, 50));
    const std::vector<std::uint32_t> expected = pixels();
    graphics->eraseRect(points(0, 0, 60, 60), 0);
    graphics->framePolygon(ring);
    EXPECT_LE(differences(expected), 8) << "pieces overlap in their antialiased edges";
    graphics->eraseRect(points(0, 0, 60, 60), 0);
    graphics->newPath(ring[0]);
    for (Point const& point : ring)
        graphics->lineTo(point);
    graphics->drawPath(PathPaint::Stroke);
    EXPECT_LE(differences(expected), 8);
}

TEST_F(Surface, laysLongTranslucentLinesOverAsAWhole)
{
    std::vector<Point> line;
    for (int i = 0; i <= 1000; ++i)
        line.push_back({i * pt * 60 / 1000, PointsToFixCoord(30 + 25 * std::sin(i * 1.7))});
    graphics->setLineWidth(2 * pt);
    graphics->polyLine(line);
    const std::vector<std::uint32_t> opaque = pixels();
    graphics->eraseRect(points(0, 0, 60, 60), 0);
    graphics->setOpacity(0.5);
    graphics->clipToRect(points(10, 10, 60, 60), true);
    graphics->polyLine(line);
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            const bool isClipped = x < 10 || y < 10;
            const int level = int(opaque[std::size_t(y * side + x)] & 0xFF);
            EXPECT_NEAR(int(pixel(x, y) & 0xFF), isClipped ? 255 : (255 + level) / 2, 2) << x << ", " << y;
        }
}

// Shapes of many points are filled in strips, which show no seams.
TEST_F(Surface, fillsShapesOfManyPoints)
{
    std::mt19937 random(1);
    std::vector<Point> noise = {{55 * pt, 55 * pt}, {5 * pt, 55 * pt}};
    QPolygonF outline = {{55, 55}, {5, 55}};
    for (int i = 0; i <= 1000; ++i) {
        noise.push_back({5 * pt + i * 50 * pt / 1000, FixCoord(random() % (50 * pt))});
        outline.append({FixCoordToPoints(noise.back().x), FixCoordToPoints(noise.back().y)});
    }
    for (const int density : {1, 2}) {
        QImage expected(side, side, QImage::Format_RGB32);
        expected.fill(Qt::white);
        QPainter painter(&expected);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.scale(density, density);
        QPainterPath path;
        path.addPolygon(outline);
        painter.fillPath(path, QColor::fromRgbF(0, 0, 0, 0.5));

        bitmap->pixels->drawingSurface()->setScale(density);
        graphics->eraseRect(points(0, 0, 60, 60), 0);
        graphics->setOpacity(0.5);
        graphics->fillPolygon(noise, nullptr);
        graphics->flush();
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x)
                EXPECT_NEAR(int(pixel(x, y) & 0xFF), qRed(expected.pixel(x, y)), 3) << x << ", " << y;
    }
}

TEST_F(Surface, drawsPointsAsEndsOfThePen)
{
    const Point point[] = {{30 * pt, 30 * pt}, {30 * pt, 30 * pt}};
    graphics->setLineWidth(4 * pt);
    for (LineCap cap : {LineCap::Butt, LineCap::Round, LineCap::Square}) {
        graphics->eraseRect(points(0, 0, 60, 60), 0);
        graphics->setLineCap(cap);
        graphics->polyLine(point);
        EXPECT_EQ(pixel(30, 30) == 0, cap != LineCap::Butt);
        EXPECT_EQ(pixel(28, 28) == 0, cap == LineCap::Square);
        EXPECT_EQ(pixel(33, 30), 0xFFFFFFu);
    }
}

TEST_F(Surface, showsFramesOfAnyHeight)
{
    graphics->highlightFrame(points(10, 10, 30, 11));
    EXPECT_EQ(pixel(20, 10), 0u);
}

TEST_F(Surface, drawsSmallOvalsWithoutAHole)
{
    graphics->setLineWidth(6 * pt);
    graphics->frameOval(points(28, 28, 32, 32));
    EXPECT_EQ(pixel(30, 30), 0u);
    EXPECT_EQ(pixel(25, 30), 0xFFFFFFu & pixel(34, 30));
}

// Text keeps its weight on dense screens, beside shapes that are filled.
TEST_F(Surface, drawsTextAsDarkAsItsOutlines)
{
    bitmap = Bitmap::create(400, 60, false);
    bitmap->pixels->drawingSurface()->setScale(2);
    graphics = CreateGraphics(nullptr, bitmap->pixels->drawingSurface(), true);
    const auto inkOf = [&](bool outlined) {
        graphics->eraseRect(points(0, 0, 200, 30), 0);
        const std::u16string_view text = u"Hamburgefonstiv";
        Font* const font = SetFontFamily(GetDefaultFont(), "TeX Gyre Pagella");
        graphics->setFont(font);
        FixCoord x = 10 * pt;
        for (const char16_t character : text) {
            if (outlined)
                DrawPath(*GetGlyphOutline(font, character)->translated(x, 20 * pt), *graphics,
                         PathPaint::Fill);
            else
                graphics->drawUnicodeTextAtPoint({&character, 1}, {x, 20 * pt});
            x += GetWidthOfCharacter(font, character);
        }
        graphics->flush();
        double ink = 0;
        for (int i = 0; i < 400 * 60; ++i)
            ink += 255 - (pixel(i % 400, i / 400) & 0xFF);
        return ink;
    };
    const double outlines = inkOf(true);
    EXPECT_NEAR(inkOf(false) / outlines, 1, 0.13);
}

// Two drawing objects share the painter of a surface and do not inherit each other's clip or colour.
TEST_F(Surface, servesSeveralObjectsInTurn)
{
    const std::unique_ptr<Graphics> other = CreateGraphics(nullptr, bitmap->pixels->drawingSurface(), true);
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
    MeasuringGraphics inner;
    EXPECT_EQ(GetCurrentGraphics(), nullptr);
    {
        const GraphicsScope port(*graphics);
        PushClipRect(points(0, 0, 20, 20), true);
        {
            const GraphicsScope nested(inner);
            const ClipScope clip(inner, points(5, 5, 10, 10));
            EXPECT_EQ(GetCurrentGraphics(), &inner);
            GetCurrentGraphics()->paintRect(points(0, 0, 60, 60));
        }
        EXPECT_EQ(GetCurrentGraphics(), graphics.get());
        EXPECT_EQ(graphics->getState()->clipBounds, points(0, 0, 20, 20));
    }
    EXPECT_EQ(inner.getBounds(), points(5, 5, 10, 10));
    EXPECT_EQ(graphics->getState()->clipBounds, LargeRect) << "a clip left open goes with its port";
    PopGraphics();
    PopClip();
    PushClipRect(points(0, 0, 1, 1), true);
    EXPECT_EQ(GetCurrentGraphics(), nullptr);
}

TEST(DrawingPurpose, nests)
{
    PushDrawingPurpose(DrawingPurpose::CellPDF);
    PushDrawingPurpose(DrawingPurpose::PrintedPage);
    EXPECT_EQ(GetDrawingPurpose(), DrawingPurpose::PrintedPage);
    PopDrawingPurpose();
    EXPECT_EQ(GetDrawingPurpose(), DrawingPurpose::CellPDF);
    PopDrawingPurpose();
    EXPECT_EQ(GetDrawingPurpose(), DrawingPurpose::Screen);
}
