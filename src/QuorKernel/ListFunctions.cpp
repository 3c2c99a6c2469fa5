// Lists, and other expressions as lists of their arguments.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Temporarily.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/ParseNumbers.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/ExactValues.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/SchoolNotation.h"
#include "QuorKernel/WrittenForm.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <new>
#include <ranges>
#include <span>
#include <utility>

namespace {

ExprRef withArguments(ExprObject const* model, std::vector<ExprRef>& arguments)
{
    return MakeFunctionExpr(model->head(), std::span(arguments));
}

// A number, as 3 and the 3/2 that a single solution comes to, or a formula of one.
bool isOneValue(ExprObject const* expression)
{
    return expression->isAtom() ? expression->isNumber()
                                : !IsComparison(expression) && expression->head()->isSymbol() &&
                                      TakesValues(expression->head()->text());
}

// Counted from the end below 0. Null where nothing stands, as before the first entry of a list. One value
// alone is its only entry: nobody asks for the 3 in 3/2.
ExprRef partOf(ExprObject const* expression, int index)
{
    if (isOneValue(expression))
        return index == 1 || index == -1 ? expression : nullptr;
    const bool isThere =
        index == 0 ? !expression->isList() : !expression->isAtom() && index >= -expression->length();
    return isThere ? expression->part(index < 0 ? expression->length() + 1 + index : index) : nullptr;
}

// Of a table [[All, 2]] is the second column, and [[All, {1, 3}]] are two of them. A row such as v/norm(v)
// has yet to be worked out.
ExprRef partAt(ExprObject const* given, std::span<ExprRef const> places)
{
    if (!given || places.empty())
        return given;
    const ExprRef whole = WithListWorkedOut(given);
    ExprObject const* const expression = whole.get();
    ExprObject const* const place = places.front().get();
    const std::span<ExprRef const> inner = places.subspan(1);
    if (place->isMachineInteger())
        return partAt(partOf(expression, place->integerValue()).get(), inner);
    const bool isAll = place == BuiltinSymbol(Symbol::All);
    if ((!isAll && !place->isList()) || !HasArguments(expression))
        return nullptr;
    std::vector<ExprRef> parts = ArgumentsOf(isAll ? expression : place);
    for (ExprRef& part : parts) {
        const ExprRef row = isAll ? part : partAt(expression, std::span(&part, 1));
        part = partAt(row.get(), inner);
        if (!part)
            return nullptr;
    }
    return MakeFunctionExpr(isAll ? expression->head() : place->head(), std::span(parts));
}

// A list that is still to come, as in f(L) = Sort[L][[1]] and f(L) = (L + 1)[[1]], has other parts than its
// formula, and so has one that a function gives, as in h(n) = Reverse[digits[n]]. Lists and equations are
// what they are.
bool isToCome(ExprObject const* expression)
{
    if (expression->isSymbol())
        return IsAmong(expression, Kernel::running().values.parameters);
    if (!expression->isCall() || expression->isList() || expression->isRule() ||
        expression->isCallOf(Symbol::Equal))
        return false;
    ExprObject const* const head = expression->head();
    const bool isUnknownList = head->isSymbol() && IsFunctionName(head->text()) &&
                               !IsAlgebraName(head->text()) && FindUnsetSymbol(expression);
    return isUnknownList || Kernel::running().values.get(head).isFunction() ||
           std::ranges::any_of(ArgumentsOf(expression), isToCome, &ExprRef::get) ||
           AwaitsMatrices(expression);
}

ExprRef part(ExprObject const* call, EvaluationData&)
{
    const std::vector<ExprRef> arguments = ArgumentsOf(call);
    return arguments.empty() || isToCome(arguments[0].get())
               ? nullptr
               : partAt(arguments[0].get(), std::span(arguments).subspan(1));
}

template <int index>
ExprRef endPart(ExprObject const* call, EvaluationData&)
{
    return call->length() == 1 && !isToCome(call->part(1)) ? partOf(call->part(1), index) : nullptr;
}

// A letter may stand for a list, as in f(L) = Total[L]/Length[L], which is no average of values below a name.
// So may a call that nobody could evaluate. Numbers and texts have nothing that could be counted.
ExprRef length(ExprObject const* call, EvaluationData&)
{
    ExprObject const* const list = call->length() == 1 ? call->part(1) : nullptr;
    const bool isNone = list && !list->isList() &&
                        (list->isAtom() || FindUnsetSymbol(list) || IsFunctionName(list->head()->text()));
    if (!list || isNone)
        return nullptr;
    if (list->isList() && !list->isPackedArray() && int(MeasuredValues(list).size()) < list->length())
        Kernel::running().report("General", "count",
                                 Told("Length counts the names above columns and empty fields, too."));
    return MakeIntegerExpr(list->length());
}

template <class Number>
ExprRef progression(double from, double step, double length)
{
    std::vector<Number> values;
    values.reserve(std::size_t(std::max(length, 0.)));
    for (double i = 0; i < length; ++i) {
        Kernel::running().step();
        values.push_back(Number(from + i * step));
    }
    return MakeListExpr(std::span<Number const>(values));
}

// 0, Pi/4, Pi/2
ExprRef exactProgression(ExprRef const& from, ExprRef const& step, double length)
{
    std::vector<ExprRef> values;
    for (int i = 0; i < length; ++i) {
        Kernel::running().step();
        values.push_back(
            MakeFunctionExpr(Symbol::Plus, from, MakeFunctionExpr(Symbol::Times, MakeIntegerExpr(i), step)));
    }
    return WithExactValues(MakeListExpr(std::span(values)).get());
}

ExprRef range(ExprObject const* call, EvaluationData&)
{
    const int count = call->length();
    if (count < 1 || count > 3)
        return nullptr;
    const std::vector<ExprRef> bounds = {count > 1 ? call->part(1) : MakeIntegerExpr(1),
                                         call->part(count > 1 ? 2 : 1),
                                         count > 2 ? call->part(3) : MakeIntegerExpr(1)};
    std::vector<ExprRef> numbers(bounds.size());
    std::ranges::transform(bounds, numbers.begin(), WithDecimals, &ExprRef::get);
    if (!std::ranges::all_of(numbers, &ExprObject::fitsMachineNumber, &ExprRef::get))
        return nullptr;
    const double from = numbers[0]->realValue(), to = numbers[1]->realValue(), step = numbers[2]->realValue();
    if (step == 0)
        return nullptr;

    const bool isShort = std::ranges::all_of(bounds, &ExprObject::isMachineInteger, &ExprRef::get);
    const bool isExact = !isShort && Kernel::running().keepsExact &&
                         std::ranges::none_of(bounds, &ExprObject::isMachineReal, &ExprRef::get);
    const ExprRef negative = MakeFunctionExpr(Symbol::Times, MakeIntegerExpr(-1), bounds[0]);
    const ExprRef distance = // that from 10^20 to 10^20 + 2 is 0 in decimals
        isExact ? WithExactValues(MakeFunctionExpr(Symbol::Plus, bounds[1], negative).get()) : nullptr;
    const double span = isExact ? WithDecimals(distance.get())->realValue() : to - from;
    const double length = std::floor(span / step + 1e-10) + 1;
    if (!(length <= LongestList))
        throw std::bad_alloc();
    if (isShort)
        return progression<int>(from, step, length);
    return isExact ? exactProgression(bounds[0], bounds[2], length) : progression<double>(from, step, length);
}

// The call with it, and with the values that hold now, while the list is still to come. Null where nothing
// changes.
ExprRef withFunctionMeant(ExprObject const* call, int place)
{
    const ExprRef function = AsGiven(call->part(place)),
                  waiting = WithValuesOfLetters(ExprReplacePart(call, place, function).get());
    return waiting == call ? nullptr : waiting;
}

// f around the parts at exactly this level.
ExprRef mapAtLevel(ExprObject const* function, ExprObject const* expression, int level)
{
    if (!HasArguments(expression))
        return expression;
    std::vector<ExprRef> arguments = ArgumentsOf(expression);
    for (ExprRef& argument : arguments)
        argument = level > 1 ? mapAtLevel(function, argument.get(), level - 1)
                             : MakeFunctionExpr(function, argument);
    return withArguments(expression, arguments);
}

ExprRef map(ExprObject const* call, EvaluationData&)
{
    const bool hasLevel =
        call->length() == 3 && call->part(3)->isListOf(1) && call->part(3, 1)->isMachineInteger();
    if (call->length() != 2 && !hasLevel)
        return nullptr;
    if (isToCome(call->part(2)))
        return withFunctionMeant(call, 1);
    const int level = hasLevel ? call->partInteger(3, 1) : 1;
    return level >= 1 ? Evaluate(mapAtLevel(AsGiven(call->part(1)).get(), call->part(2), level).get())
                      : nullptr;
}

ExprRef apply(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 2)
        return nullptr;
    if (isToCome(call->part(2)))
        return withFunctionMeant(call, 1);
    if (!HasArguments(call->part(2)))
        return call->part(2);
    std::vector<ExprRef> arguments = ArgumentsOf(call->part(2));
    return Evaluate(MakeFunctionExpr(AsGiven(call->part(1)), std::span(arguments)).get());
}

