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
    if (!isOfUser(symbol))
        return;
    // A copy of what was saved here follows what the user has set since.
    const bool isCopy = value.expression && saved.get(symbol) == value.expression;
    Use& use = useOf(module, symbol);
    use.present = isCopy ? ExprRef() : values.get(symbol).expression;
    use.brought = std::move(value);
}

bool ModuleUses::holds(Use const& use) const
{
    return use.brought.expression && values.get(use.symbol.get()).expression == use.present;
}

ExprRef ModuleUses::settings(int module)
{
    std::vector<ExprRef> settings;
    if (const auto found = uses.find(module); found != uses.end())
        for (Use const& use : found->second) {
            const bool isBrought = holds(use);
            const SymbolValues::Value value = isBrought ? use.brought : values.get(use.symbol.get());
            if (!value.expression)
                continue;
            if (!isBrought)
                saved.putOrReplace(use.symbol.get(), value.expression);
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
        if (allUses.holds(use)) {
            loans.push_back({use.symbol, use.brought.expression, values.get(use.symbol.get())});
            setSilently(values, use.symbol.get(), use.brought);
        }
}

ModuleUses::Inside::~Inside()
{
    for (Loan const& loan : loans)
        if (values.get(loan.symbol.get()).expression == loan.lent)
            setSilently(values, loan.symbol.get(), loan.before);
}
