#include "Kernels/Debugger/DebuggerCommands.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxWalks.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Debugger/Debugger.h"
#include "Kernels/Dynamic/AutoUpdates.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Kernels/Dynamic/NumberedObjects.h"
#include "Kernels/KernelService.h"
#include "Kernels/Packets/Answers.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/FrontEndValues.h"
#include "Platform/Commands.h"
#include "Platform/EventLoop.h"

#include <string_view>
#include <vector>

namespace {

Kernel* kernelOf(CommandCall const& call, Launch launch = Launch::Never)
{
    for (auto const& kernel : Kernels())
        for (LiveRef<Notebook> const& own :
             {kernel->debugger.tools, kernel->debugger.stack, kernel->debugger.list})
            if (own && own.get() == call.notebook())
                return kernel.get();
    return KernelForPlace({call.notebook(), nullptr}, launch);
}

bool isEvaluating(Kernel& kernel)
{
    return kernel.isEvaluating() || kernel.debugger.state == "Halted";
}

// The box that the user means in the cell: the selected one, or without a selection inside all of it.
Box* meantBox(Cell& cell)
{
    const CellScope scope(cell);
    CellContent const* const content = scope.native();
    BoxDataBox* const root = content ? content->boxTree() : nullptr;
    if (!root || std::string_view(root->formatType()) != "StandardForm") {
        ReportError(TextResource::debuggerNeedsStandardForm);
        return nullptr;
    }
    NotebookSelection const& selection = cell.notebook().selection;
    if (selection.type != NotebookSelection::Content || selection.anchorCell != &cell)
        return root->child(0);
    const ContentSelection::Range range = selection.content->range();
    return const_cast<Box*>(FindSpanningBox(*root, range.start, range.end).box);
}

// A message is named f::tag; anything else is a place in the program.
ExprRef breakpointFor(Cell& cell, Box& box, bool isWatched)
{
    const ExprRef expression = ExpressionFromBox(box);
    if (isWatched)
        return expression && expression->isSymbolOrString()
                   ? MakeFunctionExpr("Expression", MakeSymbolExpr(expression->text()))
                   : ExprRef();
    ExprObject const* const parts =
        expression && expression->isCallOf("RowBox", 1) ? expression->part(1) : nullptr;
    const bool isMessage =
        parts && parts->isListOf(3) && std::string_view(parts->text(2) ? parts->text(2) : "") == "::";
    if (isMessage && parts->text(1) && parts->text(3)) {
        std::string_view tag = parts->text(3);
        if (tag.starts_with('"') && tag.ends_with('"') && tag.size() > 2)
            tag = tag.substr(1, tag.size() - 2);
        return MakeFunctionExpr("Message",
                                MakeStringExpr(std::string(parts->text(1)) + "::" + std::string(tag)));
    }
    NumberedObject const* const object = NumberedObjectAt(Place(cell).at(box));
    return MakeFunctionExpr("NotebookInterfaceObject", MakeIntegerExpr(object->number));
}

// For each cell that the selection means.
template <class Visit>
void forEachMeantBox(Notebook& notebook, Visit const& visit)
{
    for (Cell* const cell : SelectedCells(notebook))
        if (Box* const box = meantBox(*cell))
            visit(*cell, *box);
}

void tellRunningKernel(Kernel& kernel)
{
    const ExprRef news = isEvaluating(kernel) ? BreakpointNews(kernel) : nullptr;
    if (!news)
        return;
    auto task = std::make_unique<KernelTask>();
    task->content = news;
    task->isUsersAct = false;
    QueueTask(kernel, std::move(task), kernel.debugger.state == "Halted");
}

template <bool isWatched>
bool toggle(CommandCall& call)
{
    Kernel* const kernel = kernelOf(call, Launch::IfNeeded);
    if (!kernel || !call.notebook())
        return false;
    forEachMeantBox(*call.notebook(), [&](Cell& cell, Box& box) {
        if (const ExprRef name = breakpointFor(cell, box, isWatched))
            kernel->debugger.breakpoints.change(*name, {.adds = true, .removes = true});
        CellChanged(cell, CellChange::Layout);
    });
    tellRunningKernel(*kernel);
    return true;
}

bool goOn(CommandCall& call)
{
    constexpr struct
    {
        CommandOrOption command;
        std::string_view how;
    } ways[] = {
        {CommandOrOption::DebuggerContinue, "Continue"}, {CommandOrOption::DebuggerStep, "Step"},
        {CommandOrOption::DebuggerStepIn, "StepIn"},     {CommandOrOption::DebuggerStepInBody, "StepInBody"},
        {CommandOrOption::DebuggerStepOut, "StepOut"},   {CommandOrOption::DebuggerFinish, "Finish"},
    };
    Kernel* const kernel = kernelOf(call);
    for (auto const& [command, how] : ways)
        if (kernel && command == call.record.command)
            return ContinueDebugger(*kernel, how), true;
    return false;
}

bool goOnToSelection(CommandCall& call)
{
    Kernel* const kernel = kernelOf(call);
    if (!kernel || !call.notebook())
        return false;
    forEachMeantBox(*call.notebook(), [&](Cell& cell, Box& box) {
        const int object = NumberedObjectAt(Place(cell).at(box))->number;
        QueueCommand(*kernel, MakeFunctionExpr("Debugger`setOneShotBreakpoint", MakeIntegerExpr(object)));
    });
    if (!isEvaluating(*kernel))
        EvaluateSelectedCells(*call.notebook(), {});
    else if (kernel->debugger.state != "Running")
        ContinueDebugger(*kernel, "Continue");
    return true;
}

bool abort(CommandCall& call)
{
    Kernel* const kernel = kernelOf(call);
    if (!kernel)
        return false;
    AbortEvaluation(*kernel);
    return true;
}

bool halt(CommandCall& call)
{
    Kernel* const kernel = kernelOf(call);
    if (!kernel || !kernel->isEvaluating())
        return false;
    // It hears that while it works, and halts as at a breakpoint.
    EvaluateAtOnce(*kernel, {call.notebook(), nullptr}, MakeFunctionExpr("RuntimeTools`BreakNow"));
    return true;
}

constexpr CommandHandler Handlers[] = {
    {CommandOrOption::DebuggerToggleBreakpoint, toggle<false>},
    {CommandOrOption::DebuggerToggleWatchpoint, toggle<true>},
    {CommandOrOption::DebuggerContinue, goOn},
    {CommandOrOption::DebuggerStep, goOn},
    {CommandOrOption::DebuggerStepIn, goOn},
    {CommandOrOption::DebuggerStepInBody, goOn},
    {CommandOrOption::DebuggerStepOut, goOn},
    {CommandOrOption::DebuggerFinish, goOn},
    {CommandOrOption::DebuggerContinueToSelection, goOnToSelection},
    {CommandOrOption::DebuggerAbort, abort},
    {CommandOrOption::EvaluatorHalt, halt},
};

// Values that the debugger's windows read and set.

Kernel* kernelAt(EvaluationData const& data)
{
    return data.context ? KernelForPlace({data.context->notebook(), data.context->cell()}, Launch::Never)
                        : nullptr;
}

template <Breakpoints::Kind kind>
ExprRef listOf(ExprObject const*, EvaluationData& data)
{
    Kernel* const kernel = kernelAt(data);
    if (!kernel)
        return MakeListExpr();
    RegisterDependency(data, &kernel->debugger.breakpoints.trigger);
    return kernel->debugger.breakpoints.names(kind);
}

template <bool Breakpoint::*part>
ExprRef isSet(ExprObject const* call, EvaluationData& data)
{
    Kernel* const kernel = kernelAt(data);
    if (!kernel || call->length() != 1)
        return MakeIntegerExpr(0);
    RegisterDependency(data, &kernel->debugger.breakpoints.trigger);
    Breakpoint const* const point = kernel->debugger.breakpoints.find(*call->part(1));
    return MakeIntegerExpr(point && point->*part ? 1 : 0);
}

template <auto BreakpointChange::*part>
ExprRef set(ExprObject const* call, EvaluationData& data)
{
    Kernel* const kernel = kernelAt(data);
    if (!kernel || call->length() != 2 || !GetFrontEndServices().mayRun(data, call))
        return nullptr;
    BreakpointChange wanted;
    wanted.*part = call->part(2) == BuiltinSymbol(Symbol::True);
    kernel->debugger.breakpoints.change(*call->part(1), wanted);
    return call->part(2);
}

ExprRef state(ExprObject const*, EvaluationData& data)
{
    Kernel* const kernel = kernelAt(data);
    if (!kernel)
        return Symbol::Null;
    RegisterDependency(data, &kernel->debugger.stateTrigger);
    return MakeStringExpr(kernel->debugger.state);
}

ExprRef setState(ExprObject const* call, EvaluationData& data)
{
    Kernel* const kernel = kernelAt(data);
    const bool isSet = kernel && call->length() == 1 && call->text(1) &&
                       GetFrontEndServices().mayRun(data, call) && SetDebuggerState(*kernel, call->text(1));
    return TruthExpr(isSet);
}

// What stands at the breakpoint, for its line in the list.
ExprRef textOf(ExprObject const* name)
{
    if (!name || name->isAtom())
        return Symbol::Null;
    if (!name->isCallOf("NotebookInterfaceObject", 1))
        return name->part(1);
    NumberedObject const* const object = FindNumberedObject(name->partInteger(1));
    if (!object || !object->box)
        return MakeStringExpr("Definition missing");
    return ExpressionFromBox(*object->box);
}

// Those of a list stand one below the other.
ExprRef textOfBreakpoints(ExprObject const* call, EvaluationData&)
{
    ExprObject const* const names = call->part(1);
    if (!names || !names->isList())
        return textOf(names);
    std::vector<ExprRef> lines;
    for (int i = 1; i <= names->length(); ++i)
        lines.push_back(MakeListExpr(textOf(names->part(i))));
    return lines.empty() ? MakeStringExpr(" ") : MakeFunctionExpr("GridBox", MakeListExpr(std::span(lines)));
}

}

