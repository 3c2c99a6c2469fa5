// Functions that kernels have applied to what is selected, what they hold back from the screen, and windows
// of other processes that they announce.
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Controls/LiteralContent.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/WriteCell.h"
#include "Kernels/Dynamic/RunAction.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/Animation/CellAnimation.h"
#include "Notebook/AttachedWindows.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Clipboard/Clipboard.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Options/EvaluationContext.h"
#include "Options/PacketNumbers.h"

#include <algorithm>
#include <string_view>
#include <utility>

namespace {

enum class Given
{
    Selection,
    Cells,
    Contents
};

std::vector<ExprRef> argumentsFor(Notebook& notebook, Given given)
{
    std::vector<ExprRef> arguments;
    if (given == Given::Selection) {
        Clipboard copied;
        if (CopySelectedCells(notebook, copied))
            arguments.push_back(ParseStringToExpr(copied.expression()));
        return arguments;
    }
    for (Cell* const cell : SelectedCells(notebook)) {
        const ExprRef whole = ParseStringToExpr(WriteCellText(*cell));
        if (whole)
            arguments.push_back(given == Given::Cells ? whole : ExprRef(whole->part(1)));
    }
    return arguments;
}

template <Given given>
void apply(PacketCall& call)
{
    const LivePlace place = call.place();
    const LiveRef<Notebook> notebook =
        call.argumentsLeft() > 1 ? LiveRef<Notebook>(call.notebook()) : place.notebook;
    const ExprRef function = ToFunctionExpr(call.argument());
    if (!notebook)
        return;
    const EvaluationContext context(notebook.get());
    for (ExprRef const& argument : argumentsFor(*notebook, given))
        if (argument) {
            ExprRef arguments[] = {argument, MakeSymbolExpr("None")};
            RunAction(context, MakeFunctionExpr(function, std::span(arguments)).get(), CodeAuthor::Program,
                      {});
        }
}

// By any kernel: holds are counted for the notebook.
void resumeScreen(PacketCall& call)
{
    Notebook const& notebook = call.notebook();
    for (auto const& kernel : Kernels())
        if (kernel->suspendedScreenUpdates.release(notebook))
            return;
}

// Each cell with what it shows now.
void showAnew(Cell& cell)
{
    FormatCellAnew(cell);
    LayoutCell(cell);
}

bool makeContentLiteral(CellContent& content)
{
    bool isChanged = false;
    for (Cell* const inside : content.inlineCells())
        isChanged |= makeContentLiteral(CellScope(*inside).shown());
    BoxDataBox* const root = content.boxTree();
    return (root && MakeDynamicLiteral(*root)) || isChanged;
}

void makeLiteral(Cell& cell)
{
    showAnew(cell);
    // What is selected in there may go.
    NotebookSelection const& selection = cell.notebook().selection;
    if (selection.type == NotebookSelection::Content && &OutermostCell(*selection.anchorCell) == &cell)
        SelectBracket(cell.notebook(), cell);
    cell.notebook().changes().endRun();
    AdjustCell(
        cell, [&] { return CellScope(cell).shown().recordUndo(); }, makeContentLiteral);
    cell.notebook().changes().endRun();
}

template <void (&act)(Cell&)>
void forEachCell(PacketCall& call)
{
    const FoundNotebook found = FindNotebookOf(call.argument().get(), call);
    if (!found.notebook)
        throw NothingThere();
    if (found.isSelection)
        for (Cell* const cell : SelectedCells(*found.notebook))
            act(*cell);
    else
        for (Cell& cell : found.notebook->cells)
            act(cell);
}

AttachedWindow const* attachedWindow(std::string const& identifier)
{
    auto const& windows = AttachedWindows();
    const auto found = std::ranges::find(windows, identifier, &AttachedWindow::identifier);
    return found == windows.end() ? nullptr : &*found;
}

void attachWindow(PacketCall& call)
{
    const std::string title = call.text(), kind = call.text(), identifier = call.text();
    if (kind != "Java" && kind != ".NET" && kind != "None")
        throw NothingThere();
    const bool isModal = call.option("Modal", false);
    auto* const attach = attachedWindow(identifier) ? UpdateAttachedWindow : AddAttachedWindow;
    const bool isAttached = attach(call.kernel.number, title, kind, identifier, isModal);
    call.reply(isAttached ? Symbol::Null : Symbol::Failed);
}

template <bool isModal>
void setModal(PacketCall& call)
{
    call.reply(SetAttachedWindowModal(call.text(), isModal) ? Symbol::Null : Symbol::Failed);
}

void detachWindow(PacketCall& call)
{
    AttachedWindow const* const window = attachedWindow(call.text());
    if (!window)
        throw NothingThere();
    const AttachedWindow detached = *window;
    RemoveAttachedWindow(detached.title, detached.identifier);
    call.reply(Symbol::Null);
}

void animate(PacketCall& call)
{
    Notebook* notebook = call.place().notebook.get();
    if (call.nextArgument() && !call.nextArgument()->isNumber())
        notebook = &call.notebook();
    AnimationRequest request;
    if (call.hasArgument())
        request.duration = call.real();
    if (ExprObject const* const time = call.option("AnimationDisplayTime"); time && time->isNumber())
        request.frameTime = time->realValue();
    if (ExprObject const* const direction = call.option("AnimationDirection"); direction && direction->text())
        for (auto const& [name, mode] : {std::pair("Forward", AnimationMode::ForwardOnly),
                                         {"Backward", AnimationMode::Backward},
                                         {"ForwardBackward", AnimationMode::BackAndForth}})
            if (std::string_view(direction->text()) == name)
                request.mode = mode;
    if (notebook)
        AnimateSelection(*notebook, request);
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::SelectionAnimate, animate},
    {PacketCommand::SelectionApply, apply<Given::Selection>, 1},
    {PacketCommand::SelectionCellsMap, apply<Given::Cells>, 1},
    {PacketCommand::SelectionCellContentsMap, apply<Given::Contents>, 1},
    {PacketCommand::NotebookSuspendScreenUpdates,
     [](PacketCall& call) { call.kernel->suspendedScreenUpdates.hold(call.notebook()); }, 1},
    {PacketCommand::NotebookResumeScreenUpdates, resumeScreen, 1},
    {PacketCommand::NotebookReleaseHold, forEachCell<showAnew>, 1},
    {PacketCommand::NotebookDynamicToLiteral, forEachCell<makeLiteral>, 1},
    {PacketCommand::NotebookCreateDynamicCaches, forEachCell<showAnew>, 1},
    {PacketCommand::AttachWindow, attachWindow, 3, true},
    {PacketCommand::DetachWindow, detachWindow, 1, true},
    {PacketCommand::AttachedWindowRequestingModality, setModal<true>, 1, true},
    {PacketCommand::AttachedWindowReleasingModality, setModal<false>, 1, true},
};

}

void InitSelectionActions()
{
    AddPacketHandlers(Handlers);
}
