// The points of a locator pane have the coordinates of the plot in it.
#include "Boxes/FormatPass.h"
#include "Controls/LocatorPaneBox.h"
#include "Graphics/GraphicRoot.h"
#include "Support/BoxText.h"
#include "Support/FirstBox.h"

namespace {

constexpr char Plot[] = "GraphicsBox[LineBox[{{0, 0}, {10, 5}}], PlotRange -> {{0, 10}, {0, 5}}, "
                        "ImagePadding -> 10, ImageSize -> 220]";

struct Shown
{
    explicit Shown(std::string const& arguments) : box(test::boxFromText("LocatorPaneBox[" + arguments + "]"))
    {
        FormatBox(box, DefaultSheetStyle("Output"));
        pane = test::firstBox<LocatorPaneBox>(*box, BoxTypeNumber::LocatorPaneBox);
    }

    BoxSlot box;
    LocatorPaneBox* pane;
};

TEST(LocatorRange, IsThatOfThePlot)
{
    const Shown shown("{{0, 0}, {10, 5}, {5, 2.5}}, " + std::string(Plot));
    auto const& graphic = *test::firstBox<GraphicRoot>(*shown.pane, BoxTypeNumber::GraphicsBox);
    Rect plot = graphic.rectInPlot({0, 10}, {0, 5});
    const Point origin = graphic.pointOffsetInAncestor(shown.pane);
    OffsetRect(plot, origin.x, origin.y);
    EXPECT_EQ(shown.pane->placeOf(1), (Point{plot.left, plot.bottom}));
    EXPECT_EQ(shown.pane->placeOf(2), (Point{plot.right, plot.top}));
    EXPECT_EQ(shown.pane->placeOf(3), (Point{(plot.left + plot.right) / 2, (plot.top + plot.bottom) / 2}));
}

TEST(LocatorRange, CanBeItsOwn)
{
    // Within the plot, and over the whole pane where nobody asks for a plot.
    const Shown part("{{2, 1}, {4, 3}}, " + std::string(Plot) + ", {{2, 1}, {4, 3}}");
    const Shown whole("{0, 1}, " + std::string(Plot) + ", UseGraphicsRange -> False");
    const Rect area = part.pane->areaOf(1), pane = whole.pane->areaOf(1);
    EXPECT_EQ(part.pane->placeOf(1), (Point{area.left, area.bottom}));
    EXPECT_EQ(whole.pane->placeOf(1), (Point{pane.left, pane.top}));
    EXPECT_GT(pane.width(), 4 * area.width());
}

}
