#include "Kernels/Launch/LaunchKernel.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/ShellState.h"
#include "Kernels/Kernel.h"
#include "Kernels/Queue/EvaluationQueue.h"

#include <filesystem>

namespace {

std::string executablePath(EvaluatorConfig const& config)
{
    const std::filesystem::path own = GetStartupDirectories().executable;
    return (own.parent_path() / config.executable).string();
}

}

Kernel* LaunchKernel(char const* name, TaskPlace const&)
{
    Kernel& kernel = AddKernel(name);
    int error = 0;
    kernel.links.main.link =
        OpenKernelLink({"-linkmode", "launch", "-linkname", executablePath(kernel.config)}, error);
    if (!kernel.links.main || !WatchKernelLink(kernel.links.main)) {
        RemoveKernel(kernel);
        ReportError(MessageNumber(722), name);
        return nullptr;
    }
    // It ends with the kernel's first prompt.
    auto first = std::make_unique<KernelTask>();
    first->kind = TaskKind::Request;
    first->isUsersAct = false;
    QueueTask(kernel, std::move(first));
    QueueCommand(kernel, ParseStringToExpr("System`$InterfaceEnvironment = \"Linux\""));
    return &kernel;
}
