// The order of evaluation: steps, cases and loops, and what ends or limits it.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Temporarily.h"
#include "QuorKernel/Algebra.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/CallForms.h"
#include "QuorKernel/ExactValues.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/SchoolNotation.h"
#include "QuorKernel/Sentences.h"
#include "QuorKernel/Variables.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <new>
#include <span>
#include <utility>

namespace {

ExprRef valueOf(ExprObject const* part, EvaluationData& data)
{
    Kernel::running().step();
    return EvaluateInFrontEnd(part, data);
}

ExprRef truth(bool value)
{
    return value ? Symbol::True : Symbol::False;
}

// What x₂ is where x is this list. Null where there is no such entry.
ExprRef entryNamed(ExprRef const& name, ExprRef const& list)
{
    ExprRef entry = list;
    for (int i = 2; i <= name->length(); ++i) {
        const int place = entry->isList() && name->part(i)->isMachineInteger() ? name->partInteger(i) : 0;
        if (place < 1 || place > entry->length())
            return nullptr;
        entry = entry->part(place);
    }
    return entry;
}

// What f₁ is, for its calls: f₁[#] &, so that f₁({2, 3}) has a value for each entry where f({2, 3}) has.
ExprRef callerOf(ExprRef const& variable)
{
    const SymbolValues::Value value = Kernel::running().values.get(variable.get());
    if (!value.isFunction() || value.parameters == 0 || IsAmong(variable, Kernel::running().values.open))
        return nullptr;
    std::vector<ExprRef> slots;
    for (int i = 1; i <= value.parameters; ++i)
        slots.push_back(MakeFunctionExpr(Symbol::Slot, MakeIntegerExpr(i)));
    return MakeFunctionExpr(Symbol::Function, MakeFunctionExpr(variable, std::span(slots)));
}

ExprRef subscripted(ExprObject const* call, EvaluationData& data)
{
    if (IsAmong(call->part(1), Kernel::running().values.lists) && call->part(2)->isNumber())
        return nullptr;
    if (const ExprRef place = PlaceNamed(call))
        return valueOf(place.get(), data);
    const ExprRef variable = VariableNamed(call);
    if (ExprRef function = variable ? callerOf(variable) : nullptr)
        return function;
    if (ExprRef value = variable ? Evaluate(variable.get()) : nullptr; value && value != variable)
        return value;
    ExprRef shown(call);
    for (int i = variable ? 2 : 1; i <= call->length(); ++i)
        if (ExprRef part = variable && IsOwnLabel(call->part(i)) ? nullptr : valueOf(call->part(i), data);
            part && part != ExprRef(call->part(i)))
            shown = ExprReplacePart(shown.get(), i, std::move(part));
    return shown == ExprRef(call) ? nullptr : shown;
}

// EntryNamed[list, x₂] is that entry, or else what x₂ is. A third argument says that there is surely a list,
// also where another function has yet to be given it.
ExprRef entryOrName(ExprObject const* call, EvaluationData& data)
{
    const ExprRef name = ExprReplacePart(call->part(2), 2, valueOf(call->part(2, 2), data));
    const ExprRef list = WithListWorkedOut(valueOf(call->part(1), data).get());
    if (ExprRef entry = entryNamed(name, list))
        return entry;
    if (call->length() == 3)
        WaitForParametersIn(list.get());
    // A list of this name elsewhere is another one.
    const ExprRef variable = VariableNamed(name.get()), own = valueOf(variable.get(), data);
    ExprRef const& value = own == variable ? name : own;
    if (call->length() == 3 && value == name) {
        Kernel::running().report("Algebra", "list", Told("This needs a list of values: {1, 2, 6}."));
        throw NoValueSignal();
    }
    return value;
}

// For what it does: the value doesn't show. One with letters may be worked out later, but those that have a
// value stand in what should have been done.
ExprRef carryOut(ExprObject const* part, EvaluationData& data)
{
    Kernel& kernel = Kernel::running();
    const Temporarily steps(kernel.values.areCasesFormulas, false);
    const ExprRef value = valueOf(part, data);
    const OpenSymbols needless(kernel.values.open, ParametersDefinedBy(part));
    ExprObject const* const letter = FindUnsetSymbol(value.get());
    if (!letter || kernel.values.get(letter).expression)
        kernel.remarkOn(value);
    return value;
}

ExprRef evaluateAll(ExprObject const* call, EvaluationData& data)
{
    ExprRef value(Symbol::Null);
    for (int i = 1; i < call->length(); ++i)
        value = carryOut(call->part(i), data);
    ExprObject const* const last =
        call->length() > 0 ? call->part(call->length()) : BuiltinSymbol(Symbol::Null);
    if (last != BuiltinSymbol(Symbol::Null))
        return valueOf(last, data);
    if (Kernel::running().inputAnswered() == ExprRef(call))
        Kernel::running().hiddenResult = value;
    return Symbol::Null;
}

// What waits for a condition, or for the end of a range, outlives the loop for whose variable it was written.
ExprRef withLocalValues(ExprRef const& waiting)
{
    SymbolValues const& values = Kernel::running().values;
    const std::vector<ExprRef> own = LettersWithin(waiting.get()), locals = values.locals();
    std::vector<ExprRef> names, inserted;
    for (ExprRef const& local : locals)
        if (!IsAmong(local, own)) {
            names.push_back(local);
            inserted.push_back(values.get(local.get()).expression);
        }
    return ReplaceLetters(waiting, names, inserted);
}

// Whether it holds a # whose value comes with a call, other than those of functions such as f in f''(1).
bool hasOpenSlot(ExprRef const& value)
{
    if (!value->isCall() || value->isCallOf(Symbol::Function))
        return false;
    return value->isCallOf(Symbol::Slot) || hasOpenSlot(ExprRef(value->head())) ||
           std::ranges::any_of(ArgumentsOf(value.get()), hasOpenSlot);
}

ExprRef valueOfOpenCase(ExprObject const* part, EvaluationData& data)
{
    SymbolValues& values = Kernel::running().values;
    const OpenSymbols entered(values.entered, values.called);
    try {
        return valueOf(part, data);
    } catch (ReturnSignal const&) { // it returns only where the case holds
        return part;
    }
}

// One that is compared: {1, 3} in {1, 3} > 2 && x > 0. Null for none.
ExprObject const* listComparedIn(ExprObject const* condition)
{
    const bool isJoined = ConnectsConditions(condition) || condition->hasHead("Not");
    for (int i = 1; (isJoined || IsComparison(condition)) && i <= condition->length(); ++i) {
        ExprObject const* const part = condition->part(i);
        if (ExprObject const* const list = part->isList() ? part : isJoined ? listComparedIn(part) : nullptr)
            return list;
    }
    return nullptr;
}

// With one entry in the place of lists that have so many.
ExprRef ofEntry(int entry, int count, ExprObject const* part)
{
    if (part->isList())
        return part->length() == count ? part->part(entry) : part;
    return ExprMapParts(part, [=](ExprObject const* inner) { return ofEntry(entry, count, inner); });
}

// Whether a branch of if(condition, …) does something.
bool hasSteps(std::vector<ExprRef> const& parts)
{
    return std::any_of(parts.begin() + 1, parts.end(),
                       [](ExprRef const& part) { return IsStep(part.get()); });
}

// The steps behind it would go on as if all had been done.
[[noreturn]] void refuseOpenStep(ExprRef const& undecided)
{
    ExprObject const* const unset = FindUnsetSymbol(undecided.get());
    const Remark open{"value", unset ? TextOnUnsetSymbol(undecided.get(), unset)
                                     : Told("{1} can't be calculated.", {FormulaAsTyped(undecided.get())})},
        remark = RemarkOn(undecided.get()).value_or(open); // on an unknown function, for example
    Kernel::running().report("General", remark.tag, remark.text);
    throw NoValueSignal();
}

// Each entry of a list has its own case in If[condition, then, else]: if({1, 3} > 2, 5, 0) is {0, 5}. Null
// where that isn't known.
ExprRef caseOfEachEntry(ExprRef const& condition, ExprObject const* choice, EvaluationData& data)
{
    if (!condition->contains(BuiltinSymbol(Symbol::List)) || hasOpenSlot(condition))
        return nullptr;
    const ExprRef compared = WithExactValues(condition.get());
    ExprObject const* const list = listComparedIn(compared.get());
    const int count = list ? list->length() : 0;
    const std::vector<ExprRef> parts = ArgumentsOf(choice);
    if (count > 0 && hasSteps(parts)) // which are taken once
        refuseOpenStep(compared);
    std::array<ExprRef, 2> values;
    std::vector<ExprRef> cases;
    for (int i = 1; i <= count; ++i) {
        const ExprRef decision = Evaluate(ofEntry(i, count, compared.get()).get());
        if (ExprObject const* const text = TextIn(decision.get())) { // a name above values, or an empty field
            cases.emplace_back(text);
            continue;
        }
        const int branch = decision == Symbol::True ? 2 : 3;
        if ((branch == 3 && decision != Symbol::False) || branch > choice->length())
            return nullptr;
        ExprRef& value = values[std::size_t(branch) - 2];
        if (!value) // only now: a function may call itself there
            value = WithListWorkedOut(valueOf(choice->part(branch), data).get());
        cases.push_back(value->isListOf(count) ? value->part(i) : value);
    }
    return cases.empty() ? nullptr : MakeListExpr(std::span(cases));
}

ExprRef chooseBranch(ExprObject const* call, EvaluationData& data)
{
    if (call->length() < 2 || call->length() > 4)
        return nullptr;
    ExprRef condition = valueOf(call->part(1), data);
    if (ExprRef cases = caseOfEachEntry(condition, call, data))
        return cases;
    const bool isDecided = condition == Symbol::True || condition == Symbol::False;
    if (!isDecided && !hasOpenSlot(condition)) { // of products of matrices, for example
        const ExprRef exact = WithAssumptions(WithExactValues(condition.get()));
        if (exact != condition)
            condition = exact;
    }
    const int branch = condition == Symbol::True ? 2 : condition == Symbol::False ? 3 : 4;
    if (branch <= call->length())
        return valueOf(call->part(branch), data);
    if (branch == 3)
        return Symbol::Null;
    std::vector<ExprRef> parts = ArgumentsOf(call);
    if (hasSteps(parts) && !Kernel::running().values.areCasesFormulas && !hasOpenSlot(condition))
        refuseOpenStep(condition);
    parts.front() = condition;
    for (ExprRef& part : std::span(parts).subspan(1))
        part = Kernel::running().values.areCasesFormulas || !IsStep(part.get())
                   ? valueOfOpenCase(part.get(), data)
                   : WithValuesOfLetters(part.get());
    return withLocalValues(MakeFunctionExpr(call->head(), std::span(parts)));
}

// Piecewise[{{value, condition}, …}, otherwise]: the first value whose condition holds, and 0 where none
// does.
ExprRef choosePiece(ExprObject const* call, EvaluationData& data)
{
    const bool isCall = call->length() == 1 || call->length() == 2;
    const ExprRef pieces =
        !isCall || call->part(1)->isList() ? ExprRef(call->part(1)) : valueOf(call->part(1), data);
    const auto isPiece = [](ExprRef const& piece) { return piece->isListOf(2); };
    if (!isCall || !pieces->isList() || !std::ranges::all_of(ArgumentsOf(pieces.get()), isPiece)) {
        Kernel::running().report("Piecewise", "arguments",
                                 Told("This is written {1}.", {CallFormOf("Piecewise")}));
        throw NoValueSignal();
    }
    ExprRef otherwise;
    std::vector<ExprRef> open;
    const auto valueOfRest = [&](ExprObject const* part) {
        return open.empty() ? valueOf(part, data) : valueOfOpenCase(part, data);
    };
    const std::vector<ExprRef> all = ArgumentsOf(pieces.get());
    for (auto piece = all.begin(); piece != all.end(); ++piece) {
        const ExprRef compared = valueOf((*piece)->part(2), data);
        if (open.empty() && compared->isCall()) {
            const ExprRef others =
                ExprReplacePart(ExprRef(call), 1, MakeListExpr(std::span(piece + 1, all.end())));
            const ExprRef choice = MakeFunctionExpr("If", compared, (*piece)->part(1), others);
            if (ExprRef cases = caseOfEachEntry(compared, choice.get(), data))
                return cases;
        }
        const ExprRef condition = WithAssumptions(compared);
        if (condition == Symbol::True) {
            otherwise = valueOfRest((*piece)->part(1));
            break;
        }
        if (condition != Symbol::False)
            open.push_back(MakeListExpr(valueOfOpenCase((*piece)->part(1), data), condition));
    }
    if (!otherwise && call->length() > 1) // only now: a function may call itself there
        otherwise = valueOfRest(call->part(2));
    if (open.empty())
        return otherwise ? otherwise : MakeIntegerExpr(0);
    return otherwise ? MakeFunctionExpr(call->head(), MakeListExpr(std::span(open)), otherwise)
                     : MakeFunctionExpr(call->head(), MakeListExpr(std::span(open)));
}

// Gives symbols their values back, however the evaluation between ends.
class LocalValues
{
public:
    void add(ExprObject const* symbol)
    {
        saved.emplace_back(symbol, Kernel::running().values.get(symbol));
        std::erase(Kernel::running().values.open,
                   ExprRef(symbol)); // integrate(sum(x, x, 1, 3), x) has another x inside
        if (shownBy)
            shownBy->locals.emplace_back(symbol);
    }
    ~LocalValues()
    {
        for (auto& [symbol, value] : saved)
            Kernel::running().values.set(symbol.get(), std::move(value));
        if (shownBy)
            shownBy->locals.resize(shownBy->locals.size() - saved.size());
    }

private:
    Temporarily<std::vector<ExprRef>> const openBefore{Kernel::running().values.open};
    std::vector<std::pair<ExprRef, SymbolValues::Value>> saved;
    DynamicObjects::Evaluation* const shownBy = Kernel::running().dynamics.current();
};

ExprRef block(ExprObject const* call, EvaluationData& data)
{
    if (call->length() != 2 || !call->part(1)->isList())
        return nullptr;
    LocalValues locals;
    for (ExprRef const& variable : ArgumentsOf(call->part(1))) {
        const bool hasValue = variable->isCallOf(Symbol::Set, 2);
        ExprObject const* const symbol = hasValue ? variable->part(1) : variable.get();
        if (!symbol->isSymbol())
            return nullptr;
        const ExprRef value = hasValue ? valueOf(variable->part(2), data) : nullptr;
        locals.add(symbol);
        Kernel::running().values.set(symbol, {.expression = value, .isLocal = true});
    }
    return valueOf(call->part(2), data);
}

// The values stand in the expression itself, also where that waits.
ExprRef insertValues(ExprObject const* call, EvaluationData& data)
{
    if (call->length() != 2 || !call->part(1)->isList())
        return nullptr;
    std::vector<ExprRef> names, values;
    for (ExprRef const& constant : ArgumentsOf(call->part(1))) {
        if (!constant->isCallOf(Symbol::Set, 2) || !constant->part(1)->isSymbol())
            return nullptr;
        names.emplace_back(constant->part(1));
        values.push_back(valueOf(constant->part(2), data));
    }
    return valueOf(ReplaceLetters(call->part(2), names, values).get(), data);
}

// {i, {a, b, …}}
void iterateList(ExprObject const* variable, ExprObject const* values, std::function<void()> const& body)
{
    LocalValues locals;
    locals.add(variable);
    for (ExprRef const& value : ArgumentsOf(values)) {
        Kernel::running().values.set(variable, {.expression = AsGiven(value.get()), .isLocal = true});
        body();
    }
}

// n, {n}, {i, n}, {i, from, to}, {i, from, to, step} or {i, list}: runs `body` for each value of the
// variable, of which there may be so many.
bool iterate(ExprObject const* range, double most, EvaluationData& data, std::function<void()> const& body)
{
    if (!range->isList()) { // Do[…, n]
        const ExprRef times = valueOf(AsCondition(range).get(), data);
        return times->isMachineInteger() && iterate(MakeListExpr(times).get(), most, data, body);
    }
    if (range->length() < 1 || range->length() > 4)
        return false;
    const ExprRef variable = range->length() > 1 ? VariableNamed(range->part(1)) : nullptr;
    std::vector<ExprRef> bounds;
    for (int i = range->length() > 1 ? 2 : 1; i <= range->length(); ++i)
        bounds.push_back(valueOf(range->part(i), data));
    if (range->length() > 1 && !variable)
        return false;
    for (ExprRef& bound : bounds) // {k, W.x}, {d, Divisors[28]}, {i, 1, GCD[4, 6]}
        bound = WithListWorkedOut(bound.get());
    if (variable && bounds.size() == 1 && bounds[0]->isList()) {
        iterateList(variable.get(), bounds[0].get(), body);
        return true;
    }
    std::vector<ExprRef> numbers(bounds.size());
    std::ranges::transform(bounds, numbers.begin(), WithDecimals, &ExprRef::get);
    if (!std::ranges::all_of(numbers, &ExprObject::fitsMachineNumber, &ExprRef::get)) {
        for (ExprRef const& bound : bounds)
            Kernel::running().remarkOn(bound);
        return false;
    }
    const auto fitsCounter = [](ExprRef const& bound) {
        return bound->isMachineInteger() || bound->isMachineReal();
    };
    if (variable && !std::ranges::all_of(bounds, fitsCounter)) { // 0, Pi/4, Pi/2
        const ExprRef values = Evaluate(MakeFunctionExpr("Range", std::span(bounds)).get());
        if (values->isList())
            iterateList(variable.get(), values.get(), body);
        return values->isList();
    }

    const bool isWhole = std::ranges::all_of(bounds, &ExprObject::isMachineInteger, &ExprRef::get);
    const double from = numbers.size() > 1 ? numbers[0]->realValue() : 1;
    const double to = numbers[numbers.size() > 1]->realValue();
    const double increment = numbers.size() > 2 ? numbers[2]->realValue() : 1;
    if (increment == 0)
        return false;
    const double count = std::floor((to - from) / increment + 1e-10) + 1;
    if (count > most)
        throw std::bad_alloc();
    LocalValues locals;
    if (variable)
        locals.add(variable.get());
    for (double i = 0; i < count; ++i) {
        if (variable)
            Kernel::running().values.set(
                variable.get(),
                {.expression = MakeCoordinateExpr(from + i * increment, isWhole), .isLocal = true});
        body();
    }
    return true;
}

// Do[body, range, inner range…]. False for what is no range.
bool repeat(ExprObject const* call, int range, EvaluationData& data)
{
    bool isSound = true;
    const bool isRange = iterate(call->part(range), HUGE_VAL, data, [&] {
        if (range == call->length())
            carryOut(call->part(1), data);
        else
            isSound = isSound && repeat(call, range + 1, data);
    });
    if (isRange)
        return isSound;
    WaitForParametersIn(call->part(range));
    const std::vector<ExprRef> bounds = ItemsOf(call->part(range));
    for (ExprRef const& end : std::span(bounds).subspan(bounds.size() > 1))
        if (FindUnsetSymbol(end.get()))
            refuseOpenStep(end);
    return false;
}

ExprRef doRepeatedly(ExprObject const* call, EvaluationData& data)
{
    try {
        return call->length() > 1 && repeat(call, 2, data) ? ExprRef(Symbol::Null) : nullptr;
    } catch (ReturnSignal const& signal) {
        if (!Kernel::running().values.called.empty()) // it ends the function around the loop
            throw;
        return signal.value;
    }
}

// Table[body, range, inner range…]
ExprRef makeTable(ExprObject const* call, int range, EvaluationData& data)
{
    std::vector<ExprRef> elements;
    bool isSound = true;
    ExprObject const* const counted = call->part(range);
    const ExprRef variable =
        counted->isList() && counted->length() > 1 ? VariableNamed(counted->part(1)) : nullptr;
    const ExprRef body = variable && range == call->length() && Kernel::running().keepsExact
                             ? WorkedOutFor(variable.get(), call->part(1))
                             : ExprRef(call->part(1));
    const bool isRange = iterate(call->part(range), LongestList, data, [&] {
        ExprRef element =
            range == call->length() ? valueOf(body.get(), data) : makeTable(call, range + 1, data);
        if (element && variable && ContainsLetter(element.get(), variable.get()))
            element = withLocalValues(element);
        elements.push_back(std::move(element));
        isSound = isSound && elements.back();
    });
    return isRange && isSound ? MakeListExpr(std::span(elements)) : nullptr;
}

ExprRef table(ExprObject const* call, EvaluationData& data)
{
    std::vector<ExprRef> counters;
    for (int i = 2; i <= call->length(); ++i)
        if (call->part(i)->isList() && call->part(i)->length() > 0)
            counters.emplace_back(call->part(i, 1));
    WaitForLetters(call->part(1), counters);
    if (call->length() < 2)
        return nullptr;
    if (ExprRef made = makeTable(call, 2, data))
        return made;
    const OpenSymbols open(Kernel::running().values.open, counters);
    return withLocalValues(ExprMapParts(call, WithValuesOfLetters));
}

ExprRef releaseHold(ExprObject const* call, EvaluationData& data)
{
    if (call->length() != 1)
        return nullptr;
    const ExprRef value = valueOf(call->part(1), data);
    const bool isHeld = value->isCallOf(Symbol::Hold, 1) || value->hasHead("HoldComplete");
    return isHeld && value->length() == 1 ? valueOf(value->part(1), data) : value;
}

ExprRef returnValue(ExprObject const* call, EvaluationData&)
{
    throw ReturnSignal{call->length() ? ExprRef(call->part(1)) : ExprRef(Symbol::Null)};
}

ExprRef quit(ExprObject const*, EvaluationData&)
{
    throw QuitSignal();
}

ExprRef abort(ExprObject const*, EvaluationData&)
{
    throw AbortSignal();
}

ExprRef evaluated(ExprObject const* call, EvaluationData&)
{
    return call->length() == 1 ? call->part(1) : nullptr;
}

ExprRef keep(ExprObject const* call, EvaluationData&)
{
    return call;
}

// The action of a button waits until it is pressed.
ExprRef button(ExprObject const* call, EvaluationData& data)
{
    constexpr std::size_t action = 1;
    std::vector<ExprRef> arguments = ArgumentsOf(call);
    for (std::size_t i = 0; i < arguments.size(); ++i)
        if (i != action)
            arguments[i] = valueOf(arguments[i].get(), data);
    return MakeFunctionExpr(call->head(), std::span(arguments));
}

ExprRef pause(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 1 || !call->part(1)->fitsMachineNumber())
        return nullptr;
    Kernel::running().pause(call->partReal(1));
    return Symbol::Null;
}

