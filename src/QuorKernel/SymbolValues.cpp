#include "QuorKernel/SymbolValues.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "QuorKernel/IndexedLetters.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

bool isData(ExprObject const* expression)
{
    if (!expression->isList())
        return expression->isAtom() && !expression->isSymbol();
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
    Value value = get(symbol);
    if (value.isLocal)
        oldestRead = std::min(oldestRead, value.since);
    return value;
}

SymbolValues::Value SymbolValues::get(ExprObject const* symbol) const
{
    return values.get(symbol);
}

void SymbolValues::set(ExprObject const* symbol, Value value)
{
    const Value former = get(symbol);
    // The variable of a loop that begins or ends changes nothing for who doesn't read it.
    if (!former.isLocal && !(value.isLocal && !former.expression))
        forgetCalls();
    if (value.isLocal && value.since == 0)
        value.since = ++localsSet;
    const bool isChange = former.expression != value.expression && !IsAmong(symbol, untracked);
    value.isData = value.expression && isData(value.expression.get());
    if (value.expression)
        values.putOrReplace(symbol, std::move(value));
    else
        values.removeKey(symbol);
    if (isChange)
        for (SymbolWatcher* watcher : watchers)
            watcher->symbolChanged(symbol);
}

ExprRef SymbolValues::valueOfCall(ExprObject const* call, bool isExact, std::function<ExprRef()> const& work)
{
    if (const KnownCall known = knownCalls.get(call); known.value && known.isExact == isExact)
        return known.value;
    const unsigned before = localsSet, readBefore = std::exchange(oldestRead, UINT_MAX);
    ExprRef value;
    try {
        value = work();
    } catch (...) {
        oldestRead = std::min(oldestRead, readBefore);
        throw;
    }
    if (oldestRead > before && ::isData(value.get())) // it goes by no variable of a loop around it
        knownCalls.putOrReplace(call, {value, isExact});
    oldestRead = std::min(oldestRead, readBefore);
    return value;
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
