// A press of the mouse in a graphic that moves something: elements, points, the range of the plot, the view.
//
// It knows no cell. For each movement it gets the cell's boxes, finds what it moves by its place among them,
// and gives that what it had at the click, changed by the whole way since. So steps never add up errors, and
// values that have replaced the boxes meanwhile do no harm.
#pragma once

#include "Foundation/Geometry.h"

class Box;

struct GraphicsDrag
{
    NPoint start, now;          // in the coordinates of the boxes' root
    bool isConstrained = false; // Shift is down
};

class GraphicsPress
{
public:
    virtual ~GraphicsPress() = default;

    // Whether it only changes how the graphic is seen: its size, its range, its view, its locators. Then an
    // output stays an output (AdjustCell); anything else is an edit.
    virtual bool isAdjustment() const = 0;
    // False when what it moves is not there any more: the press is over.
    virtual bool dragTo(Box& root, GraphicsDrag const& drag) = 0;
    // The button was released. The cell is drawn once more.
    virtual void end(Box&) {}
};