bool hasKnownParts(ExprObject const* expression)
{
    return HasArguments(expression) && !isToCome(expression);
}

ExprRef join(ExprObject const* call, EvaluationData&)
{
    std::vector<ExprRef> joined;
    for (ExprRef const& list : ArgumentsOf(call)) {
        if (!hasKnownParts(list.get()) || list->head() != call->part(1)->head())
            return nullptr;
        std::ranges::move(ArgumentsOf(list.get()), std::back_inserter(joined));
    }
    return call->length() ? withArguments(call->part(1), joined) : nullptr;
}

ExprRef reverse(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 1 || !hasKnownParts(call->part(1)))
        return nullptr;
    std::vector<ExprRef> arguments = ArgumentsOf(call->part(1));
    std::ranges::reverse(arguments);
    return withArguments(call->part(1), arguments);
}

ExprRef total(ExprObject const* call, EvaluationData&)
{
    const ExprRef list = call->length() == 1 ? WithListWorkedOut(call->part(1)) : nullptr;
    if (!list || !list->isList())
        return nullptr;
    if (ExprRef values = OfEachColumn(call->head(), list.get()))
        return values;
    std::vector<ExprRef> terms = MeasuredValues(list.get());
    return terms.empty() ? MakeIntegerExpr(0)
                         : Evaluate(MakeFunctionExpr(Symbol::Plus, std::span(terms)).get());
}

