// The tooltip that follows the mouse over a graphic, or that a kernel has set.
#pragma once

#include "Expressions/ExprObject.h"

class EvaluationContext;

enum class TooltipPlacement
{
    Below = 0,
    Left = 1,
    Right = 2,
    Above = 3,
    Coordinates = 9,
    None = 11
};

// Boxes; null for no tooltip.
void SetCoordinateTooltip(ExprRef const& boxes);
ExprRef GetCoordinateTooltip();
void SetCoordinateTooltipPlacement(TooltipPlacement placement);
TooltipPlacement GetCoordinateTooltipPlacement();
// Of a symbol's name; Right for any that is none of them.
TooltipPlacement TooltipPlacementFromName(std::string_view name);

// What is shown for a point of a graphic: its coordinates as its display function has them, without one none,
// and the hint how to collect some. Null when there is nothing to show.
ExprRef MakeCoordinateTooltip(EvaluationContext& context, ExprObject const* displayFunction, double x,
                              double y, bool withHint);
