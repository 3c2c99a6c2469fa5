// A drawing as a document or picture of one page.
#pragma once

#include "Foundation/Geometry.h"

#include <functional>
#include <string>
#include <string_view>

class NGraphics;

// In the form of files that end so; empty when it cannot be drawn.
std::string DrawPage(std::string_view ending, NRect const& page, std::function<void(NGraphics&)> const& draw);
// As the path's ending says: .png, .pdf, .svg, or .txt for the drawing calls. The page begins at the origin.
// False when it cannot be written.
bool DrawPageToFile(std::string const& path, NRect const& page, std::function<void(NGraphics&)> const& draw);