ExprRef mean(ExprObject const* call, EvaluationData&)
{
    ExprRef list = call->length() == 1 ? WithListWorkedOut(call->part(1)) : nullptr;
    if (!list || !list->isList())
        return nullptr;
    if (ExprRef values = OfEachColumn(call->head(), list.get()))
        return values;
    KeepMeasuredValues(std::span(&list, 1));
    std::vector<ExprRef> values = ArgumentsOf(list.get());
    if (values.empty())
        return nullptr;
    const ExprRef share =
        MakeFunctionExpr(Symbol::Power, MakeIntegerExpr(int(values.size())), MakeIntegerExpr(-1));
    const ExprRef sum = MakeFunctionExpr(Symbol::Plus, std::span(values));
    return Evaluate(MakeFunctionExpr(Symbol::Times, sum, share).get());
}

// Numbers come first and empty fields last, rows are compared from their first field on. Nothing is known of
// formulas, nor of letters, which may stand for numbers.
enum class Rank
{
    Number,
    Text,
    Row,
    Gap,
    Unknown
};

Rank rankOf(ExprRef const& value)
{
    if (value->fitsMachineNumber())
        return Rank::Number;
    if (TextIn(value.get()))
        return IsGap(value) ? Rank::Gap : Rank::Text;
    if (value->isList())
        return std::ranges::none_of(ArgumentsOf(value.get()),
                                    [](ExprRef const& field) { return rankOf(field) == Rank::Unknown; })
                   ? Rank::Row
                   : Rank::Unknown;
    return Rank::Unknown;
}

