#include "Kernels/Dynamic/RunAction.h"

#include "Foundation/InternedStrings.h"
#include "Foundation/NoLoopScope.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Kernels/Dynamic/Trust.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Notebook/CellGroups.h"
#include "Notebook/NotebookWindows.h"
#include "Options/CommandTable.h"
#include "Options/PacketNumbers.h"
#include "Platform/DesktopWindow.h"

#include <string>
#include <string_view>

namespace {

struct Action
{
    LivePlace button;
    ExprRef call;
    std::string evaluator;
    bool isPreemptive;
};

// Below it stands what it prints, however far away the caret is.
bool standsInDocument(LivePlace const& button, Notebook const* document)
{
    return button.notebook.get() == document && button.cell && !OutermostCell(*button.cell).isDocked;
}

// The buttons of palettes and docked cells act where the user types.
LivePlace actingPlace(LivePlace const& button)
{
    DesktopWindow* const front = GetFrontDocumentWindow();
    Notebook* const notebook = front ? front->notebook() : nullptr;
    const bool isTypedIn = notebook && notebook->selection.type == NotebookSelection::Content;
    return isTypedIn && !standsInDocument(button, notebook)
               ? LivePlace{*notebook, notebook->selection.anchorCell}
               : button;
}

ExprRef evaluate(LivePlace const& place, ExprRef const& call, bool mayAskKernel)
{
    EvaluationContext context(place);
    OptionEvaluation settings;
    settings.kernelAllowed = mayAskKernel;
    settings.withoutDependencies = true;
    settings.trusted = true;
    return EvaluateForOption(context, call.get(), settings);
}

bool isPacket(ExprObject const* value)
{
    ExprObject const* const head = value->isAtom() ? value : value->head();
    return head->isSymbol() && PacketFromName(head->text()) != PacketCommand::None;
}

void queue(Action const& action, LivePlace const& place)
{
    Kernel* const kernel = action.evaluator == "Automatic"
                               ? KernelForPlace(action.button, Launch::IfNeeded)
                               : FindKernel(InternText(action.evaluator), Launch::IfNeeded, action.button);
    if (!kernel)
        return;
    auto task = std::make_unique<KernelTask>();
    task->kind = KernelTask::Action{action.button};
    task->isInTurn = true;
    task->place = place;
    task->content = action.call;
    QueueTask(*kernel, std::move(task));
}

void run(Action const& action)
{
    SendActs();
    const LivePlace place = actingPlace(action.button);
    const bool isOwn = action.evaluator.empty() || action.evaluator == "None";
    if (!isOwn && !action.isPreemptive)
        return queue(action, place);
    const ExprRef value = evaluate(place, action.call, !isOwn);
    if (isOwn && value && isPacket(value.get()))
        ServeOwnPacket(place, action.button, value);
}

}

void RunAction(EvaluationContext const& context, ExprObject const* call, CodeAuthor author,
               ActionMethod const& method)
{
    const LivePlace button = context.place();
    EvaluationContext place({context.notebook(), context.cell()});
    if (author == CodeAuthor::Document && !MayRun(place, call))
        return;
    NoLoopScope::afterwards([action = Action{button, call, method.evaluator ? method.evaluator : "",
                                             method.isPreemptive}] { run(action); });
}
