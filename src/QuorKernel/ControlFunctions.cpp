// Values of symbols, the order of evaluation, and what ends or limits it.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Evaluation/EvaluatorFunctions.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Temporarily.h"
#include "QuorKernel/Algebra.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/InputReader.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/NamedValues.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/SchoolNotation.h"
#include "QuorKernel/Sentences.h"
#include "QuorKernel/SymbolNames.h"

#include <algorithm>
#include <cmath>
#include <cstring>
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

// The expression with another part at that place of a part of a part…; null where nothing stands.
ExprRef withPart(ExprRef const& expression, std::span<int const> places, ExprRef const& value)
{
    if (places.empty())
        return value;
    const int length = expression->length(), place = places[0] < 0 ? length + 1 + places[0] : places[0];
    if (expression->isAtom() || place < 1 || place > length)
        return nullptr;
    ExprRef part = withPart(expression->part(place), places.subspan(1), value);
    return part ? ExprReplacePart(expression, place, std::move(part)) : nullptr;
}

// t[[i, j…]] = value
bool assignPart(ExprObject const* target, ExprObject const* value)
{
    SymbolValues& values = Kernel::running().values;
    const SymbolValues::Value present = values.get(target->part(1));
    std::vector<int> places;
    for (int i = 2; i <= target->length(); ++i) {
        const ExprRef place = Evaluate(target->part(i));
        if (!place->isMachineInteger())
            return false;
        places.push_back(place->integerValue());
    }
    ExprRef changed =
        present.expression && !present.isDelayed ? withPart(present.expression, places, value) : nullptr;
    if (!changed)
        return false;
    values.set(target->part(1), {std::move(changed)});
    return true;
}

// Its own parameters alone stand in the body of a function that is written with # and &.
bool isInInnerFunction(ExprObject const* name, ExprObject const* body)
{
    if (body->isAtom() || body->isPackedArray())
        return false;
    if (body->isCallOf(Symbol::Function))
        return ContainsLetter(body, name);
    const std::vector<ExprRef> parts = ArgumentsOf(body);
    return std::ranges::any_of(parts,
                               [name](ExprRef const& part) { return isInInnerFunction(name, part.get()); });
}

// Of f[x_, y_], with what the body says of x and y said of the arguments. Null where that can't be.
ExprRef functionOf(ExprObject const* target, ExprObject const* body)
{
    std::vector<ExprRef> owned;
    std::vector<ExprObject const*> names, slots;
    for (int i = 1; i <= target->length(); ++i) {
        names.push_back(target->part(i, 1));
        owned.push_back(MakeFunctionExpr(Symbol::Slot, MakeIntegerExpr(i)));
        slots.push_back(owned.back().get());
        if (isInInnerFunction(names.back(), body))
            return nullptr;
    }
    return MakeFunctionExpr(Symbol::Function, ReplaceLetters(body, names, slots));
}

// After P(n, x) = diff((x^2 - 1)^n, {x, n}), P(2, 1/2) is the derivative at that place: it is taken before x
// is 1/2.
ExprRef withPlacesOfDerivatives(ExprObject const* target, ExprObject const* body)
{
    if (body->isAtom() || body->isPackedArray())
        return body;
    ExprRef formula = ExprMapParts(
        body, [target](ExprObject const* part) { return withPlacesOfDerivatives(target, part); });
    if (!formula->isCallOf("D"))
        return formula;
    for (ExprRef const& letter : LettersOfCall(formula.get()))
        if (ContainsLetter(target, letter.get())) {
            const ExprRef own = MakeSymbolExpr(std::string(letter->text()) + "$$");
            ExprObject const *const from = letter.get(), *const to = own.get();
            formula = MakeFunctionExpr("ReplaceAll", ReplaceLetters(formula, {&from, 1}, {&to, 1}),
                                       MakeFunctionExpr(Symbol::Rule, own, letter));
        }
    return formula;
}

// In x = v_x t no place in a list is counted by x.
bool standsForFormula(ExprObject const* index)
{
    const ExprRef value = Kernel::running().values.get(index).expression;
    return value && (value->isSymbol() || !value->isAtom());
}