bool isBefore(ExprRef const& a, ExprRef const& b)
{
    const Rank rank = rankOf(a);
    if (const Rank other = rankOf(b); rank != other)
        return rank < other;
    if (rank == Rank::Number)
        return a->realValue() < b->realValue();
    if (rank == Rank::Row)
        return std::ranges::lexicographical_compare(ArgumentsOf(a.get()), ArgumentsOf(b.get()), isBefore);
    const auto textOf = [](ExprRef const& value) {
        ExprObject const* const text = TextIn(value.get());
        return std::string_view(text ? text->text() : value->text());
    };
    return textOf(a) < textOf(b);
}

// Of two values with their decimals, which are the same for 2^100 and 2^100 + 1.
bool isBeforeWithDecimals(std::pair<ExprRef, ExprRef> const& a, std::pair<ExprRef, ExprRef> const& b)
{
    const auto isExact = [](ExprRef const& value) {
        return value->isCall() || value->kind() == ExprKind::BigInteger;
    };
    const bool hasSameDecimals =
        a.first->isNumber() && b.first->isNumber() && a.first->realValue() == b.first->realValue();
    if (hasSameDecimals && (isExact(a.second) || isExact(b.second)))
        return Evaluate(MakeFunctionExpr("Less", a.second, b.second).get()) == Symbol::True;
    return isBefore(a.first, b.first);
}

// What stands above a column or a table stays there.
ExprRef sort(ExprObject const* call, EvaluationData& data)
{
    if (call->length() != 1 || !call->part(1)->isList())
        return nullptr;
    const std::vector<ExprRef> values = ArgumentsOf(call->part(1));
    std::vector<std::pair<ExprRef, ExprRef>> sorted;
    for (ExprRef const& value : values)
        sorted.emplace_back(WithDecimals(value.get()), value);
    if (std::ranges::any_of(sorted, [](auto const& entry) { return rankOf(entry.first) == Rank::Unknown; })) {
        const ExprRef known = WithFormulasWorkedOut(call->part(1)); // (-1)^gcd(3, 6)
        return known == call->part(1) ? nullptr : sort(ExprReplacePart(call, 1, known).get(), data);
    }
    std::ranges::stable_sort(sorted.begin() + HeadingCount(call->part(1)), sorted.end(),
                             isBeforeWithDecimals);
    std::vector<ExprRef> result;
    for (auto const& [decimals, value] : sorted)
        result.push_back(value);
    return MakeListExpr(std::span(result));
}

bool isOfNumbers(ExprRef const& value)
{
    return value->fitsMachineNumber() ||
           (value->isList() &&
            std::ranges::all_of(ArgumentsOf(value.get()), &ExprObject::fitsMachineNumber, &ExprRef::get));
}

// Letters in a list are names there, as in {{Ann, 12}, {Bob, 10}}: two of them are not the same.
ExprRef withNamesApart(ExprObject const* condition)
{
    const bool isEqual = condition->isCallOf(Symbol::Equal, 2);
    if ((isEqual || condition->isCallOf("Unequal", 2)) && IsName(condition->part(1)) &&
        IsName(condition->part(2)))
        return isEqual == (condition->part(1) == condition->part(2)) ? Symbol::True : Symbol::False;
    return condition->isCall() ? ExprMapParts(condition, withNamesApart) : ExprRef(condition);
}

