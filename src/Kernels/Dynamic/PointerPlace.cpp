#include "Kernels/Dynamic/PointerPlace.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/Wrappers/TagBox.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Notebook/View/NotebookWindow.h"
#include "Platform/MacEvent.h"

#include <algorithm>
#include <optional>

namespace {

std::optional<PointerPlace> pressed;

}

PointerPlace::PointerPlace(MacEvent const& event) : onDesktop(event.location)
{
    auto* const window = dynamic_cast<NotebookWindow*>(event.window);
    if (!window)
        return;
    NotebookView const& view = window->view();
    notebook = *window->notebook();
    inWindow = view.pointOf(event);
    inDocument = {inWindow.x + view.scrollLeft(), FixCoord(inWindow.y + view.scrollTop())};
    cell = view.cellAt(inWindow);
    if (cell)
        inCell = view.inCell(*cell, inWindow);
}

std::vector<Box const*> PointerPlace::eventHandlers() const
{
    std::vector<Box const*> boxes;
    if (!cell || cell->type != CellType::Typeset)
        return boxes;
    const CellScope scope(*cell);
    CellContent* const content = scope.native();
    if (!content || content->type() != CellType::Typeset)
        return boxes;
    Box const& root = static_cast<TypesetContent const&>(*content).root();
    for (Box const* box = root.boxAtPoint(inCell); box; box = box->parent)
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
