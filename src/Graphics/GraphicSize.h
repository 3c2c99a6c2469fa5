// The size of a graphic on its page, from its options, its plot range and what is drawn beyond that.
#pragma once

#include "Boxes/DrawingWorld.h"

class GraphEditRootBox;
struct FormatExtent;

struct GraphicSize
{
    FixCoord width = 0, height = 0; // with the margins
    FixCoord axisFromTop = 0;       // where the axis across stands
    GraphicPlacement placement;     // counted from the top
};
// No larger than the most, whatever it asks for. The world is that around the graphic.
GraphicSize FindGraphicSize(GraphEditRootBox const& graphic, FormatExtent const& available, NPoint most,
                            DrawingWorld const& around);

// About what comes out for the plot itself.
FloatPoint ExpectedPlotSize(GraphEditRootBox const& graphic, FormatExtent const& available);

// Around the picture, in points.
FloatRect GraphicMargins(GraphEditRootBox const& graphic);