// Texts, gaps and letters among measured values have no size, and are left out. Where the condition itself is
// not decided, as 12 > k, the call stays.
ExprRef select(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 2)
        return nullptr;
    if (!call->part(1)->isList())
        return withFunctionMeant(call, 2);
    std::vector<ExprRef> values = ArgumentsOf(call->part(1));
    const ExprRef function = AsGiven(call->part(2));
    bool isDecided = true, isTold = false;
    const auto isWanted = [&](ExprRef const& value) {
        ExprRef decision = WithFormulasWorkedOut(Evaluate(MakeFunctionExpr(function, value).get()));
        if (decision != Symbol::True && decision != Symbol::False && FindUnsetSymbol(value.get()))
            decision = Evaluate(withNamesApart(decision.get()).get());
        if (decision == Symbol::True || decision == Symbol::False)
            return decision == Symbol::True;
        ExprObject const* const unset = FindUnsetSymbol(decision.get());
        const bool isOfCondition = unset ? !value->contains(unset) : !TextIn(decision.get());
        const bool isOpen = Kernel::running().values.isOpen(value.get());
        if (isOfCondition || isOfNumbers(value))
            Kernel::running().remarkOn(decision);
        else if (unset && !isOpen && !std::exchange(isTold, true))
            Kernel::running().report("General", "value", TextOnUnsetSymbol(decision.get(), unset));
        isDecided &= !(isOfCondition || isOfNumbers(value) || isOpen);
        return false;
    };
    const auto rest = std::ranges::remove_if(values.begin() + HeadingCount(call->part(1)), values.end(),
                                             std::not_fn(isWanted));
    if (!isDecided)
        return nullptr;
    values.erase(rest.begin(), rest.end());
    return MakeListExpr(std::span(values));
}

// The parts of a sum or product, which are those of a list, or of a table whose letters count; null without
// them, or for too many. Further ranges make a sum of each part.
ExprRef termsOf(ExprObject const* call)
{
    std::vector<ExprRef> arguments = ArgumentsOf(call);
    if (arguments.size() == 1) { // sum({2, 4, 3})
        const ExprRef list = WithListWorkedOut(Evaluate(arguments[0].get()).get());
        arguments = MeasuredValues(list.get());
        return list->isList() ? MakeListExpr(std::span(arguments)) : nullptr;
    }
    if (arguments.empty() ||
        !std::ranges::all_of(arguments | std::views::drop(1), &ExprObject::isList, &ExprRef::get))
        return nullptr;
    if (arguments.size() > 2) {
        const ExprRef range = arguments[1];
        arguments.erase(arguments.begin() + 1);
        arguments = {MakeFunctionExpr(call->head(), std::span(arguments)), range};
    }
    try {
        ExprRef terms = Evaluate(MakeFunctionExpr(MakeSymbolExpr("Table"), std::span(arguments)).get());
        return terms->isList() ? terms : nullptr;
    } catch (std::bad_alloc const&) {
        return nullptr;
    }
}

// Without an end that is a number, or with one far away, a sum or product is left to the algebra.
ExprRef forAnyNumber(ExprObject const* call, EvaluationData& data)
{
    const OpenSymbols counters(Kernel::running().values.counters, LettersCountedBy(call));
    return WithOpenLetters(call, data);
}

ExprRef sum(ExprObject const* call, EvaluationData& data)
{
    const ExprRef terms = termsOf(call);
    return terms ? Evaluate(MakeFunctionExpr("Total", terms).get()) : forAnyNumber(call, data);
}

ExprRef product(ExprObject const* call, EvaluationData& data)
{
    const ExprRef factors = termsOf(call);
    return factors ? Evaluate(MakeFunctionExpr("Apply", Symbol::Times, factors).get())
                   : forAnyNumber(call, data);
}

// The names above measured values and empty fields have no error.
ExprRef withError(ExprRef const& value, ExprRef const& error)
{
    return TextIn(value.get()) ? value : MakeFunctionExpr("PlusMinus", value, error);
}

// 3.2 ± 0.1 stays as it is; of lists each value has its error, or all have the same.
ExprRef around(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 2)
        return nullptr;
    std::vector<ExprRef> values = ArgumentsOf(call->part(1)), errors = ArgumentsOf(call->part(2));
    if (!call->part(1)->isList()) {
        const ExprRef value = withError(call->part(1), call->part(2));
        return value == call ? nullptr : value;
    }
    if (call->part(2)->isList() && errors.size() != values.size())
        return nullptr;
    for (std::size_t i = 0; i < values.size(); ++i)
        values[i] = withError(values[i], call->part(2)->isList() ? errors[i] : ExprRef(call->part(2)));
    return MakeListExpr(std::span(values));
}

