#include "QuorKernel/SymbolValues.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/ExactValues.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/SchoolNotation.h"
#include "QuorKernel/SymbolNames.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

bool isNumberOrText(ExprObject const* expression)
{
    return expression->isAtom() && !expression->isSymbol();
}

bool isAllOf(ExprObject const* expression, bool (*isOne)(ExprObject const*))
{
    if (!expression->isList())
        return isOne(expression);
    for (int i = 1; i <= expression->length() && !expression->isPackedArray(); ++i)
        if (!isAllOf(expression->part(i), isOne))
            return false;
    return true;
}

}

bool SymbolValues::Value::isFunction() const
{
    const std::string_view name = expression && expression->isSymbol() ? expression->text() : "";
    return expression && (parameters > 0 || expression->isCallOf(Symbol::Function) ||
                          (name.size() > 1 && IsFunctionName(name))); // f = sin, but not K = N
}

bool IsFraction(ExprObject const* value)
{
    if (value->isCallOf(Symbol::Power, 2))
        return IsFraction(value->part(1)) && value->part(2)->isMachineInteger();
    const bool isOfParts = value->isCallOf(Symbol::Plus) || value->isCallOf(Symbol::Times);
    return value->isNumber() || (value->isSymbol() && std::string_view(value->text()) == "I") ||
           (isOfParts && std::ranges::all_of(ArgumentsOf(value), IsFraction, &ExprRef::get));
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
    if (!former.isLocal && !value.isLocal) // a loop that counts by it ends some time
        kept.removeKey(symbol);
    value.isData = value.expression && isAllOf(value.expression.get(), isNumberOrText);
    if (value.expression) {
        values.putOrReplace(symbol, std::move(value));
    } else {
        values.removeKey(symbol);
        for (ExprRef const& call : startsOf(symbol))
            starts.removeKey(call.get());
        std::erase_if(startsWithLetters,
                      [symbol](auto const& start) { return start.first->head() == symbol; });
    }
    if (isChange)
        for (SymbolWatcher* watcher : watchers)
            watcher->symbolChanged(symbol);
}

void SymbolValues::setStart(ExprObject const* call, ExprRef const& value)
{
    forgetCalls();
    if (std::ranges::none_of(ArgumentsOf(call), IsName, &ExprRef::get))
        return starts.putOrReplace(call, value);
    std::erase_if(startsWithLetters, [call](auto const& start) { return start.first == call; });
    startsWithLetters.emplace_back(call, value);
}

// Steps of 0.5 lead to u(2.), too.
static ExprRef withWholeNumber(ExprObject const* part)
{
    constexpr double lostInSteps = 1e-9; // of 0.1
    const double value = part->isNumber() ? part->realValue() : HUGE_VAL, nearest = std::nearbyint(value);
    const bool isWhole =
        std::abs(value) <= std::numeric_limits<int>::max() && std::abs(value - nearest) <= lostInSteps;
    return isWhole ? MakeIntegerExpr(int(nearest)) : ExprRef(part);
}

// What T(n, n) = 1 says of T(3, 3). Null where the call is another one.
static ExprRef valueByStart(std::pair<ExprRef, ExprRef> const& start, ExprObject const* call)
{
    if (start.first->head() != call->head() || start.first->length() != call->length())
        return nullptr;
    std::vector<ExprRef> letters, given;
    for (int i = 1; i <= call->length(); ++i) {
        const ExprRef part(start.first->part(i)), argument(call->part(i));
        const auto known = std::ranges::find(letters, part);
        if (IsName(part.get()) && known == letters.end()) {
            letters.push_back(part);
            given.push_back(argument);
        } else if (argument != (known == letters.end() ? part : given[std::size_t(known - letters.begin())]))
            return nullptr;
    }
    return Evaluate(ReplaceLetters(start.second, letters, given).get());
}

ExprRef SymbolValues::startGiven(ExprObject const* call) const
{
    if (starts.getSize() == 0 && startsWithLetters.empty())
        return nullptr;
    const ExprRef counted = ExprMapParts(call, withWholeNumber);
    ExprRef value = starts.get(counted.get());
    for (auto start = startsWithLetters.rbegin(); !value && start != startsWithLetters.rend(); ++start)
        value = valueByStart(*start, counted.get());
    return value;
}

