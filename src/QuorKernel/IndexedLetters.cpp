#include "QuorKernel/IndexedLetters.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Expressions/VariableNames.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/FormWriter.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/Kernel.h"

#include <algorithm>
#include <cstring>
#include <iterator>

namespace {

constexpr std::string_view variablePrefix = "Subscript`";
constexpr std::string_view givenPrefix = "given$";

void addCounters(ExprObject const* expression, std::vector<ExprRef>& counters)
{
    if (!expression->isCall())
        return;
    addCounters(expression->head(), counters); // f'(a) has f there, and all that f adds up
    const bool counts = CountsByLetter(expression);
    for (int i = 1; i <= expression->length(); ++i) {
        ExprObject const* const part = expression->part(i);
        ExprObject const* const letter = part->isList() && part->length() > 0 ? part->part(1) : part;
        if (counts && i > 1 && letter->isSymbol())
            counters.emplace_back(letter);
        addCounters(part, counters);
    }
}

bool isIndexed(ExprObject const* expression, std::vector<ExprRef> const& counters)
{
    if (!IsNameWithIndex(expression))
        return false;
    const std::vector<ExprRef> parts = ArgumentsOf(expression);
    return std::all_of(parts.begin() + 1, parts.end(), [&](ExprRef const& index) {
        return index->isMachineInteger() || index->isCallOf(Symbol::Equal, 2) ||
               (index->isSymbol() && !IsAmong(index, counters));
    });
}

bool isNumberedC(ExprObject const* expression)
{
    return expression->isCallOf("C", 1) && expression->part(1)->isMachineInteger();
}

bool isFunctionC()
{
    return Kernel::running().values.get(MakeSymbolExpr("C").get()).isFunction();
}

// c_1 for C[1], unless that has a value.
ExprRef withLettersForConstants(ExprObject const* expression)
{
    if (!expression->isCall())
        return expression;
    if (!isNumberedC(expression))
        return ExprMapParts(expression, withLettersForConstants);
    const ExprRef name = MakeFunctionExpr("Subscript", MakeSymbolExpr("c"), expression->part(1));
    return Evaluate(name.get()) == name ? name : ExprReplacePart(name, 1, MakeSymbolExpr("constant"));
}

}

// c₁ is how C[1] shows: where that stands, it is meant.
ExprRef WithConstantsOf(ExprObject const* solution, ExprObject const* expression)
{
    if (!expression->isCall())
        return expression;
    if (expression->isCallOf("Subscript", 2) && expression->part(1) == MakeSymbolExpr("c"))
        if (ExprRef constant = MakeFunctionExpr("C", expression->part(2));
            IsConstantOfSolution(constant.get()) && solution->contains(constant.get()))
            return constant;
    return ExprMapParts(expression,
                        [solution](ExprObject const* part) { return WithConstantsOf(solution, part); });
}

ExprRef IndexedLetters::toSymbols(ExprObject const* question)
{
    const ExprRef expression = WithConstantsOf(question, question);
    std::vector<ExprRef> counters;
    addCounters(expression.get(), counters);
    if (isFunctionC()) { // C(2) is its value, and C[2] in an answer a constant
        names.push_back(MakeSymbolExpr("C"));
        symbols.push_back(MakeSymbolExpr("C`"));
    }
    const ExprRef renamed = replaced(expression.get(), counters); // adds to both lists
    return ExprReplaceAll(renamed, names, symbols);
}

ExprRef IndexedLetters::replaced(ExprObject const* expression, std::vector<ExprRef> const& counters)
{
    if (!expression->isCall())
        return expression;
    if (!isIndexed(expression, counters))
        return ExprMapParts(expression, [&](ExprObject const* part) { return replaced(part, counters); });
    const ExprRef name(expression);
    const auto known = std::ranges::find(names, name);
    if (known != names.end())
        return symbols[std::size_t(known - names.begin())];
    std::string text = expression->text(1); // by which it is sorted
    for (int i = 2; i <= expression->length(); ++i)
        text += '`' + WriteForm(expression->part(i), BuiltinSymbol(Symbol::InputForm));
    names.push_back(name);
    symbols.push_back(MakeSymbolExpr(text));
    return symbols.back();
}

ExprRef IndexedLetters::toNames(ExprObject const* expression) const
{
    const ExprRef answer = isFunctionC() ? withLettersForConstants(expression) : ExprRef(expression);
    return names.empty() ? answer : ExprReplaceAll(answer, symbols, names);
}

bool CountsByLetter(ExprObject const* call)
{
    return call->hasHead("Sum") || call->hasHead("Product");
}

bool IsNameWithIndex(ExprObject const* expression)
{
    return expression->hasHead("Subscript") && expression->length() > 1 && expression->part(1)->isSymbol();
}

bool IsName(ExprObject const* expression)
{
    return expression->isSymbol() || IsNameWithIndex(expression);
}

