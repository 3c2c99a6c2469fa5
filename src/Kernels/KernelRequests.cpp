#include "Kernels/KernelRequests.h"

#include "Platform/UserInterrupt.h"
#include "Synaptor/Synaptor.h"

namespace {

void (*quitRequest)() = nullptr;

}

void ReceiveKernelMessage(SYLink*, int code, int)
{
    if (code == SYMessageInterrupt)
        RequestUserInterrupt();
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
