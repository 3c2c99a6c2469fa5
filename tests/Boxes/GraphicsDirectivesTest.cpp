#include "Boxes/Writing/GraphicsDirectives.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionReports.h"
#include "Support/Boxes.h"

#include <gtest/gtest.h>

namespace {

using enum CellStyleCommand;

constexpr RGBColor Red = {0xFFFF, 0, 0}, Blue = {0, 0, 0xFFFF};

// Colours stand for themselves, everything else behind the name of its option.
ExprRef directive(NMenuCommand option, ExprObject const* value, ExprObject const* exponent)
{
    if (CommandValueClass(option) == OptionClass::Color && !exponent)
        return value;
    return exponent ? MakeFunctionExpr(CommandName(option), value, exponent)
                    : MakeFunctionExpr(CommandName(option), value);
}

class GraphicsDirectivesTest : public testing::Test
{
protected:
    static void SetUpTestSuite() { test::loadBoxes(); }
    void SetUp() override { SetDirectiveFormOfOption(directive); }
    void TearDown() override { SetDirectiveFormOfOption(nullptr); }

    std::string written(BoxContext context = BoxContext::Graphics2D) const
    {
        std::string text;
        for (ExprRef const& each : GraphicsDirectives(style, context))
            text += (text.empty() ? "" : ", ") + ExprToString(each.get());
        return text;
    }

    sCellStyle* style = CellStyleWithoutValues(GetBaseCellStyle());
};

TEST_F(GraphicsDirectivesTest, SayWhatTheStyleSets)
{
    EXPECT_EQ(written(), "");
    style = SetCellStyleColor(style, GraphicsColor, Red);
    EXPECT_EQ(written(), "RGBColor[1, 0, 0]");
    // Edges that are not drawn have no form.
    style = SetCellStyleColor(style, EdgeColor, Blue);
    EXPECT_EQ(written(), "RGBColor[1, 0, 0]");
    style = SetCellStyleBool(style, DrawEdges, true);
    EXPECT_EQ(written(), "RGBColor[1, 0, 0], EdgeForm[RGBColor[0, 0, 1]]");
    style = SetCellStyleDouble(style, EdgeOpacity, 0.5);
    EXPECT_EQ(written(), "RGBColor[1, 0, 0], EdgeForm[{RGBColor[0, 0, 1], EdgeOpacity[0.5]}]");
    style = SetCellStyleBool(style, DrawEdges, false);
    EXPECT_EQ(written(), "RGBColor[1, 0, 0], EdgeForm[None]");

    style = SetCellStyleDouble(style, PointSize, 3);
    style = StyleWithoutGraphicsDirectives(style);
    EXPECT_EQ(written(), "");
    EXPECT_FALSE(CellStyleHasValues(style));
}

TEST_F(GraphicsDirectivesTest, TellTheSidesOfFacesApart)
{
    constexpr BoxContext space = BoxContext::Graphics3D;
    style = SetCellStyleColor(style, FrontFaceColor, Red);
    EXPECT_EQ(written(), "FaceForm[RGBColor[1, 0, 0]]");
    EXPECT_EQ(written(space), "FaceForm[RGBColor[1, 0, 0], {}]");
    style = SetCellStyleColor(style, BackFaceColor, Red);
    EXPECT_EQ(written(space), "FaceForm[RGBColor[1, 0, 0]]");
    style = SetCellStyleBool(style, DrawBackFaces, false);
    EXPECT_EQ(written(space), "FaceForm[RGBColor[1, 0, 0], None]");

    // Light is said once for both.
    style = CellStyleWithoutValues(GetBaseCellStyle());
    style = SetCellStyleColor(SetCellStyleColor(style, FrontFaceGlowColor, Blue), BackFaceGlowColor, Blue);
    EXPECT_EQ(written(space), "RGBColor[0, 0, 1]");
}

}
