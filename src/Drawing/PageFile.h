// A drawing as a document or picture of one page.
#pragma once

#include "Foundation/Geometry.h"
#include "Resources/FileFormats.h"

#include <functional>
#include <string>

class DocumentGraphics;
class Graphics;

// PNG, PDF, SVG, or the drawing calls as a text. The page begins at the origin. Empty when it cannot be
// drawn.
std::string DrawPage(FileFormat format, Rect const& page, std::function<void(Graphics&)> const& draw);
struct PictureQuality
{
    double pixelsPerPoint = 2;
    bool hasGround = true; // white; else what is behind the picture shows through
};
// A PNG picture, which is drawn at once. What comes back compresses it, on any thread; null when it cannot be
// drawn.
std::function<std::string()> DrawPicture(Rect const& page, std::function<void(Graphics&)> const& draw,
                                         PictureQuality const& quality = {});
// What it writes for one page.
std::string DrawDocument(DocumentGraphics& graphics, Rect const& page,
                         std::function<void(Graphics&)> const& draw);
// As the path's ending says. False, after a line on standard error, when it cannot be written.
bool DrawPageToFile(std::string const& path, Rect const& page, std::function<void(Graphics&)> const& draw);
