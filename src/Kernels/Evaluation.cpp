#include "Kernels/Evaluation.h"

#include "Boxes/EvaluationServices.h"
#include "Foundation/Everlasting.h"
#include "Kernels/Conversions/ConversionPackets.h"
#include "Kernels/Conversions/Converters.h"
#include "Kernels/Debugger/Debugger.h"
#include "Kernels/Debugger/DebuggerCommands.h"
#include "Kernels/Debugger/DebuggerPackets.h"
#include "Kernels/Debugger/DebuggerWindows.h"
#include "Kernels/Dynamic/AutoUpdates.h"
#include "Kernels/Dynamic/DynamicPackets.h"
#include "Kernels/Dynamic/EventHandlers.h"
#include "Kernels/Dynamic/EventValues.h"
#include "Kernels/Dynamic/KeptExpressions.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Kernels/Dynamic/ModuleValues.h"
#include "Kernels/Dynamic/NumberedObjects.h"
#include "Kernels/Dynamic/OptionObjects.h"
#include "Kernels/Dynamic/RunAction.h"
#include "Kernels/Dynamic/ShownValues.h"
#include "Kernels/Dynamic/Trust.h"
#include "Kernels/EvaluationCommands.h"
#include "Kernels/Kernel.h"
#include "Kernels/KernelService.h"
#include "Kernels/Output/MessagesWindow.h"
#include "Kernels/Output/OutputPackets.h"
#include "Kernels/Packets/EvaluatorPackets.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/ObjectReferences.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Packets/PointQuestions.h"
#include "Kernels/Packets/Subsessions.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Kernels/Queue/InitializationCells.h"
#include "Kernels/Symbols/SymbolLookup.h"
#include "Kernels/Symbols/SymbolPackets.h"
#include "Options/GlobalStyles.h"
#include "Resources/InitFiles.h"

#include <algorithm>

namespace {

class KernelServices final : public EvaluationServices
{
    Kernel* kernelForCell(Cell const& cell) const override
    {
        return KernelForPlace({cell.notebook(), const_cast<Cell&>(cell)}, Launch::Never);
    }
    int kernelNumberAt(EvaluationContext const& context) const override
    {
        Kernel const* const kernel = KernelForPlace({context.notebook(), context.cell()}, Launch::Never);
        return kernel ? kernel->number : 0;
    }
    void evaluateLater(int kernel, ExprObject const* expression) const override
    {
        const auto found =
            std::ranges::find(Kernels(), kernel, [](auto const& each) { return each->number; });
        if (found == Kernels().end())
            return;
        auto task = std::make_unique<KernelTask>();
        task->content = ExprRef(expression);
        task->isUsersAct = false;
        QueueTask(**found, std::move(task));
    }
    void keepValues(Notebook& notebook) const override
    {
        const LiveRef<Notebook> open = notebook;
        KeepModuleValues(notebook);
        if (open)
            KeepShownValues(notebook);
    }
    void notebookClosed(Notebook const& notebook) const override { ForgetNumberedObjectsOf(notebook); }

    FunctionInfo const* functionInfo(EvaluationContext const& context, std::string_view name,
                                     bool* isShadowed) const override
    {
        return FindSymbolInfo(context, name, isShadowed);
    }
    bool hasSymbols(EvaluationContext const& context) const override { return IsAnySymbolKnown(context); }

    int objectNumber(Place const& place) const override
    {
        if (const int known = ObjectNumberOf(*place.box))
            return known;
        NumberedObject const* const object = NumberedObjectAt(place);
        return object ? object->number : 0;
    }
    // Numbers can be guessed, and what a control sets in another notebook is evaluated there.
    Box* referredBox(ExprObject const* reference) const override
    {
        NumberedObject const* const object = FindReferredObject(reference);
        Notebook const* const asked = object ? object->notebook() : nullptr;
        Notebook const* const asking = Place::current().notebook;
        const bool isInReach =
            asking && asked && (asking == asked || (IsTrusted(*asking) && IsTrusted(*asked)));
        return isInReach ? object->box : nullptr;
    }
    void forgetBox(Box& box) const override
    {
        const int object = ObjectNumberOf(box);
        RemoveAutoUpdateRequestsFor(object);
        ForgetDebuggedBox(object);
        ForgetNumberedObject(object);
    }
    void addUpdateRequest(EvaluationContext const& context, AutoUpdateTime const& time) const override
    {
        if (NumberedObject const* const object = NumberedObjectAt(context.place()))
            AddTimedAutoUpdate({object->number, context.valueNumber}, time.seconds, time.coalesces);
    }
    DebuggerState debuggerState(Place const& place) const override
    {
        if (!place.cell || !IsDebuggerEnabled())
            return {};
        return DebuggerStateOf(kernelForCell(*place.cell), ObjectNumberOf(*place.box), place.cell->style());
    }

