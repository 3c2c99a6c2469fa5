// Boxes, with styles, fonts and character classes as after start-up.
#pragma once

#include "Boxes/BoxMakers.h"
#include "Support/Desktop.h"

namespace test {

inline void loadBoxes()
{
    static const bool isLoaded = [] {
        loadFonts();
        InitBoxModule();
        return true;
    }();
    (void)isLoaded;
}

}
