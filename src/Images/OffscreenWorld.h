// Drawing into a bitmap with the calls that draw everywhere else: begin, push, draw, pop, end.
#pragma once

#include "Images/NBitmap.h"

class MacWindow;
class NData;
class NGraphics;

// What is drawn into, kept by the caller from BeginDrawingToBitmap to EndDrawingToBitmap.
struct OffscreenWorld
{
    OffscreenWorld();
    ~OffscreenWorld();

    FERef<NBitmap> targetBitmap;
    std::unique_ptr<NGraphics> targetGraphics;
    MacWindow* portWindow = nullptr;
    bool drawIntoBitmap = false;
    int targetDepth = 0;
    NRect bitmapArea; // what the bitmap covers
    NRect pageArea;   // where a page of PostScript is laid out
    double magnification = 1;
};

// What a bitmap is made for.
struct BitmapDrawing
{
    NRect bitmapArea;
    NRect pageArea;
    double magnification = 1; // of the cell whose content is drawn
    bool drawIntoBitmap = true;
    bool keepWindow = false; // drawing counts as the window's
    bool alpha = false;
};

// False when no bitmap can be had. An existing bitmap is drawn into whatever its size.
bool BeginDrawingToBitmap(MacWindow* window, OffscreenWorld& world, BitmapDrawing const& drawing,
                          NBitmap* existing = nullptr);
void EndDrawingToBitmap(OffscreenWorld& world);
FERef<NBitmap> MakeDrawingBitmap(NRect const& area, double magnification, bool alpha);

// Makes the world's bitmap the destination of drawing, and undoes that.
void PushGDevice(OffscreenWorld& world, bool clearFirst, bool useOpenGL);
void PopGDevice();
// The world pushed last; null when none is.
OffscreenWorld* GetCurrentOffscreenWorld();
