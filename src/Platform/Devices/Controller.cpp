#include "Platform/Devices/Controller.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Options/Dynamic/DynamicState.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/FrontEndValues.h"
#include "Options/GlobalStyles.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::array DeviceKindNames = {"SensAble Haptic Device",     "Mac OS X Motion Sensor Device",
                                        "3Dconnexion 6 DOF Device",   "Mac OS X Human Interface Device",
                                        "Windows DirectInput Device", "Windows XInput Device",
                                        "Linux Joystick Device",      "Multiple Device Types"};

struct TypeNames
{
    char const* shown;
    char const* keyword;
};
constexpr TypeNames Types[] = {{"Mouse", ""},
                               {"Keyboard", ""},
                               {"Gamepad", "Gamepad"},
                               {"Joystick", "Joystick"},
                               {"Steering Wheel", "SteeringWheel"},
                               {"Multi-Axis Controller", "Multi-Axis Controller"},
                               {"External Controller", "Detachable"},
                               {"Internal Controller", "BuiltIn"}};

constexpr std::array AxisNames = {"X Axis",     "Y Axis",     "Z Axis",     "X Rotation",    "Y Rotation",
                                  "Z Rotation", "X Velocity", "Y Velocity", "Z Velocity",    "X Force",
                                  "Y Force",    "Z Force",    "Roll",       "Pitch",         "Yaw",
                                  "Slider",     "Dial",       "Wheel",      "Point-Of-View", "Unknown Axis"};

// The second and later ones of a name have a number.
std::string numbered(std::string const& name, int number)
{
    return number > 1 ? name + " " + std::to_string(number) : name;
}

ExprRef rule(std::string const& name, ExprRef value)
{
    return MakeRuleExpr(MakeStringExpr(name), std::move(value));
}

ExprRef truth(bool value)
{
    return value ? Symbol::True : Symbol::False;
}

struct Direction
{
    double x = 0, y = 0;
};
Direction directionOf(int hat)
{
    constexpr Direction clockwise[] = {{0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}};
    return hat >= 0 && std::size_t(hat) < std::size(clockwise) ? clockwise[hat] : Direction();
}

}

char const* DeviceKindName(DeviceKind kind)
{
    return DeviceKindNames[std::size_t(kind)];
}

char const* ControllerTypeKeyword(ControllerType type)
{
    return Types[std::size_t(type)].keyword;
}

AxisKind AxisKindOfUsage(HIDUsage usage)
{
    constexpr int genericDesktop = 1, x = 0x30, rotationZ = 0x35, slider = 0x36, wheel = 0x38;
    if (usage.page != genericDesktop || usage.usage < x || usage.usage > wheel)
        return AxisKind::Unknown;
    return usage.usage <= rotationZ ? AxisKind(usage.usage - x)
                                    : AxisKind(int(AxisKind::Slider) + usage.usage - slider);
}

Controller::~Controller()
{
    GetOptionTriggers().forget(&trigger);
}

void Controller::RegisterOn(EvaluationData& data, int& trigger)
{
    RegisterDependency(data, &trigger);
}

void Controller::noteChange(bool isByUser)
{
    GetOptionTriggers().fire(&trigger);
    if (isByUser)
        BeginTemporaryControlActive(GetGlobalCellStyle());
}

std::vector<std::string> const& Controller::axisNames() const
{
    nameElements();
    return names->axes;
}

// What a device has stays the same, so this happens once.
void Controller::nameElements() const
{
    if (names)
        return;
    names.emplace();
    std::array<int, AxisNames.size()> counts{};
    for (int i = 0; i < axisCount(); ++i) {
        const auto kind = std::size_t(axisKind(i));
        names->axes.push_back(numbered(AxisNames[kind], ++counts[kind]));
    }
    for (int i = 1; i <= hatCount(); ++i) {
        names->hats.push_back(numbered("Hatswitch X Axis", i));
        names->hats.push_back(numbered("Hatswitch Y Axis", i));
    }
    for (int i = 0; i < buttonCount(); ++i) {
        std::string base = buttonName(i);
        if (base.find("Button") == std::string::npos)
            base += " Button";
        std::string name = base;
        for (int number = 2; std::ranges::find(names->buttons, name) != names->buttons.end(); ++number)
            name = numbered(base, number);
        names->buttons.push_back(std::move(name));
    }
}

ExprRef Controller::info() const
{
    const std::optional<DeviceIDs> ids = deviceIDs();
    std::vector<ExprRef> rules = {rule("Manufacturer Name", MakeStringExpr(manufacturerName()))};
    if (ids)
        rules.push_back(rule("Manufacturer ID", MakeIntegerExpr(ids->manufacturer)));
    rules.push_back(rule("Product Name", MakeStringExpr(productName())));
    if (ids)
        rules.push_back(rule("Product ID", MakeIntegerExpr(ids->product)));
    rules.push_back(rule("Controller Type", MakeStringExpr(Types[std::size_t(type())].shown)));
    rules.push_back(rule("Device Type", MakeStringExpr(DeviceKindName(deviceKind()))));
    if (const std::optional<HIDUsage> given = usage()) {
        rules.push_back(rule("HID Usage Page", MakeStringExpr(HIDUsageName(given->page, 0))));
        rules.push_back(rule("HID Usage", MakeStringExpr(HIDUsageName(given->page, given->usage))));
    }
    std::ranges::move(furtherInfo(), std::back_inserter(rules));
    return MakeListExpr(rules);
}

ExprRef Controller::state() const
{
    nameElements();
    std::vector<ExprRef> axes, buttons;
    for (std::size_t i = 0; i < names->axes.size(); ++i)
        axes.push_back(rule(names->axes[i], MakeRealExpr(axisValue(int(i)))));
    for (std::size_t i = 0; i < names->hats.size(); i += 2) {
        const Direction direction = directionOf(hatDirection(int(i / 2)));
        axes.push_back(rule(names->hats[i], MakeRealExpr(direction.x)));
        axes.push_back(rule(names->hats[i + 1], MakeRealExpr(direction.y)));
    }
    for (std::size_t i = 0; i < names->buttons.size(); ++i)
        buttons.push_back(rule(names->buttons[i], truth(isPressed(int(i)))));
    return MakeListExpr(MakeListExpr(axes), MakeListExpr(buttons), info());
}

bool Controller::setState(ExprObject const& rules)
{
    nameElements();
    const auto placeOf = [](std::vector<std::string> const& among, ExprObject const& name) {
        const auto found = name.isString() ? std::ranges::find(among, name.text()) : among.end();
        return found == among.end() ? -1 : int(found - among.begin());
    };
    for (int i = 1; i <= rules.length(); ++i) {
        ExprObject const& given = *rules.part(i);
        if (!given.isRule())
            return false;
        const int axis = placeOf(names->axes, *given.part(1));
        const int button = placeOf(names->buttons, *given.part(1));
        const bool isSet = (axis >= 0 && setAxisValue(axis, given.partReal(2))) ||
                           (button >= 0 && setButton(button, given.part(2) == BuiltinSymbol(Symbol::True)));
        if (!isSet)
            return false;
    }
    return true;
}
