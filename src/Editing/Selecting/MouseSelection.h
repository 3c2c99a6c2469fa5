// Selecting in typeset content with the mouse: what a click selects, and what follows while the button stays
// down.
#pragma once

#include "Editing/SelectionSegments.h"
#include "Foundation/Geometry.h"
#include "Foundation/Transform2D.h"

class Box;
class Selection;

// One press of the button. A click places the caret; each further one in a row selects the structure around
// what is selected: the word, its expression, and so on. An extending one moves the nearer end of the
// selection there. Dragging then selects from there on, by whole structures behind several clicks. Elements
// of graphics answer clicks in their own way.
class MouseSelection
{
public:
    MouseSelection(Selection& selection, Point point, int clickCount, bool isExtending);

    // The button is still down.
    void dragTo(Point point);

private:
    void click(Point point);
    void clickAgain(Point point, int clickCount);
    bool toggleElement(Point point);
    void take(Selection hit);
    void beginDrag(Point point);
    void selectTo(Point point);
    Point confined(Point point) const;

    Selection& selection;
    // What stays selected, or the place where dragging began.
    SelectionSegment anchor;
    bool takesStructures = false;
    bool isDragging = false;
    Point lastPoint;
    // Dragging does not leave the grid, field or graphic that it began in.
    Rect area = LargeRect;
    Transform2D areaTransform;
};