    bool offerEvent(Notebook& notebook, Cell* cell, DesktopEvent const& event) const override
    {
        return OfferEvent(notebook, cell, event);
    }
    bool offerCommand(Notebook& notebook, CommandRecord const& record) const override
    {
        return OfferCommand(notebook, record);
    }
    bool offerClosing(Notebook& notebook) const override
    {
        NoteDebuggerWindowClosing(notebook);
        return OfferClosing(notebook);
    }

    bool isCopy(Notebook const* notebook) const override { return notebook && notebook->isCopy; }
    bool hasRunningEvaluation(Notebook const& notebook) const override { return HasEvaluation(notebook); }
    bool convertCell(Cell& cell, std::string_view form) const override { return QueueConversion(cell, form); }
    bool awaitConversion(Cell& cell, std::string_view form) const override
    {
        const LiveRef<Cell> converted(cell);
        const LiveRef<Notebook> notebook(cell.notebook());
        if (!QueueConversion(cell, form) || !converted)
            return false;
        const auto isDone = [&] {
            return !converted || converted->queuedEvaluations + converted->runningEvaluations == 0;
        };
        const KernelRef kernel = kernelForCell(*converted);
        return kernel && WaitVisibly(kernel, notebook, isDone) == WaitResult::Done && converted;
    }
    void notebookOpened(Notebook& notebook) const override
    {
        InitializeOpenedNotebook(notebook);
        KeepNotebookEvaluated(notebook);
    }
    void requestValue(EvaluationContext const& context, ExprObject const* expression) const override
    {
        KeepEvaluated(context, expression);
    }
    void runAction(EvaluationContext const& context, ExprObject const* call, CodeAuthor author,
                   ActionMethod const& method) const override
    {
        RunAction(context, call, author, method);
    }
    bool isTrusted(Notebook const& notebook) const override { return IsTrusted(notebook); }
    void whenTrusted(EvaluationContext const& context, ExprObject const* code,
                     std::function<void()> act) const override
    {
        WhenTrusted(context, {ExprRef(code)}, std::move(act));
    }
    bool awaitValues(Cell& cell) const override { return AnswerQuestionsOf(cell); }
    ExprRef evaluateAndWait(EvaluationContext const& context, ExprObject const* expression,
                            CodeAuthor author) const override
    {
        EvaluationContext asking({context.notebook(), context.cell()});
        if (author == CodeAuthor::Document && !MayRun(asking, expression))
            return nullptr;
        const LivePlace place = context.place();
        const KernelRef kernel = KernelForPlace(place, Launch::IfNeeded);
        return AwaitStart(kernel, place) ? EvaluateAtOnce(kernel, place, expression) : nullptr;
    }

    void dequeueCell(Cell& cell) const override { RemoveFromQueues(cell, false); }

    // What the cell's evaluation brings no longer belongs to what stands in it.
    void cellChanged(Cell& cell) const override
    {
        for (KernelTask* const task : TasksOfCell(cell))
            task->labelsCell = false;
    }
};

}

void InitEvaluation()
{
    static Everlasting<KernelServices> kernelServices;
    SetEvaluationServices(&*kernelServices);
    InitAutoUpdates();
    ConnectMessagesWindow();
    InitOutputPackets();
    InitSymbolPackets();
    InitSubsessionPackets();
    InitParallelLinks();
    InitEvaluatorPackets();
    InitFrontEndPackets();
    InitNotebookPackets();
    InitContentPackets();
    InitSelectionPackets();
    InitFindPackets();
    InitOptionPackets();
    InitObjectPackets();
    InitInformationPackets();
    InitUserPackets();
    InitLayoutPackets();
    InitSelectionActions();
    InitSimulatedInput();
    InitPointQuestions();
    InitFilePackets();
    InitSpellingPackets();
    InitConversionPackets();
    InitConverters();
    InitInstallPackets();
    InitSettingPackets();
    InitSoundPackets();
    InitDiagnosticPackets();
    InitDynamicPackets();
    static Everlasting<KernelValues> kernelValues;
    SetFrontEndServices(&*kernelValues);
    SetInitExpressionEvaluator([](ExprObject const* request) { ServeOwnPacket({}, {}, request); });
    InitEvaluationCommands();
    InitDebuggerPackets();
    InitDebuggerCommands();
    RegisterEventValues();
    RegisterModuleValues();
    InitEventHandlers();
    ConnectOptionObjects();
}
