#include "QuorKernel/SymbolNames.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/DisplayedHeads.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/NamedValues.h"

#include <algorithm>
#include <cctype>

static constexpr std::string_view globalContext = "Global`";

std::string InSmallLetters(std::string_view name)
{
    std::string small(name);
    for (char& letter : small)
        letter = char(std::tolower(static_cast<unsigned char>(letter)));
    return small;
}

std::string_view ShortSymbolName(std::string_view name)
{
    for (const std::string_view context : {std::string_view("System`"), globalContext})
        if (name.starts_with(context) && name.find('`', context.size()) == std::string_view::npos)
            return name.substr(context.size());
    return name;
}

ExprRef WithShortSymbolNames(ExprObject const* expression)
{
    if (expression->isPackedArray())
        return expression;
    if (expression->isSymbol())
        return MakeSymbolExpr(ShortSymbolName(expression->text()));
    return ExprMapParts(expression, WithShortSymbolNames);
}

bool IsSystemName(std::string_view name)
{
    return SymbolClass(MakeSymbolExpr(name).get()) != ExprSymbolClass::None || IsFunctionName(name) ||
           IsDisplayedHead(name) || IsNamedValue(name);
}

bool CallsOwnFunction(ExprObject const* call)
{
    const std::string_view name = HasArguments(call) && call->head()->isSymbol() ? call->head()->text() : "";
    return !name.empty() && (!IsSystemName(name) || IsNamedValue(name)); // e(n) may be a sequence
}

ExprRef OwnFunctionBeside(ExprObject const* name)
{
    return MakeSymbolExpr(std::string(name->text()) + "$$0"); // which shows as N
}

ExprRef SymbolOfInput(std::string_view name, std::string_view context)
{
    name = ShortSymbolName(name);
    if (name.find('`') != std::string_view::npos || context == globalContext || IsSystemName(name))
        return MakeSymbolExpr(name);
    return MakeSymbolExpr(std::string(context).append(name));
}

bool AreAlikeNames(std::string_view name, std::string_view word)
{
    const std::string a = InSmallLetters(name), b = InSmallLetters(word);
    const std::size_t shorter = std::min(a.size(), b.size());
    if (std::max(a.size(), b.size()) - shorter > 1)
        return false;
    const std::size_t same = std::size_t(std::ranges::mismatch(a, b).in1 - a.begin());
    const auto rest = [&](std::string const& text) {
        const bool hasOther = text.size() > shorter || a.size() == b.size();
        return std::string_view(text).substr(std::min(same + hasOther, text.size()));
    };
    return rest(a) == rest(b);
}
