#include "Boxes/Writing/GraphicsDirectives.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Options/Values/OptionReports.h"

#include <gtest/gtest.h>

namespace {

using enum StyleOption;

constexpr RGBColor Red = {0xFFFF, 0, 0}, Blue = {0, 0, 0xFFFF};

// Colours stand for themselves, everything else behind the name of its option.
ExprRef directive(CommandOrOption option, ExprObject const* value, ExprObject const* exponent)
{
    if (CommandValueClass(option) == OptionClass::Color && !exponent)
        return value;
    return exponent ? MakeFunctionExpr(CommandName(option), value, exponent)
                    : MakeFunctionExpr(CommandName(option), value);
}

class GraphicsDirectivesTest : public testing::Test
{
protected:
    void SetUp() override { SetDirectiveFormOfOption(directive); }
    void TearDown() override { SetDirectiveFormOfOption(nullptr); }

    // What is no directive stands behind a bar.
    std::string written(BoxTypeNumber element, BoxContext context = BoxContext::Graphics2D) const
    {
        const auto [directives, rest] = WriteAsDirectives(style, context, element);
        std::string text;
        for (ExprRef const& each : directives)
            text += (text.empty() ? "" : ", ") + ExprToString(each.get());
        OptionRuleArray left;
        GetCellStyleRules(rest, EverySetOption, left);
        for (OptionRule const& each : left)
            text += std::string(text.empty() || &each != &*left.begin() ? "" : " ") + "| " +
                    CommandName(each.command);
        return text;
    }
    void setColor(StyleOption option, RGBColor const& color)
    {
        style = SetCellStyleExpr(style, option, TypedColorToExpr(TypedColor(color)).get());
    }
    void setWholeColor(RGBColor const& color)
    {
        for (const StyleOption option : {GraphicsColor, FrontFaceColor, BackFaceColor})
            setColor(option, color);
        style = MarkCellStyleOption(style, CommandOrOption::FontColor, true);
    }

    CellStyle* style = CellStyleWithNothingSet(GetBaseCellStyle());
};

TEST_F(GraphicsDirectivesTest, SayNoMoreThanTheStyle)
{
    using enum BoxTypeNumber;
    EXPECT_EQ(written(DiskBox), "");
    // A colour is for areas and texts, too: a line has neither.
    setColor(GraphicsColor, Red);
    EXPECT_EQ(written(LineBox), "RGBColor[1, 0, 0]");
    EXPECT_EQ(written(GraphicsGroupBox), "| GraphicsColor");
    setWholeColor(Red);
    EXPECT_EQ(written(GraphicsGroupBox), "RGBColor[1, 0, 0] | FontColor");
    // Who says how edges look has them drawn.
    setColor(EdgeColor, Blue);
    EXPECT_EQ(written(DiskBox), "RGBColor[1, 0, 0] | EdgeColor| FontColor");
    style = SetCellStyleBool(style, DrawEdges, true);
    style = SetCellStyleDouble(style, EdgeOpacity, 0.5);
    EXPECT_EQ(written(DiskBox),
              "RGBColor[1, 0, 0], EdgeForm[{RGBColor[0, 0, 1], EdgeOpacity[0.5]}] | FontColor");
    style = SetCellStyleBool(style, DrawEdges, false);
    EXPECT_EQ(written(DiskBox), "RGBColor[1, 0, 0], EdgeForm[None] | FontColor");
}

TEST_F(GraphicsDirectivesTest, TellTheSidesOfFacesApart)
{
    using enum BoxTypeNumber;
    constexpr BoxContext space = BoxContext::Graphics3D;
    setColor(FrontFaceColor, Red);
    EXPECT_EQ(written(DiskBox), "| FrontFaceColor");
    style = SetCellStyleBool(style, DrawFrontFaces, true);
    EXPECT_EQ(written(DiskBox), "FaceForm[RGBColor[1, 0, 0]]");
    EXPECT_EQ(written(Sphere3DBox, space), "FaceForm[RGBColor[1, 0, 0], {}]");
    setColor(BackFaceColor, Red);
    style = SetCellStyleBool(style, DrawBackFaces, true);
    EXPECT_EQ(written(Sphere3DBox, space), "FaceForm[RGBColor[1, 0, 0]]");
    style = SetCellStyleBool(style, DrawBackFaces, false);
    EXPECT_EQ(written(Polygon3DBox, space), "FaceForm[RGBColor[1, 0, 0], None] | BackFaceColor");

    // Light is said once for both.
    style = CellStyleWithNothingSet(GetBaseCellStyle());
    setColor(FrontFaceGlowColor, Blue);
    setColor(BackFaceGlowColor, Blue);
    EXPECT_EQ(written(Sphere3DBox, space), "RGBColor[0, 0, 1]");
}

}
