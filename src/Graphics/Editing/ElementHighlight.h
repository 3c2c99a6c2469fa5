// How it looks when elements of a graphic are selected.
#pragma once

class NGraphics;
class Selection;

// Their outlines, with a frame and its handles around those that are selected whole, and marks on the points
// of the others.
void DrawSelectedElements(NGraphics& graphics, Selection const& selection);
