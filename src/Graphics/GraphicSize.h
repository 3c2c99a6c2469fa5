// The size of a graphic on its page, from its options, its plot range and what is drawn beyond that.
#pragma once

#include "Boxes/CoordinateFrames.h"

class GraphicRoot;
struct FormatLimits;

struct GraphicSize
{
    FixCoord width = 0, height = 0; // with the margins
    FixCoord axisFromTop = 0;       // where the axis across stands
    GraphicPlacement placement;     // counted from the top
};
// No larger than the most, whatever it asks for. The frames is that around the graphic.
GraphicSize FindGraphicSize(GraphicRoot const& graphic, FormatLimits const& available, Point most,
                            CoordinateFrames const& around);

// About what comes out for the plot itself.
FloatPoint ExpectedPlotSize(GraphicRoot const& graphic, FormatLimits const& available);

// Around the picture, in points.
FloatRect GraphicMargins(GraphicRoot const& graphic);
