#include "Options/BoxForms.h"

#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

bool IsBoxForm(std::string_view name)
{
    CellStyle const* const global = GetGlobalCellStyle();
    ExprObject const* const forms =
        global ? GetCellStyleExpr(global, StyleOption::BoxFormFormatTypes) : nullptr;
    for (int i = 1; forms && forms->isList() && i <= forms->length(); ++i)
        if (BoxFormName(*forms->part(i)) == name)
            return true;
    return false;
}

std::string_view BoxFormName(ExprObject const& entry)
{
    char const* const name = entry.isListOf(2) ? entry.text(2) : entry.text();
    return name ? name : "";
}
