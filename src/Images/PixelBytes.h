// The pixels of a bitmap as plain numbers, for kernels and the simplest picture files.
#pragma once

#include <string>

class Bitmap;

enum class PixelColors
{
    RGB,
    Hue, // hue, saturation, brightness
    CMYK,
    Gray
};
int PixelChannels(PixelColors colors, bool withAlpha);
// A byte for each channel; the last row comes first.
std::string PixelBytes(Bitmap const& bitmap, PixelColors colors, bool withAlpha);

std::string PortablePixmap(Bitmap const& bitmap, bool isGray);
