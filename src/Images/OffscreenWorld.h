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

// Makes the bitmap the destination of drawing, and undoes that. Pushes nest.
void PushGDevice(OffscreenWorld& world);
void PopGDevice();
// The world pushed last; null when none is.
OffscreenWorld* GetCurrentOffscreenWorld();

// Draws into the rectangle of the current drawing object: the bitmap, or grey when there is nothing to draw.
void DrawBitmapOrBackground(NGraphics& graphics, NBitmap* bitmap, NRect const& rect);
