#include "Platform/Devices/HapticKit.h"

#include <dlfcn.h>

namespace {

template <class Function>
bool find(void* library, char const* name, Function& function)
{
    function = reinterpret_cast<Function>(dlsym(library, name));
    return function != nullptr;
}

}

std::unique_ptr<HapticKit> LoadHapticKit(std::string const& path)
{
    void* const library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!library)
        return nullptr;
    auto kit = std::make_unique<HapticKit>();
    const bool isWhole =
        find(library, "hdInitDevice", kit->initDevice) &&
        find(library, "hdDisableDevice", kit->disableDevice) && find(library, "hdGetError", kit->getError) &&
        find(library, "hdEnable", kit->enable) && find(library, "hdBeginFrame", kit->beginFrame) &&
        find(library, "hdEndFrame", kit->endFrame) && find(library, "hdGetBooleanv", kit->getBooleans) &&
        find(library, "hdGetIntegerv", kit->getIntegers) && find(library, "hdGetDoublev", kit->getDoubles) &&
        find(library, "hdSetDoublev", kit->setDoubles) && find(library, "hdGetString", kit->getString) &&
        find(library, "hdScheduleAsynchronous", kit->scheduleAsynchronous) &&
        find(library, "hdScheduleSynchronous", kit->scheduleSynchronous) &&
        find(library, "hdUnschedule", kit->unschedule) &&
        find(library, "hdStartScheduler", kit->startScheduler) &&
        find(library, "hdStopScheduler", kit->stopScheduler);
    if (isWhole)
        return kit;
    dlclose(library);
    return nullptr;
}
