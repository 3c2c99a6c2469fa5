#include "Platform/CoordinateTooltip.h"

#include "Expressions/MakeExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Options/EvaluationContext.h"
#include "Resources/TextResources.h"

#include <cstdio>

namespace {

constexpr std::pair<std::string_view, TooltipPlacement> Placements[] = {
    {"Below", TooltipPlacement::Below},    {"Left", TooltipPlacement::Left},
    {"Right", TooltipPlacement::Right},    {"Above", TooltipPlacement::Above},
    {"NoTooltip", TooltipPlacement::None},
};

struct Tooltip
{
    ExprRef boxes;
    TooltipPlacement placement = TooltipPlacement::Right;
};
Tooltip tooltip;

bool isNamed(ExprObject const& expression, std::string_view name)
{
    return expression.isSymbol() && expression.text() == name;
}

ExprRef coordinateBoxes(EvaluationContext& context, ExprObject const& function, double x, double y)
{
    if (isNamed(function, "None"))
        return MakeSymbolExpr("None");
    if (isNamed(function, "Automatic") || isNamed(function, "Identity")) {
        char text[64];
        std::snprintf(text, sizeof text, "{%.4g, %.4g}", x, y);
        return MakeStringExpr(text);
    }
    const ExprRef shown = MakeApplication(&function, MakeListExpr({x, y}));
    return EvaluateForOption(context, MakeFunctionExpr("ToBoxes", shown).get());
}

ExprRef hintBoxes()
{
    constexpr int FontSize = 9;
    return MakeFunctionExpr("StyleBox",
                            MakeStringExpr(GetTextResourceString(TextResource::ToolTipKeyToGetCoordinates)),
                            MakeIntegerExpr(FontSize));
}

}

void SetCoordinateTooltip(ExprRef const& boxes)
{
    tooltip.boxes = boxes;
}

ExprRef GetCoordinateTooltip()
{
    return tooltip.boxes;
}

void SetCoordinateTooltipPlacement(TooltipPlacement placement)
{
    tooltip.placement = placement;
}

TooltipPlacement GetCoordinateTooltipPlacement()
{
    return tooltip.placement;
}

TooltipPlacement TooltipPlacementFromName(std::string_view name)
{
    for (auto const& [known, placement] : Placements)
        if (known == name)
            return placement;
    return TooltipPlacement::Right;
}

ExprRef MakeCoordinateTooltip(EvaluationContext& context, ExprObject const* displayFunction, double x,
                              double y, bool withHint)
{
    const ExprRef coordinates =
        displayFunction ? coordinateBoxes(context, *displayFunction, x, y) : ExprRef();
    if (!withHint)
        return coordinates;
    if (!coordinates || isNamed(*coordinates, "None"))
        return hintBoxes();
    const ExprRef rows = MakeFunctionExpr("List", MakeFunctionExpr("List", coordinates),
                                          MakeFunctionExpr("List", hintBoxes()));
    return MakeFunctionExpr("GridBox", rows,
                            MakeRuleExpr(MakeSymbolExpr("ColumnAlignments"), MakeSymbolExpr("Left")));
}
