// Pictures as the numbers that kernels and converters exchange: RasterDataPacket[Integer, largest sample,
// rows of pixels, colour table]. The last row comes first.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/CountedObject.h"

#include <string>

class Bitmap;

// Red, green and blue of each pixel; rotated, a list of columns.
ExprRef RasterDataPacket(Bitmap const& bitmap, bool isRotated = false);
// The same for people and files, a line for each row.
std::string RasterDataText(ExprObject const& packet);
// Greys or colours, with an opacity or without, or places in the colour table. Null for anything else.
CountedRef<Bitmap> BitmapOfRasterData(ExprObject const& packet);
