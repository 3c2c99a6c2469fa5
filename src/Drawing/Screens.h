// What the screens measure. Coordinates are points of the whole desktop.
#pragma once

#include "Containers/Array.h"
#include "Foundation/Geometry.h"

class DesktopWindow;

struct ScreenInfo
{
    // Without and with the desktop's own bars.
    Rect usable = {};
    Rect full = {};
    int depth = 0;
    double resolution = 0;
};

// With the desktop's own bars.
Rect GetWholeMainScreen();
// What windows may cover.
Rect GetMainScreenBounds();
Rect GetScreenBoundsForRect(Rect const& rect);
Rect GetScreenBoundsForWindow(DesktopWindow* window);
Array<ScreenInfo> EnumerateScreens();
void KeepWindowOnScreen(DesktopWindow* window);
// Smaller, if it must be.
void FitWindowOnScreen(DesktopWindow* window);
