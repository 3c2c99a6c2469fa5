// The square at the bottom of a cell's bracket: dragging it makes the cell higher or lower.
#pragma once

#include "Foundation/Geometry.h"

#include <memory>

class Notebook;
class NotePress;
struct cellRecord;

// The button went down there, in the cell's coordinates.
std::unique_ptr<NotePress> NoteTrackCellResize(Notebook& notebook, cellRecord& cell, NPoint point);
