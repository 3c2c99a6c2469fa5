// What names and functions are said to be: x = 5, f(x) = x^2, f[x_] := …, {a, b} = {1, 2}, t[[3]] = 0,
// Clear[x].
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Evaluation/EvaluatorFunctions.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Expressions/Text/OperatorForms.h"
#include "Foundation/Temporarily.h"
#include "QuorKernel/Algebra.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/ExactValues.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/InputExpression.h"
#include "QuorKernel/InputReader.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/NamedValues.h"
#include "QuorKernel/NamesAtSchool.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/SchoolNotation.h"
#include "QuorKernel/Sentences.h"
#include "QuorKernel/SharedVariables.h"
#include "QuorKernel/SymbolNames.h"
#include "QuorKernel/Variables.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <optional>
#include <set>
#include <span>
#include <utility>

namespace {

// The expression with another part at that place of a part of a part…; null where nothing stands. Several
// places, as {1, 2} or All rows of a table, take their own where there is a list of so many.
ExprRef withPart(ExprRef const& expression, std::span<ExprRef const> places, ExprRef const& value)
{
    if (places.empty())
        return value;
    if (expression->isAtom())
        return nullptr;
    ExprRef const& place = places.front();
    const int length = expression->length();
    const int count = place == Symbol::All ? length : place->isList() ? place->length() : 0;
    if (count > 0) {
        ExprRef changed = expression;
        std::vector<ExprRef> inner(places.begin(), places.end());
        for (int i = 1; changed && i <= count; ++i) {
            inner.front() = place->isList() ? ExprRef(place->part(i)) : MakeIntegerExpr(i);
            changed = withPart(changed, inner, value->isListOf(count) ? ExprRef(value->part(i)) : value);
        }
        return changed;
    }
    const int given = place->isMachineInteger() ? place->integerValue() : 0,
              index = given < 0 ? length + 1 + given : given;
    if (index < 1 || index > length)
        return nullptr;
    ExprRef part = withPart(expression->part(index), places.subspan(1), value);
    return part ? ExprReplacePart(expression, index, std::move(part)) : nullptr;
}

// t[[i, j…]] = value, also as t[[i]][[j]] = value.
bool assignPart(ExprObject const* target, ExprObject const* value)
{
    std::vector<ExprRef> places;
    for (; target->isCallOf(Symbol::Part); target = target->part(1)) {
        std::vector<ExprRef> inner;
        for (int i = 2; i <= target->length(); ++i)
            inner.push_back(Evaluate(target->part(i)));
        places.insert(places.begin(), inner.begin(), inner.end());
    }
    if (!IsName(target))
        return false;
    SymbolValues& values = Kernel::running().values;
    const ExprRef name = VariableNamed(target);
    const SymbolValues::Value present = values.get(name.get());
    ExprRef changed =
        present.expression && !present.isDelayed ? withPart(present.expression, places, value) : nullptr;
    if (!changed)
        return false;
    values.set(name.get(), {std::move(changed)});
    return true;
}

// The x and y of f[x_, y_].
std::vector<ExprRef> parametersIn(ExprObject const* target)
{
    std::vector<ExprRef> parameters = ArgumentsOf(target);
    for (ExprRef& parameter : parameters)
        parameter = parameter->part(1);
    return parameters;
}

// Whether it stands in one that is written with # and &, whose own # means something else.
bool isInInnerFunction(ExprRef const& name, ExprObject const* body)
{
    if (!body->isCall())
        return false;
    if (body->isCallOf(Symbol::Function))
        return ContainsLetter(body, name.get());
    const std::vector<ExprRef> parts = ArgumentsOf(body);
    return isInInnerFunction(name, body->head()) || // that of f'(1)
           std::ranges::any_of(parts,
                               [&name](ExprRef const& part) { return isInInnerFunction(name, part.get()); });
}

// Stands for a parameter while a derivative by it is taken, before it has its value.
ExprRef letterFor(ExprRef const& parameter)
{
    return MakeSymbolExpr(NameAsTyped(parameter.get()) + "$$");
}

// After P(n, x) = diff((x^2 - 1)^n, {x, n}), P(2, 1/2) is the derivative at that place: it is taken before x
// is 1/2. So is a remainder of polynomials.
ExprRef withPlaces(std::span<ExprRef const> parameters, ExprObject const* body)
{
    if (!body->isCall())
        return body;
    ExprRef formula =
        ExprMapParts(body, [parameters](ExprObject const* part) { return withPlaces(parameters, part); });
    if (!GivesFormulaOfLetter(formula.get()))
        return formula;
    const std::vector<ExprRef> letters = LettersOfCall(formula.get());
    for (ExprRef const& parameter : parameters) {
        if (!IsAmong(VariableNamed(parameter.get()), letters))
            continue;
        const ExprRef own = letterFor(parameter);
        formula = MakeFunctionExpr("ReplaceAll", ReplaceLetters(formula, {&parameter, 1}, {&own, 1}),
                                   MakeFunctionExpr(Symbol::Rule, own, parameter));
    }
    return formula;
}

// As x_0 is in t(x, x_0) = x - x_0, and no entry of x.
bool isOneOf(std::vector<ExprRef> const& parameters, ExprObject const* name)
{
    return IsNameWithIndex(name) &&
           (IsAmong(ExprRef(name), parameters) || IsAmong(VariableNamed(name), parameters));
}

// In f(x) = x_1^2 + x_2 each x_i is an entry of what the function is given, and in V(r) = 1/r - 1/r_1 where
// that is a list.
ExprRef withEntriesOf(std::vector<ExprRef> const& parameters, ExprObject const* body,
                      ExprObject const* formula)
{
    if (!body->isCall() || isOneOf(parameters, body))
        return body;
    if (body->hasHead("EntryNamed")) // of another function, whose names say nothing here
        return ExprReplacePart(body, 1, withEntriesOf(parameters, body->part(1), formula));
    if (IsNameWithIndex(body) && IsAmong(body->part(1), parameters) && !IsGivenValueIn(body, formula))
        return ContainsLetter(formula, body->part(1))
                   ? MakeFunctionExpr("EntryNamed", body->part(1), body)
                   : MakeFunctionExpr("EntryNamed", body->part(1), body, Symbol::True);
    return ExprMapParts(body,
                        [&](ExprObject const* part) { return withEntriesOf(parameters, part, formula); });
}

// In g(n) = x_n, n counts where x is a list, and in g(x, n) = x_n where one may be given. Elsewhere it names
// one of several: v_n is another letter than v.
ExprRef withPlacesGiven(std::vector<ExprRef> const& parameters, std::vector<ExprRef> const& slots,
                        ExprObject const* body)
{
    if (!body->isCall() || isOneOf(parameters, body))
        return body;
    if (IsNameWithIndex(body)) {
        const ExprRef list = ValueOfName(body->part(1));
        const bool counts = IsAmong(body->part(1), parameters) || (list && list->isList());
        return counts ? ExprReplacePart(ExprReplaceAll(body, parameters, slots), 1, body->part(1)) : body;
    }
    return ExprMapParts(body,
                        [&](ExprObject const* part) { return withPlacesGiven(parameters, slots, part); });
}

// Whether it stands for a value there, and not only as the letter of a sum.
bool isValueIn(ExprRef const& parameter, ExprObject const* body)
{
    if (IsName(body) || !body->isCall())
        return ContainsLetter(body, parameter.get());
    std::vector<ExprRef> parts = ArgumentsOf(body);
    for (int i = body->length(); i > 1; --i)
        if (IsRange(body, i) && VariableNamed(body->part(i, 1)) == VariableNamed(parameter.get())) {
            parts[0] = Symbol::Null; // which holds the letter of the range
            parts[std::size_t(i) - 1] = ExprReplacePart(body->part(i), 1, Symbol::Null);
        }
    return std::ranges::any_of(
        parts, [&parameter](ExprRef const& part) { return isValueIn(parameter, part.get()); });
}

// Whether a call in it is about the parameter, other than that of a place: in x + sum(k x, k, 1, x), k is.
bool isLetterOfCalls(ExprRef const& parameter, ExprObject const* body, bool isValue)
{
    if (!body->isCall())
        return false;
    std::vector<ExprRef> letters = LettersOfCall(body);
    for (int i = 2; i <= body->length(); ++i)
        if (IsRange(body, i)) {
            const ExprRef letter(body->part(i, 1));
            std::erase(letters, VariableNamed(letter.get()));
            if (!isValue)
                letters.push_back(letter);
        }
    const bool replaces = body->isCallOf("ReplaceAll", 2);
    if (replaces)
        std::ranges::move(LettersReplacedBy(body->part(2)), std::back_inserter(letters));
    const bool isPlace = (GivesFormulaOfLetter(body) || body->hasHead("Table") || replaces) &&
                         ContainsLetter(body->part(1), parameter.get());
    return (IsAmong(VariableNamed(parameter.get()), letters) && !isPlace) ||
           std::ranges::any_of(ArgumentsOf(body), [&](ExprRef const& part) {
               return isLetterOfCalls(parameter, part.get(), isValue);
           });
}

// In T(f, x) = diff(f, x) x is given as a letter, since nothing else holds it, and so is what is solved for.
// Where it is a value as well, a sum or an integral counts by a letter of its own.
bool isGivenAsLetter(ExprRef const& parameter, ExprObject const* body)
{
    return isLetterOfCalls(parameter, body, isValueIn(parameter, body));
}

// The parameters that are given as numbers, lists or formulas.
std::vector<ExprRef> valuesAmong(std::vector<ExprRef> parameters, ExprObject const* body)
{
    if (parameters.size() > 1) // one alone is no letter of anything else that is given
        std::erase_if(parameters, [body](ExprRef const& name) { return isGivenAsLetter(name, body); });
    return parameters;
}

// Of f[x_, y_], with what the body says of x and y said of the arguments.
ExprRef functionOf(ExprObject const* target, ExprRef const& formula)
{
    const std::vector<ExprRef> names = parametersIn(target);
    const std::vector<ExprRef> numbers = valuesAmong(names, formula.get());
    // A sum from 1 to n may count by an n of its own, where n stands for what a function is given.
    const ExprRef body = withPlaces(numbers, WithOwnLetters(formula, numbers).get());
    const ExprRef whole = withEntriesOf(names, body.get(), body.get());
    std::vector<ExprRef> own, slots, values;
    for (ExprRef const& name : names) {
        own.push_back(LetterOfWhatIsGiven(whole, name));
        slots.push_back(MakeFunctionExpr(Symbol::Slot, MakeIntegerExpr(int(own.size()))));
        values.push_back(MakeFunctionExpr(Symbol::Set, own.back(), slots.back()));
    }
    const ExprRef function = ReplaceLetters(withPlacesGiven(names, own, whole.get()), names, own);
    const auto is = [&](bool (*test)(ExprRef const&, ExprObject const*)) {
        return std::ranges::any_of(own, [&](ExprRef const& name) { return test(name, function.get()); });
    };
    char const* const scope = is(IsGivenValueIn) ? "Block" : is(isInInnerFunction) ? "With" : nullptr;
    return MakeFunctionExpr(Symbol::Function,
                            scope ? MakeFunctionExpr(scope, MakeListExpr(std::span(values)), function)
                                  : ReplaceLetters(function, own, slots));
}

// The name in it that has a meaning already: calls of N go on giving numbers whatever N[t_] is said to be,
// and another E would change what all else comes to. Null for none.
ExprObject const* nameInUse(ExprObject const* target)
{
    const bool isFunction = IsFunctionPattern(target);
    ExprObject const* const name = isFunction ? target->head() : target;
    if (name->isSymbol()) {
        const bool isAnswered = isFunction && (FindEvaluatorFunction(name) || IsHeldHead(name));
        return isAnswered || IsConstant(name->text()) ? name : nullptr;
    }
    for (int i = 1; target->isList() && i <= target->length(); ++i)
        if (ExprObject const* const inUse = nameInUse(target->part(i)))
            return inUse;
    return nullptr;
}

// Who has made c(t) = … and gives c a value has lost the function, and c(5) is a product. After f = sin it is
// another one. After e = 0.9, e^x is a power of that.
void remarkOnLostMeaning(ExprObject const* name, SymbolValues::Value const& value)
{
    Kernel& kernel = Kernel::running();
    const SymbolValues::Value former = kernel.values.get(name);
    const ExprRef number = former.expression ? nullptr : MakeNamedValue(name->text());
    if (former.parameters > 0 && !value.isFunction())
        kernel.report("Set", "lost",
                      Told("{1} is no function any more: {1}(2) is 2 {1} now.", {NameAsTyped(name)}));
    else if (number && number->isSymbol())
        kernel.report("Set", "lost",
                      Told("{1} has a value of its own now. What it stood for is written {2}.",
                           {name->text(), number->text()}));
}

void remarkOnEntry(std::string const& name, ExprObject const* list)
{
    Kernel::running().report("Set", "entry",
                             Told("{1} is an entry of the list {2} now.", {name, NameAsTyped(list)}));
}

// After x_1 = 5 the list x = {1, 2} takes that name.
void takeNamesOfEntries(ExprObject const* name, ExprObject const* list)
{
    constexpr int mostNamedByHand = 9;
    SymbolValues& values = Kernel::running().values;
    for (int i = 1; i <= std::min(list->length(), mostNamedByHand); ++i) {
        const ExprRef entry = MakeFunctionExpr("Subscript", ExprRef(name), MakeIntegerExpr(i)),
                      variable = VariableWithIndex(entry.get()),
                      value = values.get(variable.get()).expression;
        if (value && value != ExprRef(list->part(i)))
            remarkOnEntry(NameAsTyped(entry.get()), name);
        if (value)
            values.set(variable.get(), {});
    }
}

// What solutions say of a name or a function: x = solve(x^2 = 4, x), y(t) = dsolve(y' = y, y, t), and the
// same for y. Null for all else.
ExprRef toldOf(ExprObject const* target, ExprRef const& value)
{
    if (value->isList() && !value->isPackedArray() && value->length() > 0) {
        std::vector<ExprRef> values = ArgumentsOf(value.get());
        for (ExprRef& answer : values)
            if (answer = toldOf(target, answer); !answer)
                return nullptr;
        return values.size() > 1 ? MakeListExpr(std::span(values)) : values.front();
    }
    const bool tells = value->isCallOf(Symbol::Equal, 2) &&
                       (value->part(1) == target ||
                        (IsName(target) && HasArguments(value->part(1)) && value->part(1)->head() == target));
    return tells ? ExprRef(value->part(2)) : nullptr;
}

// {{3, 4}, {4, 3}} for {x, y} = solve({x + y = 7, x y = 12}, {x, y}), which has two solutions. Null for all
// else.
ExprRef valuesInEach(ExprObject const* solutions, ExprObject const* names)
{
    std::vector<ExprRef> values;
    for (int i = 1; solutions->length() > 1 && i <= names->length(); ++i) {
        std::vector<ExprRef> own;
        for (ExprRef const& solution : ItemsOf(solutions))
            for (ExprRef const& answer :
                 solution->isList() ? ItemsOf(solution.get()) : std::vector<ExprRef>())
                if (ExprRef told = toldOf(names->part(i), answer))
                    own.push_back(std::move(told));
        if (int(own.size()) != solutions->length())
            return nullptr;
        values.push_back(MakeListExpr(std::span(own)));
    }
    return values.empty() ? nullptr : MakeListExpr(std::span(values));
}

// With each derivative worked out for any numbers, so that each number of a list that is given has its own.
// In T(f) = diff(f, x), f may be a formula of x instead.
ExprRef withDerivatives(ExprObject const* formula)
{
    if (!formula->isCall())
        return formula;
    const OpenSymbols counters(Kernel::running().values.counters, LettersCountedBy(formula));
    return formula->hasHead("D") ? WithFormulasOfLetters(formula) : ExprMapParts(formula, withDerivatives);
}

// As s = s + x, t[[i]] = x and {a, b} = {b, a + b} do. y = x^2 gives y a formula.
bool changesValue(ExprObject const* target, ExprObject const* value)
{
    if (target->isList())
        return std::ranges::any_of(ArgumentsOf(target),
                                   [value](ExprRef const& part) { return changesValue(part.get(), value); });
    return target->isCallOf(Symbol::Part) || (IsName(target) && ContainsLetter(value, target));
}

// What a function does, it does whenever it is called, and not when it is defined. What it looks at may have
// changed by then.
bool doesSomething(ExprObject const* body)
{
    if (body->hasHead("Table") && body->length() > 0 && IsStep(body->part(1))) // table(y = y/2, k, 1, 3)
        return true;
    constexpr char const* steps[] = {"CompoundExpression", "Do", "Print", "Return"}; // also in a block
    const std::vector<ExprRef> parts = ArgumentsOf(body);
    return std::ranges::any_of(steps, [body](char const* step) { return body->containsSymbolNamed(step); }) ||
           (body->isCallOf(Symbol::Set, 2) && changesValue(body->part(1), body->part(2))) ||
           (body->hasHead("If") && !parts.empty() &&
            std::any_of(parts.begin() + 1, parts.end(),
                        [](ExprRef const& part) { return IsStep(part.get()); }));
}

// Whether it calls a function that does something, or gives one to another function.
bool callsSteps(ExprObject const* body)
{
    if (body->isSymbol()) {
        const SymbolValues::Value value = Kernel::running().values.get(body);
        return value.isDelayed && value.isFunction();
    }
    const std::vector<ExprRef> parts = ArgumentsOf(body);
    return body->isCall() &&
           (callsSteps(body->head()) || std::ranges::any_of(parts, callsSteps, &ExprRef::get));
}

// As f is in T(f, x) = f(x) - x, where a product would need no brackets.
bool isCalled(ExprRef const& parameter)
{
    auto const& calls = Kernel::running().writtenCalls;
    const auto call = calls.find(NameAsTyped(parameter.get()));
    return call != calls.end() && call->second;
}

// A symbol takes a value; of a list each symbol takes its part.
bool assign(ExprObject const* target, ExprObject const* value, bool isDelayed,
            std::shared_ptr<WrittenForm const> const& written = nullptr)
{
    if (nameInUse(target))
        return false;
    if (target->isSymbol()) {
        // The first thing that the front end tells a new kernel.
        const bool isGreeting =
            std::strcmp(target->text(), "$InterfaceEnvironment") == 0 && !ValueOfName(target);
        const SymbolValues::Value given{.expression = value, .isDelayed = isDelayed, .written = written};
        remarkOnLostMeaning(target, given);
        if (value->isList())
            takeNamesOfEntries(target, value);
        Kernel::running().values.set(target, given);
        if (isGreeting)
            Kernel::running().openParallelLinks();
        return true;
    }
    if (const ExprRef variable = VariableWithIndex(target)) {
        if (const ExprRef place = HasLabel(target) ? nullptr : PlaceNamed(target))
            return assignPart(place.get(), value);
        return assign(variable.get(), value, isDelayed, written);
    }
    if (target->isCallOf(Symbol::Part) && !isDelayed)
        return assignPart(target, value);
    if (IsFunctionPattern(target)) {
        std::vector<int> letters, functions;
        for (int i = 1; i <= target->length(); ++i) {
            if (isGivenAsLetter(target->part(i, 1), value))
                letters.push_back(i);
            if (isCalled(target->part(i, 1)))
                functions.push_back(i);
        }
        const ExprRef function = functionOf(target, ExprRef(value)), forNumbers = withDerivatives(value);
        std::vector<ExprRef> formulasOf = LettersWithin(function->part(1));
        std::erase_if(formulasOf, [&function](ExprRef const& letter) {
            return !TakesFormulaOf(letter, function->part(1));
        });
        Kernel::running().values.set(
            target->head(),
            {.expression = function,
             .isDelayed = doesSomething(value) || callsSteps(value),
             .parameters = target->length(),
             .letters = std::move(letters),
             .functions = std::move(functions),
             .formulasOf = std::move(formulasOf),
             .forNumbers = forNumbers == ExprRef(value) ? nullptr : functionOf(target, forNumbers),
             .definition = MakeListExpr(Kernel::running().inputRead, target)});
        return true;
    }
    if (const ExprRef values = target->isList() ? valuesInEach(value, target) : nullptr)
        return assign(target, values.get(), isDelayed);
    const bool isRow = target->isList() && target->length() > 1 && value->isListOf(1);
    if (isRow) // {x, y} = {x, y} /. {{x == 3, y == 2}}
        return assign(target, value->part(1), isDelayed);
    if (!target->isList() || !value->isListOf(target->length()))
        return false;
    const std::vector<ExprRef> parts = ArgumentsOf(value);
    for (int i = 1; i <= target->length(); ++i) {
        ExprRef part = parts[std::size_t(i) - 1];
        for (ExprRef const& equation : parts) // {x, y} = solve({x + y = 3, x - y = 1}, {x, y})
            if (ExprRef told = toldOf(target->part(i), equation))
                part = std::move(told);
        if (!assign(target->part(i), part.get(), isDelayed))
            return false;
    }
    return true;
}

// f[x_] for f[x], and f(x) as it is read: whoever gives that a value makes a function. sin(x) = 1/2 is an
// equation, but no function has a name of one letter in books.
ExprRef withPatterns(ExprObject const* target)
{
    std::vector<ExprRef> parts = ArgumentsOf(target);
    const ExprRef indexed = VariableWithIndex(target->head()); // f₁(x)
    const ExprRef head = indexed ? indexed : ExprRef(target->head());
    const std::string_view name = head->isSymbol() ? head->text() : "";
    const bool isDerivative = name == "D" && parts.size() > 1; // diff(p, t) = 0
    const bool isOwnName =
        (name.size() == 1 && !isDerivative) || !IsSystemName(name) || IsNamedValue(name); // pi(q)
    const auto isParameter = [&parts](ExprRef const& part) { // T(n, n) is for some arguments only
        return part->isCallOf("Pattern", 2) || (IsName(part.get()) && std::ranges::count(parts, part) == 1);
    };
    if (parts.empty() || name.empty() || !isOwnName || !std::ranges::all_of(parts, isParameter))
        return target;
    for (ExprRef& part : parts)
        if (IsName(part.get()))
            part = MakeFunctionExpr("Pattern", part, MakeFunctionExpr("Blank"));
    return MakeFunctionExpr(head, std::span(parts));
}

// Null: the call stays as it is.
ExprRef refuseTarget(ExprObject const* target)
{
    Kernel& kernel = Kernel::running();
    if (ExprObject const* const inUse = nameInUse(target))
        kernel.report("Set", "used", TextOnNameInUse(inUse->text()));
    else if (target->isCallOf(Symbol::Part))
        kernel.report("Set", "part",
                      Told("{1} does not exist, so it can't be given a value.", {FormulaAsTyped(target)}));
    return nullptr;
}

// N[t_] = … stays as it is, and N(t) has a value of its own.
ExprRef refuseFunction(ExprObject const* target, ExprObject const* call)
{
    refuseTarget(target);
    if (target != call->part(1))
        throw NoValueSignal();
    return nullptr;
}

// Gamma[v] = 1/Sqrt[1 - v^2] would make no function, and Gamma[1/2] be another number than was meant.
bool isKnownFunction(ExprObject const* target, ExprObject const* value)
{
    const std::vector<ExprRef> letters = ArgumentsOf(target);
    const auto hasEntry = [value](ExprRef const& list) { return HoldsEntryOf(list, value); };
    if (IsNameWithIndex(target) || target->isList() || !target->head()->isSymbol() ||
        !std::ranges::all_of(letters, IsName, &ExprRef::get) ||
        !(ContainsAnyLetter(value, letters) || std::ranges::any_of(letters, hasEntry)))
        return false;
    const std::string_view name = target->head()->text();
    return IsSystemName(name) && !(HasOperatorForm(target->head()) || target->isCallOf(Symbol::Part));
}

// After l = {1, 2}, l[1] = 5 and l[k] = k^2 in a loop would make a function of the list.
void keepList(ExprObject const* target)
{
    if (!HasArguments(target) || target->length() == 0)
        return;
    const ExprRef value = ValueOfName(target->head()), list = value ? value : ExprRef(target->head());
    const auto isNumber = [](ExprRef const& given) {
        return IsFraction(given.get()) || Kernel::running().values.get(given.get()).isLocal;
    };
    if (!list->isList() || !std::ranges::all_of(ArgumentsOf(target), isNumber))
        return;
    Kernel::running().report("Set", "part",
                             Told("The parts of a list are taken with double brackets: x[[1]]."));
    throw NoValueSignal();
}

// Nobody knows x by x = 3 x - 4 before that is solved.
bool wouldHoldItself(ExprObject const* target, ExprObject const* value)
{
    return IsName(target) && IsFormula(value) && ContainsLetter(value, target);
}

// While x is 5, f[x_] = x^2 makes it 25 everywhere.
void remarkOnParameters(ExprObject const* target, ExprObject const* body)
{
    Kernel& kernel = Kernel::running();
    for (ExprRef const& name : parametersIn(target))
        if (kernel.values.get(name.get()).expression && ContainsLetter(body, name.get()))
            return kernel.report("Set", "parameter",
                                 Told("{1} has a value, which stands in the function now. With := it is "
                                      "worked out for each call: "
                                      "f[x_] := x^2.",
                                      {name->text()}));
}

// Whether all of them are as x in limit(f, x, 0), where no number can stand.
bool worksOnAll(std::vector<ExprRef> const& parameters, ExprObject const* body)
{
    const std::vector<ExprRef> letters = LettersWithin(body);
    return std::ranges::all_of(parameters,
                               [&letters](ExprRef const& parameter) { return IsAmong(parameter, letters); });
}

// Whoever writes f(x) = 0 or f(x) = g(x) below f(x) = x^2 - 4 may want to solve that, and f is 0 or g
// everywhere from then on. So is P(A) after P(B) = 0. Nor does f(x) = f(-x) ask whether that holds.
void remarkOnLostFormula(ExprObject const* target, ExprObject const* call, ExprObject const* value,
                         ExprObject const* former)
{
    Kernel& kernel = Kernel::running();
    const std::vector<ExprRef> parameters = parametersIn(target);
    std::string letters; // with commas
    for (ExprRef const& parameter : parameters)
        letters += (letters.empty() ? "" : ", ") + NameAsTyped(parameter.get());
    ExprObject const* const right = call->part(2);
    const ExprRef function(call->part(1)->head());
    const std::vector<ExprRef> sought = LettersWithin(right); // another y, as in y(t) = dsolve(y' = y, y, t)
    const bool hasCases = right->containsSymbolNamed("If") || right->containsSymbolNamed("Piecewise");
    const bool isConstant = !ContainsAnyLetter(value, parameters);
    const bool isOtherFunction =
        (right->isCall() && ArgumentsOf(right) == parameters &&
         kernel.values.get(right->head()).isFunction()) ||
        (ContainsLetter(right, function.get()) && !right->contains(call->part(1)) && !hasCases &&
         !IsAmong(function, sought) && !kernel.values.hasStarts(function.get()));
    if (!isConstant && !isOtherFunction)
        return;
    const std::string name = NameAsTyped(function.get());
    const std::string before = isConstant && parameters.size() == 1
                                   ? std::exchange(kernel.lettersOfConstants[name], letters)
                                   : std::string();
    if (!former || !former->isCallOf(Symbol::Function))
        return;
    const bool isLost = kernel.values.get(target->head()).expression != former;
    if (isLost && former->contains(BuiltinSymbol(Symbol::Slot)))
        kernel.report("Set", "constant",
                      Told("{1} is {2} everywhere now. To solve {1} = {2}, evaluate the cell that "
                           "defines {3} again, and write solve({1} = {2}, {4}).",
                           {name + '(' + letters + ')', FormulaAsTyped(value), name,
                            NameAsTyped(parameters.front().get())}));
    else if (!before.empty() && before != letters)
        kernel.report("Set", "constant", TextOnSharedConstant({name, letters, value}, before, before));
}

// After cost(0) = 0, cost(q) = 50 + 10 q says something else of it. A formula that goes back there keeps it.
void remarkOnLostStarts(ExprObject const* function)
{
    Kernel& kernel = Kernel::running();
    const ExprRef now = kernel.values.get(function).expression;
    if (!now || kernel.values.goesBack(function))
        return;
    for (ExprRef const& call : kernel.values.startsOf(function)) {
        const ExprRef start = kernel.values.startGiven(call.get());
        HeldReports reasons(kernel);
        ExprRef value;
        try {
            const std::vector<ExprRef> arguments = ArgumentsOf(call.get());
            value = Evaluate(MakeFunctionExpr(now, std::span(arguments)).get());
        } catch (NoValueSignal) { // as that of sin(x)/x at 0
        }
        reasons.drop();
        if (value != start)
            kernel.report("Set", "start",
                          Told("This formula holds for {1}, too.", {FormulaAsTyped(call.get())}));
    }
}

// In P(I) = R I^2 and n(E) = e^-E they are letters, which would be taken for the numbers until f is called.
bool hasNumberAsParameter(ExprObject const* target)
{
    return std::ranges::any_of(parametersIn(target), [](ExprRef const& parameter) {
        return parameter->isSymbol() && IsConstant(parameter->text());
    });
}

// What a name is said to be, as it is written. Null where the value is all.
std::shared_ptr<WrittenForm const> writtenForm(ExprObject const* target, ExprObject const* call)
{
    ExprObject const* const written = call->part(2);
    const bool hasSteps = written->contains(BuiltinSymbol(Symbol::CompoundExpression)); // taken once
    if (hasSteps || !IsName(target) || WorksOnLetters(written) ||
        !Kernel::running().isStatement(call)) // a loop would add one form to the other
        return nullptr;
    const ExprRef formula = WithFormulasOfLetters(WithValuesOfLetters(written).get());
    const std::vector<ExprRef> letters = UnsetLetters(formula.get());
    return letters.empty() ? nullptr : std::make_shared<WrittenForm const>(WrittenForm{formula, letters});
}

// In g(y) = x /. solve(f(x) = y, x), x is gone once it is replaced: that of g(x) is another one.
ExprRef withUnknownsApart(ExprObject const* part)
{
    if (!part->isCall())
        return part;
    const ExprRef formula = ExprMapParts(part, withUnknownsApart);
    ExprObject const* solution = formula->isCallOf("ReplaceAll", 2) ? formula->part(2) : nullptr;
    while (solution && solution->hasHead("Part")) // solve(…)[[1]]
        solution = solution->part(1);
    if (!solution || !Solves(solution))
        return formula;
    std::vector<ExprRef> letters = LettersOfCall(solution);
    const std::vector<ExprRef> unknowns =
        solution->length() > 1 ? ItemsOf(solution->part(2)) : std::vector<ExprRef>();
    std::erase_if(letters, [solution, &unknowns](ExprRef const& letter) {
        const auto isOfFunction = [&letter](ExprRef const& unknown) { // the t of u''(t)
            return unknown != letter && ContainsLetter(unknown.get(), letter.get());
        };
        return !ContainsLetter(solution->part(1), letter.get()) || // that of a formula to be given
               std::ranges::any_of(unknowns, isOfFunction);
    });
    return WithOtherLetters(formula, letters);
}

// What a function is said to be, with the values that hold now. Each call works it out. Null where only its
// value can be kept.
ExprRef formulaOfFunction(ExprObject const* target, ExprObject const* call, ExprObject const* value)
{
    const std::vector<ExprRef> parameters = parametersIn(target);
    const auto hasValue = [](ExprRef const& letter) {
        return bool(Kernel::running().values.get(letter.get()).expression);
    };
    const bool wereOpen = target != call->part(1); // as those of f(x)
    if (!wereOpen && std::ranges::any_of(parameters, hasValue))
        return nullptr;
    const OpenSymbols open(Kernel::running().values.open, parameters);
    const ExprRef body = WithOwnLetters(ExprRef(call->part(2)), valuesAmong(parameters, call->part(2)));
    const ExprRef formula =
        WithFormulasOfLetters(withUnknownsApart(WithValuesOfLetters(body.get()).get()).get(), parameters);
    const bool wouldCallItself = // as v(x) = v[x] /. %
        ContainsLetter(formula.get(), target->head()) && !ContainsLetter(value, target->head());
    // The x of grad(k x y, {x, y}) can be a letter alone, and that of {k y, k x} a number.
    const auto needsLetter = [&formula, value](ExprRef const& parameter) {
        return isGivenAsLetter(parameter, formula.get()) && !isGivenAsLetter(parameter, value);
    };
    return wouldCallItself || std::ranges::any_of(parameters, needsLetter) ? nullptr : formula;
}

// That of a function also under another name: T(t) = %, after T[t] = e^-t or y[t] = e^-t. A formula that the
// function has already would stand in it. Null for all else, also for the condition of isfix(n) = fib(n) = n.
ExprRef formulaOfEquation(ExprObject const* function, ExprObject const* written, ExprRef const& value)
{
    if (ExprRef formula = toldOf(function, value))
        return formula;
    ExprObject const* const found = value->isCallOf(Symbol::Equal, 2) ? value->part(1) : nullptr;
    // The t and a of r(t, a) = dsolve(y' = a y, y, t).
    const std::vector<ExprRef> parameters = ArgumentsOf(function);
    const bool isUnderOtherName =
        found && CallsOwnFunction(found) &&
        (!written->isCallOf(Symbol::Equal) || !ValueOfName(found->head())) &&
        std::ranges::all_of(ArgumentsOf(found),
                            [&parameters](ExprRef const& letter) { return IsAmong(letter, parameters); });
    return isUnderOtherName && !ContainsLetter(value->part(2), found->head()) ? ExprRef(value->part(2))
                                                                              : nullptr;
}

// For what isn't one: a = 2 b = 3, which was refused, a = {5, 6}[1], and what leads on and on.
bool isValue(ExprRef const& value)
{
    if (value->head()->isList() || (value == Symbol::Failed && WasEvaluationGivenUp())) {
        Kernel::running().remarkOn(value);
        throw NoValueSignal();
    }
    return !value->isCallOf(Symbol::Set);
}

// In f = sin, {f, g} = {sin, cos} and g = f' these are no letters.
ExprRef withFunctionsGiven(ExprObject const* target, ExprObject const* value)
{
    if (target->isList() && value->isListOf(target->length())) {
        std::vector<ExprRef> values = ArgumentsOf(value);
        for (std::size_t i = 0; i < values.size(); ++i)
            values[i] = withFunctionsGiven(target->part(int(i) + 1), values[i].get());
        return MakeListExpr(std::span(values));
    }
    return AsGiven(value);
}

// f(0) = 1 says where f(n) = n f(n - 1) ends, and T(n, 0) = 1 where T(n, k) = T(n, k - 1) + n does.
bool mayBeStart(ExprObject const* target)
{
    const auto isNumberOrLetter = [](ExprRef const& given) {
        return IsFraction(given.get()) || IsName(given.get());
    };
    return HasArguments(target) && target->length() > 0 && target->head()->isSymbol() &&
           std::ranges::all_of(ArgumentsOf(target), isNumberOrLetter);
}
bool isStart(ExprObject const* target)
{
    return mayBeStart(target) && CallsOwnFunction(target);
}

void addNamesIn(ExprObject const* formula, std::vector<ExprRef>& names);

void addFunctionsIn(ExprObject const* part, std::vector<ExprRef>& names)
{
    const ExprRef name = VariableNamed(part);
    const SymbolValues::Value value = name ? Kernel::running().values.get(name.get()) : SymbolValues::Value();
    if (value.isFunction() && !IsAmong(name, names)) {
        names.push_back(name);
        addNamesIn(value.expression.get(), names);
    }
    if (!part->isCall())
        return;
    addFunctionsIn(part->head(), names);
    for (ExprRef const& inner : ArgumentsOf(part))
        addFunctionsIn(inner.get(), names);
}

// Those that it goes by, also where a function in it does.
void addNamesIn(ExprObject const* formula, std::vector<ExprRef>& names)
{
    std::ranges::copy_if(LettersIn(formula), std::back_inserter(names),
                         [formula](ExprRef const& name) { return !IsGivenValueIn(name, formula); });
    addFunctionsIn(formula, names);
}

// Notes what names were written in a formula that has their values now.
void keepValues(ExprRef const& name, std::vector<ExprRef> const& parameters, ExprObject const* written,
                ExprRef const& formula)
{
    std::vector<ExprRef> names;
    addNamesIn(written, names);
    std::erase_if(names, [&](ExprRef const& kept) {
        return kept == name || !ValueOfName(kept.get()) || IsAmong(kept, parameters) ||
               ContainsLetter(formula.get(), kept.get()) || HoldsEntryOf(kept, formula.get()) ||
               IsCalledIn(formula.get(), kept);
    });
    Kernel::running().values.setKept(name.get(), names);
}

// Of T_2s = 540: v_0t is a product.
void remarkOnLongIndex(ExprObject const* target)
{
    const bool isMeantAsName = target->isCallOf(Symbol::Times, 2) && IsNameWithIndex(target->part(1)) &&
                               target->part(1)->length() == 2 && target->part(1, 2)->isMachineInteger() &&
                               target->part(2)->isSymbol();
    if (!isMeantAsName)
        return;
    const std::string name = target->part(1)->text(1),
                      index = std::to_string(target->part(1)->partInteger(2)),
                      letter = target->part(2)->text();
    Kernel::running().report("Set", "index",
                             Told("This is an equation, and {1} a product. The name is written {2}.",
                                  {name + '_' + index + ' ' + letter, name + "_(" + index + letter + ')'}));
}

void takeValueFromFunction(ExprObject const* name)
{
    SymbolValues& values = Kernel::running().values;
    if (const SymbolValues::Value former = values.get(name); former.expression && !former.isFunction())
        values.set(name, {});
}

// After gamma(v) = 1/sqrt(1 - v^2) the name is that of the user's function.
void remarkOnOwnFunction(ExprObject const* function)
{
    const std::string name = NameAsTyped(function), known = FunctionOfSystem(name);
    if (known.empty() || ValueOfName(function) || (function->isSymbol() && IsSystemName(function->text())))
        return;
    Kernel::running().report(
        "Set", "own",
        Told("{1} is your function now. The one of before is written {2}.", {name, known + "[x]"}));
    SymbolValues& values = Kernel::running().values;
    for (ExprRef const& call : values.startsOf(MakeSymbolExpr(known).get())) { // fact(0) = 1 was said of that
        const std::vector<ExprRef> arguments = ArgumentsOf(call.get());
        values.setStart(MakeFunctionExpr(function, std::span(arguments)).get(),
                        values.startGiven(call.get()));
    }
}

// x = 5, {a, b} = {1, 2} and t[[3]] = 0. What can take no value is one side of an equation: x + y = 5.
ExprRef giveValue(ExprObject const* target, ExprObject const* call)
{
    Kernel& kernel = Kernel::running();
    const bool isEntry = target->isCallOf(Symbol::Part) && !IsFraction(target->part(1));
    if (!isEntry && mayBeStart(target) && !CallsOwnFunction(target) && !HasOperatorForm(target->head()) &&
        kernel.isStatement(call))
        kernel.values.setStart(target, call->part(2)); // fact(n) may become the user's own
    if (isKnownFunction(target, call->part(2))) {
        const std::string_view name = target->head()->text(), inBooks = NameInBooks(name);
        if (!StandsInEquations(name)) {
            kernel.report("Set", "used", TextOnNameInUse(name));
            throw NoValueSignal();
        }
        kernel.report(
            "Set", "used",
            Told("This is an equation: {1} is a function already.", {inBooks.empty() ? name : inBooks}));
    }
    const bool startsFunction = isStart(target);
    OpenSymbols letters(kernel.values.open); // of T(n, 0) = 1, whatever n is elsewhere
    if (startsFunction && kernel.values.goesBack(target->head()))
        for (ExprRef const& letter : LettersIn(target))
            letters.add(letter);
    const ExprRef given = withFunctionsGiven(target, call->part(2));
    ExprRef value = given;
    std::shared_ptr<WrittenForm const> written;
    value = Evaluate(value.get());
    value = kernel.withUsedValues(WithValuesForAllNumbers(value.get()));
    if (ExprRef told = toldOf(target, value))
        value = std::move(told);
    else if (given == call->part(2) && !nameInUse(target))
        written = writtenForm(target, call);
    if (!isValue(value))
        return nullptr;
    ExamineAssumption(target, value.get());
    if (const ExprRef place = kernel.isStatement(call) && !HasLabel(target) ? PlaceNamed(target) : nullptr)
        remarkOnEntry(NameAsTyped(target), place->part(1));
    if (!wouldHoldItself(target, value.get()) && assign(target, value.get(), false, written)) {
        if (written) // with other letters
            keepValues(VariableNamed(target), {}, call->part(2), value);
        return value;
    }
    if (nameInUse(target) || target->isCallOf(Symbol::Part)) {
        refuseTarget(target);
        throw NoValueSignal();
    }
    ExprObject const* const right = call->part(2);
    if (ConnectsConditions(right) || right->isCallOf(Symbol::Set, 2))
        return Evaluate(AsCondition(call).get());
    if (startsFunction) {
        takeValueFromFunction(target->head()); // a(1) = 1, after a = 2
        kernel.values.setStart(target, value);
    }
    if (startsFunction && kernel.values.startOf(target))
        return value;
    if (kernel.isStatement(call))
        remarkOnLongIndex(target);
    const ExprRef left = right->isCallOf("ReplaceAll", 2) // is for both sides
                             ? MakeFunctionExpr("ReplaceAll", target, right->part(2))
                             : ExprRef(target);
    return Evaluate(MakeFunctionExpr(Symbol::Equal, left, value).get());
}

void reportFormula()
{
    Kernel::running().report("Set", "formula",
                             Told("The function keeps its formula, which is worked out for each call."));
}

// T(x) = taylor(sin(x), x, 0, 3) is the polynomial: what a series leaves out has no value at 0.1.
ExprRef withPolynomials(std::span<ExprRef const> parameters, ExprObject const* body)
{
    const ExprRef changed = ExprMapParts(
        body, [parameters](ExprObject const* part) { return withPolynomials(parameters, part); });
    const bool isOfParameter = body->hasHead("Series") &&
                               std::ranges::any_of(LettersOfCall(body), [parameters](ExprRef const& letter) {
                                   return IsAmong(letter, parameters);
                               });
    return isOfParameter ? MakeFunctionExpr("Normal", changed) : changed;
}

// Gives a function its formula, in which values stand for names that were written.
bool assignFormula(ExprObject const* target, ExprObject const* written, ExprRef const& formula)
{
    if (!assign(target, formula.get(), false))
        return false;
    keepValues(ExprRef(target->head()), parametersIn(target), written, formula);
    return true;
}

// f(x) = x^2, and f[x_] = x^2, where x has the value that it has elsewhere. The answer is what the function
// comes to for any x, and none where that can't be told, as for a sum up to x.
ExprRef defineFunction(ExprObject const* target, ExprObject const* call)
{
    Kernel& kernel = Kernel::running();
    SymbolValues& values = kernel.values;
    const std::vector<ExprRef> parameters = parametersIn(target);
    const ExprRef whole = ExprReplacePart(call, 2, withPolynomials(parameters, call->part(2)));
    call = whole.get();
    const bool isAsInBooks = target != call->part(1);
    const ExprRef former = ValueOfName(call->part(1)->head()); // while k is 2, f_k is what f_2 will be
    if (IsCalledIn(call->part(2), target->head()))
        takeValueFromFunction(target->head()); // w(n) = n w(n - 1), after w = 1
    OpenSymbols open(values.open), toCome(values.parameters), lists(values.lists), called(values.called);
    for (ExprRef const& parameter : parameters) {
        toCome.add(parameter.get());
        if (const ExprRef indexed = VariableWithIndex(parameter.get()); isAsInBooks)
            open.add(indexed ? indexed.get() : parameter.get());
        if (isAsInBooks && !ContainsLetter(call->part(2), parameter.get()))
            lists.add(parameter.get());
    }
    ExprRef value(call->part(2));
    if (!value->contains(call->part(1))) { // f(x) = 2 f(x) changes the one that was there
        called.add(target->head());
        if (values.hasStarts(target->head())) // and f(n) = 2 f(n - 1) goes back to f(0) = 1
            open.add(target->head());
    }
    ExprRef formula;
    HeldReports reasons(kernel);
    // integrate(cos(n x), x, 0, 2 pi) is 0 for a whole n, but for n = 0, and that of 1/x² has no value up to
    // b < 0.
    bool hasExceptions = false;
    // Whether it derives by n, as diff((x^2 - 1)^n, x, n) may: that can't be seen in its values.
    const auto isUnclear = [&reasons] { return reasons.holds("order"); };
    try {
        // Steps are taken when it is called, and nobody knows before what a function is that it is given.
        if (callsSteps(value.get()) || std::ranges::any_of(parameters, isCalled))
            throw NoValueSignal();
        value = Evaluate(value.get());
        for (ExprRef const& parameter : parameters)
            open.add(parameter.get()); // what holds for them is asked by nobody
        value = kernel.withUsedValues(WithValuesForAllNumbers(value.get()));
        if (isUnclear())
            throw NoValueSignal();
        static_cast<void>(WithExactValues(value.get())); // none of conj(v).v, which has one for lists alone
        hasExceptions = reasons.holds("others-where") || reasons.holds("convergent");
        if (ExprRef found = formulaOfEquation(call->part(1), call->part(2), value))
            value = std::move(found);
        else
            formula = formulaOfFunction(target, call, value.get());
    } catch (NoValueSignal) {
        const bool isRefused =
            isUnclear() || RemarkOnRefused(value.get()) ||
            (reasons.holdsSome() && worksOnAll(parameters, WithOwnLetters(value, parameters).get()));
        formula = isRefused ? nullptr : formulaOfFunction(target, call, call->part(2));
        if (!formula || !assignFormula(target, call->part(2), formula)) {
            reasons.tell();
            throw;
        }
        reasons.drop();
        reportFormula();
        return Symbol::Null;
    }
    reasons.tell();
    if (!isValue(value))
        return nullptr;
    if (!assignFormula(target, call->part(2), formula ? formula : value))
        return refuseFunction(target, call);
    if (!isAsInBooks)
        remarkOnParameters(target, call->part(2));
    if (!hasExceptions)
        remarkOnLostFormula(target, call, value.get(), former.get());
    remarkOnLostStarts(target->head());
    // In mid(f, a, b) = (b - a) f((a + b)/2) nobody knows yet whether f is a function.
    const auto standsBeforeBracket = [](ExprRef const& parameter) {
        return Kernel::running().writtenCalls.contains(NameAsTyped(parameter.get()));
    };
    if (std::ranges::any_of(parameters, standsBeforeBracket))
        return MakeFunctionExpr("HoldForm", ExprRef(call->part(2)));
    // What another function is given there would be shown as a step that nobody has typed.
    if (value->containsSymbolNamed("With")) {
        reportFormula();
        return Symbol::Null;
    }
    return value;
}

// step({v, h}) = {v + 1, h + v} is said of a list, whose entries have names there.
struct NamedEntries
{
    ExprRef definition; // of step(list), which has no such names
    std::vector<ExprRef> names, entries;