// What was said of a_k holds for each a_1 that has no value of its own.
bool isAsTyped(ExprObject const*)
{
    return true;
}

ExprRef subscripted(ExprObject const* call, EvaluationData& data)
{
    bool isVariable = false;
    for (const IndexTest staysAsItIs :
         {IndexTest(IsOwnLabel), IndexTest(standsForFormula), IndexTest(isAsTyped)}) {
        const ExprRef variable = VariableWithIndex(call, staysAsItIs);
        isVariable = bool(variable);
        if (ExprRef value = variable ? Evaluate(variable.get()) : nullptr; value && value != variable)
            return value;
    }
    ExprRef shown(call);
    for (int i = isVariable ? 2 : 1; i <= call->length(); ++i)
        if (ExprRef part = isVariable && IsOwnLabel(call->part(i)) ? nullptr : valueOf(call->part(i), data);
            part && part != ExprRef(call->part(i)))
            shown = ExprReplacePart(shown.get(), i, std::move(part));
    return shown == ExprRef(call) ? nullptr : shown;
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

// Who has made c(t) = … and gives c a value has lost the function, and c(5) is a product.
void remarkOnLostFunction(ExprObject const* name, ExprObject const* value)
{
    if (Kernel::running().values.get(name).parameters > 0 && !value->isCallOf(Symbol::Function))
        Kernel::running().report(
            "Set", "lost", Told("{1} is no function any more: {1}(2) is 2 {1} now.", {NameAsTyped(name)}));
}

// A symbol takes a value; of a list each symbol takes its part.
bool assign(ExprObject const* target, ExprObject const* value, bool isDelayed,
            std::shared_ptr<WrittenForm const> const& written = nullptr, bool isAnswer = false)
{
    if (nameInUse(target))
        return false;
    if (target->isSymbol()) {
        // The first thing that the front end tells a new kernel.
        const bool isGreeting = std::strcmp(target->text(), "$InterfaceEnvironment") == 0 &&
                                !Kernel::running().values.get(target).expression;
        remarkOnLostFunction(target, value);
        Kernel::running().values.set(
            target, {.expression = value, .isDelayed = isDelayed, .isAnswer = isAnswer, .written = written});
        if (isGreeting)
            Kernel::running().openParallelLinks();
        return true;
    }
    if (const ExprRef variable = VariableWithIndex(target))
        return assign(variable.get(), value, isDelayed, written, isAnswer);
    if (target->isCallOf(Symbol::Part) && target->length() > 1 && target->part(1)->isSymbol() && !isDelayed)
        return assignPart(target, value);
    if (IsFunctionPattern(target)) {
        const ExprRef function = functionOf(target, value);
        std::shared_ptr<WrittenForm> form;
        if (const ExprRef formula = written ? functionOf(target, written->formula.get()) : nullptr) {
            form = std::make_shared<WrittenForm>(*written);
            form->formula = formula;
        }
        if (function)
            Kernel::running().values.set(
                target->head(),
                {.expression = function, .parameters = target->length(), .written = std::move(form)});
        return bool(function);
    }
    const bool isRow = target->isList() && target->length() > 1 && value->isListOf(1);
    if (isRow) // {x, y} = {x, y} /. {{x == 3, y == 2}}
        return assign(target, value->part(1), isDelayed);
    if (!target->isList() || !value->isListOf(target->length()))
        return false;
    for (int i = 1; i <= target->length(); ++i)
        if (!assign(target->part(i), value->part(i), isDelayed))
            return false;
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
    const bool isOwnName = name.size() == 1 || !IsSystemName(name) || IsNamedValue(name); // pi(q)
    const auto isName = [](ExprRef const& part) { return bool(VariableNamed(part.get())); };
    const auto isParameter = [&](ExprRef const& part) {
        return isName(part) || part->isCallOf("Pattern", 2);
    };
    if (parts.empty() || name.empty() || !isOwnName || !std::ranges::all_of(parts, isParameter))
        return target;
    for (ExprRef& part : parts)
        if (isName(part))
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
    else if (IsFunctionPattern(target))
        kernel.report("Set", "inner",
                      Told("What is given to a function can't stand within another one with # and &."));
    return nullptr;
}

// What can take no value is one side of an equation.
bool isSideOfEquation(ExprObject const* target)
{
    return !nameInUse(target) && !target->isCallOf(Symbol::Part) && !IsFunctionPattern(target);
}

// gamma(v) = 1/sqrt(1 - v^2) makes no function, and gamma(1/2) would be another number than was meant.
void remarkOnKnownFunction(ExprObject const* target, ExprObject const* value)
{
    if (target->isAtom() || !target->head()->isSymbol() || target->length() != 1 ||
        !target->part(1)->isSymbol() || !ContainsLetter(value, target->part(1)))
        return;
    const std::string_view name = target->head()->text();
    if (IsSystemName(name) && NameInBooks(name).empty())
        Kernel::running().report("Set", "equation",
                                 Told("This is an equation, since {1} is a function already. Choose another "
                                      "name for one of your own, such as {2}.",
                                      {name, NameBeside(name)}));
}

// Nobody knows x by x = 3 x - 4 before that is solved.
bool wouldHoldItself(ExprObject const* target, ExprObject const* value)
{
    return (target->isSymbol() || IsNameWithIndex(target)) && IsFormula(value) &&
           ContainsLetter(value, target);
}

// While x is 5, f[x_] = x^2 makes it 25 everywhere.
void remarkOnParameters(ExprObject const* target, ExprObject const* body)
{
    Kernel& kernel = Kernel::running();
    for (int i = 1; IsFunctionPattern(target) && i <= target->length(); ++i)
        if (ExprObject const* const name = target->part(i, 1);
            kernel.values.get(name).expression && ContainsLetter(body, name))
            return kernel.report("Set", "parameter",
                                 Told("{1} has a value, which stands in the function now. With := it is "
                                      "worked out for each call: "
                                      "f[x_] := x^2.",
                                      {name->text()}));
}

// Whether all of them are as n in sum(1/n, n, 1, n), where no number can stand.
bool worksOnParameters(ExprObject const* target, ExprObject const* body)
{
    const std::vector<ExprRef> letters = LettersWithin(body), parameters = ArgumentsOf(target);
    return std::ranges::all_of(parameters, [&letters](ExprRef const& parameter) {
        return std::ranges::find(letters, ExprRef(parameter->part(1))) != letters.end();
    });
}

// Whoever writes f(x) = 0 or f(x) = g(x) below f(x) = x^2 - 4 may want to solve that, and f is 0 or g
// everywhere from then on. So is P(A) after P(B) = 0.
void remarkOnLostFormula(ExprObject const* target, ExprObject const* call, ExprObject const* value,
                         ExprObject const* former)
{
    if (!IsFunctionPattern(target) || target->length() != 1)
        return;
    Kernel& kernel = Kernel::running();
    ExprObject const *const parameter = target->part(1, 1), *const right = call->part(2);
    const bool isConstant = !ContainsLetter(value, parameter);
    const bool isOtherFunction = right->kind() == ExprKind::Function && right->length() == 1 &&
                                 right->part(1) == parameter && kernel.values.get(right->head()).isFunction();
    if (!isConstant && !isOtherFunction)
        return;
    const std::string name = NameAsTyped(call->part(1)->head()), letter = NameAsTyped(parameter);
    const std::string before =
        isConstant ? std::exchange(kernel.lettersOfConstants[name], letter) : std::string();
    if (!former || !former->isCallOf(Symbol::Function))
        return;
    const bool isLost = kernel.values.get(target->head()).expression != former;
    if (isLost && former->contains(BuiltinSymbol(Symbol::Slot)))
        kernel.report("Set", "constant",
                      Told("{1} is {2} everywhere now. To solve {1} = {2}, evaluate the cell that "
                           "defines {3} again, and write solve({1} = {2}, {4}).",
                           {name + '(' + letter + ')', FormulaAsTyped(value), name, letter}));
    else if (!before.empty() && before != letter)
        kernel.report("Set", "constant",
                      Told("{1} is {2} now, too. Names with an index have a value each: {3} and {4}.",
                           {name + '(' + before + ')', FormulaAsTyped(value), name + '_' + before,
                            name + '_' + letter}));
}

// In P(I) = R I^2 and n(E) = e^-E they are letters, which would be taken for the numbers until f is called.
bool hasNumberAsParameter(ExprObject const* target)
{
    for (int i = 1; IsFunctionPattern(target) && i <= target->length(); ++i)
        if (target->part(i, 1)->isSymbol() && IsConstant(target->part(i, 1)->text()))
            return true;
    return false;
}

// What a name or function is said to be, with the values that hold now, before anything is worked out.
std::shared_ptr<WrittenForm const> writtenForm(ExprObject const* target, ExprObject const* call,
                                               ExprRef formula, ExprRef const& value, EvaluationData& data)
{
    ExprObject const* const written = call->part(2);
    std::vector<ExprRef> letters;
    if (IsFunctionPattern(target))
        for (int i = 1; i <= target->length(); ++i)
            letters.emplace_back(target->part(i, 1));
    else if (Kernel::running().isStatement(call) && VariableNamed(target) &&
             MakeWrittenForm(written, UnsetLetters(written), value))
        letters = UnsetLetters(value.get()); // a loop would add one form to the other
    SymbolValues& values = Kernel::running().values;
    const auto hasValue = [&values](ExprRef const& letter) {
        return bool(values.get(letter.get()).expression);
    };
    const bool wereOpen = target != call->part(1); // as those of f(x)
    const bool hasSteps =
        written->contains(BuiltinSymbol(Symbol::CompoundExpression)); // which are taken once
    if (letters.empty() || hasSteps || (!wereOpen && std::ranges::any_of(letters, hasValue)))
        return nullptr;
    if (!wereOpen || values.wasShortened) {
        const Temporarily whole(values.takesAsWritten, true);
        const HeldReports silent(Kernel::running());
        OpenSymbols open(values.open);
        for (ExprRef const& letter : letters)
            open.add(letter.get());
        try {
            formula = valueOf(written, data);
        } catch (NoValueSignal) {
            return nullptr;
        }
    }
    if (IsFunctionPattern(target) && formula->contains(target->head()))
        return nullptr; // v(x) = v[x] /. % would call itself
    return MakeWrittenForm(formula, letters, value);
}

// An equation for a function, as dsolve finds one, says by its other side what that is, also under another
// name: T(t) = %, after T[t] = e^-t or y[t] = e^-t. A formula that the function has already would stand in
// it. So does x = 3 of x. Null for all else.
ExprRef formulaOfEquation(ExprObject const* call, ExprRef const& value, EvaluationData& data)
{
    const auto isForFunction = [call](ExprRef const& value) {
        if (!value->isCallOf(Symbol::Equal, 2))
            return false;
        ExprObject const* const found = value->part(1);
        const bool isUnderOtherName = HasArguments(found) && found->head()->isSymbol() &&
                                      !IsSystemName(found->head()->text()) &&
                                      ArgumentsOf(found) == ArgumentsOf(call->part(1));
        return found == call->part(1) || (isUnderOtherName && !value->part(2)->contains(found->head()));
    };
    const ExprRef told = value->isListOf(1) ? ExprRef(value->part(1)) : value; // the only solution
    if (isForFunction(told))
        return told->part(2);
    if (!HasArguments(call->part(1)))
        return nullptr;
    if (!value->isCallOf(Symbol::Equal) && value != Symbol::True && value != Symbol::False)
        return nullptr;
    OpenSymbols open(Kernel::running().values.open);
    open.add(call->part(1)->head());
    const ExprRef equation = valueOf(call->part(2), data);
    return isForFunction(equation) ? ExprRef(equation->part(2)) : nullptr;
}

ExprRef set(ExprObject const* call, EvaluationData& data)
{
    if (call->length() != 2)
        return nullptr;
    const ExprRef target = withPatterns(call->part(1));
    if (hasNumberAsParameter(target.get()) && assign(target.get(), call->part(2), true))
        return Symbol::Null;
    const ExprRef former = Kernel::running().values.get(target->head()).expression;
    OpenSymbols parameters(Kernel::running().values.open); // in f(x) = x^2, whatever x is
    if (target != ExprRef(call->part(1)))
        for (ExprRef const& parameter : ArgumentsOf(call->part(1))) {
            const ExprRef indexed = VariableWithIndex(parameter.get());
            parameters.add(indexed ? indexed.get() : parameter.get());
        }
    const bool isFunction = IsFunctionPattern(target.get()) && !nameInUse(target.get());
    OpenSymbols toCome(Kernel::running().values.parameters);
    for (int i = 1; isFunction && i <= target->length(); ++i)
        toCome.add(target->part(i, 1));
    ExprRef value(call->part(2));
    OpenSymbols called(Kernel::running().values.called);
    if (isFunction && !value->contains(call->part(1))) // f(x) = 2 f(x) changes the one that was there
        called.add(target->head());
    std::shared_ptr<WrittenForm const> written;
    std::optional<HeldReports> reasons;
    if (isFunction)
        reasons.emplace(Kernel::running());
    try {
        const Temporarily nothingYet(Kernel::running().values.wasShortened, false);
        value = valueOf(value.get(), data);
        const ExprRef formula = value;
        for (int i = 1; isFunction && i <= target->length(); ++i)
            parameters.add(target->part(i, 1)); // what holds for them is asked by nobody
        value = Kernel::running().withUsedValues(WithValuesForAllNumbers(value.get()));
        if (isFunction) // as conj(v).v, which has a value for lists alone
            static_cast<void>(WithExactValues(value.get()));
        if (ExprRef found = formulaOfEquation(call, value, data))
            value = std::move(found);
        else if (!nameInUse(target.get()))
            written = writtenForm(target.get(), call, formula, value, data);
        if (reasons)
            reasons->tell();
    } catch (NoValueSignal) { // a sum up to n may have a value for each n
        if (!reasons) {
            remarkOnKnownFunction(target.get(), value.get());
            throw;
        }
        const bool isRefused = RemarkOnRefused(value.get()) ||
                               (reasons->holdsSome() && worksOnParameters(target.get(), value.get()));
        const ExprRef formula = withPlacesOfDerivatives(target.get(), value.get());
        if (isRefused || !assign(target.get(), formula.get(), true)) {
            reasons->tell();
            throw;
        }
        reasons.reset();
        Kernel::running().report("Set", "formula",
                                 Told("The function keeps its formula, which is worked out for each call."));
        return Symbol::Null;
    }
    if (value->isCallOf(Symbol::Set)) // was refused, as in a = 2 b = 3
        return nullptr;
    if (value->head()->isList()) { // a = {5, 6}[1]
        Kernel::running().remarkOn(value);
        throw NoValueSignal();
    }
    ExamineAssumption(target.get(), value.get());
    const bool isAnswer = !LettersOfCall(call->part(2)).empty();
    if (wouldHoldItself(target.get(), value.get()) ||
        !assign(target.get(), value.get(), false, written, isAnswer)) {
        if (isSideOfEquation(target.get())) {
            remarkOnKnownFunction(target.get(), value.get());
            ExprObject const* const right = call->part(2);
            const ExprRef left = right->isCallOf("ReplaceAll", 2) // is for both sides
                                     ? MakeFunctionExpr("ReplaceAll", target, right->part(2))
                                     : target;
            return Evaluate(MakeFunctionExpr(Symbol::Equal, left, value).get());
        }
        refuseTarget(target.get());
        if (target != ExprRef(call->part(1)))
            throw NoValueSignal(); // N[t] has a value of its own
        return nullptr;
    }
    if (target == ExprRef(call->part(1)))
        remarkOnParameters(target.get(), call->part(2));
    remarkOnLostFormula(target.get(), call, value.get(), former.get());
    return value;
}

ExprRef setDelayed(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 2)
        return nullptr;
    const ExprRef target = withPatterns(call->part(1));
    return assign(target.get(), call->part(2), true) ? ExprRef(Symbol::Null) : refuseTarget(target.get());
}

