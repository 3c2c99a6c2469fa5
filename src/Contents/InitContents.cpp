#include "Contents/InitContents.h"

#include "Boxes/Inspection/DefaultSheet.h"
#include "Contents/BoxClasses.h"
#include "Drawing/Fonts/FontTables.h"
#include "Graphics/InitGraphics.h"
#include "Options/FrontEndValues.h"
#include "Options/GlobalStyles.h"
#include "Resources/ResourceStartup.h"
#include "Resources/TextResources.h"
#include "Resources/UserDirectories.h"

#include <cstdlib>

void InitContents()
{
    RegisterBoxClasses(BoxClasses);
    InitGraphics();
}

bool LoadForFormulas(std::string const& resources)
{
    InitCellStyles();
    std::atexit(RemoveTemporaryDirectories);
    if (!InitStartupDirectories({}) || !LoadTextResourceIndex({{resources}}, true) || !InitFontTables())
        return false;
    RegisterFrontEndValueSymbols();
    RegisterResourceValues();
    InitContents();
    UseDefaultSheet();
    return true;
}
