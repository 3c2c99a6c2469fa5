// What lies under a point of a cell, as far as graphics are concerned. Clicks, cursors, tooltips, the mouse's
// position and event functions all ask this.
#pragma once

#include "Foundation/Geometry.h"

class Box;
class GraphicRoot;

struct GraphicsPoint
{
    GraphicRoot* graphic = nullptr; // the innermost; null outside of any
    // The point in each of its coordinates; see CoordinateFrames.h.
    FloatPoint plain, scaled, imageScaled;
};

// In the coordinates of the boxes' root.
GraphicsPoint GraphicsAt(Box& root, Point point);
// The same for a point that may lie beside the graphic.
GraphicsPoint PlaceInGraphic(GraphicRoot& graphic, Point point);
