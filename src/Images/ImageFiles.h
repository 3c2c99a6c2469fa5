// Pictures in the formats of other programs.
#pragma once

#include "Images/NBitmap.h"
#include "Resources/FileFormats.h"

class NData;

bool IsImageFormat(FileFormat format);

// Null when the data are no such picture, or one that is too large.
FERef<NBitmap> ImportBitmapFromData(const NData* data, FileFormat format);
FERef<NBitmap> ImportBitmapFromFile(const char* path, FileFormat format);
// Null when the picture could not be written in this format.
std::unique_ptr<NData> ExportBitmapToData(const NBitmap* bitmap, FileFormat format);
bool ExportBitmapToFile(const NBitmap* bitmap, const char* path, FileFormat format);
