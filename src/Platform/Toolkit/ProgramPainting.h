// Lets the program draw a part of what the toolkit shows. For the platform's own sources only.
#pragma once

#include <functional>

class Graphics;
class QBrush;
class QPainter;
class QRect;

// On that ground, in points from the corner of the place.
void PaintByProgram(QPainter& painter, QRect const& place, QBrush const& ground,
                    std::function<void(Graphics& graphics)> const& draw);
