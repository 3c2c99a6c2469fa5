#include "Platform/Devices/ControllerList.h"

#include "Foundation/Everlasting.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Platform/Devices/ControllerFilter.h"
#include "Platform/Devices/HapticController.h"
#include "Platform/Devices/InputControllers.h"

namespace {

std::unique_ptr<ControllerSet>& currentSet()
{
    static Everlasting<std::unique_ptr<ControllerSet>> only;
    return *only;
}

}

int* ConnectedControllersTrigger()
{
    static int trigger = 0;
    return &trigger;
}

ControllerSet& ControllerSet::shared()
{
    std::unique_ptr<ControllerSet>& set = currentSet();
    if (!set) {
        set = std::make_unique<ControllerSet>();
        if (IsControllerNameEnabled(DeviceKindName(DeviceKind::InterfaceDevice)))
            set->add(std::make_unique<InputControllerList>(MakeMachineInputDevices()));
        if (IsControllerNameEnabled(DeviceKindName(DeviceKind::HapticArm)))
            set->add(FindHapticControllers());
    }
    return *set;
}

void ControllerSet::close()
{
    currentSet().reset();
}

void ControllerSet::add(std::unique_ptr<ControllerList> list)
{
    if (!list)
        return;
    lists.push_back(std::move(list));
    GetOptionTriggers().fire(ConnectedControllersTrigger());
}

int ControllerSet::count() const
{
    int count = 0;
    for (auto const& list : lists)
        count += list->controllerCount();
    return count;
}

Controller* ControllerSet::controller(int index) const
{
    for (auto const& list : lists) {
        if (index >= 0 && index < list->controllerCount())
            return &list->controller(index);
        index -= list->controllerCount();
    }
    return nullptr;
}
