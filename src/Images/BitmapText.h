// Bitmaps as text, the form in which notebook files and the kernel hold them.
#pragma once

#include "Foundation/ByteArray.h"
#include "Foundation/Streams/TextStream.h"
#include "Images/QGF.h"

#include <functional>
#include <string>
#include <string_view>

// The bare text in the stream's line width. `compressed` makes it shorter.
void WriteBitmapText(TextStream* stream, const Bitmap* bitmap, int lineWidth, bool compressed);
// The same as a string literal in a notebook's text.
void WriteBitmapStringForm(const Bitmap* bitmap, TextStream* stream, bool compressed);
std::unique_ptr<ByteArray> BitmapToText(const Bitmap* bitmap, int lineWidth, bool compressed);
// Makes the compressed text of the pixels as they are now, on whichever thread calls it.
std::function<std::string()> CompressedTextOf(Bitmap const& bitmap, std::string lineEnd);

// Null when the text is not a valid image.
CountedRef<Bitmap> BitmapFromText(std::string_view text, bool compressed);

// The rows of one, on any thread. The text must outlive the reader.
QGFReader ReadBitmapText(std::string_view text, bool compressed);
