#include "QuorKernel/Debugger.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Temporarily.h"
#include "QuorKernel/FormWriter.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/Kernel.h"

#include <algorithm>
#include <limits>

namespace {

constexpr char const* MarkHead = "QuorKernel`At";
constexpr int AnyDepth = std::numeric_limits<int>::max();

bool isMark(ExprObject const* expression)
{
    return expression->isCallOf(MarkHead, 2);
}

// The arguments that a function takes as they are written.
struct WrittenArguments
{
    std::string_view head;
    int first, last;
};
constexpr WrittenArguments writtenArguments[] = {
    {"Set", 1, 1},      {"SetDelayed", 1, 1}, {"Unset", 1, 1},          {"Block", 1, 1},
    {"With", 1, 1},     {"Do", 2, 9},         {"Table", 2, 9},          {"Message", 1, 1},
    {"Function", 1, 1}, {"Dynamic", 1, 9},    {"Button", 2, 9},         {"DynamicModule", 1, 9},
    {"Cell", 1, 9},     {"BoxData", 1, 9},    {"FrontEndExecute", 1, 9}};

ExprRef ask(ExprRef request)
{
    return Kernel::running().ask("CallPacket", {std::move(request)});
}

ExprRef reference(int object)
{
    return MakeFunctionExpr("NotebookInterfaceObject", MakeIntegerExpr(object));
}

}

ExprRef Debugger::mark(ExprRef expression, int object) const
{
    return isOn && !expression->isNumber() && !expression->isString()
               ? MakeFunctionExpr(MarkHead, MakeIntegerExpr(object), expression)
               : expression;
}

ExprRef Debugger::unmarked(ExprRef const& expression) const
{
    if (!isOn || !expression->isCall())
        return expression;
    if (isMark(expression.get()))
        return unmarked(expression->part(2));
    return ExprMapParts(expression.get(), [this](ExprObject const* part) { return unmarked(part); });
}

ExprRef Debugger::settled(ExprRef const& expression) const
{
    if (!isOn || !expression->isCall())
        return expression;
    ExprObject const* const head = expression->head();
    const std::string_view name = head->isSymbol() ? head->text() : "";
    const auto written = std::ranges::find(writtenArguments, name, &WrittenArguments::head);
    std::vector<ExprRef> arguments = ArgumentsOf(expression.get());
    for (int i = 1; i <= int(arguments.size()); ++i) {
        ExprRef& argument = arguments[std::size_t(i - 1)];
        const bool isWritten =
            written != std::end(writtenArguments) && i >= written->first && i <= written->last;
        argument = isWritten ? unmarked(argument) : settled(argument);
    }
    return MakeFunctionExpr(head, std::span(arguments));
}

void Debugger::turn(bool on)
{
    std::vector<SymbolWatcher*>& watchers = Kernel::running().values.watchers;
    std::erase(watchers, this);
    if (on)
        watchers.push_back(this);
    isOn = on;
}

// Going on.

bool Debugger::isToHaltBefore(int object)
{
    if (isHalted || ignoresAll)
        return false;
    const bool isOneShot = oneShots.erase(object);
    return isOneShot || breakpoints.contains(object) || int(stack.size()) <= stepDepth;
}

ExprRef Debugger::evaluate(int object, ExprObject const* content, EvaluationData& data)
{
    Kernel& kernel = Kernel::running();
    if (!isOn || isHalted || !kernel.mayHalt())
        return EvaluateInFrontEnd(content, data);
    struct Entry
    {
        Debugger& debugger;
        ~Entry()
        {
            debugger.stack.pop_back();
            if (!debugger.stack.empty())
                return;
            debugger.stepDepth = 0;
            debugger.ignoresAll = debugger.isHaltDue = false;
        }
    };
    stack.push_back({object, content});
    const Entry entry{*this};
    if (isToHaltBefore(object))
        halt(object);
    const ExprRef value = EvaluateInFrontEnd(content, data);
    if (std::exchange(isHaltDue, false) && !ignoresAll)
        halt(object);
    return value;
}

void Debugger::halt(int object)
{
    stepDepth = 0;
    {
        const Temporarily halted(isHalted, true);
        showPlace(object);
        Kernel::running().runDialog();
        ask(MakeFunctionExpr("FrontEnd`DebuggerContinue"));
    }
    if (std::exchange(isAborted, false))
        throw AbortSignal();
}

void Debugger::goOn(std::string_view how)
{
    if (!isHalted)
        return;
    const int depth = int(stack.size());
    const std::pair<std::string_view, int> depths[] = {
        {"Step", depth}, {"StepIn", AnyDepth}, {"StepInBody", AnyDepth}, {"StepOut", depth - 1}};
    for (auto const& [name, deepest] : depths)
        if (name == how)
            stepDepth = deepest;
    ignoresAll = how == "Finish";
    isAborted = how == "Abort";
    Kernel::running().endDialog();
}

void Debugger::breakNow()
{
    if (!isHalted && !stack.empty())
        stepDepth = AnyDepth;
}

// What the user sees of it.

