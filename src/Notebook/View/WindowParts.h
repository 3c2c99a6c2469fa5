// Where the parts of a notebook's window stand, as its options name them.
#pragma once

#include "Foundation/Geometry.h"

struct CellStyle;

// The bits of the option WindowElements.
enum class WindowElement
{
    StatusArea = 1,
    MagnificationPopUp = 4,
    HorizontalScrollBar = 8,
    VerticalScrollBar = 16,
    MenuBar = 32
};
bool HasWindowElement(CellStyle const* style, WindowElement element);

// The bars of the option WindowToolbars.
enum class WindowBar
{
    Ruler = 1,
    Toolbar = 2
};
bool HasWindowBar(CellStyle const* style, WindowBar bar);

// What is not there is empty.
struct WindowParts
{
    Rect above, dockedCells, ruler, cells, verticalBar, horizontalBar, status, magnification;
};

struct WindowContents
{
    FixCoord heightAbove = 0, dockedHeight = 0, rulerHeight = 0;
    bool scrollsSideways = false; // else the status area gets the room of that scroll bar
};
WindowParts ComputeWindowParts(Rect const& window, CellStyle const* style, WindowContents const& contents);