ExprRef clear(ExprObject const* call, EvaluationData&)
{
    std::vector<ExprRef> names = ArgumentsOf(call);
    std::ranges::transform(names, names.begin(), VariableNamed, &ExprRef::get);
    if (names.empty() || std::ranges::find(names, nullptr) != names.end())
        return nullptr;
    for (ExprRef const& name : names)
        Kernel::running().values.set(name.get(), {});
    return Symbol::Null;
}

// For what it does: nobody sees the value. One with letters may be worked out later, but those that have a
// value stand in what should have been done.
void carryOut(ExprObject const* part, EvaluationData& data)
{
    Kernel& kernel = Kernel::running();
    const Temporarily steps(kernel.values.areCasesFormulas, false);
    const ExprRef value = valueOf(part, data);
    OpenSymbols parameters(kernel.values.open); // they need no values
    for (ExprRef const& parameter : ParametersDefinedBy(part))
        parameters.add(parameter.get());
    ExprObject const* const letter = FindUnsetSymbol(value.get());
    if (!letter || kernel.values.get(letter).expression)
        kernel.remarkOn(value);
}

ExprRef evaluateAll(ExprObject const* call, EvaluationData& data)
{
    for (int i = 1; i < call->length(); ++i)
        carryOut(call->part(i), data);
    return call->length() ? valueOf(call->part(call->length()), data) : ExprRef(Symbol::Null);
}

