#include "Editing/Selecting/GraphicsContext.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/BoxSearch.h"
#include "Editing/Selection.h"

Box const* EnclosingGraphicsContainer(Selection const& selection)
{
    const FoundBox found =
        FindBoxAround(*selection.root, selection.left() - 1, selection.last() + 1,
                      [](Box const& box) { return IsGraphicsContainerType(box.typeNumber()); });
    if (found && found.box->is(BoxFlag::GraphicBoundary))
        for (Box const* box = found.box; box; box = box->parent)
            if (box->is(BoxFlag::Inset))
                return box;
    return found.box;
}
