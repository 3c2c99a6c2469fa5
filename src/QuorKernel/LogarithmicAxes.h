// What is drawn on a logarithmic axis stands at the places of the logarithms. The options of its plot, such
// as PlotRange, Ticks and GridLines, hold the values themselves until the picture is whole: plots that are
// shown in one share their axes.
#pragma once

#include "Expressions/ExprObject.h"
#include "QuorKernel/PlotOptions.h"

// The option by which a plot says which axes these are: {"Linear", "Log"}.
inline constexpr std::string_view ScalesOfAxes = "ScalesOfAxes";
ExprRef NamesOfScales(Scales const& scales);
Scales ScalesOf(ExprObject const* graphics);
// The names that a plot has, also once it is whole. An empty list where both are linear.
ExprRef NamedScalesOf(ExprObject const* graphics);

// The picture as it is shown, with numbers and lines for all that stands in it.
ExprRef WithLogarithmsShown(ExprObject const* graphics);
