// What the front end does for kernels: each request is a function of its name, which waits for the answer.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/RequestNames.h"

#include <algorithm>

namespace {

ExprRef request(ExprObject const* call, EvaluationData&)
{
    Kernel::running().dynamics.noteFrontEndRead();
    return Kernel::running().ask("CallPacket", {call});
}

// What the program answers itself.
ExprRef askForValue(ExprObject const* call, EvaluationData&)
{
    Kernel::running().dynamics.noteFrontEndRead();
    return Kernel::running().ask("CallPacket", {MakeFunctionExpr("EvaluatePacket", call)});
}

ExprRef leave(ExprObject const*, EvaluationData&)
{
    return nullptr;
}

constexpr char const* Objects[] = {"NotebookObject",          "CellObject",           "NotebookSelection",
                                   "NotebookInterfaceObject", "FrontEnd`InputStream", "FrontEnd`OutputStream",
                                   "FrontEndObject"};

}

bool IsObjectName(std::string_view name)
{
    return std::ranges::find(Objects, name) != std::end(Objects);
}

bool IsRequestName(std::string_view name)
{
    return std::ranges::find(RequestNames, name) != std::end(RequestNames);
}

void RegisterFrontEndRequests()
{
    std::vector<FunctionRow> rows;
    for (char const* const name : RequestNames)
        rows.push_back({name, request});
    for (char const* const name : Objects)
        rows.push_back({name, leave});
    for (char const* const name : {"CurrentValue", "AbsoluteCurrentValue", "MousePosition", "EmitSound"})
        rows.push_back({name, askForValue});
    RegisterFunctions(rows, Numbers::Decimal);
}
