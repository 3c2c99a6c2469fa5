// Pictures in the formats of other programs.
#pragma once

#include "Images/NBitmap.h"

class NData;

enum class ImageFormat
{
    GIF = 1,
    PNG,
    JPEG,
    TIFF
};

// Null when the data are no such picture, or one that is too large.
FERef<NBitmap> ImportBitmapFromData(const NData* data, ImageFormat format);
FERef<NBitmap> ImportBitmapFromFile(const char* path, ImageFormat format);
// Null when the picture could not be written in this format.
std::unique_ptr<NData> ExportBitmapToData(const NBitmap* bitmap, ImageFormat format);
bool ExportBitmapToFile(const NBitmap* bitmap, const char* path, ImageFormat format);
