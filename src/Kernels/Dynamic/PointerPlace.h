// Where the pointer is: the notebook, cell and box under it, and its place in each.
#pragma once

#include "Cells/CellRecord.h"
#include "Foundation/Geometry.h"

#include <vector>

class Box;
class MacEvent;

struct PointerPlace
{
    PointerPlace() = default;
    explicit PointerPlace(MacEvent const& event);

    NPoint onDesktop, inWindow, inDocument, inCell;
    LiveRef<Notebook> notebook; // null outside of them
    LiveRef<cellRecord> cell;

    // The boxes that have event functions, from the outermost in; good for a walk only.
    std::vector<Box const*> eventHandlers() const;
};

// While a button is down, places are told relative to where it was pressed.
PointerPlace const* PlaceOfPress();
void SetPlaceOfPress(PointerPlace const* place);
