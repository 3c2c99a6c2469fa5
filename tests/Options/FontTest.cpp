#include "Options/Font.h"
#include "OptionFixture.h"
#include "Options/CommandNumbers.h"

using namespace test;

namespace {

class FontTest : public OptionsTest
{
protected:
    Font* plain = GetDefaultFont();
};

TEST_F(FontTest, givesOneRecordForEqualOptions)
{
    Font* const large = SetFontSize(plain, 320);
    EXPECT_EQ(large, SetFontSize(plain, 320));
    EXPECT_EQ(GetFontSize(large), 320);
    EXPECT_TRUE(FontHasOption(large, CommandOrOption::FontSize));
    EXPECT_FALSE(FontHasOptions(plain));
    EXPECT_EQ(SetFontSize(plain, GetFontSize(plain)), plain);
    EXPECT_EQ(MarkFontOption(SetFontSize(large, GetFontSize(plain)), CommandOrOption::FontSize, false),
              plain);
    EXPECT_EQ(PlainFontOf(SetFontUnderline(SetFontWeight(large, BoldFontWeight), true))->weight,
              PlainFontWeight);
}

TEST_F(FontTest, staysWithinWhatCanBeDrawn)
{
    EXPECT_STREQ(styleOf("{FontFamily -> None}")->font->family, GetDefaultFont()->family);
    CellStyle* style = GetBaseCellStyle();
    for (int i = 0; i < 30; ++i)
        style = CombineCellStyles(nullptr, style,
                                  styleOf("{FontSize -> 5 Inherited, Magnification -> 5 Inherited}"), nullptr,
                                  StyleCombination::BothValues, false);
    EXPECT_LE(style->font->size, 5000 * 16);
    EXPECT_LE(style->font->magnification, 100);
}

TEST_F(FontTest, worksOutWhatLayoutUses)
{
    Font* font = SetFontSize(plain, 320);
    font = SetFontTracking(font, FirstKeywordCode(CommandOrOption::FontTracking) + 6); // Wide
    EXPECT_EQ(GetFontTracking(font), 19);
    EXPECT_EQ(GetFontTracking(SetFontTracking(font, 24)), 24);
    font = SetFontMagnification(font, 2);
    EXPECT_EQ(GetFontMagnificationRatio(font), 2);
    EXPECT_EQ(GetFontTracking(font), 38);
    EXPECT_EQ(GetFontVerticalShift(SetFontCompatibilityType(font, CompatibilityType::Superscript)), -213);
    EXPECT_EQ(GetUnrotatedFont(SetFontRotation(font, 16))->rotationAngle, 0);
}

TEST_F(FontTest, knowsItsColoursAndLook)
{
    RGBColor background;
    EXPECT_FALSE(GetFontBackground(plain, background));
    EXPECT_EQ(background.red, 65535);
    Font* const font =
        styleOf("{Background -> RGBColor[1, 0, 0], FontColor -> RGBColor[0, 1, 0, 0.5], FontSize -> Large, "
                "CharacterEncoding -> \"MacintoshAutomaticEncoding\", FontSlant -> \"Italic\"}")
            ->font;
    EXPECT_TRUE(GetFontBackground(font, background));
    EXPECT_EQ(background.green, 0);
    EXPECT_NEAR(GetFontOpacity(font), 0.5, 0.001);
    EXPECT_EQ(GetFontSize(font), 384);
    EXPECT_STREQ(FontCharacterEncodingName(font), "Automatic");
    EXPECT_EQ(GetFontSlant(font), ItalicFontSlant);
    EXPECT_FALSE(FontUsesIntegerLineHeights(font));
    EXPECT_TRUE(
        FontUsesIntegerLineHeights(styleOf("{PrivateFontOptions -> {\"FontType\" -> \"Bitmap\"}}")->font));
}

}
