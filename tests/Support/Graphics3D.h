// Graphics in space for tests.
#pragma once

#include "Graphics3D/Graphics3DBox.h"

namespace test {

// The one that a tree begins with.
inline Graphics3DBox& graphicIn(Box& box)
{
    Box* found = &box;
    while (!found->is(BoxTypeNumber::Graphics3DBox))
        found = found->child(0);
    return static_cast<Graphics3DBox&>(*found);
}

}