    // False where something else than names stands there.
    bool add(ExprObject const* given, std::vector<ExprRef> const& entry)
    {
        if (IsName(given)) {
            names.emplace_back(given);
            entries.push_back(MakeFunctionExpr("Subscript", std::span(entry)));
            return true;
        }
        for (int i = 1; given->isList() && i <= given->length(); ++i) {
            std::vector<ExprRef> inner = entry;
            inner.push_back(MakeIntegerExpr(i));
            if (!add(given->part(i), inner))
                return false;
        }
        return given->isList();
    }
};
std::optional<NamedEntries> entriesNamedBy(ExprObject const* definition)
{
    NamedEntries named;
    std::vector<ExprRef> parameters = ArgumentsOf(definition->part(1));
    for (std::size_t i = 0; i < parameters.size(); ++i) {
        const ExprRef list = MakeSymbolExpr("list$" + std::to_string(i));
        if (parameters[i]->isList() && named.add(parameters[i].get(), {list}))
            parameters[i] = list;
    }
    if (named.names.empty())
        return std::nullopt;
    const ExprRef target = MakeFunctionExpr(definition->part(1)->head(), std::span(parameters));
    if (!IsFunctionPattern(withPatterns(target.get()).get()))
        return std::nullopt;
    ExprRef const body(definition->part(2));
    const bool takesSteps = std::ranges::any_of(
        named.names, [&body](ExprRef const& name) { return IsGivenValueIn(name, body.get()); });
    std::vector<ExprRef> values;
    for (std::size_t i = 0; takesSteps && i < named.names.size(); ++i)
        values.push_back(MakeFunctionExpr(Symbol::Set, named.names[i], named.entries[i]));
    named.definition = MakeFunctionExpr(
        definition->head(), target,
        takesSteps ? MakeFunctionExpr(Symbol::CompoundExpression,
                                      MakeFunctionExpr("Block", MakeListExpr(std::span(values)), body))
                   : ReplaceLetters(body, named.names, named.entries));
    return named;
}

// As y does in f(x) = y = x^2. In f(n) = n^2 = 4, f(a, b) = a = b and f(n) = g(n) = n nothing is there that
// could get a value: these are equations.
bool getsValue(ExprObject const* target, std::vector<ExprRef> const& parameters)
{
    if (target->isList())
        return std::ranges::all_of(ArgumentsOf(target), [&parameters](ExprRef const& part) {
            return getsValue(part.get(), parameters);
        });
    while (target->isCallOf(Symbol::Part))
        target = target->part(1);
    return IsName(target) && !IsAmong(ExprRef(target), parameters);
}

// Those that would be others now: T_k, while k is 5. What a function is given for it has nothing to do with
// that.
std::vector<ExprRef> countedAmong(std::vector<ExprRef> parameters)
{
    const auto staysAsItIs = [](ExprObject const*) { return true; };
    std::erase_if(parameters, [&](ExprRef const& name) {
        return VariableWithIndex(name.get()) == VariableWithIndex(name.get(), staysAsItIs);
    });
    return parameters;
}

// a(n + 1) = 2 a(n) - 1 says what a(n) is. Null for what isn't written so.
ExprRef withStepBack(ExprObject const* call)
{
    ExprObject const* const next = call->part(1);
    if (!CallsOwnFunction(next) ||
        !(IsCalledIn(call->part(2), next->head()) || Kernel::running().values.hasStarts(next->head())))
        return nullptr;
    for (int i = 1; i <= next->length(); ++i) {
        ExprObject const* const sum = next->part(i);
        if (!sum->isCallOf(Symbol::Plus, 2) || !IsName(sum->part(1)) || !sum->part(2)->isNumber())
            continue;
        const ExprRef letter(sum->part(1)),
            step =
                Evaluate(MakeFunctionExpr(Symbol::Times, MakeIntegerExpr(-1), ExprRef(sum->part(2))).get()),
            before = MakeFunctionExpr(Symbol::Plus, letter, step);
        const ExprRef target = ExprReplacePart(next, i, letter);
        return MakeFunctionExpr(Symbol::Set, target,
                                ReplaceLetters(call->part(2), {&letter, 1}, {&before, 1}));
    }
    return nullptr;
}

ExprRef set(ExprObject const* call, EvaluationData& data)
{
    if (call->length() != 2)
        return nullptr;
    if (const ExprRef definition = withStepBack(call))
        return set(definition.get(), data);
    if (const std::optional<NamedEntries> named = entriesNamedBy(call)) {
        const ExprRef value = set(named->definition.get(), data);
        return value ? ExprReplaceAll(value, named->entries, named->names) : nullptr;
    }
    keepList(call->part(1));
    const ExprRef target = withPatterns(call->part(1));
    if (!IsFunctionPattern(target.get()))
        return giveValue(target.get(), call);
    remarkOnOwnFunction(target->head());
    if (const std::vector<ExprRef> counted = countedAmong(parametersIn(target.get())); !counted.empty()) {
        std::vector<ExprRef> plain;
        for (ExprRef const& name : counted)
            plain.push_back(MakeSymbolExpr(NameAsTyped(name.get())));
        return set(ReplaceLetters(call, counted, plain).get(), data);
    }
    if (nameInUse(target.get()))
        return refuseFunction(target.get(), call);
    if (hasNumberAsParameter(target.get()) && assign(target.get(), call->part(2), true))
        return Symbol::Null;
    ExprObject const* const right = call->part(2);
    const std::vector<ExprRef> parameters = parametersIn(target.get());
    if (right->isCallOf(Symbol::Set, 2) && !getsValue(right->part(1), parameters))
        return set(ExprReplacePart(call, 2, AsCondition(right)).get(), data);
    if (doesSomething(right) && assign(target.get(), right, true)) {
        RemarkOnSharedVariable(target->head());
        reportFormula();
        return Symbol::Null;
    }
    if (right->isCallOf(Symbol::Set, 2)) { // f(x) = y = x^2 says what y is, too, whatever x is now
        const OpenSymbols open(Kernel::running().values.open, parameters);
        Evaluate(right);
        return set(ExprReplacePart(call, 2, right->part(2)).get(), data);
    }
    return defineFunction(target.get(), call);
}
ExprRef setDelayed(ExprObject const* call, EvaluationData& data)
{
    if (call->length() != 2)
        return nullptr;
    if (const std::optional<NamedEntries> named = entriesNamedBy(call))
        return setDelayed(named->definition.get(), data);
    const ExprRef target = withPatterns(call->part(1));
    // w := w - 0.1 has a value now or never, and so have an entry of a list and f(0).
    if (wouldHoldItself(target.get(), call->part(2)) || target->isCallOf(Symbol::Part) ||
        isStart(target.get()))
        return giveValue(target.get(), call);
    return assign(target.get(), call->part(2), true) ? ExprRef(Symbol::Null) : refuseTarget(target.get());
}

ExprRef clear(ExprObject const* call, EvaluationData&)
{
    std::vector<ExprRef> names = ArgumentsOf(call);
    std::ranges::transform(names, names.begin(), VariableNamed, &ExprRef::get);
    if (names.empty() || std::ranges::find(names, nullptr) != names.end())
        return nullptr;
    for (ExprRef const& name : names) {
        Kernel::running().values.set(name.get(), {});
        Kernel::running().values.set(OwnFunctionBeside(name.get()).get(), {});
    }
    return Symbol::Null;
}

constexpr FunctionRow rows[] = {
    {"Set", set, true},
    {"SetDelayed", setDelayed, true},
    {"Unset", clear, true},
    {"Clear", clear, true},
};

}

