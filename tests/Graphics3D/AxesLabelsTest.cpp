#include "Boxes/Inspection/FormulaSheet.h"
#include "Graphics/Decorations/Pieces.h"
#include "Graphics/GraphicDecoration.h"
#include "Graphics3D/Graphics3DBox.h"
#include "Support/Graphics3D.h"

#include <gtest/gtest.h>

namespace {

void listLabels(Box const& box, std::vector<Rect>& shown)
{
    if (box.is(BoxTypeNumber::Text3DBox)) {
        if (!static_cast<GraphicElement const&>(box).isHidden())
            shown.push_back(box.boundingRect());
        return;
    }
    for (BoxSlot const& child : box.children())
        listLabels(*child, shown);
}

}

// Where two axes meet, and where one is seen nearly from its end.
TEST(AxesLabels, DoNotRunIntoOneAnother)
{
    for (std::string const view : {"{1.3, -2.4, 2}", "{0.3, -3, 0.2}", "{2, 0.2, 1}", "{-1, -1, -2}"}) {
        SCOPED_TRACE(view);
        FormulaSheet const sheet(
            "Graphics3DBox[CuboidBox[{0, 0, 0}, {1, 1, 1.5}], Axes -> True, ViewPoint -> " + view +
            ", ImageSize -> 160]");
        std::vector<Rect> shown;
        listLabels(*test::graphicIn(*sheet.formulas().at(0).box).decorationBox(BoxTypeNumber::Axes3DBox),
                   shown);
        EXPECT_GE(shown.size(), 4u);
        for (std::size_t i = 0; i < shown.size(); ++i)
            for (std::size_t j = 0; j < i; ++j)
                EXPECT_FALSE(AreOverlapping(shown[i], shown[j])) << i << ' ' << j;
    }
}
