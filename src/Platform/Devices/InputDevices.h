// The devices of the machine's input system: what the files in /dev/input give, or a test.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

struct libevdev;

class InputDevice
{
public:
    virtual ~InputDevice() = default;

    // What the device has, and the present values.
    virtual libevdev& description() const = 0;
    virtual bool setLight(unsigned code, bool isOn) = 0;
    // Another device may stand under its name when it has gone.
    virtual bool isConnected() const = 0;
    // The device has reported new values.
    std::function<void()> changed;
};

class InputDevices
{
public:
    virtual ~InputDevices() = default;

    virtual std::vector<std::string> names() const = 0;
    // Null for one that the user may not open, or not yet.
    virtual std::unique_ptr<InputDevice> open(std::string const& name) = 0;
    // Devices have come or gone, or may be opened now.
    std::function<void()> changed;
};

std::unique_ptr<InputDevices> MakeMachineInputDevices();