void InitDebuggerCommands()
{
    AddCommandHandlers(Handlers);
    using Change = BreakpointChange;
    constexpr struct
    {
        char const* name;
        EvaluatorFunction function;
    } functions[] = {
        {"FEPrivate`DebuggerBreakpointsList", listOf<Breakpoints::Boxes>},
        {"FEPrivate`DebuggerMessageBreakpointsList", listOf<Breakpoints::Messages>},
        {"FEPrivate`DebuggerWatchpointsList", listOf<Breakpoints::Watched>},
        {"FEPrivate`DebuggerBreakpointEnabled", isSet<&Breakpoint::isEnabled>},
        {"FEPrivate`DebuggerBreakpointAutoContinue", isSet<&Breakpoint::continuesByItself>},
        {"FEPrivate`DebuggerBreakpointBreakOnAssignment", isSet<&Breakpoint::atAssignment>},
        {"FEPrivate`DebuggerBreakpointBreakOnEvaluation", isSet<&Breakpoint::atEvaluation>},
        {"FEPrivate`DebuggerBreakpointBreakOnFunction", isSet<&Breakpoint::atFunction>},
        {"FEPrivate`SetDebuggerBreakpointEnabled", set<&Change::isEnabled>},
        {"FEPrivate`SetDebuggerBreakpointAutoContinue", set<&Change::continuesByItself>},
        {"FEPrivate`SetDebuggerBreakpointBreakOnAssignment", set<&Change::atAssignment>},
        {"FEPrivate`SetDebuggerBreakpointBreakOnEvaluation", set<&Change::atEvaluation>},
        {"FEPrivate`SetDebuggerBreakpointBreakOnFunction", set<&Change::atFunction>},
        {"FEPrivate`DebuggerBreakpointText", textOfBreakpoints},
        {"FEPrivate`DebuggerState", state},
        {"FEPrivate`SetDebuggerState", setState},
    };
    for (auto const& [name, function] : functions)
        RegisterEvaluatorFunction(name, function);
}