// y[3] and y'[x] are what the equation y[x] == x^2 says of each x.
ExprRef withFunction(ExprObject const* expression, ExprRef const& name, ExprRef const& function)
{
    if (!expression->isCall())
        return expression;
    return ExprMapParts(expression, [&](ExprObject const* part) {
        return part == expression->head() ? ExprReplaceAll(part, {&name, 1}, {&function, 1})
                                          : withFunction(part, name, function);
    });
}

ExprRef withFunctionOf(ExprRef const& expression, ExprObject const* rule)
{
    ExprObject const* const call = rule->part(1);
    if (!rule->isCallOf(Symbol::Equal, 2) || call->isAtom() || call->length() != 1 ||
        !IsName(call->part(1)) || !IsName(call->head()) ||
        SymbolClass(call->head()) != ExprSymbolClass::None || IsFunctionName(NameAsTyped(call->head())))
        return expression;
    const ExprRef letter(call->part(1)), slot = MakeFunctionExpr(Symbol::Slot, MakeIntegerExpr(1));
    const ExprRef function =
        MakeFunctionExpr(Symbol::Function, ReplaceLetters(ExprRef(rule->part(2)), {&letter, 1}, {&slot, 1}));
    return withFunction(expression.get(), call->head(), function);
}

// E also stands in exp(x), and 1/I is -I, so no other number can be put in for them. Pi stands where it is
// written, and I may become -I.
void refuseForNumber(ExprObject const* rule)
{
    ExprObject const* const name = rule->part(1);
    const std::string_view text = name->isSymbol() ? name->text() : "";
    if ((text != "E" && text != "I") || rule->part(2)->contains(name))
        return;
    Kernel::running().report("ReplaceAll", "used", TextOnNameInUse(text));
    throw NoValueSignal();
}

// With several solutions there are as many results. Null where there are no rules.
ExprRef replaced(ExprObject const* expression, ExprObject const* given)
{
    const std::vector<ExprRef> rules = ItemsOf(given);
    const auto isOfSameLetter = [&](ExprRef const& rule) {
        return rule->isCallOf(Symbol::Equal, 2) && rule->part(1) == rules[0]->part(1);
    };
    const bool areSolutions = std::ranges::all_of(rules, &ExprObject::isList, &ExprRef::get) ||
                              (rules.size() > 1 && std::ranges::all_of(rules, isOfSameLetter));
    if (areSolutions && given->isList() && !rules.empty()) {
        std::vector<ExprRef> results;
        for (ExprRef const& solution : rules)
            if (ExprRef result = replaced(expression, solution.get()))
                results.push_back(std::move(result));
        return results.size() == rules.size() ? MakeListExpr(std::span(results)) : nullptr;
    }
    if (!std::ranges::all_of(rules, IsReplacement, &ExprRef::get))
        return nullptr;
    std::vector<ExprRef> letters, values;
    for (ExprRef const& rule : rules) {
        refuseForNumber(rule.get());
        letters.push_back(WithConstantsOf(expression, rule->part(1)));
        values.emplace_back(rule->part(2));
    }
    WaitForLetters(expression, LettersReplacedBy(given));
    ExprRef result = ReplaceLetters(expression, letters, values);
    for (ExprRef const& rule : rules)
        result = withFunctionOf(result, rule.get());
    return result;
}

// The letters for which the rules have lists.
std::vector<ExprRef> lettersWithLists(ExprObject const* rules)
{
    std::vector<ExprRef> letters;
    for (ExprRef const& rule : ItemsOf(rules))
        if (IsReplacement(rule.get()) && IsName(rule->part(1)) && HoldsList(rule->part(2)))
            letters.emplace_back(rule->part(1));
    return letters;
}

