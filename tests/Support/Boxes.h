// Boxes, with styles, fonts and character classes as after start-up.
#pragma once

#include "Boxes/BoxMakers.h"
#include "Boxes/Inspection/DefaultSheet.h"
#include "Graphics/InitGraphics.h"
#include "Support/Desktop.h"

namespace test {

inline void loadBoxes()
{
    static const bool isLoaded = [] {
        loadFonts();
        InitBoxModule();
        InitGraphics();
        UseDefaultSheet();
        return true;
    }();
    (void)isLoaded;
}

}