bool HasLabel(ExprObject const* name)
{
    const std::vector<ExprRef> parts = ArgumentsOf(name);
    return IsNameWithIndex(name) && std::any_of(parts.begin() + 1, parts.end(),
                                                [](ExprRef const& index) { return IsOwnLabel(index.get()); });
}

static bool hasEntry(ExprRef list, std::span<ExprRef const> places)
{
    for (ExprRef const& place : places) {
        const int number = list->isList() && place->isMachineInteger() ? place->integerValue() : 0;
        if (number < 1 || number > list->length())
            return false;
        list = list->part(number);
    }
    return true;
}

ExprRef PlaceNamed(ExprObject const* name)
{
    SymbolValues const& values = Kernel::running().values;
    const ExprRef variable = VariableWithIndex(name);
    if (!variable || IsAmong(variable, values.open) ||
        (HasLabel(name) && values.get(variable.get()).expression))
        return nullptr;
    const std::vector<ExprRef> parts = ArgumentsOf(name);
    for (std::size_t own = parts.size() - 1; own > 0; --own) { // Y_P₂ is an entry of Y_P, or else of Y
        const std::span<ExprRef const> known(parts.data(), own);
        const ExprRef list = own > 1 ? MakeFunctionExpr(name->head(), known) : parts[0];
        const ExprRef stored = ValueOfName(list.get());
        if (!stored || IsAmong(VariableNamed(list.get()), values.open))
            continue;
        std::vector<ExprRef> places(parts.begin() + std::ptrdiff_t(own), parts.end());
        std::ranges::transform(places, places.begin(), Evaluate, &ExprRef::get);
        if (!hasEntry(stored->isList() ? stored : Evaluate(list.get()), places))
            continue;
        places.insert(places.begin(), list);
        return MakeFunctionExpr(Symbol::Part, std::span(places));
    }
    return nullptr;
}

static std::vector<ExprRef> indicesIn(ExprRef const& written)
{
    const std::vector<ExprRef> factors = ArgumentsOf(written.get());
    const auto isIndex = [](ExprRef const& factor) { return factor->isSymbol() || factor->isNumber(); };
    const bool areIndices = written->isCallOf(Symbol::Times) && factors.size() > 1 &&
                            std::ranges::all_of(factors, isIndex) &&
                            (!factors[0]->isNumber() || factors[1]->isNumber());
    return areIndices ? factors : std::vector{written};
}

ExprRef WithEachIndex(ExprObject const* indexed)
{
    std::vector<ExprRef> parts = {indexed->part(1)};
    for (int i = 2; i <= indexed->length(); ++i)
        std::ranges::copy(indicesIn(indexed->part(i)), std::back_inserter(parts));
    return MakeFunctionExpr(indexed->head(), std::span(parts));
}

bool IsConstantOfSolution(ExprObject const* expression)
{
    return isNumberedC(expression) && !isFunctionC();
}

std::string NameAsTyped(ExprObject const* name)
{
    if (!IsNameWithIndex(name)) {
        std::string text(name->isSymbol() ? WrittenVariableName(name->text()) : "");
        if (text.starts_with(variablePrefix)) // Subscript`f`1
            std::ranges::replace(text.erase(0, variablePrefix.size()), '`', '_');
        return text;
    }
    std::string text = name->text(1);
    for (int i = 2; i <= name->length(); ++i)
        text += '_' + WriteForm(name->part(i), BuiltinSymbol(Symbol::InputForm));
    return text;
}

static ExprRef withNamesAsTyped(ExprObject const* expression)
{
    if (!expression->isCall())
        return expression;
    return IsNameWithIndex(expression) ? MakeSymbolExpr(NameAsTyped(expression))
                                       : ExprMapParts(expression, withNamesAsTyped);
}

std::string FormulaAsTyped(ExprObject const* expression)
{
    return WriteForm(withNamesAsTyped(expression).get(), BuiltinSymbol(Symbol::InputForm));
}

bool IsLabel(ExprObject const* index)
{
    if (index->isCallOf(Symbol::Equal, 2))
        return true;
    const std::string_view name = index->isSymbol() ? index->text() : "i";
    return name != "i" && name != "j" && name != "k" && !name.starts_with(givenPrefix);
}

bool IsOwnLabel(ExprObject const* index)
{
    const bool isOfSlider = index->isSymbol() && std::strstr(index->text(), "$$"); // that is local, too
    return IsLabel(index) && !isOfSlider && !Kernel::running().values.get(index).isLocal;
}

ExprRef VariableWithIndex(ExprObject const* call, IndexTest staysAsItIs)
{
    if (!IsNameWithIndex(call))
        return nullptr;
    std::string name = std::string(variablePrefix) + call->part(1)->text();
    for (int i = 2; i <= call->length(); ++i) {
        const ExprRef index = staysAsItIs(call->part(i)) ? ExprRef(call->part(i)) : Evaluate(call->part(i));
        name += '`' + WriteForm(index.get(), BuiltinSymbol(Symbol::InputForm));
    }
    return MakeSymbolExpr(name);
}

