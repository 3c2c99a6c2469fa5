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

void InitContents()
{
    RegisterBoxClasses(BoxClasses);
    InitGraphics();
}

bool LoadForFormulas(std::string const& resources)
{
    InitCellStyles();
    if (!InitStartupDirectories({}) || !LoadTextResourceIndex({{resources}}, true) || !InitFontTables())
        return false;
    RegisterFrontEndValueSymbols();
    RegisterResourceValues();
    InitContents();
    UseDefaultSheet();
    return true;
}
