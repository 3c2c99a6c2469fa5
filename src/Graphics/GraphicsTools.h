// What the mouse does in graphics: the tool that was chosen last. It is kept with the user's settings, where
// menus, palettes and graphics read it, one for pictures in the plane and one for those in space.
#pragma once

#include "Options/CellStyle.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <string_view>

constexpr bool IsDrawingTool(GraphicsTool tool)
{
    return GraphicsTool::DrawPoint <= tool && tool <= GraphicsTool::PlaceQuor;
}

constexpr bool IsSelectingTool(GraphicsTool tool)
{
    return tool == GraphicsTool::Select || tool == GraphicsTool::Reshape;
}

struct GraphicsToolSet
{
    StyleOption current;
    StyleOption previous; // to which drawing returns: Select or Reshape
    StyleOption isPersistent;
    bool hasCoordinates;
};
constexpr GraphicsToolSet Tools2D{StyleOption::Current2DTool, StyleOption::Default2DTool,
                                  StyleOption::IsPersistent2DTool, true};
constexpr GraphicsToolSet Tools3D{StyleOption::Current3DTool, StyleOption::Default3DTool,
                                  StyleOption::IsPersistent3DTool, false};

// Select for a name that is none.
GraphicsTool GraphicsToolFromName(std::string_view name);
GraphicsTool CurrentGraphicsTool(GraphicsToolSet const& tools);
// A persistent tool stays after something was drawn.
void SetGraphicsTool(GraphicsToolSet const& tools, GraphicsTool tool, bool isPersistent);
// As the user does: a tool that is chosen once more stays.
void ChooseGraphicsTool(GraphicsToolSet const& tools, GraphicsTool tool);
// For the one before it that selects.
void PutGraphicsToolAway(GraphicsToolSet const& tools);
