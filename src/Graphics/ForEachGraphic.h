// The graphics in a tree of boxes; those inside of others count as parts of them.
#pragma once

#include "Graphics/GraphicRoot.h"

template <class Function>
void ForEachGraphic(Box& box, Function const& function)
{
    if (box.isGraphicsRoot()) {
        if (auto* const graphic = dynamic_cast<GraphicRoot*>(&box))
            function(*graphic);
        return;
    }
    for (BoxSlot const& child : box.children())
        if (child)
            ForEachGraphic(*child, function);
}
