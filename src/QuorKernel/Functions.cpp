#include "QuorKernel/Functions.h"

#include "QuorKernel/Kernel.h"

#include <algorithm>
#include <set>

namespace {

std::set<std::string_view>& registeredNames()
{
    static std::set<std::string_view> names;
    return names;
}

}

void RegisterFunctions(std::span<FunctionRow const> rows)
{
    for (FunctionRow const& row : rows) {
        RegisterEvaluatorFunction(row.name, row.function, row.hold);
        registeredNames().insert(row.name);
    }
}

std::vector<std::string_view> FunctionNames()
{
    std::vector<std::string_view> names;
    std::ranges::copy_if(registeredNames(), std::back_inserter(names),
                         [](std::string_view name) { return name.find('`') == std::string_view::npos; });
    return names;
}

bool IsFunctionName(std::string_view name)
{
    return registeredNames().contains(name);
}

ExprRef Evaluate(ExprObject const* expression)
{
    Kernel::running().step();
    FullFormEvaluationData data;
    data.kernel = false;
    return EvaluateInFrontEnd(expression, data);
}
