#include "Graphics/GraphicsTools.h"

#include "Options/CommandNumbers.h"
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
    int code = 0;
    const bool isKnown = CommandValueFromKeyword(CommandOrOption::Current2DTool, name, code) && code > 0;
    return isKnown ? GraphicsTool(code) : GraphicsTool::Select;
}

GraphicsTool CurrentGraphicsTool(GraphicsToolSet const& tools)
{
    return GraphicsTool(GetCellStyleInt(GetGlobalCellStyle(), tools.current));
}

void SetGraphicsTool(GraphicsToolSet const& tools, GraphicsTool tool, bool isPersistent)
{
    if (tool == GraphicsTool::GetCoordinates && !tools.hasCoordinates)
        return;
    CellStyle* style = GetGlobalCellStyle();
    const GraphicsTool before = CurrentGraphicsTool(tools);
    if (before == GraphicsTool::Select || before == GraphicsTool::Reshape)
        style = SetCellStyleInt(style, tools.previous, int(before));
    style = SetCellStyleInt(style, tools.current, int(isMissing(tool) ? GraphicsTool::Select : tool));
    ApplyGlobalOptionChanges(SetCellStyleBool(style, tools.isPersistent, isPersistent));
}

void ChooseGraphicsTool(GraphicsToolSet const& tools, GraphicsTool tool)
{
    SetGraphicsTool(tools, tool, tool == CurrentGraphicsTool(tools));
}

void PutGraphicsToolAway(GraphicsToolSet const& tools)
{
    SetGraphicsTool(tools, GraphicsTool(GetCellStyleInt(GetGlobalCellStyle(), tools.previous)), false);
}
