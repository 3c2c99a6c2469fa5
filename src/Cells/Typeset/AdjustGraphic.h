// Changes of how a graphic is seen, by hand: its size, its margins, its range, its view, its locators. A
// result stays one, and Undo leaves the selection where it is.
#pragma once

#include "Cells/EditCell.h"
#include "Graphics/Editing/BoxPlace.h"

class GraphicRoot;
class Notebook;

// The step that gives the graphic or the locator at that place the options and coordinates that it has now.
UndoScope::StepMaker RecordAdjustment(LiveRef<Cell> const& cell, BoxPlace const& place);

// Graphics that are selected, or lie in selected cells, or have something selected in them: whether there are
// any, and a change of each. False when the function has changed none.
bool AreGraphicsSelected(Notebook& notebook);
bool AdjustSelectedGraphics(Notebook& notebook, std::function<bool(GraphicRoot&)> const& change);
