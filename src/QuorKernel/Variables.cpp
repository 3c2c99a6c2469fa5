#include "QuorKernel/Variables.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Temporarily.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/Differentials.h"
#include "QuorKernel/DisplayedHeads.h"
#include "QuorKernel/ExactValues.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/FunctionsOfLists.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/NamedValues.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/SchoolNotation.h"
#include "QuorKernel/Sentences.h"
#include "QuorKernel/SymbolNames.h"

#include <algorithm>
#include <span>
#include <vector>

namespace {

// What stands in a value may have got values of its own since. The variable itself stays as it is: what
// x = x + 1 has stored before x had a value would never come to an end.
ExprRef valueNow(ExprObject const* symbol, ExprObject const* form, SymbolValues::Value const& value)
{
    if (value.isData || value.isDelayed)
        return value.isData ? ExprRef(form) : Evaluate(form);
    OpenSymbols entered(Kernel::running().values.entered);
    entered.add(symbol);
    return ValueOfAnswer(form);
}

// Whether its letters have lists now.
bool hasLists(WrittenForm const& form)
{
    return std::ranges::any_of(form.letters, [](ExprRef const& letter) {
        const ExprRef value = ValueOfName(letter.get());
        return value && HoldsList(value);
    });
}

// From call to call of a function that calls itself, formulas of short numbers would grow: the 200th number
// of Fibonacci is a sum of as many ones.
ExprRef withShortNumbers(ExprRef const& value)
{
    if (value->isList() && !value->isPackedArray())
        return ExprMapParts(value.get(), [](ExprObject const* part) { return withShortNumbers(part); });
    return IsFraction(value.get()) ? WithExactValues(value.get()) : WithWholePartsWorkedOut(value);
}

// With the values that these letters have outside of the place where they are to come, also those that others
// take from them: with g = a + 2, g as well as a.
ExprRef withValuesElsewhere(ExprRef const& formula, std::vector<ExprRef> const& toCome,
                            std::vector<ExprRef> const& entered)
{
    const std::vector<ExprRef> inner = LettersWithin(formula.get());
    std::vector<ExprRef> names, values;
    for (ExprRef const& name : LettersIn(formula.get())) {
        const auto changes = [&name](ExprRef const& letter) {
            return ValueOfName(letter.get()) && DependsOn(letter.get(), name.get());
        };
        const ExprRef value = ValueOfName(name.get());
        if (!value || IsAmong(name, inner) || IsAmong(name, entered) || std::ranges::none_of(toCome, changes))
            continue;
        std::vector<ExprRef> around = entered;
        around.push_back(name);
        names.push_back(name);
        values.push_back(withValuesElsewhere(value, toCome, around));
    }
    return ReplaceLetters(formula, names, values);
}

// In w(a) = h(a) and diff(h(a), a), a is a number to come, also where h counts by another a, or works with
// the value that a has elsewhere. That is in h(2) and h'(2), too, for w(a) = a h(2). A formula with a name is
// about the letters of the place where it stands: after v = a^2, w(a) = v + 1 is a^2 + 1. So is h_a.
ExprRef withNumbersToCome(ExprObject const* name, ExprRef formula, std::vector<ExprRef> const& given)
{
    if (HoldsValueWithIndex(name) || (given.empty() && !formula->isCallOf(Symbol::Function)))
        return formula;
    SymbolValues const& values = Kernel::running().values;
    std::vector<ExprRef> toCome = values.open;
    std::erase_if(toCome, [&](ExprRef const& letter) {
        const auto holdsLetter = [&letter](ExprRef const& part) {
            return ContainsLetter(part.get(), letter.get());
        };
        return TakesFormulaOf(letter, formula.get()) ||
               (!IsAmong(letter, values.parameters) && std::ranges::none_of(given, holdsLetter));
    });
    if (toCome.empty())
        return formula;
    formula = WithOwnLetters(formula, toCome);
    return withValuesElsewhere(formula, toCome, {});
}

// Whether a function works on a letter in what it is given, as in T(x^2), after T(f) = diff(f, x), and U(t^2,
// t), after U(f, x) = diff(f x, x).
bool worksOnLettersIn(std::vector<ExprRef> const& arguments, ExprObject const* function)
{
    std::vector<ExprRef> letters = LettersWithin(function);
    for (ExprRef const& given : arguments) {
        if (ContainsAnyLetter(given.get(), letters))
            return true;
        std::ranges::move(LettersIn(given.get()), std::back_inserter(letters));
    }
    return false;
}

// The value of a name, or its formula as it was written, where other letters in it have lists now. That of a
// function, with letters of its own beside those that it is given.
ExprRef formulaFor(ExprObject const* symbol, SymbolValues::Value const& stored,
                   std::vector<ExprRef> const& arguments)
{
    if (stored.isLocal) // got its value here, as j does in g(a) = table(j, {j, {1, a}})
        return stored.expression;
    if (stored.written && hasLists(*stored.written))
        return stored.written->formula;
    if (stored.forNumbers && !arguments.empty() && !worksOnLettersIn(arguments, stored.expression.get()))
        return stored.forNumbers;
    const bool hasLetters = !std::ranges::all_of(arguments, IsFraction, &ExprRef::get);
    const ExprRef function = hasLetters ? WithLettersApart(stored.expression, arguments) : stored.expression;
    const ExprRef formula = withNumbersToCome(symbol, function, arguments);
    const ExprRef inner =
        hasLetters && formula == function ? LetterGivenAgain(function.get(), arguments) : nullptr;
    if (inner && !TakesFormulaOf(inner, function.get()))
        Kernel::running().report(
            "General", "letter",
            Told("The formula of {1} works with {2}, too. What is given stands in it as it is written.",
                 {NameAsTyped(symbol), NameAsTyped(inner.get())}));
    return stored.definition ? WithLettersGiven(formula, stored.definition.get(), arguments) : formula;
}

// What a function is, without its name, as mean(f) = integrate(x f(x), x, 0, 1) is given one. That x is no
// letter by which f itself counts, and f(x, y) = x is still one of two values, which a point has.
ExprRef withoutName(SymbolValues::Value const& function, ExprRef const& value)
{
    if (!function.isFunction() || !function.formulasOf.empty() || !value->isCallOf(Symbol::Function, 1))
        return value;
    const ExprRef apart = WithOwnLetters(value, {&value, 1}, "$given"),
                  second = MakeFunctionExpr(Symbol::Slot, MakeIntegerExpr(2));
    if (function.parameters < 2 || apart->contains(second.get()))
        return apart;
    const ExprRef both = MakeListExpr(ExprRef(apart->part(1)), second);
    return MakeFunctionExpr(Symbol::Function, MakeFunctionExpr(Symbol::Part, both, MakeIntegerExpr(1)));
}

// What a function of several values is given: F[{x, y}] is F[x, y], as the F(r(t)) along a curve r.
std::vector<ExprRef> givenTo(SymbolValues::Value const& function, ExprObject const* call)
{
    if (call->length() != 1 || function.parameters < 2)
        return ArgumentsOf(call);
    const ExprRef point = WithListWorkedOut(call->part(1));
    const bool isPoint =
        point->isListOf(function.parameters) &&
        std::ranges::none_of(ArgumentsOf(point.get()), [](ExprRef const& entry) { return entry->isList(); });
    return ArgumentsOf(isPoint ? point.get() : call);
}

// What T(f, x) = f(x) - x f'(x) says of functions: T(sin, x).
void takeFunctions(SymbolValues::Value& stored, std::vector<ExprRef>& arguments)
{
    if (stored.definition)
        if (ExprRef function = FunctionOfFunctions(stored.definition.get(), arguments))
            stored = {.expression = std::move(function)};
}

// After ip(f, g) = integrate(f(x) g(x), x, 0, 1), ip(1, 1) would add up 1 x 1 x. What f is in norm(f) =
// sqrt(ip(f, f)) is still to come.
void remarkOnNoFunction(ExprObject const* name, SymbolValues::Value const& function,
                        std::vector<ExprRef> const& arguments)
{
    const auto isNone = [&arguments](int place) {
        return !FunctionGiven(arguments[std::size_t(place) - 1].get());
    };
    const auto place = std::ranges::find_if(function.functions, isNone);
    if (place == function.functions.end())
        return;
    WaitForParametersIn(arguments[std::size_t(*place) - 1].get());
    const ExprRef parameter(function.definition->part(2)->part(*place)->part(1));
    Kernel::running().report(
        "General", "function",
        Told("{1} takes a function for {2}. Anything else is multiplied by what stands in its brackets.",
             {NameAsTyped(name), NameAsTyped(parameter.get())}));
}

// Whether a function calls itself, or one that is being called or defined.
bool leadsBack(ExprObject const* function)
{
    SymbolValues const& values = Kernel::running().values;
    const ExprRef formula = values.get(function).expression;
    return ContainsLetter(formula.get(), function) || IsAmong(function, values.called) ||
           ContainsAnyLetter(formula.get(), values.called) || values.goesOnElsewhere(function);
}

// What a function says of what it is given here, with nothing worked out. Null for one that is worked out
// anew for each call, that calls itself or the one that is being defined, or that works itself with a letter
// given to it.
ExprRef formulaOfCall(ExprObject const* call)
{
    SymbolValues& values = Kernel::running().values;
    const ExprRef variable = VariableNamed(call->head()); // also of f_a(1)
    ExprObject const* const name = variable.get();
    SymbolValues::Value stored = name ? values.read(name) : SymbolValues::Value();
    if (stored.isDelayed || !stored.expression || !stored.expression->isCallOf(Symbol::Function, 1) ||
        !stored.takes(call->length()) || leadsBack(name))
        return nullptr;
    const HeldReports reasons(Kernel::running());
    const OpenSymbols own(values.open, OwnLettersOf(call));
    std::vector<ExprRef> arguments = ArgumentsOf(ExprMapParts(call, WithValuesOfLetters).get());
    takeFunctions(stored, arguments);
    // The k of f_k is that of d(k) = f_k(1), too.
    const ExprRef function = name == call->head() ? formulaFor(name, stored, arguments)
                                                  : WithLettersApart(stored.expression, arguments);
    const bool hasValues = // for each entry
        std::ranges::any_of(arguments, HoldsList) && IsForNumbers(function, arguments);
    if (reasons.holdsSome() || hasValues)
        return nullptr;
    const ExprRef formula = BodyFor(function, arguments);
    const auto holdsSlot = [](ExprRef const& given) { return given->contains(BuiltinSymbol(Symbol::Slot)); };
    return std::ranges::any_of(arguments, holdsSlot) // whose # would be that of a function in the formula
               ? formula
               : WithConstantsPutIn(formula.get());
}

// Whether a function that calls itself is given numbers for all that changes on the way: in
// P(n, x) = x P(n - 1, x) that is n.
bool knowsItsSteps(ExprObject const* formula, ExprObject const* function, std::vector<ExprRef> const& given)
{
    if (!formula->isCall())
        return true;
    for (int i = 1; formula->head() == function && i <= std::min(formula->length(), int(given.size())); ++i) {
        ExprObject const* const part = formula->part(i);
        const bool isHandedOn = part->isCallOf(Symbol::Slot, 1) && part->partInteger(1) == i;
        if (!isHandedOn && !IsFraction(given[std::size_t(i) - 1].get()))
            return false;
    }
    return std::ranges::all_of(ArgumentsOf(formula), [&](ExprRef const& part) {
        return knowsItsSteps(part.get(), function, given);
    });
}

// A symbol's value, or what its value makes of a call of it.
ExprRef getValue(ExprObject const* request, EvaluationData& data)
{
    if (IsConstantOfSolution(request))
        return nullptr;
    Kernel& kernel = Kernel::running();
    kernel.step();
    ExprObject const* const symbol = request->isSymbol() ? request : request->head();
    SymbolValues::Value stored = kernel.values.read(symbol);
    if (IsAmong(symbol, kernel.values.open) || IsAmong(symbol, kernel.values.entered))
        return nullptr;
    if (!stored.expression)
        return request->isSymbol() ? MakeNamedValue(symbol->text()) : kernel.values.startOf(request);
    std::vector<ExprRef> arguments = givenTo(stored, request);
    if (!request->isSymbol() && !stored.takes(int(arguments.size())))
        return nullptr;
    if (const ExprRef start = kernel.values.startOf(request))
        return start;
    const bool callsItself = IsAmong(symbol, kernel.values.called);
    const bool areNumbers = std::ranges::all_of(arguments, IsFraction, &ExprRef::get);
    if (callsItself && !areNumbers && LettersIn(request).empty() && !HoldsList(ExprRef(request))) {
        // The algebra knows what floor(13/2) is.
        const ExprRef exact = ExprMapParts(request, WithExactValues);
        if (exact != ExprRef(request))
            return getValue(exact.get(), data);
    }
    if (!areNumbers && !callsItself && kernel.values.goesOnElsewhere(symbol))
        return nullptr; // as the J(t) of A(t + 1) = J(t) + A(t), where J(t + 1) = 3 A(t)
    const bool isOpen = callsItself && !areNumbers && kernel.values.needsStart(symbol);
    if (isOpen && !knowsItsSteps(stored.expression.get(), symbol, arguments))
        return nullptr; // f(n - 1), for any n
    if (!request->isSymbol())
        remarkOnNoFunction(symbol, stored, arguments);
    takeFunctions(stored, arguments);
    if (callsItself)
        std::ranges::transform(arguments, arguments.begin(), withShortNumbers);
    const ExprRef value = valueNow(symbol, formulaFor(symbol, stored, arguments).get(), stored);
    if (request->isSymbol())
        return withoutName(stored, value);
    OpenSymbols called(kernel.values.called), told(kernel.values.open);
    called.add(symbol);
    // After f(a) = solve(z^2 = a, z), f(4) is about z, whatever value that has. A single equation asks
    // whether it holds.
    if (value->isCallOf(Symbol::Function, 1) && !value->part(1)->isCallOf(Symbol::Equal))
        for (ExprRef const& letter : LettersToldBy(value->part(1)))
            told.add(letter);
    const bool hasList = std::ranges::any_of(arguments, &ExprObject::isList, &ExprRef::get);
    const auto work = [&] {
        try {
            ExprRef result = Evaluate(MakeFunctionExpr(value, std::span(arguments)).get());
            if (hasList && ((!result->isList() && HoldsList(result)) || !LettersWithin(result.get()).empty()))
                result = WithExactValues(result.get()); // which a list as a whole may not have
            return callsItself ? withShortNumbers(result) : result;
        } catch (ReturnSignal const& signal) {
            return signal.value;
        }
    };
    if (callsItself && (areNumbers || isOpen))
        return kernel.values.valueOfCall(request, kernel.keepsExact, work);
    if (!hasList) {
        ExprRef result = work();
        // In even(n) = mod(fib(n), 2) nobody knows yet where fib ends.
        const bool isToCome =
            ContainsLetter(value.get(), symbol) && ContainsAnyLetter(request, kernel.values.parameters);
        return isToCome && ContainsLetter(result.get(), symbol) ? nullptr : result;
    }
    return ValueForLists({symbol, value, arguments}, work);
}

// While x is 5, T(x^2, x) is still about x, after T(f, x) = diff(f, x). What nobody knows, as While, carries
// out nothing.
std::shared_ptr<void> prepareCall(ExprObject const* call)
{
    SymbolValues& values = Kernel::running().values;
    const std::string_view name = call->head()->text();
    const bool isKnown = values.get(call->head()).expression || IsDisplayedHead(name) || IsPrimitive(name);
    if (!isKnown && TakesSteps(call)) {
        Kernel::running().report("General", "unknown", TextOnUnknownFunction(NameAsTyped(call->head())));
        throw NoValueSignal();
    }
    const std::vector<ExprRef> letters = LettersOfCall(call);
    return letters.empty() ? nullptr : std::make_shared<OpenSymbols>(values.open, letters);
}

constexpr FrontEndValueHandler variable{getValue, nullptr, prepareCall};

}

