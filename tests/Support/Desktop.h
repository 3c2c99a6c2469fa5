// The toolkit's application and the program's fonts, for tests that draw or measure.
#pragma once

#include "Drawing/Fonts/FontTables.h"
#include "Options/GlobalStyles.h"
#include "Platform/MacQuorvelline.h"
#include "Resources/TextResources.h"
#include "Resources/UserDirectories.h"
#include "Support/Folders.h"

#include <cstdio>
#include <cstdlib>

namespace test {

inline MacQuorvelline& desktop()
{
    static int argumentCount = 1;
    static char name[] = "tests";
    static char* arguments[] = {name, nullptr};
    MacQuorvelline::shared().initialize(argumentCount, arguments);
    return MacQuorvelline::shared();
}

// Styles, character tables and fonts as after start-up.
inline void loadFonts()
{
    static const bool isLoaded = [] {
        desktop();
        InitCellStyles();
        return InitStartupDirectories({programPath()}) &&
               LoadTextResourceIndex({{programPath("SystemFiles/FrontEnd/TextResources")}}, true) &&
               InitFontTables();
    }();
    if (!isLoaded) {
        std::fputs("no character tables\n", stderr);
        std::abort();
    }
}

}
