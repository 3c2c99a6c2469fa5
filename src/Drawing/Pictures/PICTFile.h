// Writes a bitmap as a picture of an older desktop.
#pragma once

#include "Images/Bitmap.h"

#include <string>
#include <string_view>

struct PICTExtras
{
    std::string_view cell{};       // of which it is a picture, for who wants that back
    std::string_view postScript{}; // that printers draw in place of the pixels
};
// Empty for one that is too large.
std::string WritePICT(Bitmap const& bitmap, int pixelsPerPoint, PICTExtras const& extras = {});
