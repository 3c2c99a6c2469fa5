// What styles say of elements in space.
#pragma once

#include "Drawing/Space/SceneStyles.h"

struct PlotBox;
struct CellStyle;

// The box tells where its own lights stand.
SurfaceStyle SurfaceStyleFrom(CellStyle const* style, PlotBox const& box);
LineStyle LineStyleFrom(CellStyle const* style);
DotStyle DotStyleFrom(CellStyle const* style);
