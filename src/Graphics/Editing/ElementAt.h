// Finds the element of a graphic that shows at a point.
#pragma once

#include "Foundation/Geometry.h"

class GraphicElement;
class GraphicRoot;

// In the graphic's own coordinates. What is drawn last lies in front; null where nothing is near.
GraphicElement const* ElementAt(GraphicRoot const& graphic, Point point);

double DistanceToSegment(FloatPoint const& point, FloatPoint const& start, FloatPoint const& end);
