// Which devices the option DisableControllers leaves to others. It is asked when a device is found.
#pragma once

#include "Platform/Devices/Controller.h"

// A product, a kind of device or a word for a type.
bool IsControllerNameEnabled(std::string_view name);
bool IsHIDUsageEnabled(HIDUsage usage);
bool IsControllerEnabled(Controller const& controller);
