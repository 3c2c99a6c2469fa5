// What stands around a selection in a graphic.
#pragma once

class Box;
class Selection;

// The primitive, complex or inset that holds all of the selection takes its place. False when there is none.
bool SelectEnclosingPrimitive(Selection& selection);
// The group, complex, inset or graphic of which elements are selected; null outside of graphics. For a
// graphic that is set into another it is the inset.
Box const* EnclosingGraphicsContainer(Selection const& selection);
// The points of what is selected are kept by a complex around it.
bool IsInGraphicsComplex(Selection const& selection);
