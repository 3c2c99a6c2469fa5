#include "Kernels/UserInterrupt.h"

#include "Foundation/Errors/ErrorRecords.h"
#include "Platform/EventUtilities.h"
#include "Synaptor/Synaptor.h"

#include <chrono>
#include <utility>

namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::milliseconds PollInterval(200);

int uninterruptedScopes = 0;
bool isInterruptPending = false;
Clock::time_point lastPoll;
void (*quitRequest)() = nullptr;

}

bool IsUserInterrupting()
{
    if (uninterruptedScopes > 0)
        return false;
    if (std::exchange(isInterruptPending, false)) {
        DiscardQueuedKeys();
        return true;
    }
    if (Clock::now() - lastPoll < PollInterval)
        return false;
    lastPoll = Clock::now();
    return IsStartupComplete() && CommandPeriodPending();
}

void ClearUserInterrupt()
{
    isInterruptPending = false;
}

UninterruptedScope::UninterruptedScope()
{
    ++uninterruptedScopes;
}

UninterruptedScope::~UninterruptedScope()
{
    --uninterruptedScopes;
}

void ReceiveKernelMessage(SYLink*, int code, int)
{
    if (code == SYMessageInterrupt)
        isInterruptPending = true;
    else if (code == SYMessageTerminate)
        QuitForKernel();
}

void QuitForKernel()
{
    if (quitRequest)
        quitRequest();
}

void SetQuitRequest(void (*request)())
{
    quitRequest = request;
}
