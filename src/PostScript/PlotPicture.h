// Pictures of old notebooks, written in PostScript for the program's own interpreter.
#pragma once

#include "Drawing/Pictures/Picture.h"

#include <string_view>

// Whether the interpreter knows all that such a text needs.
bool IsPlotText(std::string_view text);
CountedRef<Picture> OpenPlotPicture(std::string_view text);
