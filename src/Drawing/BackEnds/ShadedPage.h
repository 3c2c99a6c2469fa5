// A PDF document of one page with nothing but shaded triangles on it, for EmbeddedPages.
#pragma once

#include "Drawing/ShadedTriangles.h"

#include <string>

// The page is as large as the rectangle around them. They are opaque.
std::string ShadedPage(std::span<ShadedCorner const> corners);
