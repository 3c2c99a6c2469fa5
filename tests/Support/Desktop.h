// The toolkit's application and the program's fonts, for tests that draw or measure.
#pragma once

#include "Drawing/Fonts/FontTables.h"
#include "Platform/Application.h"
#include "Platform/DesktopWindow.h"
#include "Platform/MousePress.h"
#include "Resources/TextResources.h"
#include "Resources/UserDirectories.h"
#include "Support/AfterEachTest.h"
#include "Support/Folders.h"
#include "Support/Styles.h"

#include <cstdio>
#include <cstdlib>
#include <vector>

namespace test {

inline Application& desktop()
{
    static int argumentCount = 1;
    static char name[] = "tests";
    static char* arguments[] = {name, nullptr};
    Application::shared().initialize(argumentCount, arguments);
    return Application::shared();
}

// The next test has the mouse and the keyboard to itself.
inline void leaveWindows()
{
    CancelMousePress();
    std::vector<CountedRef<DesktopWindow>> windows;
    for (DesktopWindow* window = GetFirstWindowInList(); window; window = GetWindowAfter(window))
        windows.emplace_back(window);
    for (CountedRef<DesktopWindow> const& window : windows) {
        window->setFocus(nullptr);
        window->setVisible(false);
    }
}

// Styles, character tables and fonts as after start-up.
inline void loadFonts()
{
    static const bool isLoaded = [] {
        desktop();
        afterEachTest.push_back(leaveWindows);
        loadStyles();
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
