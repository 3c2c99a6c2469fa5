// Text on the platform's painter, for the back ends that have one.
#pragma once

#include "Foundation/Geometry.h"

#include <string_view>

class QPainter;
struct Font;

// Paints in the painter's pen colour, from the baseline's left end on, turned by the font's rotation. Every
// character comes from the font that measuring found for it; in a font whose codes are not characters, the
// text holds codes.
void PaintText(QPainter& painter, Font* font, std::u16string_view text, Point const& at);
