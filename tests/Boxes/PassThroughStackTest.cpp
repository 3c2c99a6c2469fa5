#include "Boxes/PassThroughStack.h"

#include "Support/BoxText.h"

#include <gtest/gtest.h>

namespace {

// What the wrappers of the box become around y.
std::string around(char const* box)
{
    PassThroughStack wrappers;
    wrappers.setFromBox(test::boxFromText(box).get());
    BoxSlot other = test::boxFromText("\"y\"");
    wrappers.rewrap(other);
    return test::expressionText(*other);
}

TEST(PassThroughStackTest, JoinsWhatItHolds)
{
    EXPECT_EQ(around(R"("x")"), R"("y")");
    EXPECT_EQ(around(R"(StyleBox[AdjustmentBox[StyleBox["x", FontSize->9], BoxBaselineShift->1],
                        FontSize->8, FontSlant->"Italic"])"),
              R"(StyleBox[AdjustmentBox["y", BoxBaselineShift->1], FontSize->9, FontSlant->"Italic"])");
}

// The name would override the options around it.
TEST(PassThroughStackTest, KeepsStylesThatDoNotJoin)
{
    constexpr char both[] = R"(StyleBox[StyleBox["y", "Title"], FontSize->8])";
    EXPECT_EQ(around(both), both);
}

}
