#include "Kernels/Output/AddedBoxForms.h"

#include "Expressions/MakeExpr.h"
#include "Options/BoxForms.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/MenuRefresh.h"

#include <algorithm>
#include <string_view>
#include <vector>

namespace {

// Every cell can have these.
constexpr std::string_view BuiltIn[] = {"", "InputForm", "OutputForm", "TextForm"};

}

void AddBoxForms(std::span<const std::string> names)
{
    CellStyle* const global = GetGlobalCellStyle();
    ExprObject const* const known = GetCellStyleExpr(global, StyleOption::BoxFormFormatTypes);
    std::vector<ExprRef> forms;
    for (int i = 1; known->isList() && i <= known->length(); ++i)
        forms.emplace_back(known->part(i));
    const std::size_t knownCount = forms.size();
    for (std::string const& name : names)
        if (std::ranges::find(BuiltIn, name) == std::end(BuiltIn) &&
            std::ranges::none_of(forms, [&](ExprRef const& form) { return BoxFormName(*form) == name; }))
            forms.push_back(MakeSymbolExpr(name));
    if (forms.size() == knownCount)
        return;
    const ExprRef list = MakeListExpr(std::span(forms));
    ApplyGlobalOptionChanges(SetCellStyleExpr(global, StyleOption::BoxFormFormatTypes, list.get()));
    InvalidateMenus(MenuRefresh::Enabling);
}

void RememberBoxForm(ExprObject const* result)
{
    if (!result->isCallOf("BoxData", 2) || !result->part(2)->isSymbol())
        return;
    const std::string name[] = {result->text(2)};
    AddBoxForms(name);
}
