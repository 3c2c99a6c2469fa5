#include "Resources/InterfaceLanguage.h"

#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

std::string InterfaceLanguage()
{
    sCellStyle const* const style = GetGlobalCellStyle();
    char const* const language = style ? GetCellStyleString(style, CellStyleCommand::Language) : nullptr;
    return language ? language : "English";
}