// In x = v_x t no place in a list is counted by x.
static bool standsForFormula(ExprObject const* index)
{
    const ExprRef value = Kernel::running().values.get(index).expression;
    return value && (value->isSymbol() || !value->isAtom());
}

// What was said of a_k holds for each a_1 that has no value of its own.
static bool isAsTyped(ExprObject const*)
{
    return true;
}

bool HoldsValueWithIndex(ExprObject const* variable)
{
    return variable->isSymbol() && std::string_view(variable->text()).starts_with(variablePrefix);
}

ExprRef VariableNamed(ExprObject const* name)
{
    if (name->isSymbol())
        return name;
    for (const IndexTest staysAsItIs :
         {IndexTest(IsOwnLabel), IndexTest(standsForFormula), IndexTest(isAsTyped)})
        if (ExprRef variable = VariableWithIndex(name, staysAsItIs);
            variable && Kernel::running().values.get(variable.get()).expression)
            return variable;
    return VariableWithIndex(name);
}

ExprRef ValueOfName(ExprObject const* name)
{
    const ExprRef variable = VariableNamed(name);
    return variable ? Kernel::running().values.get(variable.get()).expression : nullptr;
}

// Whether it is x₁ itself, where the letter is the variable that holds its value.
static bool isNamedBy(ExprObject const* letter, ExprObject const* expression)
{
    return HoldsValueWithIndex(letter) && VariableWithIndex(expression) == letter;
}

bool IsAmong(ExprRef const& letter, std::span<ExprRef const> letters)
{
    return std::ranges::find(letters, letter) != letters.end();
}

bool ContainsLetter(ExprObject const* expression, ExprObject const* letter)
{
    if (expression == letter || !expression->isCall())
        return expression == letter;
    const bool hasIndex = IsNameWithIndex(expression);
    if (hasIndex && isNamedBy(letter, expression))
        return true;
    const std::vector<ExprRef> parts = ArgumentsOf(expression);
    return ContainsLetter(expression->head(), letter) || // also that of f'(1), for f = #^2 + a &
           std::any_of(parts.begin() + hasIndex, parts.end(), [=](ExprRef const& part) {
               return !(hasIndex && IsLabel(part.get())) && ContainsLetter(part.get(), letter);
           });
}

bool ContainsAnyLetter(ExprObject const* expression, std::span<ExprRef const> letters)
{
    return std::ranges::any_of(
        letters, [expression](ExprRef const& letter) { return ContainsLetter(expression, letter.get()); });
}

bool IsGivenValueIn(ExprRef const& name, ExprObject const* body)
{
    if (!body->isCall() || (body->head()->isSymbol() && IsAlgebraName(body->head()->text())))
        return false;
    ExprObject const* const target = body->isCallOf(Symbol::Set, 2) ? body->part(1) : nullptr;
    const bool isVariable = target && (IsName(target) || target->isList() || target->isCallOf(Symbol::Part));
    return (isVariable && ContainsLetter(target, name.get())) ||
           std::ranges::any_of(ArgumentsOf(body),
                               [&name](ExprRef const& part) { return IsGivenValueIn(name, part.get()); });
}

bool HoldsEntryOf(ExprRef const& list, ExprObject const* expression)
{
    const auto holds = [&list](ExprRef const& part) { return HoldsEntryOf(list, part.get()); };
    return expression->isCall() && ((IsNameWithIndex(expression) && list == expression->part(1)) ||
                                    std::ranges::any_of(ArgumentsOf(expression), holds));
}

ExprRef ReplaceLetters(ExprRef const& expression, std::span<ExprRef const> from, std::span<ExprRef const> to,
                       IndexTest staysAsItIs)
{
    if (!expression->isCall() || IsAmong(expression, from))
        return ExprReplaceAll(expression, from, to);
    const auto replaced = [&](ExprObject const* part) { return ReplaceLetters(part, from, to, staysAsItIs); };
    if (!IsNameWithIndex(expression.get()))
        return IsConstantOfSolution(expression.get()) ? expression : ExprMapParts(expression.get(), replaced);
    for (std::size_t i = 0; i < from.size(); ++i)
        if (isNamedBy(from[i].get(), expression.get()))
            return to[i];
    ExprRef changed = expression;
    for (int i = 2; i <= expression->length(); ++i)
        if (!staysAsItIs(expression->part(i)))
            changed = ExprReplacePart(changed, i, replaced(expression->part(i)));
    return changed;
}

ExprRef LetterNotIn(ExprRef const& expression, std::string name)
{
    while (expression->containsSymbolNamed(name.c_str()))
        name += '$';
    return MakeSymbolExpr(name);
}

ExprRef LetterOfWhatIsGiven(ExprRef const& function, ExprRef const& parameter)
{
    return LetterNotIn(function, std::string(givenPrefix) + NameAsTyped(parameter.get()));
}
