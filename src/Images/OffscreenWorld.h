// Drawing into a bitmap with the calls that draw everywhere else: begin, push, draw, pop, end.
#pragma once

#include "Images/NBitmap.h"

class MacWindow;
class NGraphics;

// What is drawn into, kept by the caller from BeginDrawingToBitmap to EndDrawingToBitmap.
struct OffscreenWorld
{
    OffscreenWorld();
    ~OffscreenWorld();
    OffscreenWorld(OffscreenWorld const&) = delete;
    OffscreenWorld& operator=(OffscreenWorld const&) = delete;

    FERef<NBitmap> targetBitmap;
    std::unique_ptr<NGraphics> targetGraphics;
    MacWindow* portWindow = nullptr; // whose drawing it counts as
    NRect bitmapArea;                // what the bitmap covers
    NRect pageArea;                  // where a page of PostScript is laid out
    double magnification = 1;        // of the cell whose content is drawn
};

// Makes the world's bitmap, or takes an existing one whatever its size, with its corner at that of the area.
// False when no bitmap can be had.
bool BeginDrawingToBitmap(OffscreenWorld& world, NRect const& area, bool alpha, NBitmap* existing = nullptr);
void EndDrawingToBitmap(OffscreenWorld& world);
