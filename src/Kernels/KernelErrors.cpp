#include "Kernels/KernelErrors.h"

#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/System/Processes.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/KernelService.h"
#include "Platform/Dialogs/MacAlert.h"
#include "Resources/TextResources.h"

#include <cerrno>
#include <cstring>
#include <unistd.h>

namespace {

constexpr int FirstExplanation = 618; // and the code of the link error

std::string explanationOf(int error)
{
    return error > 0 && error < SYErrorFirstOfCallers
               ? GetTextResourceString(TextResource(FirstExplanation + error))
               : std::string();
}

// What was started, for who looks for the mistake in it.
std::string programOf(EvaluatorConfig const& config)
{
    return config.isLocal ? config.executable : FillShellCommand(config.loginScript, config.scriptValues());
}

// Of a program that the system did not start.
std::string reasonFor(std::string const& program)
{
    return access(program.c_str(), X_OK) == 0 ? std::string() : std::string(": ") + std::strerror(errno);
}

// A kernel of another machine does not come between the user and his work.
template <class... Arguments>
void report(EvaluatorConfig const& config, MessageNumber number, Arguments const&... arguments)
{
    if (config.isLocal)
        ReportError(number, arguments...);
    else
        ReportConsoleError(FormatAlertText(TextResource(int(number)), {}), number);
}

bool close(KernelRef kernel)
{
    QuitKernel(kernel, false);
    return false;
}

}

bool CheckKernelLink(KernelRef kernel)
{
    SYLink* const link = kernel->links.main.get();
    SYReady(link);
    const int error = SYError(link);
    const EvaluatorConfig config = kernel->config;
    const std::string name = kernel->name;
    switch (error) {
    case SYErrorNone:
        return true;
    case SYErrorConnecting:
        if (kernel->process <= 0 || FEIsProcessAlive(kernel->process))
            return true;
        close(kernel);
        ReportError(TextResource::kernelLaunchFailed, name, programOf(config));
        return false;
    case SYErrorClosed:
        return close(kernel);
    case SYErrorDead: {
        const bool wasConnected = kernel->links.isConnected;
        close(kernel);
        if (wasConnected)
            report(config, TextResource::kernelLinkDied, name);
        else
            report(config, TextResource::kernelNeverConnected, name, programOf(config));
        return false;
    }
    default:
        break;
    }
    if (SYClearError(link)) {
        SYNewPacket(link);
        report(config, TextResource::linkErrorRecovered, name, explanationOf(error));
        return true;
    }
    close(kernel);
    report(config, TextResource::linkErrorNotCleared, name, explanationOf(error));
    return false;
}

bool SkipUnreadablePacket(KernelRef kernel, SYLink* link)
{
    if (link == kernel->links.main.get())
        return CheckKernelLink(kernel);
    if (SYClearError(link) && SYNewPacket(link))
        return true;
    for (KernelLink* const side : {&kernel->links.service, &kernel->links.preemptive})
        if (side->get() == link)
            side->close();
    return true;
}

void ReportOpenError(EvaluatorConfig const& config, int error)
{
    std::string explanation = explanationOf(error);
    if (error == SYErrorLaunch)
        explanation += ' ' + config.executable + reasonFor(config.executable);
    report(config, TextResource::linkErrorUnrecoverable, config.name, explanation);
}
