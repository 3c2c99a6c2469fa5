// Bitmaps as text, the form in which notebook files and the kernel hold them.
#pragma once

#include "Images/NBitmap.h"

#include <string_view>

class NData;
struct sNoteStream;

// The bare text in the stream's line width. `compressed` makes it shorter.
void WriteBitmapToNoteStream(sNoteStream* stream, const NBitmap* bitmap, int lineWidth, bool compressed);
// The same as an element of a notebook's text; `quoted` makes it a string literal.
void WriteBitmapStringForm(const NBitmap* bitmap, sNoteStream* stream, bool quoted, bool compressed);
std::unique_ptr<NData> BitmapToText(const NBitmap* bitmap, int lineWidth, bool compressed);

// Null when the text is not a valid image.
FERef<NBitmap> ReadBitmapFromNoteStream(sNoteStream* stream, bool compressed);
FERef<NBitmap> BitmapFromText(std::string_view text, bool compressed);
