// Bitmaps as notebooks keep them.
#pragma once

#include "Drawing/Pictures/Picture.h"
#include "Expressions/ExprObject.h"

// Null for a text that is no image. A large one is decoded whenever it is drawn, a few rows at a time: nobody
// waits for it, and only what shows of it takes memory.
FERef<Picture> OpenStoredBitmap(ExprRef text, bool isCompressed);