// y[t], which tells it for each t.
static bool tellsFunction(ExprObject const* told)
{
    return HasArguments(told) && !(told->head()->isSymbol() && IsSystemName(told->head()->text()));
}

std::vector<ExprRef> LettersToldBy(ExprObject const* answer)
{
    std::vector<ExprRef> letters;
    if ((answer->isList() && !answer->isPackedArray()) || IsCalculation(answer))
        for (ExprRef const& part : ArgumentsOf(answer))
            std::ranges::move(LettersToldBy(part.get()), std::back_inserter(letters));
    if (answer->isCallOf("O", 1) && IsName(answer->part(1))) // the z of 1 + z + O[z]^2
        letters.push_back(VariableNamed(answer->part(1)));
    if (!answer->isCallOf(Symbol::Equal, 2))
        return letters;
    ExprObject const* const told = answer->part(1);
    std::vector<ExprRef> names = {told};
    if (tellsFunction(told)) {
        names = ArgumentsOf(told);
        names.emplace_back(told->head());
    }
    for (ExprRef const& name : names)
        if (ExprRef letter = VariableNamed(name.get()))
            letters.push_back(std::move(letter));
    return letters;
}

static ExprRef withCall(ExprObject const* formula, ExprObject const* call)
{
    if (formula == call->head())
        return call;
    if (!formula->isCall() || formula->isPackedArray())
        return formula;
    return ExprMapParts(formula, [formula, call](ExprObject const* part) {
        return part == formula->head() ? ExprRef(part) : withCall(part, call);
    });
}
ExprRef WithCallsTold(ExprRef const& formula, ExprObject const* answer)
{
    ExprRef result = formula;
    if (answer->isCallOf(Symbol::Equal, 2) && tellsFunction(answer->part(1)))
        result = withCall(result.get(), answer->part(1));
    else if (answer->isList() && !answer->isPackedArray())
        for (ExprRef const& part : ArgumentsOf(answer))
            result = WithCallsTold(result, part.get());
    return result;
}