// What waits for a condition, or for the end of a range, outlives the loop for whose variable it was written.
ExprRef withLocalValues(ExprRef const& waiting)
{
    SymbolValues const& values = Kernel::running().values;
    const std::vector<ExprRef> own = LettersWithin(waiting.get()), locals = values.locals();
    std::vector<ExprObject const*> names, inserted;
    for (ExprRef const& local : locals)
        if (std::ranges::find(own, local) == own.end()) {
            names.push_back(local.get());
            inserted.push_back(values.get(local.get()).expression.get());
        }
    return ReplaceLetters(waiting, names, inserted);
}

// Whether it holds a # whose value comes with a call, other than those of functions such as f in f''(1).
bool hasOpenSlot(ExprRef const& value)
{
    if (value->kind() != ExprKind::Function || value->isCallOf(Symbol::Function))
        return false;
    return value->isCallOf(Symbol::Slot) || hasOpenSlot(ExprRef(value->head())) ||
           std::ranges::any_of(ArgumentsOf(value.get()), hasOpenSlot);
}

ExprRef valueOfOpenCase(ExprObject const* part, EvaluationData& data)
{
    SymbolValues& values = Kernel::running().values;
    OpenSymbols entered(values.entered);
    for (ExprRef const& function : values.called)
        entered.add(function.get());
    try {
        return valueOf(part, data);
    } catch (ReturnSignal const&) { // it returns only where the case holds
        return part;
    }
}

