// The lines that belong to formulas: of fractions, roots, and over and under things. Where there are pixels
// they fill whole ones, and at least one, so that all look alike.
#pragma once

#include "Foundation/Geometry.h"

class Graphics;

// Where a thin level or upright rule is drawn. Its length stays as it is.
Rect AlignedRule(Graphics const& graphics, Rect const& rule);
void PaintRule(Graphics& graphics, Rect const& rule);
