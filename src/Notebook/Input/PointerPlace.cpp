#include "Notebook/Input/PointerPlace.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/Wrappers/TagBox.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellGeometry.h"
#include "Notebook/View/NotebookWindow.h"
#include "Platform/DesktopEvent.h"

#include <algorithm>
#include <optional>

namespace {

std::optional<PointerPlace> pressed;

}

PointerPlace::PointerPlace(DesktopEvent const& event) : onDesktop(event.location)
{
    auto* const window = dynamic_cast<NotebookWindow*>(event.window);
    if (!window || !window->notebook()) // one that closes still hears that the pointer leaves
        return;
    NotebookView const& view = window->view();
    notebook = *window->notebook();
    inWindow = view.pointOf(event);
    inDocument = {inWindow.x + view.scrollLeft(), FixCoord(inWindow.y + view.scrollTop())};
    CellsView const& cells = window->cellsViewAt(event.location);
    const Point inCells = cells.pointOf(event);
    cell = cells.cellAt(inCells);
    if (cell)
        inCell = cells.inCell(*cell, inCells);
}

Box const* PointerPlace::box() const
{
    if (!cell || cell->type != CellType::Typeset)
        return nullptr;
    const CellScope scope(*cell);
    BoxDataBox const* const root = scope.shown().boxTree();
    return root ? root->boxAtPoint(inCell) : nullptr;
}

std::vector<Box const*> EventHandlersAround(Box const* box)
{
    std::vector<Box const*> boxes;
    for (; box; box = box->parent)
        if (box->is(BoxTypeNumber::TagBox) && static_cast<TagBox const*>(box)->isEventHandler())
            boxes.push_back(box);
    std::ranges::reverse(boxes);
    return boxes;
}

PointerPlace const* PlaceOfPress()
{
    return pressed ? &*pressed : nullptr;
}

void SetPlaceOfPress(PointerPlace const* place)
{
    if (place)
        pressed = *place;
    else
        pressed.reset();
}
