#include "QuorKernel/Remarks.h"

#include "Expressions/BuiltinSymbols.h"
#include "QuorKernel/DisplayedHeads.h"
#include "QuorKernel/FormWriter.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/Kernel.h"

#include <algorithm>
#include <cctype>
#include <span>
#include <string_view>

namespace {

// Calls of them are formulas, which may hold letters.
constexpr std::string_view formulas[] = {
    "Abs",   "And",   "Cos", "Equal", "Exp", "Floor", "Greater", "GreaterEqual", "Less", "LessEqual",
    "Log",   "Max",   "Min", "Mod",   "N",   "Not",   "Or",      "Part",         "Plus", "Power",
    "Round", "SameQ", "Sin", "Sqrt",  "Tan", "Times", "Unequal", "UnsameQ"};
// What people write with a small letter and round brackets.
constexpr std::string_view functionsOfNumbers[] = {"Abs", "Cos", "Exp", "Log", "Plot", "Sin", "Sqrt", "Tan"};

bool isOneOf(std::span<std::string_view const> names, ExprObject const* symbol)
{
    return symbol->isSymbol() && std::ranges::find(names, std::string_view(symbol->text())) != names.end();
}

bool holdsContent(ExprObject const* call)
{
    return SymbolClass(call->head()) == ExprSymbolClass::Held ||
           (call->head()->isSymbol() && IsDisplayedHead(call->head()->text()));
}

bool isKnownHead(ExprObject const* head)
{
    if (!head->isSymbol())
        return !head->isCallOf(Symbol::Function); // one with named parameters
    const bool isBox = std::string_view(head->text()).ends_with("Box");
    if (isBox || IsFunctionName(head->text()) || Kernel::running().values.get(head).expression)
        return true;
    const ExprSymbolClass symbolClass = SymbolClass(head);
    return symbolClass != ExprSymbolClass::None && symbolClass != ExprSymbolClass::Kernel;
}

std::string textOf(ExprObject const* expression)
{
    constexpr std::size_t longest = 60;
    const std::string text = WriteForm(expression, BuiltinSymbol(Symbol::InputForm));
    return text.size() <= longest || !expression->head()->isSymbol() ? text : expression->head()->text();
}

// sin(30) reads as a product, and so does f(3).
std::optional<Remark> remarkOnFactor(ExprObject const* factor)
{
    if (factor->isCallOf(Symbol::Function))
        return Remark{"brackets", "Functions are called with square brackets: f[3]."};
    if (!factor->isSymbol())
        return std::nullopt;
    std::string name = factor->text();
    name[0] = char(std::toupper(static_cast<unsigned char>(name[0])));
    if (std::ranges::find(functionsOfNumbers, name) == std::end(functionsOfNumbers))
        return std::nullopt;
    return Remark{"brackets",
                  "Functions are written with a capital letter and square brackets: " + name + "[x]."};
}

std::optional<Remark> remarkOnCall(ExprObject const* call)
{
    if (!isKnownHead(call->head()))
        return Remark{"standin", "This is only a stand-in kernel. It cannot evaluate " + textOf(call) +
                                     ". For that, install a kernel and choose it by Evaluation | Kernels."};
    if (call->isCallOf(Symbol::Times))
        for (int i = 1; i <= call->length(); ++i)
            if (std::optional<Remark> remark = remarkOnFactor(call->part(i)))
                return remark;
    // Quotients of numbers stand so in products with letters.
    if (call->isCallOf(Symbol::Power, 2) && call->part(1)->isNumber() && call->part(1)->realValue() != 0)
        return std::nullopt;
    const bool isFormula = isOneOf(formulas, call->head());
    if (!isFormula && !(call->head()->isSymbol() && IsFunctionName(call->head()->text())))
        return std::nullopt;
    ExprObject const* const unset = FindUnsetSymbol(call);
    if (isFormula && (unset || call->length() == 0))
        return std::nullopt;
    return Remark{"value", textOf(call) + " can't be calculated" +
                               (unset ? ": " + std::string(unset->text()) + " has no value." : ".")};
}

}

ExprObject const* FindUnsetSymbol(ExprObject const* value)
{
    if (value->isSymbol())
        return SymbolClass(value) == ExprSymbolClass::None && !IsFunctionName(value->text()) ? value
                                                                                             : nullptr;
    // The variable of Plot[x^2, {x, 0, 1}] needs no value.
    const auto isVariable = [value](ExprObject const* symbol) {
        for (int i = 2; !value->isList() && i <= value->length(); ++i)
            if (value->part(i)->isList() && value->part(i)->length() > 1 && value->part(i, 1) == symbol)
                return true;
        return false;
    };
    for (int i = 1; !value->isAtom() && !value->isPackedArray() && i <= value->length(); ++i)
        if (ExprObject const* const unset = FindUnsetSymbol(value->part(i)); unset && !isVariable(unset))
            return unset;
    return nullptr;
}

std::optional<Remark> RemarkOn(ExprObject const* value)
{
    if (value->isAtom() || value->isPackedArray() || holdsContent(value))
        return std::nullopt;
    // What is wrong inside explains what is wrong around it.
    for (int i = 1; i <= value->length(); ++i)
        if (std::optional<Remark> remark = RemarkOn(value->part(i)))
            return remark;
    return remarkOnCall(value);
}
