// Pictures in the formats of other programs.
#pragma once

#include "Images/Bitmap.h"
#include "Resources/FileFormats.h"

#include <functional>
#include <string>
#include <string_view>
#include <vector>

class ByteArray;

// By the content, whatever the file is called.
bool IsImageData(std::string_view bytes);
// Also of kinds that nothing here reads.
bool IsNameOfImage(std::string const& path);
// 0 for what is none.
std::int64_t PixelsOfImage(std::string_view bytes);
// It has more pixels than there is room for.
bool IsTooLargeImage(std::string_view bytes);

// Null for what is no picture, is damaged or too large. Very large ones are read with fewer pixels.
CountedRef<Bitmap> ImportBitmapFromData(const ByteArray* data);
// The same on any thread. The main thread makes the bitmap of what comes back.
std::function<CountedRef<Bitmap>()> DecodeImage(std::string_view bytes);
// Scans and faxes can have them.
bool HasSeveralPages(std::string_view bytes);
// All of them, in the same way; null for those that are damaged. The more there are, the fewer pixels has
// each.
std::function<std::vector<CountedRef<Bitmap>>()> DecodePages(std::string_view bytes,
                                                             std::function<bool()> const& isStopped);
// As whoever made it says; 1 for those that were made for a screen, and where nobody says it.
double PixelsPerPoint(Bitmap const& bitmap);
// Empty when the picture could not be written in this format. What comes back works on any thread.
std::function<std::string()> EncodeImage(Bitmap const& bitmap, FileFormat format);
// Null when the picture could not be written in this format.
std::unique_ptr<ByteArray> ExportBitmapToData(const Bitmap* bitmap, FileFormat format);
