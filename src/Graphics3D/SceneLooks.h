// What styles say of elements in space.
#pragma once

#include "Drawing/Space/SceneStyles.h"

struct PlotBox;
struct sCellStyle;

// The box tells where its own lights stand.
SurfaceStyle SurfaceStyleFrom(sCellStyle const* style, PlotBox const& box);
LineStyle LineStyleFrom(sCellStyle const* style);
DotStyle DotStyleFrom(sCellStyle const* style);
