#include "Resources/InterfaceLanguage.h"

#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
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

bool HasDecimalComma(CellStyle const* style)
{
    constexpr std::string_view languages[] = {
        "German",    "French",    "Spanish", "Italian", "Swedish",    "Danish",    "Norwegian",
        "Dutch",     "Finnish",   "Catalan", "Russian", "Portuguese", "Brazilian", "CanadianFrench",
        "Nynorsk",   "Ukrainian", "Serbian", "Czech",   "Bulgarian",  "Polish",    "Rumanian",
        "Icelandic", "Hungarian", "Greek",   "Turkish",
    };
    return std::ranges::find(languages, GetTextLanguage(style).name) != std::end(languages);
}
