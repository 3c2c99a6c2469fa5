// Finds the element of a graphic that shows at a point.
#pragma once

#include "Foundation/Geometry.h"

class GraphEditBox;
class GraphEditRootBox;

// In the graphic's own coordinates. What is drawn last lies in front; null where nothing is near.
GraphEditBox const* ElementAt(GraphEditRootBox const& graphic, NPoint point);

double DistanceToSegment(FloatPoint const& point, FloatPoint const& start, FloatPoint const& end);
