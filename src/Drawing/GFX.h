// Drawing calls that do more than one operation of the drawing object.
#pragma once

#include "Drawing/NGraphics.h"

// A black solid line of one point, opaque.
void GFXPenNormal(NGraphics& graphics);

// Lines and shapes. A relative point is counted from the current one.

void GFXMoveTo(NGraphics& graphics, FixCoord x, FixCoord y, bool relative);
void GFXLineTo(NGraphics& graphics, FixCoord x, FixCoord y, bool relative);
void GFXPolyLine(NGraphics& graphics, std::span<NPoint const> points, bool relative);
void GFXFillPolygon(NGraphics& graphics, std::span<NPoint const> points, RGBColor const* color,
                    bool relative);

// A colour and an opacity for each point, blended in between.
void GFXFillVertexColoredPolygon(NGraphics& graphics, std::span<NPoint const> points,
                                 std::span<RGBColor const> colors, std::span<float const> opacities);

// Degrees; 0 and 0 is the whole oval. The transform, if any, shapes the oval.
void GFXPaintOval(NGraphics& graphics, NRect const& oval, double start, double end,
                  Transform2D const* transform = nullptr);

// The kind is the notebook's `WindowFrame` value, 1 without a notebook.
void GFXFillBackgroundRect(NGraphics& graphics, NRect const& rect, TypedColor const& color, int kind,
                           Transform2D const* transform = nullptr);