ExprRef ValueOfAnswer(ExprObject const* answer)
{
    const OpenSymbols open(Kernel::running().values.open, LettersToldBy(answer));
    return Evaluate(answer);
}

ExprRef ListOfLetter(ExprRef const& letter)
{
    SymbolValues& values = Kernel::running().values;
    if (IsAmong(letter, values.open) || !values.get(letter.get()).expression)
        return nullptr;
    const Temporarily unseen(values.leavesLetters, true);
    const ExprRef value = WithExactValues(Evaluate(letter.get()).get());
    return value->isList() ? value : nullptr;
}

// The x_i of f(i) = 2 x_i, which is an entry of the list that x is now. Null for any other name.
static ExprRef entryToCome(ExprObject const* name)
{
    std::vector<ExprRef> const& open = Kernel::running().values.open;
    if (!IsNameWithIndex(name) || IsAmong(ExprRef(name->part(1)), open))
        return nullptr;
    std::vector<ExprRef> parts = ArgumentsOf(name);
    const ExprRef list = ValueOfName(parts.front().get());
    const auto isToCome = [&open](ExprRef const& index) { return ContainsAnyLetter(index.get(), open); };
    if (!list || !list->isList() || std::none_of(parts.begin() + 1, parts.end(), isToCome))
        return nullptr;
    parts.front() = list;
    return MakeFunctionExpr(Symbol::Part, std::span(parts));
}

