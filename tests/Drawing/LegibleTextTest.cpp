#include "Drawing/LegibleText.h"

#include "Options/Font.h"

#include <gtest/gtest.h>

namespace {

constexpr RGBColor gray(double share)
{
    const auto part = std::uint16_t(share * 0xFFFF);
    return {part, part, part};
}
constexpr RGBColor darkPage = gray(0.13), white = gray(1), black = gray(0), blue = {0, 0, 0xFFFF};

TEST(LegibleText, IsDarkOnLightAndLightOnDark)
{
    EXPECT_EQ(LegibleColor(white, darkPage), white);
    EXPECT_EQ(LegibleColor(black, darkPage), white);
    EXPECT_EQ(LegibleColor(white, {0xFFFF, 0xFFFF, 0}), black);
    EXPECT_EQ(LegibleColor(blue, white), blue);
    const RGBColor lighter = LegibleColor(blue, darkPage);
    EXPECT_EQ(lighter.blue, 0xFFFF);
    EXPECT_EQ(lighter.red, lighter.green);
    EXPECT_GT(lighter.red, 0x4000);
    EXPECT_LT(lighter.red, 0x9000);
    // There is always one that can be read.
    for (double share = 0; share <= 1; share += 0.05)
        EXPECT_NE(LegibleColor(gray(share), gray(share)), gray(share));
}

TEST(LegibleText, ChangesOnlyWhatIsDrawnInItsScope)
{
    Font* const font = SetFontBackground(SetFontColor(GetDefaultFont(), black), TypedColor(darkPage));
    EXPECT_EQ(ShownFontColor(font), black);
    {
        const LegibleTextScope legible(true);
        EXPECT_EQ(ShownFontColor(font), white);
        EXPECT_EQ(ShownFontColor(SetFontBackground(font, TypedColor(white))), black);
    }
    EXPECT_EQ(ShownFontColor(font), black);
}

}
