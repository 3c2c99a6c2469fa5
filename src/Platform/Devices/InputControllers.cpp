#include "Platform/Devices/InputControllers.h"

#include "Options/Dynamic/OptionTriggers.h"
#include "Platform/Devices/ControllerFilter.h"

#include <algorithm>
#include <libevdev/libevdev.h>

namespace {

constexpr int GenericDesktop = 0x01, Lights = 0x08;

// What each light of the input system is for, by its code.
constexpr int LightUsages[] = {0x01, 0x02, 0x03, 0x04, 0x05, 0x27, 0x4C, 0x09, 0x4B, 0x19, 0x4D};

// Steps around a hat switch, by its two axes from -1 to 1.
constexpr int Directions[3][3] = {{7, 0, 1}, {6, -1, 2}, {5, 4, 3}};

bool isHatAxis(unsigned code)
{
    return code >= ABS_HAT0X && code <= ABS_HAT3Y;
}

int signOf(int value)
{
    return (value > 0) - (value < 0);
}

}

InputController::InputController(std::unique_ptr<InputDevice> opened) : device(std::move(opened))
{
    libevdev& description = device->description();
    const auto has = [&](unsigned type, unsigned code) {
        return libevdev_has_event_code(&description, type, code);
    };
    for (unsigned code = 0; code <= ABS_MAX; ++code)
        if (has(EV_ABS, code) && !isHatAxis(code))
            axes.push_back(code);
    for (unsigned code = ABS_HAT0X; code <= ABS_HAT3Y; code += 2)
        if (has(EV_ABS, code) || has(EV_ABS, code + 1))
            hats.push_back(code);
    for (unsigned code = 0; code <= KEY_MAX; ++code)
        if (has(EV_KEY, code))
            buttons.push_back(code);
    for (unsigned code = 0; code < std::size(LightUsages); ++code)
        if (has(EV_LED, code))
            lights.push_back(code);
    device->changed = [this] { noteChange(true); };
}

bool InputController::hasKeyIn(unsigned first, unsigned last) const
{
    return std::ranges::any_of(buttons, [=](unsigned code) { return code >= first && code <= last; });
}

bool InputController::isController() const
{
    libevdev const& description = device->description();
    for (const unsigned property : {INPUT_PROP_POINTER, INPUT_PROP_DIRECT, INPUT_PROP_ACCELEROMETER})
        if (libevdev_has_property(&description, property))
            return false;
    return !axes.empty() || !hats.empty() || hasKeyIn(BTN_JOYSTICK, BTN_GAMEPAD + 0xF) ||
           hasKeyIn(BTN_TRIGGER_HAPPY, BTN_TRIGGER_HAPPY40);
}

std::optional<HIDUsage> InputController::usage() const
{
    constexpr int joystick = 0x04, gamepad = 0x05, multiAxis = 0x08;
    constexpr std::size_t many = 6;
    if (hasKeyIn(BTN_GAMEPAD, BTN_GAMEPAD + 0xF))
        return HIDUsage{GenericDesktop, gamepad};
    if (hasKeyIn(BTN_JOYSTICK, BTN_JOYSTICK + 0xF))
        return HIDUsage{GenericDesktop, joystick};
    if (axes.size() >= many)
        return HIDUsage{GenericDesktop, multiAxis};
    return std::nullopt;
}

ControllerType InputController::type() const
{
    switch (usage().value_or(HIDUsage()).usage) {
    case 0x04:
        return ControllerType::Joystick;
    case 0x05:
        return ControllerType::Gamepad;
    case 0x08:
        return ControllerType::MultiAxis;
    default:
        return ControllerType::External;
    }
}

std::string InputController::productName() const
{
    char const* const name = libevdev_get_name(&device->description());
    return name ? name : "";
}

std::optional<Controller::DeviceIDs> InputController::deviceIDs() const
{
    libevdev const& description = device->description();
    return DeviceIDs{libevdev_get_id_vendor(&description), libevdev_get_id_product(&description)};
}

AxisKind InputController::axisKind(int axis) const
{
    const unsigned code = axes[std::size_t(axis)];
    constexpr int firstAxis = 0x30;
    return code <= ABS_WHEEL ? AxisKindOfUsage({GenericDesktop, firstAxis + int(code)}) : AxisKind::Unknown;
}

double InputController::axisValue(int axis) const
{
    libevdev const& description = device->description();
    const unsigned code = axes[std::size_t(axis)];
    const double least = libevdev_get_abs_minimum(&description, code);
    const double most = libevdev_get_abs_maximum(&description, code);
    if (least == most)
        return -1;
    return 2 * (libevdev_get_event_value(&description, EV_ABS, code) - least) / (most - least) - 1;
}

int InputController::hatDirection(int hat) const
{
    libevdev const& description = device->description();
    const unsigned code = hats[std::size_t(hat)];
    const int x = signOf(libevdev_get_event_value(&description, EV_ABS, code));
    const int y = signOf(libevdev_get_event_value(&description, EV_ABS, code + 1));
    return Directions[y + 1][x + 1];
}

std::string InputController::buttonName(int button) const
{
    const std::size_t light = std::size_t(button) - buttons.size();
    return std::size_t(button) < buttons.size() ? Controller::buttonName(button)
                                                : HIDUsageName(Lights, LightUsages[lights[light]]);
}

bool InputController::isPressed(int button) const
{
    libevdev const& description = device->description();
    const auto index = std::size_t(button);
    return index < buttons.size()
               ? libevdev_get_event_value(&description, EV_KEY, buttons[index]) != 0
               : libevdev_get_event_value(&description, EV_LED, lights[index - buttons.size()]) != 0;
}

// Only lights can be set. One that is as it shall be tells nobody, else whoever follows it would go round in
// circles.
bool InputController::setButton(int button, bool isOn)
{
    if (std::size_t(button) < buttons.size())
        return false;
    if (isPressed(button) == isOn)
        return true;
    if (!device->setLight(lights[std::size_t(button) - buttons.size()], isOn))
        return false;
    noteChange(false);
    return true;
}

InputControllerList::InputControllerList(std::unique_ptr<InputDevices> allDevices)
    : devices(std::move(allDevices))
{
    devices->changed = [this] { update(); };
    update();
}

void InputControllerList::update()
{
    const std::vector<std::string> present = devices->names();
    const auto isGone = [&](std::string const& name) {
        return std::ranges::find(present, name) == present.end();
    };
    const std::size_t before = controllers.size();
    std::erase_if(others, isGone);
    std::erase_if(controllers,
                  [&](Entry const& entry) { return isGone(entry.name) || !entry.controller->isConnected(); });
    bool hasChanged = controllers.size() != before;

    const std::size_t kept = controllers.size();
    for (std::string const& name : present)
        addNew(name);
    hasChanged |= controllers.size() != kept;
    if (hasChanged)
        GetOptionTriggers().fire(ConnectedControllersTrigger());
}

void InputControllerList::addNew(std::string const& name)
{
    const bool isKnown = std::ranges::find(others, name) != others.end() ||
                         std::ranges::find(controllers, name, &Entry::name) != controllers.end();
    std::unique_ptr<InputDevice> device = isKnown ? nullptr : devices->open(name);
    if (!device)
        return;
    auto controller = std::make_unique<InputController>(std::move(device));
    if (controller->isController() && IsControllerEnabled(*controller))
        controllers.push_back({name, std::move(controller)});
    else
        others.push_back(name);
}
