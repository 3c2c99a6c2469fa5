#include "Editing/Selecting/GraphicsContext.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/BoxSearch.h"
#include "Editing/Selection.h"

namespace {

bool isPrimitive(Box const& box)
{
    using enum BoxTypeNumber;
    const BoxTypeNumber type = box.typeNumber();
    return (type >= ArrowBox && type <= RasterBox) || (type >= Point3DBox && type <= Sphere3DBox) ||
           type == GraphicsComplexBox || type == InsetBox;
}

}

bool SelectEnclosingPrimitive(Selection& selection)
{
    const FoundBox found = FindBoxAround(*selection.root, selection.left(), selection.last(), isPrimitive);
    if (found)
        selection.setSegment(found.left, found.right);
    return bool(found);
}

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

bool IsInGraphicsComplex(Selection const& selection)
{
    if (selection.type != GraphicsBoxRange)
        return false;
    Box const* box = selection.box ? selection.box->parent : nullptr;
    while (box && !box->is(BoxTypeNumber::GraphicsComplexBox) && !box->is(BoxFlag::GraphicBoundary))
        box = box->parent;
    // What is not known may need the complex.
    return !box || box->is(BoxTypeNumber::GraphicsComplexBox);
}
