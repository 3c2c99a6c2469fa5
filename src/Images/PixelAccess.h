// Single pixels of a bitmap, by its depth: 0xAARRGGBB for 32 bits, a grey for 8.
#pragma once

#include <cstdint>

class NBitmap;

// Without a test of the range: x lies below the width and y below the height.
using GetPixelProc = std::uint32_t (*)(const NBitmap* bitmap, std::uint32_t x, std::uint32_t y);
using PutPixelProc = void (*)(NBitmap* bitmap, std::uint32_t x, std::uint32_t y, std::uint32_t value);

GetPixelProc PixelGetterForBitmap(const NBitmap* bitmap);
PutPixelProc PixelPutterForBitmap(const NBitmap* bitmap);
std::uint32_t GetBitmapPixel(const NBitmap* bitmap, std::uint32_t x, std::uint32_t y);
void SetBitmapPixel(NBitmap* bitmap, std::uint32_t x, std::uint32_t y, std::uint32_t value);
