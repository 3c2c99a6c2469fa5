#include "Dialogs/AlignGraphics.h"

#include <gtest/gtest.h>

namespace {

constexpr FixCoord point = FixCoordsPerPoint;

GraphicPlace place(int left, int top, int width, int height)
{
    return {{left * point, top * point, 0, 0}, {0, 1, 0, 1}, {width * point, height * point}};
}

}

TEST(AlignGraphic, BringsEdgesInLine)
{
    const GraphicPlace model = place(20, 10, 300, 200);
    const struct
    {
        AlignedEdges edges;
        bool keepsProportions;
        GraphicPlace before, after;
    } cases[] = {
        {{true, false, false, false}, true, place(5, 5, 200, 100), place(20, 5, 200, 100)},
        {{false, false, true, false}, true, place(5, 5, 200, 100), place(120, 5, 200, 100)},
        {{false, false, true, false},
         true,
         place(5, 5, 400, 100),
         place(0, 5, 400, 100)}, // no room at the left
        {{true, false, true, false}, true, place(5, 5, 200, 100), place(20, 5, 300, 150)},
        {{true, false, true, false}, false, place(5, 5, 200, 100), place(20, 5, 300, 100)},
        {{true, false, true, false}, true, place(5, 5, 0, 100), place(20, 5, 300, 100)}, // no proportions
        {{true, true, true, true}, true, place(5, 5, 200, 100), model},
    };
    for (auto const& each : cases)
        EXPECT_EQ(AlignGraphic(model, each.before, each.edges, each.keepsProportions), each.after);
}
