// What clicks select in a graphic whose elements can be reached.
#pragma once

#include "Foundation/Geometry.h"

class Box;
class GraphicRoot;
class Selection;
struct HitTest;

// The element under the point, in the graphic's own coordinates, or the group that it is in. A double click
// goes one step further in: into the group, to the points of a line, into a text. From there on single clicks
// reach what is beside. Null where no element is, and while a tool is chosen that selects none.
Box const* SelectElementAt(GraphicRoot const& graphic, Point point, int position, Selection& selection,
                           HitTest& info);

// Shapes are no part of a text or formula. What is typed while a text of a graphic is selected concerns its
// words, which the second selects. False where neither letters nor formulas can go.
bool HasPlaceForWords(Selection& selection);
bool SelectPlaceForWords(Selection& selection);
