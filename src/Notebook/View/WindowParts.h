// Where the parts of a notebook's window stand, as its options name them.
#pragma once

#include "Foundation/Geometry.h"
#include "Options/KeywordTypes.h"

struct CellStyle;

bool HasWindowElement(CellStyle const* style, WindowElement element);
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
