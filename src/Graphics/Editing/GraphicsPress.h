// A press of the mouse in a graphic that moves something: elements, points, the range of the plot, the view.
//
// It knows no cell. For each movement it gets the cell's boxes, finds what it moves by its place among them,
// and gives that what it had at the click, changed by the whole way since. So steps never add up errors, and
// values that have replaced the boxes meanwhile do no harm.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/Geometry.h"

class Box;

struct GraphicsDrag
{
    Point start, now;           // in the coordinates of the boxes' root
    bool isConstrained = false; // Shift is down
    bool isLast = false;        // the button was released
};

class GraphicsPress
{
public:
    virtual ~GraphicsPress() = default;

    // Whether it only changes how the graphic is seen: its size, its range, its view, its locators. Then an
    // output stays an output (AdjustCell); anything else is an edit.
    virtual bool isAdjustment() const = 0;
    // What a kernel is asked before a movement, outside of the walk in which that is made; null for nothing.
    // It gets the answer, which is null when there is none.
    virtual ExprRef question(Box&, GraphicsDrag const&) { return nullptr; }
    virtual void takeAnswer(ExprRef) {}
    // False when what it moves is not there any more: the press is over.
    virtual bool dragTo(Box& root, GraphicsDrag const& drag) = 0;
    // The button was released. The cell is drawn once more.
    virtual void end(Box&) {}
};
