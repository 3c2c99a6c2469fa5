// Finds a box in a tree.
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

}
