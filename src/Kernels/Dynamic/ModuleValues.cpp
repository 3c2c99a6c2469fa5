#include "Kernels/Dynamic/ModuleValues.h"

#include "Cells/EditCell.h"
#include "Controls/DynamicModuleBox.h"
#include "Foundation/Everlasting.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/System/MainLoop.h"
#include "Kernels/Dynamic/FrontEndObjects.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Kernels/Kernel.h"
#include "Kernels/Packets/ObjectReferences.h"
#include "Notebook/ChangeTime.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookVariables.h"
#include "Options/Dynamic/DynamicState.h"
#include "Options/FrontEndValues.h"
#include "Platform/EventLoop.h"

#include <algorithm>
#include <chrono>

namespace {

bool belongsTo(DynamicModuleBox& module, Notebook& notebook)
{
    FEObj const* const object = FEObjFromNumber(FEObjNumberOf(module));
    return object ? object->notebook() == &notebook : &module == notebook.variables().module();
}

// While the kernel is asked, modules may come and go.
std::vector<int> modulesOf(Notebook& notebook)
{
    std::vector<int> numbers;
    for (DynamicModuleBox* const module : ModulesInKernels())
        if (belongsTo(*module, notebook))
            numbers.push_back(module->number());
    return numbers;
}

DynamicModuleBox* moduleWith(int number)
{
    auto const& modules = ModulesInKernels();
    const auto found = std::ranges::find(modules, number, &DynamicModuleBox::number);
    return found == modules.end() ? nullptr : *found;
}

// False when the kernel was asked and did not answer.
bool keepValues(int number, KernelRef kernel, LivePlace const& place)
{
    DynamicModuleBox const* const asked = moduleWith(number);
    const ExprRef question = asked ? asked->questionForSaving(kernel->number) : nullptr;
    const ExprRef answer = question ? EvaluateAtOnce(kernel, place, question) : nullptr;
    DynamicModuleBox* const module = answer ? moduleWith(number) : nullptr;
    if (!module || !module->keepValues(answer))
        return !question || answer;
    FEObj const* const object = FEObjFromNumber(FEObjNumberOf(*module));
    if (cellRecord* const cell = object ? object->cell() : nullptr)
        CellChanged(*cell, CellChange::Values);
    return true;
}

// What a button in a module has asked the kernel for, and it does now. Null for none.
KernelTask const* actInModule(Kernel& kernel)
{
    KernelTask const* const task = kernel.currentTask();
    FEObj const* const object =
        task && task->isStarted && task->isInTurn ? FEObjFromNumber(task->object) : nullptr;
    if (!object || !object->notebook())
        return nullptr;
    const PlaceScope place({object->notebook(), object->cell()});
    return IsInsideDynamicModule(object->box) ? task : nullptr;
}

// False when the kernel was asked and did not answer.
bool followAct(KernelRef kernel, KernelTask const& act)
{
    FEObj const* const object = FEObjFromNumber(act.object);
    const LivePlace live(object->notebook(), object->cell());
    const int chosenValues = act.chosenValues;
    std::vector<int> numbers;
    {
        const PlaceScope place(live);
        for (DynamicModuleBox const* module = IsInsideDynamicModule(object->box); module;
             module = module->moduleAround())
            numbers.push_back(module->number());
    }
    for (const int number : numbers) {
        DynamicModuleBox* const asked = moduleWith(number);
        const ExprRef question = asked && kernel ? asked->questionDuringAct(kernel->number) : nullptr;
        const ExprRef answer = question ? EvaluateAtOnce(kernel, live, question) : nullptr;
        if (question && !answer)
            return false;
        DynamicModuleBox* const module = answer && live.notebook ? moduleWith(number) : nullptr;
        const PlaceScope place(live);
        if (module && module->takeValuesOfAct(answer))
            NoteLateValue(*live.notebook, chosenValues);
    }
    return true;
}

}

void FollowActsInModules()
{
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::milliseconds interval(200);
    static Everlasting<std::unique_ptr<MainLoop::Timer>> timer;
    static Clock::time_point next;
    static int lastTask = 0, silentTask = 0;
    if (NoLoopScope::isOpen() || !DynamicUpdatingOn(nullptr))
        return;
    for (auto const& each : Kernels()) {
        KernelTask const* const task = each->links.preemptive ? actInModule(*each) : nullptr;
        if (!task || task->serial == silentTask)
            continue;
        const int serial = task->serial;
        const Clock::time_point now = Clock::now();
        const bool isNew = std::exchange(lastTask, serial) != serial, isDue = !isNew && now >= next;
        if (isNew || isDue)
            next = now + interval;
        if (!*timer)
            *timer = GetMainLoop()->makeTimer(PostTickleEvent);
        (*timer)->start(std::chrono::duration<double>(next - now).count(), false);
        if (isDue && !followAct(*each, *task))
            silentTask = serial;
        // The user does not wait for a kernel far away most of the time.
        constexpr int leastPause = 10;
        next = std::max(next, Clock::now() + leastPause * (Clock::now() - now));
        return;
    }
}

void RegisterModuleValues()
{
    RegisterFrontEndValue("FEPrivate`ParentDynamicModule",
                          [](ExprObject const*, FullFormEvaluationData& data) {
                              EvaluationContext const* const place = data.context;
                              DynamicModuleBox* const module =
                                  place && place->box() ? IsInsideDynamicModule(place->box()) : nullptr;
                              return ObjectReference(module ? GetFEObj(place->place().at(*module)) : nullptr);
                          });
}

void KeepModuleValues(Notebook& notebook)
{
    const LiveRef<Notebook> open = notebook;
    if (NoLoopScope::isOpen())
        return;
    std::vector<KernelRef> running;
    for (auto const& kernel : Kernels())
        running.emplace_back(kernel.get());
    for (const int module : modulesOf(notebook))
        std::erase_if(running, [&](KernelRef const& kernel) {
            return kernel && open && !keepValues(module, kernel, {open, nullptr});
        });
}
