// What the screens measure. Coordinates are points of the whole desktop.
#pragma once

#include "Containers/NArray.h"
#include "Foundation/Geometry.h"

class MacWindow;

struct ScreenInfo
{
    // Without and with the desktop's own bars.
    NRect usable = {};
    NRect full = {};
    int depth = 0;
    double resolution = 0;
};

NRect GetMainScreenBounds(bool available, bool whole = false);
NRect GetScreenBoundsForRect(NRect const& rect);
NRect GetScreenBoundsForWindow(MacWindow* window);
NArray<ScreenInfo> EnumerateScreens();
void KeepWindowOnScreen(MacWindow* window);
// Smaller, if it must be.
void FitWindowOnScreen(MacWindow* window);
