// The size and the place that options give a window, and back: a size in points or in words, and the
// distances from the edges of the screen. Rectangles are the content's, on the desktop.
#pragma once

#include "Foundation/Geometry.h"
#include "Options/CommandTable.h"

#include <functional>

struct CellStyle;

// None for an option that the window does not have.
struct WindowGeometryOptions
{
    StyleOption margins{};
    StyleOption size{};
};

// What sizes in words refer to.
struct WindowMeasures
{
    Rect defaultWindow;         // of Tiny to Large
    std::function<Point()> fit; // of Fit and All; without it these keep the size
};

// Where a window belongs that is there now. Full is the whole screen, less the margins.
Rect ComputeWindowRect(Rect const& content, CellStyle const* style, WindowGeometryOptions const& options,
                       WindowMeasures const& measures = {});
// The same, enlarged and moved as little as it takes to be seen, and caught by the mouse: anybody may have
// written the options.
Rect ReachablePlace(Rect place, Point leastSize);
bool IsFullScreenSize(CellStyle const* style, WindowGeometryOptions const& options);

struct GeometryRecording
{
    bool forceSize = false; // also where the option says Automatic, Fit or All
    bool forceMargins = false;
    bool numberBothSides = false;
};
// The style with the window's place in it. Sides that are automatic stay so, as long as the nearer one tells
// the place.
CellStyle* SetWindowGeometryOptions(Rect const& content, CellStyle* style,
                                    WindowGeometryOptions const& options,
                                    GeometryRecording const& recording = {});
