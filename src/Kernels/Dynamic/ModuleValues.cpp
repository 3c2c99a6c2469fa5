#include "Kernels/Dynamic/ModuleValues.h"

#include "Cells/EditCell.h"
#include "Controls/DynamicModuleBox.h"
#include "Foundation/NoLoopScope.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Kernels/Dynamic/NumberedObjects.h"
#include "Kernels/Kernel.h"
#include "Kernels/Packets/ObjectReferences.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookVariables.h"
#include "Options/FrontEndValues.h"

#include <algorithm>

namespace {

bool belongsTo(DynamicModuleBox& module, Notebook& notebook)
{
    NumberedObject const* const object = FindNumberedObject(ObjectNumberOf(module));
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
    NumberedObject const* const object = FindNumberedObject(ObjectNumberOf(*module));
    if (Cell* const cell = object ? object->cell() : nullptr)
        CellChanged(*cell, CellChange::Values);
    return true;
}

}

void RegisterModuleValues()
{
    RegisterFrontEndValue("FEPrivate`ParentDynamicModule", [](ExprObject const*, EvaluationData& data) {
        EvaluationContext const* const place = data.context;
        DynamicModuleBox* const module =
            place && place->box() ? InnermostModuleAround(place->box()) : nullptr;
        return ObjectReference(module ? NumberedObjectAt(place->place().at(*module)) : nullptr);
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
