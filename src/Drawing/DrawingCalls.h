// Drawing calls that do more than one operation of the drawing object.
#pragma once

#include "Drawing/Graphics.h"

// A black solid line of one point, opaque.
void ResetPen(Graphics& graphics);

// Degrees; 0 and 0 is the whole oval. The transform, if any, shapes the oval.
void PaintOval(Graphics& graphics, Rect const& oval, double start, double end,
               Transform2D const* transform = nullptr);

// Without a colour it gets that of such windows.
void PaintBackgroundRect(Graphics& graphics, Rect const& rect, TypedColor const& color, WindowFrame frame,
                         Transform2D const* transform = nullptr);