void Debugger::showPlace(int object) const
{
    ask(MakeFunctionExpr("FrontEnd`DebuggerSelect", reference(object)));
    std::vector<ExprRef> frames;
    for (Frame const& frame : stack)
        frames.push_back(reference(frame.object));
    ask(MakeFunctionExpr("FrontEnd`DebuggerSetStackList", MakeListExpr(std::span(frames))));
    ask(MakeFunctionExpr("FrontEnd`SetValue",
                         MakeFunctionExpr("FEPrivate`SetDebuggerState", MakeStringExpr("Halted"))));
    showStack();
}

// The innermost call stands at the top.
void Debugger::showStack() const
{
    std::vector<ExprRef> cells;
    for (auto frame = stack.rbegin(); frame != stack.rend(); ++frame)
        cells.push_back(
            MakeFunctionExpr("Cell", MakeFunctionExpr("BoxData", MakeBoxes(unmarked(frame->content).get())),
                             MakeStringExpr("Output")));
    const ExprRef notebook = ask(MakeFunctionExpr("FrontEnd`DebuggerStackNotebook"));
    ask(MakeFunctionExpr("FrontEnd`SelectionMove", notebook, MakeSymbolExpr("All"),
                         MakeSymbolExpr("Notebook")));
    ask(MakeFunctionExpr("FrontEnd`NotebookWrite", notebook, MakeListExpr(std::span(cells))));
}

// What it stops at besides places.

void Debugger::messageSent(std::string const& name)
{
    isHaltDue |= !stack.empty() && !isHalted && (stopsAtAllMessages || messages.contains(name));
}

void Debugger::symbolRead(ExprObject const* symbol)
{
    isHaltDue |= !stack.empty() && !isHalted && read.contains(symbol->text());
}

void Debugger::symbolChanged(ExprObject const* symbol)
{
    isHaltDue |= !stack.empty() && !isHalted && assigned.contains(symbol->text());
}

namespace {

Debugger& debugger()
{
    return Kernel::running().debugger;
}

template <bool on>
ExprRef turn(ExprObject const*, EvaluationData&)
{
    debugger().turn(on);
    return Symbol::Null;
}

// A mark is a call; where the evaluator meets it, it stands for what it marks.
ExprRef evaluateMarked(ExprObject const* call, EvaluationData& data)
{
    return call->length() == 2 ? debugger().evaluate(call->partInteger(1), call->part(2), data) : nullptr;
}

// SetBreakpoints[{numbers…}, {{number, content}…}]; the second list says more of single tokens.
ExprRef setBreakpoints(ExprObject const* call, EvaluationData&)
{
    debugger().breakpoints.clear();
    ExprObject const* const numbers = call->part(1);
    for (int i = 1; numbers && numbers->isList() && i <= numbers->length(); ++i)
        debugger().breakpoints.insert(numbers->partInteger(i));
    return Symbol::Null;
}

ExprRef setOneShotBreakpoint(ExprObject const* call, EvaluationData&)
{
    debugger().oneShots.insert(call->partInteger(1));
    return Symbol::Null;
}

std::set<std::string> namesOf(ExprObject const* list)
{
    std::set<std::string> names;
    for (int i = 1; list && list->isList() && i <= list->length(); ++i) {
        ExprObject const* const name = list->part(i);
        if (name->isSymbolOrString())
            names.insert(name->text());
        else if (name->length() == 2 && name->text(1) && name->text(2))
            names.insert(std::string(name->text(1)) + "::" + name->text(2));
    }
    return names;
}

ExprRef setMessageBreaks(ExprObject const* call, EvaluationData&)
{
    ExprObject const* const list = call->part(1);
    debugger().stopsAtAllMessages = list && list->isListOf(1) && list->part(1)->isCallOf("Blank");
    debugger().messages = namesOf(list);
    return Symbol::Null;
}

// The symbols whose evaluation, assignment or call is watched.
ExprRef setWatchBreaks(ExprObject const* call, EvaluationData&)
{
    debugger().read = namesOf(call->part(1));
    debugger().assigned = namesOf(call->part(2));
    debugger().read.merge(namesOf(call->part(3)));
    return Symbol::Null;
}

ExprRef goOn(ExprObject const* call, EvaluationData&)
{
    if (call->length() == 1 && call->part(1)->isString())
        debugger().goOn(call->text(1));
    return Symbol::Null;
}

ExprRef breakNow(ExprObject const*, EvaluationData&)
{
    debugger().breakNow();
    return Symbol::Null;
}

constexpr FunctionRow rows[] = {
    {MarkHead, evaluateMarked, true},
    {"Debugger`DebugOn", turn<true>},
    {"Debugger`DebugOff", turn<false>},
    {"Debugger`SetBreakpoints", setBreakpoints, true},
    {"Debugger`setOneShotBreakpoint", setOneShotBreakpoint},
    {"RuntimeTools`SetMessageBreaks", setMessageBreaks, true},
    {"RuntimeTools`SetWatchBreaks", setWatchBreaks, true},
    {"RuntimeTools`NotebookDebug", goOn},
    {"RuntimeTools`BreakNow", breakNow},
};

}

void RegisterDebuggerFunctions()
{
    RegisterFunctions(rows);
}
