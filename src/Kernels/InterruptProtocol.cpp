#include "Kernels/InterruptProtocol.h"

#include "Kernels/Kernel.h"

namespace {

void sendMessage(Kernel& kernel, SYMessageCode message)
{
    SYPutMessage(kernel.links.main.get(), message);
    SYFlush(kernel.links.main.get());
}

}

bool ServeInterrupts(Kernel& kernel)
{
    InterruptProtocol& asked = kernel.interrupt;
    if (asked.wantsAbort && kernel.isEvaluating()) {
        asked.wantsAbort = false;
        sendMessage(kernel, SYMessageAbort);
    }
    return true;
}
