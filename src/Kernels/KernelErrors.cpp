#include "Kernels/KernelErrors.h"

#include "Foundation/Errors/Messages.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/String.h"
#include "Foundation/System/Processes.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/KernelService.h"
#include "Resources/TextResources.h"
#include "Synaptor/Programs.h"

#include <cerrno>
#include <cstring>
#include <unistd.h>

namespace {

constexpr int FirstExplanation = 618; // and the code of the link error

std::string explanationOf(int error)
{
    return error > 0 && error < SYErrorFirstOfCallers
               ? String(GetTextResourceString(TextResource(FirstExplanation + error))).toUTF8()
               : std::string();
}

// What it has said itself, below a message.
std::string lastWordsOf(Kernel const& kernel)
{
    const int program = kernel.process > 0 ? kernel.process : SYLinkProgram(kernel.links.main.get());
    std::string words = program > 0 ? LastErrorOutput(program) : std::string();
    while (words.ends_with('\n'))
        words.pop_back();
    return words.empty() ? words : "\n\n" + words;
}

// What was started, for who looks for the mistake in it.
std::string programOf(Kernel const& kernel)
{
    EvaluatorConfig const& config = kernel.config;
    return (config.isLocal ? "" : config.host + ':') + config.executable + lastWordsOf(kernel);
}

// Of a program that the system did not start.
std::string reasonFor(std::string const& program)
{
    return ": " + (AskDisk(program, [program] { return access(program.c_str(), X_OK) == 0; })
                       ? String(GetTextResourceString(TextResource::fileIsNoProgram)).toUTF8()
                       : std::string(std::strerror(errno)));
}

// First, since a message may run a loop that serves kernels.
template <class... Arguments>
bool closeAndReport(KernelRef kernel, MessageNumber number, Arguments const&... arguments)
{
    QuitKernel(kernel, false);
    ReportError(number, arguments...);
    return false;
}

}

bool CheckKernelLink(KernelRef kernel)
{
    SYLink* const link = kernel->links.main.get();
    SYReady(link);
    const int error = SYError(link);
    const std::string name = String(kernel->name).toUTF8();
    const auto reportNoKernel = [&] {
        return closeAndReport(kernel, TextResource::kernelNeverConnected, name, programOf(*kernel));
    };
    switch (error) {
    case SYErrorNone:
        return true;
    case SYErrorConnecting:
        if (kernel->process <= 0 || IsProcessAlive(kernel->process))
            return true;
        return closeAndReport(kernel, TextResource::kernelLaunchFailed, name, programOf(*kernel));
    case SYErrorClosed: // of its own accord
        if (TakesInputsAlong(*kernel))
            return closeAndReport(kernel, TextResource::kernelLinkDied, name, "");
        QuitKernel(kernel, false);
        return false;
    case SYErrorDead:
        return kernel->links.isConnected
                   ? closeAndReport(kernel, TextResource::kernelLinkDied, name, lastWordsOf(*kernel))
                   : reportNoKernel();
    case SYErrorDamaged:
        if (!kernel->links.isConnected)
            return reportNoKernel();
        break;
    default:
        break;
    }
    if (SYClearError(link)) {
        SYNewPacket(link);
        ReportError(TextResource::linkErrorRecovered, name, explanationOf(error));
        return true;
    }
    return closeAndReport(kernel, TextResource::linkErrorNotCleared, name, explanationOf(error));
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

void ReportSlowStart(Kernel const& kernel)
{
    const TextResource missing = !kernel.links.isConnected ? TextResource::kernelNotConnected
                                 : kernel.promptPlace == PromptPlace::None
                                     ? TextResource::kernelWithoutPrompt
                                     : TextResource::kernelWithoutAnswer;
    ReportError(TextResource::kernelStartsSlowly, String(kernel.name).toUTF8(),
                String(GetTextResourceString(missing)).toUTF8(), programOf(kernel));
}

void ReportChangedProgram(Kernel& kernel)
{
    std::string program = ProgramToStart(kernel.name);
    if (program.empty() || program == kernel.startedProgram)
        return;
    kernel.startedProgram = std::move(program);
    ReportError(TextResource::kernelProgramChanged, String(kernel.name).toUTF8());
}

void ReportNotConfigured(char const* name)
{
    ReportError(TextResource::evaluatorNotConfigured, String(name).toUTF8());
}

void ReportOpenError(EvaluatorConfig const& config, int error)
{
    std::string explanation = explanationOf(error);
    if (error == SYErrorLaunch)
        explanation += ' ' + config.executable + reasonFor(config.executable);
    ReportError(TextResource::linkErrorUnrecoverable, String(config.name).toUTF8(), explanation);
}
