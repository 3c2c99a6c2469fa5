// What a kernel shows of where it is, and the breakpoints that it changes itself.
#include "Kernels/Debugger/DebuggerPackets.h"
#include "Boxes/BoxTree.h"
#include "Cells/EditCell.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Kernels/Debugger/Debugger.h"
#include "Kernels/Debugger/DebuggerWindows.h"
#include "Kernels/Dynamic/AutoUpdates.h"
#include "Kernels/Dynamic/NumberedObjects.h"
#include "Kernels/Packets/DocumentParts.h"
#include "Kernels/Packets/ObjectReferences.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/View/NotebookView.h"
#include "Options/PacketNumbers.h"
#include "Options/Styles/StyleRules.h"

#include <optional>

namespace {

// 0 for what names nothing that is there.
int objectNamed(ExprObject const* reference)
{
    NumberedObject const* const object = FindReferredObject(reference);
    return object ? object->number : 0;
}

void goOn(PacketCall& call)
{
    SetDebuggerState(*call.kernel, "Running");
}

// The kernel has halted at that box.
void select(PacketCall& call)
{
    int& position = call.kernel->debugger.position;
    if (position)
        ShowValueAnew({position});
    position = objectNamed(call.argument().get());
    call.kernel->debugger.isHalting = position;
    if (!position)
        return call.reply(MakeStringExpr("$Failed"));
    ShowValueAnew({position});
    NumberedObject const& object = *FindNumberedObject(position);
    SelectDocumentPart({false, object.notebook(), object.cell(), object.box});
    if (object.notebook()->display)
        object.notebook()->display->scrollToSelection();
    call.reply(MakeStringExpr("True"));
}

// The selected box; of a token also the formula around it.
void describeSelection(PacketCall& call)
{
    const LivePlace place = call.place();
    Selection* const selection = place.notebook ? SelectionInBoxes(place.notebook->selection) : nullptr;
    Box* const selected = selection ? BoxShownContent(selection->selectedBox()) : nullptr;
    if (!selected)
        throw NothingThere();
    const ExprRef object = ObjectReference(
        NumberedObjectAt({place.notebook.get(), place.notebook->selection.anchorCell, selected}));
    const ExprRef content = ContentAroundToken(*selected);
    call.reply(content ? MakeListExpr(object, content) : object);
}

void setStack(PacketCall& call)
{
    const ExprRef list = call.argument();
    if (!list->isList())
        return;
    std::set<int>& frames = call.kernel->debugger.stackFrames;
    std::set<int> changed = std::exchange(frames, {});
    for (int i = 1; i <= list->length(); ++i)
        if (const int object = objectNamed(list->part(i)))
            frames.insert(object);
    changed.insert(frames.begin(), frames.end());
    for (const int object : changed)
        ShowValueAnew({object});
}

// {{object, rules…}…}
void setColors(PacketCall& call)
{
    const ExprRef list = call.argument();
    if (!list->isList())
        return;
    ColoredObjects::Styles styles;
    for (int i = 1; i <= list->length(); ++i) {
        ExprObject const* const entry = list->part(i);
        if (!entry->isList() || entry->length() == 0)
            continue;
        std::vector<ExprObject const*> rules;
        for (int part = 2; part <= entry->length(); ++part)
            rules.push_back(entry->part(part));
        if (const int object = objectNamed(entry->part(1)))
            if (CellStyle* const style =
                    ReadCellStyleFromExprs(rules, CellStyleWithNothingSet(GetBaseCellStyle())))
                styles[object] = style;
    }
    ColoredObjects::Styles changed = call.kernel->debugger.colors.replace(styles);
    changed.merge(styles);
    for (auto const& [object, style] : changed)
        ShowValueAnew({object});
}

template <auto BreakpointChange::*part, bool value>
void change(PacketCall& call)
{
    BreakpointChange wanted;
    wanted.*part = value;
    const ExprRef name = call.argument();
    call.kernel->debugger.breakpoints.change(*name, wanted);
    if (const int object = objectNamed(name.get()))
        ShowValueAnew({object});
}

template <DebuggerWindow which>
void openWindow(PacketCall& call)
{
    call.reply(NotebookReference(OpenDebuggerWindow(*call.kernel, which)));
}

using Change = BreakpointChange;
constexpr PacketHandler Handlers[] = {
    {PacketCommand::DebuggerContinue, goOn},
    {PacketCommand::DebuggerContinueToSelection, goOn},
    {PacketCommand::DebuggerSelect, select, 1, true},
    {PacketCommand::DebuggerSetStackList, setStack, 1},
    {PacketCommand::DebuggerSetExpressionColoring, setColors, 1},
    {PacketCommand::DebuggerGetSelectionInformation, describeSelection, 0, true},
    {PacketCommand::DebuggerAddBreakpoint, change<&Change::adds, true>, 1},
    {PacketCommand::DebuggerRemoveBreakpoint, change<&Change::removes, true>, 1},
    {PacketCommand::DebuggerEnableBreakpoint, change<&Change::isEnabled, true>, 1},
    {PacketCommand::DebuggerDisableBreakpoint, change<&Change::isEnabled, false>, 1},
    {PacketCommand::DebuggerSetAutoContinueBreakpoint, change<&Change::continuesByItself, true>, 1},
    {PacketCommand::DebuggerSetNoAutoContinueBreakpoint, change<&Change::continuesByItself, false>, 1},
    {PacketCommand::DebuggerSetBreakOnAssignmentWatchpoint, change<&Change::atAssignment, true>, 1},
    {PacketCommand::DebuggerSetNoBreakOnAssignmentWatchpoint, change<&Change::atAssignment, false>, 1},
    {PacketCommand::DebuggerSetBreakOnEvaluationWatchpoint, change<&Change::atEvaluation, true>, 1},
    {PacketCommand::DebuggerSetNoBreakOnEvaluationWatchpoint, change<&Change::atEvaluation, false>, 1},
    {PacketCommand::DebuggerSetBreakOnFunctionWatchpoint, change<&Change::atFunction, true>, 1},
    {PacketCommand::DebuggerSetNoBreakOnFunctionWatchpoint, change<&Change::atFunction, false>, 1},
    {PacketCommand::DebuggerToolsNotebook, openWindow<DebuggerWindow::Tools>, 0, true},
    {PacketCommand::DebuggerStackNotebook, openWindow<DebuggerWindow::Stack>, 0, true},
    {PacketCommand::DebuggerBreakpointsNotebook, openWindow<DebuggerWindow::Breakpoints>, 0, true},
};

}

void InitDebuggerPackets()
{
    AddPacketHandlers(Handlers);
}
