// Cuts polygons into triangles.
#pragma once

#include "Foundation/Geometry.h"

#include <functional>
#include <span>

struct ShadedVertex
{
    NPoint point;
    RGBColor color;
    float opacity = 1;
};

// Calls the function for every triangle of the polygon, filled by the even-odd rule. Where edges cross,
// colours and opacities are blended.
void TessellatePolygon(std::span<NPoint const> points, std::span<RGBColor const> colors,
                       std::span<float const> opacities,
                       std::function<void(std::span<ShadedVertex const, 3>)> const& emit);
