#include "Kernels/Kernel.h"

#include "Cells/CellStyles.h"
#include "Foundation/Everlasting.h"
#include "Foundation/InternedStrings.h"
#include "Kernels/Debugger/DebuggerWindows.h"
#include "Kernels/Launch/LaunchKernel.h"
#include "Kernels/Queue/InitializationCells.h"
#include "Notebook/AttachedWindows.h"
#include "Notebook/Notebook.h"
#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <string_view>
#include <vector>

namespace {

using KernelList = std::vector<std::unique_ptr<Kernel>>;

int lastNumber = 0, ownNumber = -1;

KernelList& kernels()
{
    static Everlasting<KernelList> only;
    return *only;
}

}

Kernel::Kernel(char const* name) : number(++lastNumber), name(name)
{
    root.isLevel = true;
    root.isUsersAct = false;
}

Kernel::~Kernel() = default;

Notebook& Kernel::notebook()
{
    if (!ownNotebook)
        ownNotebook = LiveOwner<Notebook>::make();
    return *ownNotebook;
}

KernelTask& Kernel::level()
{
    KernelTask* level = &root;
    while (!level->queue.empty() && level->queue.front()->isLevel)
        level = level->queue.front().get();
    return *level;
}

KernelTask* Kernel::currentTask()
{
    KernelTask const& open = level();
    return open.queue.empty() ? nullptr : open.queue.front().get();
}

bool Kernel::isEvaluating()
{
    KernelTask const* const task = currentTask();
    return task && task->isStarted;
}

Kernel& KernelWithoutLink()
{
    struct OwnKernel
    {
        Kernel kernel{InternText("$LocalLink")};
    };
    static Everlasting<OwnKernel> only;
    Kernel& own = only->kernel;
    ownNumber = own.number;
    return own;
}

Kernel* KernelRef::get() const
{
    if (number == ownNumber)
        return &KernelWithoutLink();
    auto const found = std::ranges::find(kernels(), number, &Kernel::number);
    return found == kernels().end() ? nullptr : found->get();
}

std::span<std::unique_ptr<Kernel> const> Kernels()
{
    return kernels();
}

Kernel& AddKernel(char const* name)
{
    return *kernels().emplace_back(std::make_unique<Kernel>(name));
}

void RenameKernels(std::function<char const*(char const*)> const& nameNow)
{
    RenameInitialization(nameNow);
    for (auto const& kernel : kernels())
        kernel->config.name = kernel->name = nameNow(kernel->name);
}

void RemoveKernel(Kernel& kernel)
{
    ResetDebugger(kernel);
    ForgetInitialization(kernel.name);
    auto const found = std::ranges::find(kernels(), kernel.number, &Kernel::number);
    const std::unique_ptr<Kernel> removed = std::move(*found);
    kernels().erase(found);
    CloseDebuggerWindows(*removed); // those of the others may open anew
    RemoveAttachedWindowsOfKernel(removed->number);
}

Kernel* FindKernel(char const* name, Launch launch, LivePlace const& asker)
{
    if (std::string_view(name) == "None")
        return nullptr;
    auto const found = std::ranges::find(kernels(), name, &Kernel::name);
    if (found != kernels().end())
        return found->get();
    return launch == Launch::IfNeeded ? LaunchKernel(name, asker) : nullptr;
}

namespace {

bool isKnown(char const* name, LivePlace const& place)
{
    return FindKernel(name, Launch::Never) || IsConfigured(name, place);
}

}

char const* EvaluatorAt(LivePlace const& place)
{
    char const* const ofNotebook =
        EvaluatorOf(place.notebook ? place.notebook->style() : GetGlobalCellStyle());
    if (!place.cell)
        return ofNotebook;
    char const* const own = EvaluatorOf(place.cell->style());
    const bool isLeftAlone =
        own != ofNotebook && place.cell->isOn(StyleOption::GeneratedCell) && !isKnown(own, place);
    return isLeftAlone ? ofNotebook : own;
}

Kernel* KernelForPlace(LivePlace const& place, Launch launch)
{
    return FindKernel(EvaluatorAt(place), launch, place);
}
