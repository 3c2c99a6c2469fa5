#include "Kernels/Queue/SentSettings.h"

bool QueueChangedSetting(Kernel&, KernelTask&)
{
    return false;
}
