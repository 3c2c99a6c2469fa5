// Finds boxes in a tree.
#pragma once

#include "Boxes/Box.h"

namespace test {

// The outermost one of the type that comes first; null when there is none.
template <class BoxOfType>
BoxOfType* firstBox(Box& box, BoxTypeNumber type)
{
    if (box.is(type))
        return static_cast<BoxOfType*>(&box);
    for (BoxSlot const& child : box.children())
        if (BoxOfType* const found = firstBox<BoxOfType>(*child, type))
            return found;
    return nullptr;
}

// The one behind it in the order of the text; null at the end.
inline Box* nextBox(Box* box)
{
    for (BoxSlot const& child : box->children())
        if (child)
            return child.get();
    for (; box->parent; box = box->parent)
        for (int i = box->parent->childIndex(box) + 1; i < box->parent->childCount(); ++i)
            if (Box* const next = box->parent->child(i))
                return next;
    return nullptr;
}

}
