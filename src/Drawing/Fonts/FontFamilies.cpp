#include "Drawing/Fonts/FontFamilies.h"

#include "Drawing/Fonts/FontFace.h"
#include "Drawing/Fonts/FontMetrics.h"

#include <algorithm>
#include <QFontDatabase>

std::string PlatformFamily(const sNoteFont* font)
{
    return font->family ? font->family : "";
}

std::vector<std::string> GetInstalledFontFamilies()
{
    std::vector<std::string> families;
    for (QString const& family : QFontDatabase::families())
        families.push_back(family.toStdString());
    std::ranges::sort(families);
    return families;
}

int GetTextRenderingMode()
{
    return 1;
}
