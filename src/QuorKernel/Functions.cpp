#include "QuorKernel/Functions.h"

#include "Expressions/RewriteExpr.h"
#include "Foundation/Temporarily.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/ExactValues.h"
#include "QuorKernel/Kernel.h"

#include <algorithm>
#include <map>
#include <ranges>

namespace {

struct Registered
{
    EvaluatorFunction function;
    Numbers numbers;
    bool isOfAlgebra; // which takes its arguments as they are
};

std::map<std::string_view, Registered>& registered()
{
    static std::map<std::string_view, Registered> functions;
    return functions;
}

Registered const& calledFunction(ExprObject const* call)
{
    return registered().at(call->head()->text());
}

// What stands for a value, such as Solve[x == 2, x], is worked out for who wants to look at it.
ExprRef valueForFunction(ExprObject const* argument, Numbers numbers)
{
    return numbers == Numbers::Decimal                       ? WithDecimals(argument)
           : numbers == Numbers::Exact && argument->isList() ? ExprRef(argument)
                                                             : WithExactValues(argument);
}

// Exact numbers as far as the function takes them, else their decimals.
ExprRef exactAnswer(ExprObject const* call, EvaluationData& data)
{
    const auto [function, numbers, isOfAlgebra] = calledFunction(call);
    const ExprRef given = ExprMapParts(
        call, [numbers = numbers](ExprObject const* part) { return valueForFunction(part, numbers); });
    const Temporarily exact(Kernel::running().keepsExact, numbers != Numbers::Decimal);
    if (ExprRef value = function(given.get(), data))
        return value;
    const ExprRef inDecimals = ExprMapParts(given.get(), WithDecimals);
    return inDecimals == given ? nullptr : function(inDecimals.get(), data);
}

ExprRef heldAnswer(ExprObject const* call, EvaluationData& data)
{
    const Temporarily exact(Kernel::running().keepsExact, false);
    return calledFunction(call).function(call, data);
}

// A call that nobody could evaluate is no value: who gets an answer about it, such as its length, is told.
// What the algebra's functions make of it is still a formula, which may be worked out later.
ExprRef answer(ExprObject const* call, EvaluationData& data)
{
    Registered const& called = calledFunction(call);
    if (called.isOfAlgebra)
        return called.function(call, data);
    const bool isExact = Kernel::running().keepsExact;
    const auto workedOut = [](ExprObject const* part) { return WithFormulasWorkedOut(part); };
    const ExprRef known =
        isExact ? ExprRef(call) : ExprMapParts(call, workedOut); // Length[Divisors[6]] in a plot
    const ExprRef value = isExact ? exactAnswer(call, data) : called.function(known.get(), data);
    for (int i = 1; value && i <= call->length(); ++i)
        if (ExprObject const* const given = known->part(i);
            !given->isAtom() && !given->isList() && !given->isRule() && !value->contains(given))
            Kernel::running().remarkOn(given);
    return value;
}

}

void RegisterFunctions(std::span<FunctionRow const> rows, Numbers numbers)
{
    for (FunctionRow const& row : rows) {
        const EvaluatorFunction held = numbers == Numbers::Decimal ? heldAnswer : row.function;
        RegisterEvaluatorFunction(row.name, row.hold ? held : answer, row.hold);
        registered()[row.name] = {row.function, numbers, IsAlgebraName(row.name)};
    }
}

std::vector<std::string_view> FunctionNames()
{
    std::vector<std::string_view> names;
    std::ranges::copy_if(std::views::keys(registered()), std::back_inserter(names),
                         [](std::string_view name) { return name.find('`') == std::string_view::npos; });
    return names;
}

bool IsFunctionName(std::string_view name)
{
    return registered().contains(name);
}

ExprRef BodyFor(ExprRef const& function, std::span<ExprRef const> arguments)
{
    std::vector<ExprObject const*> given;
    for (ExprRef const& argument : arguments)
        given.push_back(argument.get());
    return SubstituteSlots(function->part(1), given);
}

ExprRef Evaluate(ExprObject const* expression)
{
    Kernel::running().step();
    EvaluationData data;
    data.kernel = false;
    return EvaluateInFrontEnd(expression, data);
}
