// What styles say of elements in space.
#pragma once

#include "Drawing/Space/SceneStyles.h"

struct sCellStyle;

SurfaceStyle SurfaceStyleFrom(sCellStyle const* style);
LineStyle LineStyleFrom(sCellStyle const* style);
DotStyle DotStyleFrom(sCellStyle const* style);
