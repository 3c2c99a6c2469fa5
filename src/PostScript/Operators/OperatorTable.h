// The names that the language itself defines.
#pragma once

#include "PostScript/PSObjects.h"

#include <array>

struct PSOperatorRow
{
    std::string_view name;
    PSOperator operation;
};
using PSOperatorRows = std::span<PSOperatorRow const>;

// Numbers, texts, collections, the stack, and the order in which things run.
PSOperatorRows ValueOperators();
// Paths, painting, the graphics state, fonts and text.
PSOperatorRows DrawingOperators();
// Pictures and sounds, whose data stands in the program's text.
PSOperatorRows SampleOperators();
// Coordinate systems of plots.
PSOperatorRows PlotOperators();
// Points, surfaces, and labels of plots.
PSOperatorRows PlotMarkOperators();

inline std::array<PSOperatorRows, 5> PostScriptOperators()
{
    return {ValueOperators(), DrawingOperators(), SampleOperators(), PlotOperators(), PlotMarkOperators()};
}
