// How it looks when elements of a graphic are selected.
#pragma once

class Box;
class Graphics;
class Selection;

// Their outlines, with a frame and its handles around those that are selected whole, and marks on the points
// of the others.
void DrawSelectedElements(Graphics& graphics, Selection const& selection);
// Where a graphic ends that is being drawn on. It hides nothing of it.
void FrameGraphic(Graphics& graphics, Box const& graphic);
