// Bitmaps as text, the form in which notebook files and the kernel hold them.
#pragma once

#include "Foundation/NData.h"
#include "Foundation/Streams/NoteStream.h"
#include "Images/GraphicsFormat.h"

#include <optional>
#include <string_view>

// The bare text in the stream's line width. `compressed` makes it shorter.
void WriteBitmapToNoteStream(sNoteStream* stream, const NBitmap* bitmap, int lineWidth, bool compressed);
// The same as an element of a notebook's text; `quoted` makes it a string literal.
void WriteBitmapStringForm(const NBitmap* bitmap, sNoteStream* stream, bool quoted, bool compressed);
std::unique_ptr<NData> BitmapToText(const NBitmap* bitmap, int lineWidth, bool compressed);

// Null when the text is not a valid image.
FERef<NBitmap> BitmapFromText(std::string_view text, bool compressed);

class ByteStream;

// A large one a few rows at a time. The text is copied.
class BitmapTextReader
{
public:
    BitmapTextReader(std::string_view text, bool compressed);
    ~BitmapTextReader();

    // Null without the means to read such a text.
    GraphicsFormatReader* image() { return reader ? &*reader : nullptr; }

private:
    NData data;
    NoteStreamHandle stream;
    std::unique_ptr<ByteStream> bytes;
    std::optional<GraphicsFormatReader> reader;
};
