// Graphics that were made for paper, and that nobody can make out on a dark page.
#pragma once

#include "Foundation/Geometry.h"

class GraphicRoot;

// Whether the graphic, or one within it, has colours that cannot be seen there, or light areas beside texts
// and lines that are as light as the page asks for. One that brings its own ground can be seen anywhere.
bool IsMadeForPaper(GraphicRoot const& graphic, RGBColor const& page);
