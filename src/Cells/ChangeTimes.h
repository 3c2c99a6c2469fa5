// When a cell was changed, as its option CellChangeTimes tells: times, and {from, to} for changes that
// followed each other closely.
#pragma once

struct Cell;

// Notes a change, in seconds since 1900, when the cell's TrackCellChangeTimes asks for it; otherwise forgets
// what was noted. True when its own style is another one now.
bool RecordChangeTimeOfCell(Cell& cell, double now);
