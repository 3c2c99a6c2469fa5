// A drawing as a file of one page.
#pragma once

#include "Foundation/Geometry.h"

#include <functional>
#include <string>

class NGraphics;

// As the path's ending says: .png, .pdf, .svg, or .txt for the drawing calls. The page begins at the origin.
// False when it cannot be written.
bool DrawPageToFile(std::string const& path, NRect const& page, std::function<void(NGraphics&)> const& draw);
