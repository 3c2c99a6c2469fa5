// Where the parts of a notebook's window stand, as its options name them.
#pragma once

#include "Foundation/Geometry.h"

struct sCellStyle;

// The bits of the option WindowElements.
enum class WindowElement
{
    StatusArea = 1,
    MagnificationPopUp = 4,
    HorizontalScrollBar = 8,
    VerticalScrollBar = 16,
    MenuBar = 32
};
bool HasWindowElement(sCellStyle const* style, WindowElement element);

// Those of the option WindowToolbars.
enum class WindowBar
{
    Ruler = 1,
    Toolbar = 2
};
bool HasWindowBar(sCellStyle const* style, WindowBar bar);

// What is not there is empty.
struct WindowParts
{
    NRect above, dockedCells, ruler, cells, verticalBar, horizontalBar, status, magnification;
};

struct WindowContents
{
    FixCoord heightAbove = 0, dockedHeight = 0, rulerHeight = 0;
    bool scrollsSideways = false; // else the status area gets the room of that scroll bar
};
WindowParts ComputeWindowParts(NRect const& window, sCellStyle const* style, WindowContents const& contents);
