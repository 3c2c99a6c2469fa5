// Game controllers and what else people steer with. Each has axes with values from -1 to 1, hat switches with
// eight directions and buttons, all with names; dynamic content that reads them follows.
#pragma once

#include "Expressions/ExprObject.h"
#include "Platform/Devices/HIDUsages.h"

#include <optional>
#include <string>
#include <vector>

struct EvaluationData;

enum class DeviceKind
{
    HapticArm,
    MotionSensor,
    SixAxisDevice,
    InterfaceDevice,
    DirectInput,
    XInput,
    LinuxJoystick,
    Several
};
char const* DeviceKindName(DeviceKind kind);

enum class ControllerType
{
    Mouse,
    Keyboard,
    Gamepad,
    Joystick,
    SteeringWheel,
    MultiAxis,
    External,
    Internal
};
// The word by which notebooks select controllers and DisableControllers names them; none for mice and
// keyboards.
char const* ControllerTypeKeyword(ControllerType type);

enum class AxisKind
{
    X,
    Y,
    Z,
    XRotation,
    YRotation,
    ZRotation,
    XVelocity,
    YVelocity,
    ZVelocity,
    XForce,
    YForce,
    ZForce,
    Roll,
    Pitch,
    Yaw,
    Slider,
    Dial,
    Wheel,
    PointOfView,
    Unknown
};
AxisKind AxisKindOfUsage(HIDUsage usage);

class Controller
{
public:
    Controller() = default;
    virtual ~Controller();
    Controller(Controller const&) = delete;
    Controller& operator=(Controller const&) = delete;

    virtual DeviceKind deviceKind() const = 0;
    virtual ControllerType type() const { return ControllerType::External; }
    virtual std::string productName() const { return {}; }
    virtual std::string manufacturerName() const { return {}; }
    // Numbers of the maker and the product; devices that have none do not tell any.
    struct DeviceIDs
    {
        int manufacturer = 0, product = 0;
    };
    virtual std::optional<DeviceIDs> deviceIDs() const { return DeviceIDs(); }
    virtual std::optional<HIDUsage> usage() const { return std::nullopt; }
    virtual std::vector<ExprRef> furtherInfo() const { return {}; }

    virtual int axisCount() const { return 0; }
    virtual AxisKind axisKind(int /*axis*/) const { return AxisKind::Unknown; }
    virtual double axisValue(int /*axis*/) const { return 0; }
    virtual int hatCount() const { return 0; }
    // From 0, up, clockwise to 7; -1 in the middle.
    virtual int hatDirection(int /*hat*/) const { return -1; }
    virtual int buttonCount() const { return 0; }
    virtual std::string buttonName(int button) const { return HIDUsageName(0x09, button + 1); }
    virtual bool isPressed(int /*button*/) const { return false; }

    // These answer whether the device did it.
    virtual bool setAxisValue(int /*axis*/, double /*value*/) { return false; }
    virtual bool setButton(int /*button*/, bool /*isOn*/) { return false; }
    virtual bool setForce(double /*x*/, double /*y*/, double /*z*/) { return false; }
    virtual bool setForceField(ExprRef const& /*field*/) { return false; }
    // Rules for axes and buttons, by their names.
    virtual bool setState(ExprObject const& rules);

    ExprRef info() const;
    // {axes and hats, buttons, info}, each a list of rules.
    ExprRef state() const;
    void registerDependency(EvaluationData& data) { RegisterOn(data, trigger); }

    // Whoever follows the controller is told. What the user does marks a control as active for a moment.
    void noteChange(bool isByUser);

protected:
    std::vector<std::string> const& axisNames() const;

private:
    static void RegisterOn(EvaluationData& data, int& trigger);
    void nameElements() const;

    struct ElementNames
    {
        std::vector<std::string> axes, hats, buttons;
    };
    mutable std::optional<ElementNames> names;
    int trigger = 0;
};
