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
    MouseSelection(Selection& selection, NPoint point, int clickCount, bool isExtending);

    // The button is still down.
    void dragTo(NPoint point);

private:
    void click(NPoint point);
    void clickAgain(NPoint point, int clickCount);
    bool toggleElement(NPoint point);
    void take(Selection hit);
    void beginDrag(NPoint point);
    void selectTo(NPoint point);
    NPoint confined(NPoint point) const;

    Selection& selection;
    // What stays selected, or the place where dragging began.
    SelectionSegment anchor;
    bool takesStructures = false;
    bool isDragging = false;
    NPoint lastPoint;
    // Dragging does not leave the grid, field or graphic that it began in.
    NRect area = LargeNRect;
    Transform2D areaTransform;
};
