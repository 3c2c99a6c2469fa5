// Single pixels of a bitmap, by its depth: 0xAARRGGBB for 32 bits, a grey for 8.
#pragma once

#include <cstdint>

class Bitmap;

// Without a test of the range: x lies below the width and y below the height.
using PixelGetter = std::uint32_t (*)(const Bitmap* bitmap, std::uint32_t x, std::uint32_t y);
using PixelPutter = void (*)(Bitmap* bitmap, std::uint32_t x, std::uint32_t y, std::uint32_t value);

PixelGetter PixelGetterForBitmap(const Bitmap* bitmap);
PixelPutter PixelPutterForBitmap(const Bitmap* bitmap);
std::uint32_t GetBitmapPixel(const Bitmap* bitmap, std::uint32_t x, std::uint32_t y);
void SetBitmapPixel(Bitmap* bitmap, std::uint32_t x, std::uint32_t y, std::uint32_t value);
