#include "Kernels/Debugger/Debugger.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Expressions/MakeExpr.h"
#include "Kernels/Debugger/DebuggerWindows.h"
#include "Kernels/Dynamic/AutoUpdates.h"
#include "Kernels/Dynamic/NumberedObjects.h"
#include "Kernels/Kernel.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <array>

namespace {

bool isOn(CellStyle const* style, StyleOption option)
{
    return GetCellStyleBool(style, option);
}

bool isToken(Box const& box)
{
    return box.is(BoxFlag::AlmostBasic) || box.is(BoxFlag::Span);
}

void numberBoxes(Cell& cell, Box& box)
{
    if (!isToken(box))
        NumberedObjectAt(Place(cell).at(box));
    if (box.is(BoxFlag::Leaf))
        return;
    for (BoxSlot const& child : box.children())
        if (child)
            numberBoxes(cell, *child);
}

ExprRef contentAround(int number)
{
    NumberedObject const* const object = FindNumberedObject(number);
    return object && object->box ? ContentAroundToken(*object->box) : nullptr;
}

}

bool NumberDebuggedBoxes(Cell& cell)
{
    if (!IsDebuggerEnabled() || !isOn(cell.style(), StyleOption::AllowDebugging))
        return false;
    const CellScope scope(cell);
    CellContent const* const content = scope.native();
    if (BoxDataBox* const root = content ? content->boxTree() : nullptr)
        numberBoxes(cell, *BoxShownContent(root));
    return true;
}

ExprRef ContentAroundToken(Box const& box)
{
    if (!isToken(box))
        return nullptr;
    const ExprRef data = ExpressionFromBox(BoxRoot(box));
    return data && data->length() > 0 ? ExprRef(data->part(1)) : nullptr;
}

bool SetDebuggerState(Kernel& kernel, std::string_view state)
{
    constexpr std::array<std::string_view, 4> states = {"Idle", "Running", "Halted", "Tracing"};
    if (std::ranges::find(states, state) == states.end())
        return false;
    if (std::exchange(kernel.debugger.state, state) != state)
        GetOptionTriggers().fire(&kernel.debugger.stateTrigger);
    return true;
}

DebuggerState DebuggerStateOf(Kernel const* kernel, int object, CellStyle const* cellStyle)
{
    using enum StyleOption;
    if (!kernel || object == 0)
        return {};
    Debugger const& debugger = kernel->debugger;
    return {isOn(cellStyle, DebuggerSettingsHighlightBreakpoints) && debugger.breakpoints.isAtBox(object),
            isOn(cellStyle, DebuggerSettingsHighlightStackFrames) && debugger.stackFrames.contains(object),
            isOn(cellStyle, DebuggerSettingsHighlightEvaluatorPosition) && debugger.position == object,
            debugger.colors.find(object)};
}

void ForgetDebuggedBox(int object)
{
    for (auto const& kernel : Kernels())
        kernel->debugger.breakpoints.forgetBox(object);
}

ExprRef BreakpointNews(Kernel& kernel)
{
    Debugger& debugger = kernel.debugger;
    const bool atAllMessages = isOn(GetGlobalCellStyle(), StyleOption::DebuggerSettingsBreakOnAllMessages);
    const bool isKnown =
        debugger.sentStamp == debugger.breakpoints.stamp && debugger.sentAllMessages == atAllMessages;
    if (isKnown)
        return nullptr;
    debugger.sentStamp = debugger.breakpoints.stamp;
    debugger.sentAllMessages = atAllMessages;
    return debugger.breakpoints.commandForKernel(atAllMessages, contentAround);
}

void ResetDebugger(KernelRef kernel)
{
    Debugger& debugger = kernel->debugger;
    std::set<int> marked = std::exchange(debugger.stackFrames, {});
    if (const int position = std::exchange(debugger.position, 0))
        marked.insert(position);
    for (auto const& [object, style] : debugger.colors.replace({}))
        marked.insert(object);
    for (const int object : marked)
        ShowValueAnew({object});
    ClearDebuggerStack(*kernel);
    SetDebuggerState(*kernel, "Idle");
}

void ContinueDebugger(Kernel& kernel, std::string_view how)
{
    QueueCommand(kernel, MakeFunctionExpr("RuntimeTools`NotebookDebug", MakeStringExpr(how)));
}

void PassBreakpoint(Kernel& kernel)
{
    if (!std::exchange(kernel.debugger.isHalting, false))
        return;
    const ExprRef name =
        MakeFunctionExpr("NotebookInterfaceObject", MakeIntegerExpr(kernel.debugger.position));
    Breakpoint const* const breakpoint = kernel.debugger.breakpoints.find(*name);
    if (breakpoint && breakpoint->continuesByItself)
        ContinueDebugger(kernel, "Continue");
}
