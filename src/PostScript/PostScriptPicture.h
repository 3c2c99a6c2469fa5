// PostScript as a picture: that of old notebooks, which the program draws itself, and that of other programs,
// which Ghostscript turns into a PDF document first.
#pragma once

#include "Drawing/Pictures/Picture.h"

#include <string_view>

CountedRef<Picture> OpenPostScriptPicture(std::string_view text);
