// One test of what the pointer hits, handed down from the root.
#pragma once

#include "Boxes/Box.h"
#include "Boxes/CoordinateFrames.h"

#include <vector>

class Selection;

enum class PointerCursor : std::uint8_t
{
    None, // the test has no wish
    BoxSelection
};

struct HitTest
{
    HitTest(Point point, Box const* root) : point(point), root(root) {}

    Point point;
    Box const* root;
    CoordinateFrames frames;
    // For a click: what was selected before. It opens what is in a graphic.
    Selection const* selected = nullptr;
    int clickCount = 1;
    // A graphic's answer to several clicks: they lead into an element of it.
    bool entersElement = false;
    // Boxes that are clicked as a whole are selected so.
    bool selectsUnits = false;
    // The point is that of a pointer that may be anywhere: every box hands it to its nearest child.
    bool isAbsolute = false;

    // The boxes visited, outermost first.
    std::vector<Box const*> boxPath;
    // The outermost of them that follows the pointer, and the point in it.
    Rect frameRect;
    Point framePoint;
    PointerCursor cursor = PointerCursor::None;
};