// c in f(t) = c + t, after c = A B - B A, which is 0 for numbers alone.
static ExprRef valueAsWritten(ExprObject const* name)
{
    if (ExprRef entry = entryToCome(name))
        return entry;
    ExprRef value = Evaluate(name);
    SymbolValues& values = Kernel::running().values;
    const ExprRef letter = VariableNamed(name);
    const auto written = letter && value != ExprRef(name) ? values.get(letter.get()).written : nullptr;
    if (!written)
        return value;
    const OpenSymbols entered(values.entered, {&letter, 1}),
        told(values.open, LettersToldBy(written->formula.get()));
    return WithValuesOfLetters(written->formula.get());
}

// The g of map(g, x), and of g'(1), where it is known what it is given. Null for what is no name of a
// function.
static ExprRef functionNamed(ExprObject const* part, std::vector<ExprRef> const& given)
{
    SymbolValues const& values = Kernel::running().values;
    const ExprRef name = VariableNamed(part);
    if (!name || !values.get(name.get()).isFunction())
        return nullptr;
    const SymbolValues::Value function = values.get(name.get());
    if (IsAmong(name, values.open) || function.isDelayed || leadsBack(name.get()))
        return part;
    return withoutName(function,
                       WithValuesOfLetters(withNumbersToCome(name.get(), function.expression, given).get()));
}

