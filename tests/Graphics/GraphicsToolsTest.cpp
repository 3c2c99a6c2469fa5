#include "Graphics/GraphicsTools.h"

#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <gtest/gtest.h>

TEST(GraphicsTools, GoBackToTheLastThatSelects)
{
    const auto choose = [](GraphicsToolSet const& tools, std::string_view name) {
        SetGraphicsTool(tools, GraphicsToolFromName(name), false);
        return CurrentGraphicsTool(tools);
    };
    const auto previous = [] {
        return GetCellStyleKeyword<GraphicsTool>(GetGlobalCellStyle(), StyleOption::Default2DTool);
    };
    EXPECT_EQ(choose(Tools2D, "Reshape"), GraphicsTool::Reshape);
    EXPECT_EQ(choose(Tools2D, "DrawLine"), GraphicsTool::DrawLine);
    EXPECT_EQ(choose(Tools2D, "DrawCircle"), GraphicsTool::DrawCircle);
    EXPECT_EQ(previous(), GraphicsTool::Reshape);
    EXPECT_EQ(choose(Tools2D, "DrawPixel"), GraphicsTool::Select);
    EXPECT_EQ(choose(Tools2D, "NoSuchTool"), GraphicsTool::Select);
    EXPECT_EQ(choose(Tools2D, "EditLightSources"), GraphicsTool::EditLightSources);

    EXPECT_EQ(choose(Tools3D, "PanView"), GraphicsTool::PanView);
    EXPECT_EQ(choose(Tools3D, "GetCoordinates"), GraphicsTool::PanView);
}
