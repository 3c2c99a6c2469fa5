// Boxes, with styles, fonts and character classes as after start-up.
#pragma once

#include "Boxes/Inspection/DefaultSheet.h"
#include "Contents/InitContents.h"
#include "Support/Desktop.h"

namespace test {

inline void loadBoxes()
{
    static const bool isLoaded = [] {
        loadFonts();
        InitContents();
        UseDefaultSheet();
        return true;
    }();
    (void)isLoaded;
}

}