ExprRef WithValuesOfLetters(ExprObject const* part)
{
    if (ExprRef function = functionNamed(part, {}))
        return function;
    if (part->isSymbol() || IsNameWithIndex(part))
        return valueAsWritten(part);
    if (!part->isCall() || part->isPackedArray())
        return part;
    if (part->hasHead("EntryNamed")) // the a₁ behind its list is a letter of the function that it comes from
        return ExprReplacePart(part, 1, WithValuesOfLetters(part->part(1)));
    if (const ExprRef formula = formulaOfCall(part))
        return WithValuesOfLetters(formula.get());
    if (const std::vector<ExprRef> given =
            ArgumentsOf(part); // what f is in pos(f, x) = if(f(x) > 0, f(x), 0)
        part->head()->isCallOf(Symbol::Function, 1) && std::ranges::none_of(given, HoldsList))
        return WithValuesOfLetters(BodyFor(part->head(), given).get());
    OpenSymbols open(Kernel::running().values.open, OwnLettersOf(part));
    const bool replaces = part->isCallOf("ReplaceAll", 2);
    if (replaces)
        for (ExprRef const& letter : LettersOfReplacement(part))
            open.add(letter);
    std::vector<ExprRef> arguments = ArgumentsOf(part);
    if (replaces) { // by y[t] == 2 t, which is for each t
        const OpenSymbols told(Kernel::running().values.open, LettersToldBy(part->part(2)));
        arguments.back() = WithValuesOfLetters(part->part(2));
    }
    std::transform(arguments.begin(), arguments.end() - replaces, arguments.begin(),
                   [](ExprRef const& argument) { return WithValuesOfLetters(argument.get()); });
    if (replaces) {
        arguments[0] = WithCallsTold(arguments[0], arguments[1].get());
        const auto isSolution = [](ExprRef const& rule) {
            return rule->isCallOf(Symbol::Equal, 2) && tellsFunction(rule->part(1));
        };
        if (std::ranges::all_of(ItemsOf(arguments[1].get()), isSolution)) // by which y[t] is known at once
            return Evaluate(MakeFunctionExpr(ExprRef(part->head()), std::span(arguments)).get());
    }
    ExprObject const *const head = part->head(), *const derived = FunctionBehind(part);
    const ExprRef function = derived == head ? nullptr : functionNamed(derived, arguments);
    return MakeFunctionExpr(function           ? ExprReplacePart(head, 1, function)
                            : head->isSymbol() ? ExprRef(head)
                                               : WithValuesOfLetters(head),
                            std::span(arguments));
}

ExprRef AsAnswer(ExprRef const& result)
{
    const std::vector<ExprRef> told = LettersToldBy(result.get());
    const auto isSet = [](ExprRef const& letter) { return bool(ValueOfName(letter.get())); };
    const bool hasValue = std::ranges::any_of(told, isSet);
    return hasValue ? MakeFunctionExpr("Algebra`Answer", result) : result;
}

FrontEndValueHandler const* Variables::valueHandler(ExprObject const* symbol) const
{
    const bool hasMeaning = SymbolClass(symbol) != ExprSymbolClass::None || IsFunctionName(symbol->text());
    return hasMeaning && !ValueOfName(symbol) ? nullptr : &variable;
}
