// Bitmaps as notebooks keep them.
#pragma once

#include "Drawing/Pictures/Picture.h"
#include "Expressions/ExprObject.h"

#include <future>
#include <string>
#include <string_view>

class Bitmap;

// The text of one, which threads make of pixels, and pixels of it.
using DataLiteral = std::shared_future<std::shared_ptr<std::string const>>;
// Compressed, as it stands between the quotes of a string in a file.
DataLiteral CompressInThread(Bitmap const& bitmap);
DataLiteral DataLiteralOf(std::string text);

// Null for a text that is no image. A large one is decoded in a thread whenever it is drawn: nobody waits for
// it, and only what shows of it takes memory. Who has its beginning need not wait for the text.
CountedRef<Picture> OpenStoredBitmap(DataLiteral const& text, bool isCompressed,
                                     std::string_view beginning = {});