bool IsStep(ExprObject const* branch)
{
    return branch->isCallOf(Symbol::Set) || doesSomething(branch);
}

// As f is in err(f) = trap(f, 0, 1) - 1, where trap may call it.
static bool isPassedOn(ExprRef const& name, ExprObject const* part)
{
    if (!part->isCall())
        return false;
    const std::vector<ExprRef> parts = ArgumentsOf(part);
    return (IsAmong(name, parts) && Kernel::running().values.get(part->head()).isFunction()) ||
           std::ranges::any_of(parts,
                               [&name](ExprRef const& inner) { return isPassedOn(name, inner.get()); });
}

ExprRef FunctionOfFunctions(ExprObject const* definition, std::vector<ExprRef>& arguments)
{
    std::vector<ExprRef> functions = arguments;
    std::ranges::transform(functions, functions.begin(), FunctionGiven, &ExprRef::get);
    if (std::ranges::none_of(functions, [](ExprRef const& function) { return bool(function); }))
        return nullptr;
    ExprObject const* const target = definition->part(2);
    const std::vector<ExprRef> parameters = parametersIn(target);
    std::set<std::string> names;
    for (std::size_t i = 0; i < functions.size(); ++i)
        if (functions[i])
            names.insert(NameAsTyped(parameters[i].get()));
    std::vector<ExprRef> statements;
    for (ExprRef const& input : ReadInput(definition->part(1), names))
        std::ranges::move(StatementsIn(input), std::back_inserter(statements));
    for (ExprRef statement : statements) {
        const bool defines =
            statement->isCallOf(Symbol::Set, 2) || statement->isCallOf(Symbol::SetDelayed, 2);
        if (const auto named = defines ? entriesNamedBy(statement.get()) : std::nullopt)
            statement = named->definition;
        if (!defines || ExprRef(statement->part(1)->head()) != ExprRef(target->head()))
            continue;
        bool isAny = false;
        for (std::size_t i = 0; i < functions.size(); ++i)
            if (functions[i] && (IsCalledIn(statement->part(2), parameters[i]) ||
                                 isPassedOn(parameters[i], statement->part(2)))) {
                arguments[i] = functions[i];
                isAny = true;
            }
        return isAny ? functionOf(target, ExprRef(statement->part(2))) : nullptr;
    }
    return nullptr;
}

ExprRef WithLettersGiven(ExprRef const& formula, ExprObject const* definition,
                         std::vector<ExprRef> const& arguments)
{
    std::vector<ExprRef> own, given;
    const std::vector<ExprRef> parameters = parametersIn(definition->part(2));
    for (std::size_t i = 0; i < arguments.size(); ++i) // none for T alone
        if (IsName(arguments[i].get())) {
            own.push_back(letterFor(parameters[i]));
            given.push_back(arguments[i]);
        }
    return ReplaceLetters(formula, own, given);
}

void RegisterDefinitions()
{
    RegisterFunctions(rows);
}
