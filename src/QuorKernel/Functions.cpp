#include "QuorKernel/Functions.h"

#include "QuorKernel/Kernel.h"

#include <algorithm>
#include <map>
#include <ranges>

namespace {

std::map<std::string_view, EvaluatorFunction>& registered()
{
    static std::map<std::string_view, EvaluatorFunction> functions;
    return functions;
}

// A call that nobody could evaluate is no value: who gets an answer about it, such as its length, is told.
ExprRef answer(ExprObject const* call, EvaluationData& data)
{
    ExprRef value = registered().at(call->head()->text())(call, data);
    for (int i = 1; value && i <= call->length(); ++i)
        if (ExprObject const* const given = call->part(i);
            !given->isAtom() && !given->isList() && !given->isRule() && !value->contains(given))
            Kernel::running().remarkOn(given);
    return value;
}

}

void RegisterFunctions(std::span<FunctionRow const> rows)
{
    for (FunctionRow const& row : rows) {
        RegisterEvaluatorFunction(row.name, row.hold ? row.function : answer, row.hold);
        registered()[row.name] = row.function;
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

ExprRef Evaluate(ExprObject const* expression)
{
    Kernel::running().step();
    EvaluationData data;
    data.kernel = false;
    return EvaluateInFrontEnd(expression, data);
}
