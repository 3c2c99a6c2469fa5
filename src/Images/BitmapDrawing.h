// Drawing into a bitmap with the calls that draw everywhere else: begin, push, draw, pop, end.
#pragma once

#include "Images/Bitmap.h"

class DesktopWindow;
class Graphics;

// What is drawn into, kept by the caller from BeginDrawingToBitmap to EndDrawingToBitmap.
struct BitmapDrawing
{
    BitmapDrawing();
    ~BitmapDrawing();
    BitmapDrawing(BitmapDrawing const&) = delete;
    BitmapDrawing& operator=(BitmapDrawing const&) = delete;

    CountedRef<Bitmap> targetBitmap;
    std::unique_ptr<Graphics> targetGraphics;
    DesktopWindow* coordinateWindow = nullptr; // whose drawing it counts as
    Rect bitmapArea;                           // what the bitmap covers
    Rect pageArea;                             // where a page of PostScript is laid out
    double magnification = 1;                  // of the cell whose content is drawn
};

// Makes the drawing's bitmap, or takes an existing one whatever its size, with its corner at that of the
// area. False when no bitmap can be had.
bool BeginDrawingToBitmap(BitmapDrawing& drawing, Rect const& area, bool alpha, Bitmap* existing = nullptr);
void EndDrawingToBitmap(BitmapDrawing& drawing);