// After fitted = {a = 2}, a x /. fitted = 6 is the equation 2 x = 6: a name of rules is no letter to replace.
ExprRef equationOfReplaced(ExprObject const* call)
{
    ExprObject const* const rule = call->part(2);
    const ExprRef rules = rule->isCallOf(Symbol::Equal, 2) ? ValueOfName(rule->part(1)) : nullptr;
    const bool areRules = rules && (!rules->isList() || rules->length() > 0) &&
                          std::ranges::all_of(ItemsOf(rules.get()), &IsReplacement, &ExprRef::get);
    return areRules
               ? MakeFunctionExpr(Symbol::Equal, MakeFunctionExpr(call->head(), call->part(1), rule->part(1)),
                                  rule->part(2))
               : nullptr;
}

// x^2 /. x -> 3: what is replaced stands for itself, whatever value it has.
ExprRef replaceAll(ExprObject const* call, EvaluationData& data)
{
    if (const ExprRef equation = call->length() == 2 ? equationOfReplaced(call) : nullptr)
        return EvaluateInFrontEnd(equation.get(), data);
    if (call->length() != 2)
        return nullptr;
    const auto valueOf = [&data](ExprObject const* part) {
        const ExprRef value = EvaluateInFrontEnd(part, data);
        // Derivatives by x come before x -> 1, also in lists.
        return value->isList() && LettersWithin(value.get()).empty() ? value
                                                                     : WithValuesForAllNumbers(value.get());
    };
    ExprRef expression, rules, result;
    {
        const OpenSymbols given(Kernel::running().values.open, LettersReplacedBy(call->part(2)));
        {
            // y[t] == 2 t is for each t, whatever value that has.
            const OpenSymbols told(Kernel::running().values.open, LettersToldBy(call->part(2)));
            rules = valueOf(call->part(2));
        }
        const std::vector<ExprRef> letters = LettersReplacedBy(rules.get());
        const OpenSymbols found(Kernel::running().values.open, letters);
        const ExprRef written = WithCallsTold(ExprRef(call->part(1)), rules.get()); // diff(y, t) is not 0
        expression = valueOf(WithValuesBehindDerivatives(written.get(), letters).get());
        if (!lettersWithLists(rules.get()).empty())
            expression = WithFormulasOfLetters(WithValuesOfLetters(written.get()).get());
        // In diff(x^3, x) beside a slider, where numbers are decimal, x is still to be worked with.
        if (Kernel::running().keepsExact || !AwaitsAlgebra(expression.get()))
            result = replaced(WithCallsTold(expression, rules.get()).get(), rules.get());
    }
    // v[t] == 2 t /. t -> 1
    const OpenSymbols open(Kernel::running().values.open, LettersToldBy(expression.get()));
    return result ? EvaluateInFrontEnd(result.get(), data)
                  : MakeFunctionExpr(call->head(), expression, rules);
}

constexpr FunctionRow rows[] = {
    {"ReplaceAll", replaceAll, true},
    {"Around", around},
    {"PlusMinus", around},
    {"Part", part},
    {"First", endPart<1>},
    {"Last", endPart<-1>},
    {"Length", length},
    {"Range", range},
    {"Map", map},
    {"Apply", apply},
    {"Join", join},
    {"Reverse", reverse},
    {"Total", total},
    {"Mean", mean},
    {"Sum", sum, true},
    {"Product", product, true},
    {"Sort", sort},
    {"Select", select},
};

}

ExprObject const* TextIn(ExprObject const* value)
{
    if (value->isString())
        return value;
    if (value->hasHead("If") && value->length() > 0) // "t" > 10
        return TextIn(value->part(1));
    const bool isCalculated = value->isCall() && !value->isList() && value->head()->isSymbol() &&
                              IsAlgebraName(value->head()->text());
    for (int i = 1; isCalculated && i <= value->length(); ++i)
        if (ExprObject const* const text = TextIn(value->part(i)))
            return text;
    return nullptr;
}

