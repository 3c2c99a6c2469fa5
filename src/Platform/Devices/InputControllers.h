// Gamepads, joysticks, wheels and their like.
#pragma once

#include "Platform/Devices/ControllerList.h"
#include "Platform/Devices/InputDevices.h"

class InputController final : public Controller
{
public:
    explicit InputController(std::unique_ptr<InputDevice> device);

    // Whether people steer with it; touchpads, tablets and keyboards have axes or buttons for something else.
    bool isController() const;
    bool isConnected() const { return device->isConnected(); }

    DeviceKind deviceKind() const override { return DeviceKind::InterfaceDevice; }
    ControllerType type() const override;
    std::string productName() const override;
    std::optional<DeviceIDs> deviceIDs() const override;
    std::optional<HIDUsage> usage() const override;
    int axisCount() const override { return int(axes.size()); }
    AxisKind axisKind(int axis) const override;
    double axisValue(int axis) const override;
    int hatCount() const override { return int(hats.size()); }
    int hatDirection(int hat) const override;
    int buttonCount() const override { return int(buttons.size() + lights.size()); }
    std::string buttonName(int button) const override;
    bool isPressed(int button) const override;
    bool setButton(int button, bool isOn) override;

private:
    bool hasKeyIn(unsigned first, unsigned last) const;

    std::unique_ptr<InputDevice> const device;
    // Their codes; a hat has that of its first axis. The lights follow the buttons.
    std::vector<unsigned> axes, hats, buttons, lights;
};

class InputControllerList final : public ControllerList
{
public:
    explicit InputControllerList(std::unique_ptr<InputDevices> devices);

    int controllerCount() const override { return int(controllers.size()); }
    Controller& controller(int index) const override { return *controllers[std::size_t(index)].controller; }

private:
    void update();
    void addNew(std::string const& name);

    struct Entry
    {
        std::string name;
        std::unique_ptr<InputController> controller;
    };
    std::vector<Entry> controllers;
    std::vector<std::string> others; // are no controllers
    std::unique_ptr<InputDevices> const devices;
};
