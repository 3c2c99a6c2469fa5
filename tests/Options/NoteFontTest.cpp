#include "Options/NoteFont.h"
#include "OptionFixture.h"
#include "Options/CommandNumbers.h"

using namespace test;

namespace {

class NoteFontTest : public OptionsTest
{
protected:
    sNoteFont* plain = GetDefaultNoteFont();
};

TEST_F(NoteFontTest, givesOneRecordForEqualOptions)
{
    sNoteFont* const large = SetNoteFontSize(plain, 320);
    EXPECT_EQ(large, SetNoteFontSize(plain, 320));
    EXPECT_EQ(GetNoteFontSize(large), 320);
    EXPECT_TRUE(NoteFontHasOption(large, NMenuCommand::FontSize));
    EXPECT_FALSE(NoteFontHasOptions(plain));
    EXPECT_EQ(SetNoteFontSize(plain, GetNoteFontSize(plain)), plain);
    EXPECT_EQ(
        SetNoteFontOptionFlag(SetNoteFontSize(large, GetNoteFontSize(plain)), NMenuCommand::FontSize, false),
        plain);
    EXPECT_EQ(PlainNoteFont(SetNoteFontUnderline(SetNoteFontWeight(large, BoldFontWeight), true))->weight,
              PlainFontWeight);
}

TEST_F(NoteFontTest, staysWithinWhatCanBeDrawn)
{
    EXPECT_STREQ(styleOf("{FontFamily -> None}")->font->family, GetDefaultNoteFont()->family);
    sCellStyle* style = GetBaseCellStyle();
    for (int i = 0; i < 30; ++i)
        style = CombineCellStyles(nullptr, style,
                                  styleOf("{FontSize -> 5 Inherited, Magnification -> 5 Inherited}"), nullptr,
                                  StyleCombination::BothValues, false);
    EXPECT_LE(style->font->size, 5000 * 16);
    EXPECT_LE(style->font->magnification, 100);
}

TEST_F(NoteFontTest, worksOutWhatLayoutUses)
{
    sNoteFont* font = SetNoteFontSize(plain, 320);
    font = SetNoteFontTracking(font, FirstKeywordCode(NMenuCommand::FontTracking) + 6); // Wide
    EXPECT_EQ(GetNoteFontTracking(font), 19);
    EXPECT_EQ(GetNoteFontTracking(SetNoteFontTracking(font, 24)), 24);
    font = SetNoteFontMagnification(font, 2);
    EXPECT_EQ(GetNoteFontMagnificationRatio(font), 2);
    EXPECT_EQ(GetNoteFontTracking(font), 38);
    EXPECT_EQ(GetNoteFontVerticalShift(SetNoteFontCompatibilityType(font, CompatibilityType::Superscript)),
              -213);
    EXPECT_EQ(GetUnrotatedNoteFont(SetNoteFontRotation(font, 16))->rotationAngle, 0);
}

TEST_F(NoteFontTest, knowsItsColoursAndLook)
{
    RGBColor background;
    EXPECT_FALSE(GetNoteFontBackground(plain, background));
    EXPECT_EQ(background.red, 65535);
    sNoteFont* const font =
        styleOf("{Background -> RGBColor[1, 0, 0], FontColor -> RGBColor[0, 1, 0, 0.5], FontSize -> Large, "
                "CharacterEncoding -> \"MacintoshAutomaticEncoding\", FontSlant -> \"Italic\"}")
            ->font;
    EXPECT_TRUE(GetNoteFontBackground(font, background));
    EXPECT_EQ(background.green, 0);
    EXPECT_NEAR(GetNoteFontOpacity(font), 0.5, 0.001);
    EXPECT_EQ(GetNoteFontSize(font), 384);
    EXPECT_STREQ(FontCharacterEncodingName(font), "Automatic");
    EXPECT_EQ(GetNoteFontSlant(font), ItalicFontSlant);
    EXPECT_FALSE(NoteFontUsesIntegerLineHeights(font));
    EXPECT_TRUE(NoteFontUsesIntegerLineHeights(
        styleOf("{PrivateFontOptions -> {\"FontType\" -> \"Bitmap\"}}")->font));
}

}
