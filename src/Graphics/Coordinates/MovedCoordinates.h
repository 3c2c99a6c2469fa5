// Coordinates that were moved by hand, written as they were before: lists, Scaled, Offset stay what they are.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/Geometry.h"

struct DrawingWorldFrame;

// By a way in drawing coordinates. Null where a point is given by anything but numbers.
ExprRef MovedCoordinates(ExprObject const& written, DrawingWorldFrame const& frame, FloatPoint const& way);
