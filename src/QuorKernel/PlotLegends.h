// What tells the curves of a plot apart. The option PlotLegends keeps an entry for each, {mark, name}, so
// that plots that are shown in one share them; the picture has them above it.
#pragma once

#include "Expressions/ExprObject.h"

#include <span>
#include <vector>

enum class LegendMark
{
    Line,
    Point,
    Area
};
// The style is that of the curve.
ExprRef MakeLegendEntry(LegendMark mark, std::vector<ExprRef> style, ExprRef name);

// Null where none has any.
ExprRef SharedLegend(std::span<ExprRef const> graphics);
// With the legend in the label of the plot, below what stands there.
ExprRef WithLegendInLabel(ExprObject const* graphics);