// Also where a function stands there that has starts, and no formula yet.
bool SymbolValues::leadsTo(ExprObject const* function, ExprObject const* formula,
                           std::vector<ExprRef>& seen) const
{
    if (!formula->isCall())
        return false;
    const ExprRef head(formula->head());
    if (head == function)
        return true;
    if (head->isSymbol() && !IsSystemName(head->text()) && !IsAmong(head, seen)) {
        seen.push_back(head);
        const ExprRef next = get(head.get()).expression;
        if (next ? leadsTo(function, next.get(), seen) : hasStarts(head.get()))
            return true;
    }
    return std::ranges::any_of(ArgumentsOf(formula),
                               [&](ExprRef const& part) { return leadsTo(function, part.get(), seen); });
}

bool SymbolValues::goesBack(ExprObject const* function) const
{
    std::vector<ExprRef> seen;
    const ExprRef formula = get(function).expression;
    return !formula || leadsTo(function, formula.get(), seen);
}

bool SymbolValues::goesOnElsewhere(ExprObject const* function) const
{
    const ExprRef formula = get(function).expression;
    return formula && hasStarts(function) && !IsCalledIn(formula.get(), function) && goesBack(function);
}

ExprRef SymbolValues::startOf(ExprObject const* call) const
{
    ExprRef start = startGiven(call);
    return start && goesBack(call->head()) ? start : nullptr;
}

std::vector<ExprRef> SymbolValues::startsOf(ExprObject const* function) const
{
    std::vector<ExprRef> calls;
    for (ExprObject const* call : starts.keys())
        if (call->head() == function)
            calls.emplace_back(call);
    for (auto const& [call, value] : startsWithLetters)
        if (call->head() == function)
            calls.push_back(call);
    return calls;
}

bool SymbolValues::hasStarts(ExprObject const* function) const
{
    const auto isOfFunction = [function](ExprObject const* call) { return call->head() == function; };
    return std::ranges::any_of(starts.keys(), isOfFunction) ||
           std::ranges::any_of(startsWithLetters,
                               [&](auto const& start) { return isOfFunction(start.first.get()); });
}

bool SymbolValues::needsStart(ExprObject const* function) const
{
    const ExprRef formula = get(function).expression;
    return formula && IsCalledIn(formula.get(), function) && !formula->containsSymbolNamed("If") &&
           !formula->containsSymbolNamed("Piecewise");
}

void SymbolValues::setKept(ExprObject const* function, std::vector<ExprRef> const& names)
{
    std::vector<KeptValue> taken;
    for (ExprRef const& name : names) {
        taken.push_back({function, name, get(name.get()).expression});
        std::ranges::copy(kept.get(name.get()), std::back_inserter(taken));
    }
    if (!taken.empty())
        kept.putOrReplace(function, std::move(taken));
}

bool SymbolValues::keeps(ExprObject const* function, ExprRef const& name) const
{
    const std::vector<KeptValue> taken = kept.get(function);
    return std::ranges::find(taken, name, &KeptValue::name) != taken.end();
}

std::optional<SymbolValues::KeptValue> SymbolValues::changedSince(ExprObject const* function) const
{
    if (kept.getSize() > 0)
        for (KeptValue const& one : kept.get(function))
            if (const ExprRef now = get(one.name.get()).expression; now && now != one.value)
                return one;
    return std::nullopt;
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
    const bool goesByLoop = oldestRead <= before; // by a variable of one around it
    bool isSettled = isAllOf(value.get(), isNumberOrText);
    if (!isSettled) {
        const bool isList = HoldsList(value);
        if (isList) // which would be worked out again and again
            value = WithExactValues(value.get());
        const std::vector<ExprRef> given = LettersIn(call);
        const auto isGiven = [&given](ExprRef const& letter) { return IsAmong(letter, given); };
        isSettled = isAllOf(value.get(), IsFraction) ||
                    ((isList || !given.empty()) && std::ranges::all_of(LettersIn(value.get()), isGiven));
    }
    if (!goesByLoop && isSettled)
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
