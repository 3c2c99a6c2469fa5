// Dragging in a notebook's view: the selection out of it, and whatever comes over it.
#pragma once

class DesktopEvent;
class Notebook;
class CellsView;
struct CellClick;

// A press on what is selected: a movement drags it, a release without one is a click. False for a press
// elsewhere.
bool BeginSelectionPress(CellsView& view, Notebook& notebook, CellClick const& click);
// The view's handler of drags over it. False when the notebook has no use for what comes.
bool FollowDrag(CellsView& view, Notebook& notebook, DesktopEvent& event);