bool IsHeading(ExprObject const* row)
{
    const std::vector<ExprRef> names = ItemsOf(row);
    const auto isName = [](ExprRef const& name) {
        return !IsCalculation(LinkTextToUnicode(TextIn(name.get())->text()));
    };
    return std::ranges::all_of(names, TextIn, &ExprRef::get) && std::ranges::any_of(names, isName);
}

bool IsGap(ExprRef const& value)
{
    ExprObject const* const text = TextIn(value.get());
    return text && *text->text() == '\0';
}

bool IsRowWithGap(ExprRef const& row)
{
    return row->isList() && std::ranges::any_of(ArgumentsOf(row.get()), IsGap);
}

int HeadingCount(ExprObject const* list)
{
    const std::vector<ExprRef> values = ArgumentsOf(list);
    // Below a name 1/8 and 7 cm are values that can't be read, and no more names.
    const auto isValue = [&](ExprRef const& value) {
        const bool isNumeral = value->isString() && IsASCIIDigit(*value->text()) && value != values.front();
        return isNumeral || IsGap(value) || !IsHeading(value.get());
    };
    const auto first = std::ranges::find_if(values, isValue);
    const bool hasMore =
        std::any_of(first, values.end(), [](ExprRef const& value) { return !IsHeading(value.get()); });
    return hasMore ? int(first - values.begin()) : 0;
}

ExprRef OfEachColumn(ExprObject const* head, ExprObject const* table)
{
    if (table->isPackedArray())
        return nullptr;
    const std::vector<ExprRef> rows = ArgumentsOf(table);
    const auto hasOtherLength = [&](ExprRef const& row) { return !row->isListOf(rows[0]->length()); };
    if (std::ranges::none_of(rows, IsRowWithGap) || std::ranges::any_of(rows, hasOtherLength))
        return nullptr;
    std::vector<ExprRef> values;
    for (int i = 1; i <= rows[0]->length(); ++i) {
        std::vector<ExprRef> column;
        for (ExprRef const& row : rows)
            column.emplace_back(row->part(i));
        values.push_back(Evaluate(MakeFunctionExpr(head, MakeListExpr(std::span(column))).get()));
    }
    return MakeListExpr(std::span(values));
}

std::vector<ExprRef> MeasuredValues(ExprObject const* list)
{
    std::vector<ExprRef> values = ArgumentsOf(list);
    values.erase(values.begin(), values.begin() + HeadingCount(list));
    std::erase_if(values, IsGap);
    return values;
}

static ExprRef withoutErrors(ExprObject const* value)
{
    if (value->isCallOf("PlusMinus", 2))
        return value->part(1);
    return value->isList() && !value->isPackedArray() ? ExprMapParts(value, withoutErrors) : ExprRef(value);
}

void KeepMeasuredValues(std::span<ExprRef> columns)
{
    if (std::ranges::all_of(columns, &ExprObject::isPackedArray, &ExprRef::get))
        return;
    const int length = columns.front()->length();
    const auto isOther = [length](ExprRef const& column) {
        return !column->isList() || column->length() != length;
    };
    if (std::ranges::any_of(columns, isOther))
        return;
    std::vector<std::vector<ExprRef>> all, kept(columns.size());
    int names = 0;
    for (ExprRef const& column : columns) {
        all.push_back(ArgumentsOf(column.get()));
        names = std::max(names, HeadingCount(column.get()));
    }
    for (std::size_t row = std::size_t(names); row < std::size_t(length); ++row) {
        const auto isGapThere = [row](std::vector<ExprRef> const& values) {
            return IsGap(values[row]) || IsRowWithGap(values[row]);
        };
        if (std::ranges::any_of(all, isGapThere))
            continue;
        for (std::size_t i = 0; i < all.size(); ++i)
            kept[i].push_back(withoutErrors(all[i][row].get()));
    }
    for (std::size_t i = 0; i < kept.size(); ++i)
        columns[i] = MakeListExpr(std::span(kept[i]));
}

void RegisterListFunctions()
{
    RegisterFunctions(rows);
}
