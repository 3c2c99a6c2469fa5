// What stands around a selection in a graphic.
#pragma once

class Box;
class Selection;

// The group, complex, inset or graphic of which elements are selected; null outside of graphics. For a
// graphic that is set into another it is the inset.
Box const* EnclosingGraphicsContainer(Selection const& selection);
