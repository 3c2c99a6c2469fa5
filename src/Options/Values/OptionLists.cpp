#include "Options/Values/OptionLists.h"

#include "Expressions/MakeExpr.h"

#include <vector>

OptionList OptionListFromExpr(ExprObject const* expression)
{
    OptionList list;
    for (int i = 1; expression && expression->isList() && i <= expression->length(); ++i) {
        ExprObject const* const entry = expression->part(i);
        if (entry->isRule() && entry->text(1))
            list.add(entry->text(1), entry->part(2), true);
        else if (entry->isSymbolOrString())
            list.add(entry->text(), {}, true);
    }
    return list;
}

ExprRef OptionListToExpr(OptionList const& list)
{
    std::vector<ExprRef> entries;
    for (OptionList::Entry const& entry : list) {
        if (!entry.isExplicit)
            continue;
        ExprRef name = MakeStringExpr(entry.name);
        entries.push_back(entry.value ? MakeRuleExpr(std::move(name), entry.value) : std::move(name));
    }
    return MakeListExpr(std::span(entries));
}

sCellStyle* SetCellStyleOrderedList(sCellStyle* style, CellStyleCommand option, OptionList const& list)
{
    return SetCellStyleExpr(style, option, OptionListToExpr(list).get());
}
