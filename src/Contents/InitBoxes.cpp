#include "Boxes/Inspection/DefaultSheet.h"
#include "Contents/BoxClasses.h"
#include "Drawing/Fonts/FontTables.h"
#include "Graphics/InitGraphics.h"
#include "Options/GlobalStyles.h"
#include "Resources/TextResources.h"
#include "Resources/UserDirectories.h"

void InitBoxModule()
{
    RegisterBoxClasses(BoxClasses);
}

bool LoadForFormulas(std::string const& resources)
{
    InitCellStyles();
    if (!InitStartupDirectories({}) || !LoadTextResourceIndex({{resources}}, true) || !InitFontTables())
        return false;
    InitBoxModule();
    InitGraphics();
    UseDefaultSheet();
    return true;
}
