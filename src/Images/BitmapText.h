// Bitmaps as text, the form in which notebook files and the kernel hold them.
#pragma once

#include "Foundation/NData.h"
#include "Foundation/Streams/NoteStream.h"
#include "Images/GraphicsFormat.h"

#include <functional>
#include <string>
#include <string_view>

// The bare text in the stream's line width. `compressed` makes it shorter.
void WriteBitmapToNoteStream(sNoteStream* stream, const NBitmap* bitmap, int lineWidth, bool compressed);
// The same as an element of a notebook's text; `quoted` makes it a string literal.
void WriteBitmapStringForm(const NBitmap* bitmap, sNoteStream* stream, bool quoted, bool compressed);
std::unique_ptr<NData> BitmapToText(const NBitmap* bitmap, int lineWidth, bool compressed);
// Makes the compressed text of the pixels as they are now, on whichever thread calls it.
std::function<std::string()> CompressedTextOf(NBitmap const& bitmap, std::string lineEnd);

// Null when the text is not a valid image.
FERef<NBitmap> BitmapFromText(std::string_view text, bool compressed);

// The rows of one, on any thread. The text must outlive the reader.
GraphicsFormatReader ReadBitmapText(std::string_view text, bool compressed);
