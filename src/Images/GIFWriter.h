// Pictures of at most 256 colours for the web.
#pragma once

#include "Foundation/Geometry.h"

#include <optional>
#include <string>

class Bitmap;

struct GIFSettings
{
    bool isInterlaced = false;
    std::optional<RGBColor> transparentColor = {}; // the nearest one that the picture has
};
std::string WriteGIF(Bitmap const& bitmap, GIFSettings const& settings = {});
