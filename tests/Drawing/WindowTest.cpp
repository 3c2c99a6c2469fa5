// Drawing in windows outside their updates.
#include "Drawing/BackEnds/NotebookInvalidationGraphics.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Options/KeywordTypes.h"
#include "Platform/DesktopView.h"
#include "Platform/DesktopWindow.h"

#include <gtest/gtest.h>
#include <QCoreApplication>
#include <QImage>

namespace {

constexpr FixCoord pt = FixCoordsPerPoint;

constexpr Rect points(int left, int top, int right, int bottom)
{
    return {left * pt, top * pt, right * pt, bottom * pt};
}

// A window that shows its content twice as large, and can put its drawing off.
class LargeWindow final : public DesktopWindow
{
public:
    LargeWindow() : DesktopWindow(WindowClass::Document, StandardWindowAttributes, points(50, 50, 250, 150))
    {}

    bool defersRedrawing() const override { return isDeferring; }
    double magnification() const override { return 2; }
    NotebookRenderingEngine renderingEngine() const override { return engine; }

    QRgb pixel(int x, int y) { return surface()->image()->pixel(x, y) & 0xFFFFFF; }

    bool isDeferring = false;
    NotebookRenderingEngine engine{};
};

class Windows : public testing::Test
{
protected:
    void SetUp() override
    {
        window = CountedRef<LargeWindow>::make();
        window->setVisible(true);
        window->surface();
        view = CountedRef<DrawnView>::make(window.get(), window->contentBounds());
        while (!window->invalidBounds().isEmpty())
            QCoreApplication::processEvents();
    }
    void TearDown() override { window->setVisible(false); }

    static constexpr RGBColor red{0xFFFF, 0, 0};
    CountedRef<LargeWindow> window;
    CountedRef<DrawnView> view; // which has been drawn
};

}

TEST_F(Windows, areDrawnInAtAnyTime)
{
    {
        const GraphicsScope port(window.get(), nullptr, nullptr, true);
        EXPECT_EQ(GetCurrentGraphics()->getState()->clipBounds, points(0, 0, 100, 50));
        GetCurrentGraphics()->setForeground(red);
        GetCurrentGraphics()->paintRect(points(10, 10, 20, 20));
        GetCurrentGraphics()->flush();
    }
    EXPECT_EQ(window->pixel(21, 21), 0xFF0000u);
    EXPECT_EQ(window->pixel(41, 21), 0xFFFFFFu);
}

TEST_F(Windows, scrollTheirPixels)
{
    const GraphicsScope port(window.get());
    Graphics& graphics = *GetCurrentGraphics();
    graphics.setForeground(red);
    graphics.paintRect(points(10, 10, 20, 20));
    window->invalidate(points(20, 20, 30, 30));
    EXPECT_EQ(graphics.scrollRect(points(0, 0, 100, 50), 0, 5 * pt), points(0, 0, 100, 5));
    EXPECT_EQ(window->pixel(21, 21), 0xFFFFFFu);
    EXPECT_EQ(window->pixel(21, 49), 0xFF0000u);
    EXPECT_EQ(window->invalidBounds(), points(20, 20, 30, 40)) << "what is stale moves along";
    EXPECT_EQ(graphics.scrollRect(points(0, 0, 100, 50), 0, 1), (Rect{0, 0, 100 * pt, 50 * pt + 1}))
        << "an eighth of a pixel cannot be moved";
}

TEST_F(Windows, putDrawingOff)
{
    window->isDeferring = true;
    {
        const GraphicsScope port(window.get());
        GetCurrentGraphics()->paintRect(points(10, 10, 20, 20));
        EXPECT_EQ(window->invalidBounds(), EmptyRect);
    }
    EXPECT_EQ(window->invalidBounds(), points(20, 20, 40, 40));
    EXPECT_EQ(window->pixel(21, 21), 0xFFFFFFu);
}

// A window may close, and get a new drawing object, while something draws in it.
TEST_F(Windows, stayUntilTheirPortsAreClosed)
{
    for (const bool isClosing : {false, true}) {
        window = CountedRef<LargeWindow>::make();
        const GraphicsScope port(window.get(), nullptr, nullptr, true);
        Graphics* const first = GetCurrentGraphics();
        window->engine = NotebookRenderingEngine::QuickDraw;
        {
            const GraphicsScope inner(window.get(), nullptr, nullptr, true);
            EXPECT_NE(GetCurrentGraphics(), first);
        }
        if (isClosing)
            window = CountedRef<LargeWindow>::make();
        GetCurrentGraphics()->paintRect(points(10, 10, 20, 20));
        GetCurrentGraphics()->flush();
    }
}
