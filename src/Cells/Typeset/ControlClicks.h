// The way from a cell to the controls in it.
#pragma once

#include "Cells/ContentSelection.h"

class ControlBox;
struct cellRecord;

struct PointedControl
{
    cellRecord* cell = nullptr; // the innermost, which holds it
    ControlBox* control = nullptr;

    explicit operator bool() const { return control; }
};
// What a click there operates. The point is in the coordinates of the outermost cell.
PointedControl FindControlAt(cellRecord& cell, NPoint point);
// The button went down there. Null when that selects, as everywhere else.
std::unique_ptr<ContentPress> PressControl(cellRecord& cell, NPoint point, int clickCount);
