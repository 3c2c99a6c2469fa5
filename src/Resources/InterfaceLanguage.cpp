#include "Resources/InterfaceLanguage.h"

#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <string_view>

std::string InterfaceLanguage()
{
    CellStyle const* const style = GetGlobalCellStyle();
    char const* const language = style ? GetCellStyleString(style, StyleOption::Language) : nullptr;
    return language ? language : "English";
}

TextLanguage GetTextLanguage(CellStyle const* style)
{
    ExprObject const* const value = GetCellStyleExpr(style, StyleOption::DefaultNaturalLanguage);
    const std::string_view name = value->isSymbolOrString() ? value->text() : "";
    if (name.empty() || name == "Language" || name == "$Language")
        return {InterfaceLanguage(), false};
    return {std::string(name), true};
}
