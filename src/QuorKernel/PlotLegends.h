// What tells the curves of a plot apart. The option PlotLegends keeps an entry for each, {mark, name}, so
// that plots that are shown in one share them. The picture has them above it, or with Placed[{…}, {x, y}] in
// it: there both numbers go from 0 to 1, from side to side.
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

// Where a legend stands in the picture, also as {Right, Top}. Null for no such place.
ExprRef PlaceOfLegend(ExprObject const* place);
ExprRef MakeLegend(std::span<ExprRef> entries, ExprRef place);

// Null where none has any.
ExprRef SharedLegend(std::span<ExprRef const> graphics);
// With the legend among what is drawn: in the label of the plot, below what stands there, or in its Epilog.
ExprRef WithLegendDrawn(ExprObject const* graphics);
