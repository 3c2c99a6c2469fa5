#include "Support/BoxFixtures.h"
#include "Support/BoxText.h"

#include <chrono>
#include <string>

INSTANTIATE_TEST_SUITE_P(Graphics2D, BoxFixture, test::boxFixtures("Graphics2D"), test::fixtureName);

// Its author could have the window stand still for hours.
TEST(Arrow, laysOutAnyNumberOfHeadsOnAnyNumberOfPoints)
{
    std::string heads, points;
    for (int i = 0; i < 20'000; ++i) {
        heads += (i > 0 ? ", {0.001, 0." : "{0.001, 0.") + std::to_string(10'000 + i) + '}';
        points += (i > 0 ? ", {" : "{") + std::to_string(i) + ", " + std::to_string(i % 7) + '}';
    }
    BoxSlot box = test::boxFromText("GraphicsBox[{Arrowheads[{" + heads + "}], ArrowBox[{" + points + "}]}]");
    const auto start = std::chrono::steady_clock::now();
    FormatBox(box, DefaultSheetStyle("Output"));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(15));
}