// The condition has the values that hold now, and so have the letters of what waits for it. Functions are
// called later, and steps of a program taken.
ExprRef withValuesOfLetters(ExprObject const* part, EvaluationData& data)
{
    if (part->isSymbol() && !Kernel::running().values.get(part).isFunction())
        return valueOf(part, data);
    if (part->isAtom() || part->isPackedArray() || !(IsFormula(part) || part->isCallOf("If")))
        return part;
    OpenSymbols open(Kernel::running().values.open);
    for (ExprRef const& letter : LettersOfCall(part))
        open.add(letter.get());
    return ExprMapParts(part, [&data](ExprObject const* inner) { return withValuesOfLetters(inner, data); });
}

ExprRef chooseBranch(ExprObject const* call, EvaluationData& data)
{
    if (call->length() < 2 || call->length() > 4)
        return nullptr;
    ExprRef condition = valueOf(AsCondition(call->part(1)).get(), data);
    const bool isDecided = condition == Symbol::True || condition == Symbol::False;
    if (!isDecided && !hasOpenSlot(condition))
        condition = WithExactValues(condition.get()); // of products of matrices, for example
    const int branch = condition == Symbol::True ? 2 : condition == Symbol::False ? 3 : 4;
    if (branch <= call->length())
        return valueOf(call->part(branch), data);
    if (branch == 3)
        return Symbol::Null;
    std::vector<ExprRef> parts = ArgumentsOf(call);
    parts.front() = condition;
    for (ExprRef& part : std::span(parts).subspan(1))
        part = Kernel::running().values.areCasesFormulas ? valueOfOpenCase(part.get(), data)
                                                         : withValuesOfLetters(part.get(), data);
    return withLocalValues(MakeFunctionExpr(call->head(), std::span(parts)));
}

