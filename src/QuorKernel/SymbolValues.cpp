#include "QuorKernel/SymbolValues.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "QuorKernel/IndexedLetters.h"

#include <algorithm>
#include <cstring>

namespace {

bool isData(ExprObject const* expression)
{
    if (expression->isAtom() || !expression->isList())
        return expression->isPackedArray() || (expression->isAtom() && !expression->isSymbol());
    for (int i = 1; i <= expression->length() && !expression->isPackedArray(); ++i)
        if (!isData(expression->part(i)))
            return false;
    return true;
}

}

bool SymbolValues::Value::isFunction() const
{
    return expression && (parameters > 0 || expression->isCallOf(Symbol::Function));
}

SymbolValues::Value SymbolValues::read(ExprObject const* symbol)
{
    for (SymbolWatcher* watcher : watchers)
        watcher->symbolRead(symbol);
    return get(symbol);
}

SymbolValues::Value SymbolValues::get(ExprObject const* symbol) const
{
    return values.get(symbol);
}

void SymbolValues::set(ExprObject const* symbol, Value value)
{
    const bool isChange = values.get(symbol).expression.get() != value.expression.get() &&
                          std::ranges::find(untracked, ExprRef(symbol)) == untracked.end();
    value.isData = value.expression && isData(value.expression.get());
    if (value.expression)
        values.putOrReplace(symbol, std::move(value));
    else
        values.removeKey(symbol);
    if (isChange)
        for (SymbolWatcher* watcher : watchers)
            watcher->symbolChanged(symbol);
}

void SymbolValues::setTracked(ExprObject const* symbol, bool isTracked)
{
    if (isTracked)
        std::erase(untracked, ExprRef(symbol));
    else
        untracked.push_back(symbol);
}

bool SymbolValues::isOpen(ExprObject const* formula) const
{
    return ContainsAnyLetter(formula, open);
}

bool SymbolValues::keeps(ExprObject const* formula)
{
    const bool hasOpen = isOpen(formula);
    wasShortened |= hasOpen;
    return hasOpen && takesAsWritten;
}

ExprRef SymbolValues::namesWithValues() const
{
    std::vector<ExprRef> names;
    for (ExprObject const* symbol : values.keys())
        if (!std::strchr(symbol->text(), '`'))
            names.push_back(MakeStringExpr(symbol->text()));
    return MakeListExpr(std::span(names));
}

std::vector<ExprRef> SymbolValues::locals() const
{
    std::vector<ExprRef> names;
    for (ExprObject const* symbol : values.keys())
        if (values.get(symbol).isLocal)
            names.emplace_back(symbol);
    return names;
}
