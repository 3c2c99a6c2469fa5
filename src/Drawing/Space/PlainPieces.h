// Triangles whose corners have colours of their own, as documents get them: many small ones in one colour
// each.
#pragma once

#include "Drawing/ShadedTriangles.h"

#include <array>

class Graphics;

void FillInPlainPieces(Graphics& graphics, std::array<ShadedCorner, 3> const& triangle);