ExprRef constrainTime(ExprObject const* call, EvaluationData& data)
{
    const ExprRef seconds = call->length() == 2 ? valueOf(call->part(2), data) : nullptr;
    if (!seconds || !seconds->isNumber())
        return nullptr;
    const TimeLimit limit(seconds->realValue());
    try {
        return WithExactValues(valueOf(call->part(1), data).get());
    } catch (TimeOverSignal const& signal) {
        if (signal.limit != &limit)
            throw;
        return Symbol::Aborted;
    }
}

// And stops at the first False, Or at the first True; what is neither stays.
template <Symbol decisive>
ExprRef combine(ExprObject const* call, EvaluationData& data)
{
    std::vector<ExprRef> open;
    for (int i = 1; i <= call->length(); ++i) {
        ExprRef value = valueOf(call->part(i), data);
        if (value == decisive)
            return value;
        if (value != Symbol::True && value != Symbol::False)
            open.push_back(std::move(value));
    }
    if (open.empty())
        return truth(decisive == Symbol::False);
    return open.size() == 1 ? open[0] : MakeFunctionExpr(call->head(), std::span(open));
}

ExprRef negate(ExprObject const* call, EvaluationData& data)
{
    if (call->length() != 1)
        return nullptr;
    const ExprRef value = valueOf(call->part(1), data);
    return value == Symbol::True || value == Symbol::False ? truth(value == Symbol::False)
                                                           : MakeFunctionExpr(call->head(), value);
}

