// Where the pointer is: the notebook, cell and box under it, and its place in each.
#pragma once

#include "Cells/Cell.h"
#include "Foundation/Geometry.h"

#include <vector>

class Box;
class DesktopEvent;

struct PointerPlace
{
    PointerPlace() = default;
    explicit PointerPlace(DesktopEvent const& event);

    Point onDesktop, inWindow, inDocument, inCell;
    LiveRef<Notebook> notebook; // null outside of them
    LiveRef<Cell> cell;

    // The box there; null for none. Good for a walk only.
    Box const* box() const;
};
// The boxes around this one that have event functions, from the outermost in.
std::vector<Box const*> EventHandlersAround(Box const* box);

// While a button is down, places are told relative to where it was pressed.
PointerPlace const* PlaceOfPress();
void SetPlaceOfPress(PointerPlace const* place);
