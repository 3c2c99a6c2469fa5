// Graphics in space for tests.
#pragma once

#include "Graphics3D/Graphics3DBox.h"
#include "Support/FirstBox.h"

namespace test {

// The first one of a tree.
inline Graphics3DBox& graphicIn(Box& box)
{
    return *firstBox<Graphics3DBox>(box, BoxTypeNumber::Graphics3DBox);
}

}
