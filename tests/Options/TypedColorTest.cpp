#include "OptionFixture.h"

using namespace test;

namespace {

struct ColorCase
{
    char const* written;
    RGBColor rgb;
};

TEST(TypedColor, readsEverySpace)
{
    const ColorCase cases[] = {
        {"RGBColor[1, 0.5, 0]", {65535, 32768, 0}},
        {"RGBColor[{1, 0, 0}]", {65535, 0, 0}},
        {"RGBColor[2, -1, 0]", {65535, 0, 0}},
        {"GrayLevel[1]", {65535, 65535, 65535}},
        {"Hue[0.]", {65535, 0, 0}},
        {"Hue[0.5, 1, 1]", {0, 65535, 65535}},
        {"Hue[0., 0., 0.5]", {32768, 32768, 32768}},
        {"CMYKColor[0, 1, 1, 0]", {65535, 0, 0}},
        {"CMYKColor[0.5, 0, 0, 0.75]", {0, 16384, 16384}},
        {"None", {0, 0, 0}},
    };
    for (ColorCase const& each : cases) {
        TypedColor color;
        ASSERT_TRUE(ReadTypedColor(expr(each.written).get(), color)) << each.written;
        const RGBColor rgb = TypedColorToRGBColor(color);
        EXPECT_NEAR(rgb.red, each.rgb.red, 4) << each.written;
        EXPECT_NEAR(rgb.green, each.rgb.green, 4) << each.written;
        EXPECT_NEAR(rgb.blue, each.rgb.blue, 4) << each.written;
    }
    TypedColor color;
    for (char const* refused : {"RGBColor[1, 2]", "RGBColor[a, b, c]", "Red", "{1, 0, 0}", "Glow[]", "1"})
        EXPECT_FALSE(ReadTypedColor(expr(refused).get(), color)) << refused;
    EXPECT_EQ(color, TypedColor());
}

TEST(TypedColor, writesWhatItRead)
{
    for (char const* written : {"RGBColor[1, 0, 1]", "GrayLevel[0]", "Hue[0]", "Hue[0, 1]", "Hue[0, 1, 1]",
                                "CMYKColor[0, 1, 0, 1]", "None", "Automatic", "RGBColor[1, 0, 1, 0]",
                                "\"WindowText\"", "Directive[RGBColor[1, 0, 0], Glow[RGBColor[0, 1, 0]]]"}) {
        TypedColor color;
        bool hasOpacity = false;
        ASSERT_TRUE(ReadTypedColor(expr(written).get(), color, SurfaceForms::Allowed, &hasOpacity))
            << written;
        EXPECT_EQ(text(TypedColorToExpr(color)), written);
    }
}

TEST(TypedColor, blendsOverABackground)
{
    const RGBColor white = {65535, 65535, 65535};
    EXPECT_EQ(TypedColorBlendToRGBColor(TypedColor({65535, 0, 0}), white), (RGBColor{65535, 0, 0}));
    EXPECT_EQ(TypedColorBlendToRGBColor(TypedColor({0, 0, 0}, 0), white), white);
    EXPECT_EQ(TypedColorBlendToRGBColor(TypedColor({0, 0, 0}), white, 0.5).red, 32768);
}

}
