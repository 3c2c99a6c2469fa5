#include "Boxes/Box.h"
#include "Boxes/Inspection/FormulaSheet.h"
#include "Drawing/BackEnds/DumpGraphics.h"
#include "Support/BoxText.h"

#include <gtest/gtest.h>

// A point of a graphic in space is in the element that shows there.
TEST(PointedElement, LiesNearestToTheEye)
{
    FormulaSheet const sheet("Graphics3DBox[{{SphereBox[{-2, 0, 0}]}, Text3DBox[GraphicsBox[{}], {0, 0, 9}], "
                             "TagBox[SphereBox[{2, 0, 0}], \"right\"], SphereBox[{2, 9, 0}, 2]}, "
                             "ViewPoint -> {0, -Infinity, 0}, PlotRange -> {{-4, 4}, {-1, 11}, {-2, 2}}, "
                             "ImageSize -> 400]");
    Box const* graphic = sheet.formulas().at(0).box.get();
    while (!graphic->is(BoxTypeNumber::Graphics3DBox))
        graphic = graphic->child(0);
    const auto at = [&](double across) {
        return test::expressionText(*graphic->boxAtPoint(
            {FixCoord(graphic->width * across), (graphic->descent - graphic->ascent) / 2}));
    };
    DumpGraphics dump;
    sheet.draw(dump);
    EXPECT_EQ(at(0.25), "SphereBox[{-2, 0, 0}]");
    EXPECT_EQ(at(0.75), "SphereBox[{2, 0, 0}]");
    EXPECT_EQ(at(0.95), "SphereBox[{2, 9, 0}, 2]");
    EXPECT_EQ(graphic->boxAtPoint({graphic->width / 2, 0}), graphic);
}
