// Showing a selection. Carets and highlights of text are painted when their cell is drawn; here their area is
// only made invalid. A selection in a graphic shows at once.
#pragma once

#include "Foundation/Geometry.h"

class Graphics;
class Selection;

void SetSelectionShown(Selection& selection, bool isShown = true);
// The type of the selection becomes SelectNone.
void HideSelection(Selection& selection);
void EraseSelection(Selection& selection);
bool SelectionIsShown(Selection const& selection);
// While the cell is drawn. How elements of a graphic look that are selected, Graphics/Editing knows.
void DrawSelectionInCell(Graphics& graphics, Selection const& selection);
// Makes invalid what differs between two selections in the same cell.
void InvalidateSelectionDifference(Selection& before, Selection& after);
// The strip by which one is longer than the other; both, when they differ in another way.
Rect RectDifference(Rect const& a, Rect const& b);
