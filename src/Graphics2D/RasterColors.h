// The values of a raster as colours.
#pragma once

#include "Expressions/ExprObject.h"
#include "Images/PixelBuffer.h"

#include <functional>

struct RasterShape
{
    int rows = 0, columns = 0;
    int values = 1;        // of each cell
    bool isNumeric = true; // else the cells differ in what they are
};
// No rows for what is no array of cells.
RasterShape ShapeOfRaster(ExprObject const* array);

struct RasterColoring
{
    ExprRef function;
    // Whether the values lie in that range, and not between 0 and 1.
    bool isScaled = false;
    double least = 0, most = 1;

    friend bool operator==(RasterColoring const&, RasterColoring const&) = default;
};

// Where the colours of a row go: 0xAARRGGBB, multiplied by the opacity.
using RasterRows = std::function<std::uint32_t*(int row)>;
// Asks who can evaluate it; null without an answer.
using RasterEvaluation = std::function<ExprRef(ExprRef const& call)>;
// False where only a kernel knows the colours, and has given none.
bool ColorCells(ExprObject const& array, RasterShape const& shape, RasterColoring const& coloring,
                RasterRows const& rows, RasterEvaluation const& evaluate);

// Opaque greys are said by a byte for each cell.
bool AreCellsGray(RasterShape const& shape, RasterColoring const& coloring);
void GrayCells(ExprObject const& array, RasterShape const& shape, RasterColoring const& coloring,
               std::function<std::uint8_t*(int row)> const& rows);

// Each pixel is the mean of those in its place. Null when there is no memory.
CountedRef<PixelBuffer> ReducedPixels(PixelBuffer const& pixels, int width, int height);