// Piecewise[{{value, condition}, …}, otherwise]: the first value whose condition holds, and 0 where none
// does.
ExprRef choosePiece(ExprObject const* call, EvaluationData& data)
{
    if (call->length() < 1 || call->length() > 2)
        return nullptr;
    const ExprRef pieces = call->part(1)->isList() ? ExprRef(call->part(1)) : valueOf(call->part(1), data);
    if (!pieces->isList())
        return nullptr;
    ExprRef otherwise;
    std::vector<ExprRef> open;
    const auto valueOfRest = [&](ExprObject const* part) {
        return open.empty() ? valueOf(part, data) : valueOfOpenCase(part, data);
    };
    for (ExprRef const& piece : ArgumentsOf(pieces.get())) {
        if (!piece->isListOf(2))
            return nullptr;
        const ExprRef condition = valueOf(AsCondition(piece->part(2)).get(), data);
        if (condition == Symbol::True) {
            otherwise = valueOfRest(piece->part(1));
            break;
        }
        if (condition != Symbol::False)
            open.push_back(MakeListExpr(valueOfOpenCase(piece->part(1), data), condition));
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
    std::vector<ExprRef> values;
    std::vector<ExprObject const*> names, inserted;
    for (ExprRef const& constant : ArgumentsOf(call->part(1))) {
        if (!constant->isCallOf(Symbol::Set, 2) || !constant->part(1)->isSymbol())
            return nullptr;
        names.push_back(constant->part(1));
        values.push_back(valueOf(constant->part(2), data));
        inserted.push_back(values.back().get());
    }
    return valueOf(ReplaceLetters(call->part(2), names, inserted).get(), data);
}

// {i, {a, b, …}}
void iterateList(ExprObject const* variable, ExprObject const* values, std::function<void()> const& body)
{
    LocalValues locals;
    locals.add(variable);
    for (ExprRef const& value : ArgumentsOf(values)) {
        Kernel::running().values.set(variable, {.expression = value, .isLocal = true});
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
    if (variable && !std::ranges::all_of(bounds, &ExprObject::isNumber, &ExprRef::get)) { // 0, Pi/4, Pi/2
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

ExprRef doRepeatedly(ExprObject const* call, EvaluationData& data)
{
    if (call->length() != 2)
        return nullptr;
    try {
        return iterate(call->part(2), HUGE_VAL, data, [&] { carryOut(call->part(1), data); })
                   ? ExprRef(Symbol::Null)
                   : nullptr;
    } catch (ReturnSignal const& signal) {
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
    const bool isMade = call->length() >= 2 && !Kernel::running().values.keeps(call->part(1));
    return isMade ? makeTable(call, 2, data) : nullptr;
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

ExprRef negate(ExprObject const* call, EvaluationData&)
{
    const ExprRef value = call->length() == 1 ? call->part(1) : nullptr;
    return value == Symbol::True || value == Symbol::False ? truth(value == Symbol::False) : nullptr;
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
    {"Set", set, true},
    {"SetDelayed", setDelayed, true},
    {"Unset", clear, true},
    {"Clear", clear, true},
    {"Subscript", subscripted, true},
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
    {"Not", negate},
    {"Out", output},
    {"Algebra`Answer", answer, true},
};

}

void RegisterControlFunctions()
{
    RegisterFunctions(rows);
}