ExprRef output(ExprObject const* call, EvaluationData&)
{
    const ExprRef value = Kernel::running().output(call->length() ? call->partInteger(1) : -1);
    return ValueOfAnswer(value.get()); // variables may have got other values since
}

ExprRef answer(ExprObject const* call, EvaluationData&)
{
    return call->length() == 1 ? ValueOfAnswer(call->part(1)) : nullptr;
}

constexpr FunctionRow rows[] = {
    {"Subscript", subscripted, true},
    {"EntryNamed", entryOrName, true},
    {"CompoundExpression", evaluateAll, true},
    {"If", chooseBranch, true},
    {"Piecewise", choosePiece, true},
    {"Block", block, true},
    {"With", insertValues, true},
    {"Do", doRepeatedly, true},
    {"Table", table, true},
    {"Evaluate", evaluated},
    {"HoldComplete", keep, true},
    {"Dynamic", keep, true},
    {"Button", button, true},
    {"ReleaseHold", releaseHold, true},
    {"Return", returnValue},
    {"Quit", quit},
    {"Abort", abort},
    {"Pause", pause},
    {"TimeConstrained", constrainTime, true},
    {"And", combine<Symbol::False>, true},
    {"Or", combine<Symbol::True>, true},
    {"Not", negate, true},
    {"Out", output},
    {"Algebra`Answer", answer, true},
};

}

void RegisterControlFunctions()
{
    RegisterFunctions(rows);
}
