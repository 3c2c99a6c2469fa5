#include "Kernels/EvaluationCommands.h"

#include "Cells/CellContent.h"
#include "Cells/Styled/TextLinks.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Editing/GraphicHandles.h"
#include "Editing/Selection.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Dynamic/AutoUpdates.h"
#include "Kernels/Dynamic/RunAction.h"
#include "Kernels/KernelService.h"
#include "Kernels/Launch/EvaluatorConfig.h"
#include "Kernels/Launch/LaunchKernel.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Kernels/Queue/InitializationCells.h"
#include "Kernels/Queue/OldOutput.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/StyleCommands.h"
#include "Options/CommandNumbers.h"
#include "Options/Dynamic/DynamicState.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Commands.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Platform/EventLoop.h"

#include <algorithm>
#include <string_view>
#include <vector>

namespace {

struct EvaluationCommand
{
    CommandOrOption command;
    EvaluationRequest request;
};
constexpr EvaluationCommand EvaluationCommands[] = {
    {CommandOrOption::EvaluateNotebook, {.wholeNotebook = true}},
    {CommandOrOption::TestEvaluateNotebook, {.wholeNotebook = true}},
    {CommandOrOption::EvaluateInitialization,
     {.wholeNotebook = true, .onlyInitialization = true, .movesSelection = false}},
    {CommandOrOption::EvaluateCells, {}},
    {CommandOrOption::HandleShiftReturn, {}},
    {CommandOrOption::Evaluate, {.inPlace = true}},
    {CommandOrOption::SubsessionEvaluateCells, {.inSubsession = true}},
    {CommandOrOption::SelectionEvaluate, {.inPlace = true}},
    {CommandOrOption::SelectionEvaluateCreateCell, {}},
};

// A line break would take the place of a graphic that is selected, and a result is no text to change.
bool isInText(Notebook& notebook)
{
    if (notebook.selection.type != NotebookSelection::Content)
        return false;
    Selection const* const boxes = SelectionInBoxes(notebook.selection);
    if (boxes && SelectedGraphic(*boxes))
        return false;
    Cell& cell = *notebook.selection.anchorCell;
    const bool isInField = boxes && boxes->parentInputField();
    return !cell.isOn(StyleOption::Evaluatable) && !cell.isOn(StyleOption::CellEditDuplicate) &&
           (isInField || !InputOfResult(OutermostCell(cell)));
}

bool evaluate(CommandCall& call)
{
    Notebook* const notebook = call.notebook();
    if (!notebook)
        return false;
    if (const ExprRef link =
            call.record.command == CommandOrOption::Evaluate ? CallOfSelectedLink(*notebook) : ExprRef())
        return FollowLink(*notebook->selection.anchorCell, link), true;
    if (call.record.command == CommandOrOption::HandleShiftReturn && isInText(*notebook))
        return DoEditingCommand(*notebook, CommandOrOption::Linebreak) == 0;
    if (call.record.command == CommandOrOption::EvaluateInitialization)
        MarkInitialized(*notebook);
    for (auto [command, request] : EvaluationCommands)
        if (command == call.record.command) {
            request.placement = PlacementOf(call.record);
            EvaluateSelectedCells(*notebook, request);
        }
    return true;
}

// A caret has nothing to evaluate, but it may stand in a link.
bool canEvaluateInPlace(CommandCall const& call)
{
    if (!call.notebook())
        return false;
    NotebookSelection const& selection = call.notebook()->selection;
    const bool isCaret = selection.isGap() || (selection.content && selection.content->range().isCaret());
    return !isCaret || CallOfSelectedLink(*call.notebook());
}

bool removeFromQueue(CommandCall& call)
{
    if (Notebook* const notebook = call.notebook())
        RemoveSelectedCellsFromQueues(*notebook);
    return true;
}

// The one that the command names, else the one that evaluates for the notebook.
Kernel* kernelOf(CommandCall const& call, Launch launch)
{
    ExprObject const* const name = call.record.argument.get();
    if (name && name->text())
        return FindKernel(InternText(name->text()), launch, {call.notebook(), nullptr});
    return KernelForPlace({call.notebook(), nullptr}, launch);
}

bool startKernel(CommandCall& call)
{
    return kernelOf(call, Launch::IfNeeded) != nullptr;
}

bool quitKernel(CommandCall& call)
{
    const KernelRef kernel = kernelOf(call, Launch::Never);
    const Warning asked{.parent = call.window.get()};
    if (!kernel ||
        AskYesOrNo(asked, TextResource::quitKernelText, TextResource::noMessage) != AlertButton::YesByDefault)
        return false;
    QuitKernel(kernel, true);
    return true;
}

// What a menu item or a key holds in the place of a command.
template <bool isForKernel>
bool execute(CommandCall& call)
{
    const ExprRef action = call.record.argument;
    if (!action)
        return false;
    std::string evaluator = call.record.evaluator.toLinkText();
    if (evaluator.empty())
        evaluator = isForKernel ? "Automatic" : "None";
    Notebook* const notebook = call.notebook();
    const EvaluationContext context({notebook, notebook ? notebook->selection.anchorCell : nullptr});
    RunAction(context, action.get(), CodeAuthor::Program, {evaluator.c_str()});
    return true;
}

// Null while the kernel has nothing to do. One that has halted in a subsession still works.
KernelTask const* workOf(Kernel& kernel)
{
    if (kernel.isEvaluating())
        return kernel.currentTask();
    return &kernel.level() == &kernel.root ? nullptr : &kernel.level();
}

// Cells may have kernels of their own: without a name those are meant that work for the notebook.
std::vector<Kernel*> kernelsAtWork(CommandCall const& call)
{
    std::vector<Kernel*> working;
    for (auto const& kernel : Kernels()) {
        KernelTask const* const work = workOf(*kernel);
        if (!call.record.argument && call.notebook() && work && work->place.notebook.get() == call.notebook())
            working.push_back(kernel.get());
    }
    return working;
}

// The kernels that it waits for go on with what others have asked. False when nothing has waited.
bool leaveQueues(Notebook& notebook)
{
    bool hasWaited = false;
    for (Cell& cell : notebook.cells)
        if (cell.queuedEvaluations > 0) {
            RemoveFromQueues(cell, false);
            hasWaited = true;
        }
    return hasWaited;
}

void interrupt(Kernel& kernel)
{
    if (ItemDialog* const asked = QuestionOf(kernel, DialogID::KernelInterrupt))
        return asked->select();
    kernel.interrupt.wantsInterrupt = true;
    RequestIdlePass();
}

// Where nothing is evaluated for the notebook its kernel is meant, whoever it works for.
template <void (*request)(Kernel&)>
bool ask(CommandCall& call)
{
    std::vector<Kernel*> working = kernelsAtWork(call);
    if (working.empty())
        if (Kernel* const usual = kernelOf(call, Launch::Never); usual && workOf(*usual))
            working.push_back(usual);
    for (Kernel* const kernel : working)
        request(*kernel);
    return !working.empty();
}

bool abort(CommandCall& call)
{
    const bool hasWaited = !call.record.argument && call.notebook() && leaveQueues(*call.notebook());
    return (hasWaited && kernelsAtWork(call).empty()) || ask<AbortEvaluation>(call);
}

// Also brings back what the user has given up while he waited for a kernel.
bool toggleUpdating(CommandCall&)
{
    const bool isOff = DynamicUpdatingSuspended() || !DynamicUpdatingOn(nullptr);
    SuspendDynamicUpdating(!isOff);
    if (isOff)
        SetGlobalDynamicUpdating(true);
    RequestIdlePass();
    return true;
}

ItemMark markOfUpdating(CommandCall const&)
{
    return DynamicUpdatingOn(nullptr) && !DynamicUpdatingSuspended() ? ItemMark::On : ItemMark::None;
}

// Whatever is dynamic in there is worked out again.
bool updateValues(CommandCall& call)
{
    Notebook* const notebook = call.notebook();
    if (!notebook)
        return false;
    RefreshDynamicValues(*notebook);
    return true;
}

struct EvaluatorList
{
    CommandOrOption list, command;
    OptionScope scope;
    bool withNone, withDefault;
    bool withoutPlainPrograms;
};
constexpr EvaluatorList EvaluatorLists[] = {
    {CommandOrOption::MenuListStartEvaluators, CommandOrOption::EvaluatorStart, OptionScope::Selection, false,
     false, false},
    {CommandOrOption::MenuListQuitEvaluators, CommandOrOption::EvaluatorQuit, OptionScope::Selection, false,
     false, false},
    {CommandOrOption::MenuListGlobalEvaluators, CommandOrOption::Evaluator, OptionScope::GlobalPreferences,
     true, false, false},
    {CommandOrOption::MenuListNotebookEvaluators, CommandOrOption::Evaluator, OptionScope::NotebookDefault,
     true, true, false},
    {CommandOrOption::MenuListCellEvaluators, CommandOrOption::Evaluator, OptionScope::SelectionCell, false,
     true, true},
};

bool isChosen(Notebook& notebook, OptionScope scope, std::string_view evaluator)
{
    const std::vector<CellStyle*> styles = StylesInScope(notebook, scope);
    return !styles.empty() && std::ranges::all_of(styles, [&](CellStyle const* style) {
        char const* const present = GetCellStyleString(style, StyleOption::Evaluator);
        return (present ? present : "None") == evaluator;
    });
}

// What runs can be quit, whoever had configured it: another notebook, or the user, who has removed it since.
std::vector<EvaluatorConfig> evaluatorsOf(EvaluatorList const& list, LivePlace const& place)
{
    std::vector<EvaluatorConfig> evaluators = EvaluatorsFor(place);
    if (list.command != CommandOrOption::EvaluatorQuit)
        return evaluators;
    for (auto const& kernel : Kernels())
        if (!IsParentKernel(*kernel) &&
            std::ranges::find(evaluators, kernel->name, &EvaluatorConfig::name) == evaluators.end())
            evaluators.push_back(kernel->config);
    return evaluators;
}

std::vector<MenuListItem> itemsOf(EvaluatorList const& list, DesktopWindow* window)
{
    Notebook* const notebook = window ? window->notebook() : nullptr;
    std::vector<MenuListItem> items;
    const auto add = [&](std::string_view title, ExprRef value) {
        CommandRecord record{list.command};
        record.scope = list.scope;
        record.argument = std::move(value);
        items.push_back({String(title), record});
        items.back().isMarked = notebook && list.command == CommandOrOption::Evaluator &&
                                isChosen(*notebook, list.scope, record.argument->text());
    };
    if (list.withDefault)
        add("Default", MakeSymbolExpr("Inherited"));
    if (list.withNone) {
        add("None", MakeSymbolExpr("None"));
        add("Automatic", MakeSymbolExpr("Automatic"));
    }
    if (!items.empty())
        items.push_back({});
    const LivePlace place = {notebook, notebook ? notebook->selection.anchorCell : nullptr};
    for (EvaluatorConfig const& config : evaluatorsOf(list, place)) {
        const bool isLeftOut = list.withoutPlainPrograms && !config.usesPackets;
        if (isLeftOut || config.menuListing == "None")
            continue;
        add(config.menuListing == "Automatic" ? config.name : config.menuListing,
            MakeStringExpr(config.name));
        items.back().isEnabled = list.command != CommandOrOption::EvaluatorQuit ||
                                 FindKernel(InternText(config.name), Launch::Never, place);
    }
    return items;
}

template <std::size_t index>
std::vector<MenuListItem> items(DesktopWindow* window)
{
    return itemsOf(EvaluatorLists[index], window);
}

constexpr MenuListHandler ListHandlers[] = {
    {EvaluatorLists[0].list, items<0>}, {EvaluatorLists[1].list, items<1>},
    {EvaluatorLists[2].list, items<2>}, {EvaluatorLists[3].list, items<3>},
    {EvaluatorLists[4].list, items<4>},
};

constexpr CommandHandler OtherHandlers[] = {
    {CommandOrOption::RemoveFromEvaluationQueue, removeFromQueue},
    {CommandOrOption::ToggleDynamicUpdating, toggleUpdating, nullptr, markOfUpdating},
    {CommandOrOption::UpdateDynamicValues, updateValues},
    {CommandOrOption::EvaluatorStart, startKernel},
    {CommandOrOption::EvaluatorQuit, quitKernel},
    {CommandOrOption::EvaluatorInterrupt, ask<interrupt>},
    {CommandOrOption::EvaluatorAbort, abort},
    {CommandOrOption::KernelExecute, execute<true>},
    {CommandOrOption::FrontEndExecute, execute<false>},
};

}

void InitEvaluationCommands()
{
    for (EvaluationCommand const& row : EvaluationCommands) {
        CommandHandler handler[] = {{row.command, evaluate}};
        if (row.command == CommandOrOption::Evaluate)
            handler->canRun = canEvaluateInPlace;
        AddCommandHandlers(handler);
    }
    AddCommandHandlers(OtherHandlers);
    AddMenuListHandlers(ListHandlers);
}
