#include "QuorKernel/ModuleUses.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"

#include <algorithm>
#include <cstring>
#include <span>

namespace {

// Nobody who watches the symbol is told.
void setSilently(SymbolValues& values, ExprObject const* symbol, SymbolValues::Value value)
{
    values.setTracked(symbol, false);
    values.set(symbol, std::move(value));
    values.setTracked(symbol, true);
}

// Others belong to modules, cells and the program.
bool isOfUser(ExprObject const* symbol)
{
    return symbol->text()[0] != '$' && !std::strchr(symbol->text(), '`');
}

}

ModuleUses::Use& ModuleUses::useOf(int module, ExprObject const* symbol)
{
    std::vector<Use>& ofModule = uses[module];
    const auto known = std::ranges::find(ofModule, ExprRef(symbol), &Use::symbol);
    return known == ofModule.end() ? ofModule.emplace_back(symbol) : *known;
}

void ModuleUses::noteRead(int module, ExprObject const* symbol)
{
    if (isOfUser(symbol) && values.get(symbol).expression)
        useOf(module, symbol);
}

void ModuleUses::bring(int module, ExprObject const* symbol, SymbolValues::Value value)
{
    if (isOfUser(symbol))
        useOf(module, symbol).brought = std::move(value);
}

ExprRef ModuleUses::settings(int module) const
{
    std::vector<ExprRef> settings;
    if (const auto found = uses.find(module); found != uses.end())
        for (Use const& use : found->second) {
            const SymbolValues::Value present = values.get(use.symbol.get());
            SymbolValues::Value const& value = present.expression ? present : use.brought;
            if (value.expression)
                settings.push_back(MakeFunctionExpr(value.isDelayed ? Symbol::SetDelayed : Symbol::Set,
                                                    use.symbol, value.expression));
        }
    return MakeListExpr(std::span(settings));
}

ModuleUses::Inside::Inside(ModuleUses& allUses, int module) : values(allUses.values)
{
    const auto found = allUses.uses.find(module);
    if (found == allUses.uses.end())
        return;
    for (Use const& use : found->second)
        if (use.brought.expression && !values.get(use.symbol.get()).expression) {
            setSilently(values, use.symbol.get(), use.brought);
            lent.emplace_back(use.symbol, use.brought.expression);
        }
}

ModuleUses::Inside::~Inside()
{
    for (auto const& [symbol, value] : lent)
        if (values.get(symbol.get()).expression.get() == value.get())
            setSilently(values, symbol.get(), {});
}
