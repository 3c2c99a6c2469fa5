#include "Graphics/GraphicsTools.h"

#include "Options/CommandTable.h"
#include "Options/GlobalStyles.h"

namespace {

// Those that are not built: choosing one goes back to Select.
bool isMissing(GraphicsTool tool)
{
    return tool == GraphicsTool::DrawArc || tool == GraphicsTool::DrawPixel ||
           tool == GraphicsTool::SampleColor;
}

}

GraphicsTool GraphicsToolFromName(std::string_view name)
{
    const GraphicsTool tool = KeywordFromName<GraphicsTool>(name).value_or(GraphicsTool::None);
    return tool != GraphicsTool::None ? tool : GraphicsTool::Select;
}

GraphicsTool CurrentGraphicsTool(GraphicsToolSet const& tools)
{
    return GetCellStyleKeyword<GraphicsTool>(GetGlobalCellStyle(), tools.current);
}

void SetGraphicsTool(GraphicsToolSet const& tools, GraphicsTool tool, bool isPersistent)
{
    if (tool == GraphicsTool::GetCoordinates && !tools.hasCoordinates)
        return;
    CellStyle* style = GetGlobalCellStyle();
    const GraphicsTool before = CurrentGraphicsTool(tools);
    if (IsSelectingTool(before))
        style = SetCellStyleKeyword(style, tools.previous, before);
    style = SetCellStyleKeyword(style, tools.current, isMissing(tool) ? GraphicsTool::Select : tool);
    ApplyGlobalOptionChanges(SetCellStyleBool(style, tools.isPersistent, isPersistent));
}

void ChooseGraphicsTool(GraphicsToolSet const& tools, GraphicsTool tool)
{
    SetGraphicsTool(tools, tool, tool == CurrentGraphicsTool(tools));
}

void PutGraphicsToolAway(GraphicsToolSet const& tools)
{
    SetGraphicsTool(tools, GetCellStyleKeyword<GraphicsTool>(GetGlobalCellStyle(), tools.previous), false);
}
