#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/GlobalStyles.h"
#include "Platform/Devices/ControllerFilter.h"
#include "Platform/Devices/HapticController.h"
#include "Platform/Devices/InputControllers.h"
#include "Platform/Waiting.h"

#include <dlfcn.h>
#include <libevdev/libevdev.h>

namespace {

struct TestDevice final : public InputDevice
{
    explicit TestDevice(libevdev* device) : device(device) {}
    ~TestDevice() override { libevdev_free(device); }
    libevdev& description() const override { return *device; }
    bool setLight(unsigned code, bool isOn) override
    {
        return libevdev_set_event_value(device, EV_LED, code, isOn) == 0;
    }
    bool isConnected() const override { return !isUnplugged; }
    libevdev* const device;
    static inline bool isUnplugged = false;
};

libevdev* newDevice(char const* name)
{
    libevdev* const device = libevdev_new();
    libevdev_set_name(device, name);
    return device;
}

void enableAxis(libevdev* device, unsigned code, int least, int most)
{
    input_absinfo range{};
    range.minimum = least;
    range.maximum = most;
    libevdev_enable_event_code(device, EV_ABS, code, &range);
}

libevdev* gamepad()
{
    libevdev* const device = newDevice("Pad");
    for (const unsigned code : {ABS_X, ABS_Y, ABS_Z, ABS_RZ})
        enableAxis(device, code, 0, 255);
    enableAxis(device, ABS_HAT0X, -1, 1);
    enableAxis(device, ABS_HAT0Y, -1, 1);
    for (const unsigned code : {BTN_SOUTH, BTN_EAST})
        libevdev_enable_event_code(device, EV_KEY, code, nullptr);
    libevdev_enable_event_code(device, EV_LED, LED_MISC, nullptr);
    return device;
}

TEST(HIDUsages, HaveNames)
{
    const struct
    {
        int page, usage;
        char const* name;
    } cases[] = {
        {1, 0x39, "Hatswitch"},        {1, 3, "GenericDesktop:3"},  {9, 0, "Button"},
        {9, 12, "Button 12"},          {9, 0xFFFF, "Button 65535"}, {0x84, 0xFFFF, "PowerDevice:65535"},
        {1, 0xFFFF, "Reserved"},       {0x0D, 1, "Digitizer"},      {0x0C, 0x1A2, "AL"},
        {0x0C, 0x21E, "AC"},           {6, 0, "Unknown:6"},         {6, 1, "Unknown:6:1"},
        {0xFF00, 1, "Unknown:65280:1"}};
    for (auto const& [page, usage, name] : cases)
        EXPECT_EQ(HIDUsageName(page, usage), name);
}

TEST(InputController, TellsWhatItHasAndHowItStands)
{
    libevdev* const device = gamepad();
    InputController pad(std::make_unique<TestDevice>(device));
    EXPECT_TRUE(pad.isController());
    EXPECT_EQ(pad.type(), ControllerType::Gamepad);
    libevdev_set_event_value(device, EV_ABS, ABS_Y, 255);
    libevdev_set_event_value(device, EV_ABS, ABS_HAT0X, 1);
    libevdev_set_event_value(device, EV_ABS, ABS_HAT0Y, 1);
    libevdev_set_event_value(device, EV_KEY, BTN_EAST, 1);
    const ExprRef state = pad.state();
    EXPECT_EQ(state->part(1), ParseStringToExpr(R"({"X Axis" -> -1., "Y Axis" -> 1., "Z Axis" -> -1.,
        "Z Rotation" -> -1., "Hatswitch X Axis" -> 1., "Hatswitch Y Axis" -> 1.})"));
    EXPECT_EQ(state->part(2),
              ParseStringToExpr(
                  R"({"Button 1" -> False, "Button 2" -> True, "GenericIndicator Button" -> False})"));
}

TEST(InputController, LightsItsLights)
{
    struct Counter final : OptionTriggers
    {
        void fire(int*) const override { ++count; }
        mutable int count = 0;
    } counter;
    SetOptionTriggers(&counter);
    {
        InputController pad(std::make_unique<TestDevice>(gamepad()));
        const auto set = [&](char const* rules) { return pad.setState(*ParseStringToExpr(rules)); };
        EXPECT_TRUE(set("{\"GenericIndicator Button\" -> True}"));
        EXPECT_TRUE(set("{\"GenericIndicator Button\" -> True}"));
        EXPECT_EQ(counter.count, 1) << "what is so already changes nothing";
        for (char const* const refused : {"{\"Button 1\" -> True}", "{\"Nothing\" -> 1}", "{3}"})
            EXPECT_FALSE(set(refused));
    }
    SetOptionTriggers(nullptr);
}

struct TestDevices final : public InputDevices
{
    std::vector<std::string> names() const override { return present; }
    std::unique_ptr<InputDevice> open(std::string const& name) override
    {
        ++openings;
        if (name == locked)
            return nullptr;
        if (name == "pad")
            return std::make_unique<TestDevice>(gamepad());
        libevdev* const keyboard = newDevice("Keys");
        libevdev_enable_event_code(keyboard, EV_KEY, KEY_A, nullptr);
        return std::make_unique<TestDevice>(keyboard);
    }
    std::vector<std::string> present{"keyboard", "pad"};
    std::string locked = "pad";
    int openings = 0;
};

TEST(InputControllers, ComeAndGo)
{
    auto* const devices = new TestDevices;
    InputControllerList list{std::unique_ptr<InputDevices>(devices)};
    EXPECT_EQ(list.controllerCount(), 0) << "the right to open it comes a moment later";
    devices->locked.clear();
    devices->changed();
    ASSERT_EQ(list.controllerCount(), 1);
    EXPECT_EQ(list.controller(0).productName(), "Pad");
    TestDevice::isUnplugged = true;
    const int opened = devices->openings;
    devices->changed();
    TestDevice::isUnplugged = false;
    EXPECT_EQ(list.controllerCount(), 1) << "it was plugged in again at once";
    EXPECT_EQ(devices->openings, opened + 1);
    devices->present = {"keyboard"};
    devices->changed();
    EXPECT_EQ(list.controllerCount(), 0);
}

class HapticArm : public testing::Test
{
protected:
    template <class T>
    T& value(char const* name)
    {
        return *static_cast<T*>(dlsym(library, name));
    }
    void tick() { reinterpret_cast<void (*)()>(dlsym(library, "testTick"))(); }

    std::unique_ptr<ControllerList> const list = FindHapticControllers(HAPTIC_KIT);
    void* const library = dlopen(HAPTIC_KIT, RTLD_NOW);
};

TEST_F(HapticArm, PushesBack)
{
    ASSERT_TRUE(list);
    Controller& arm = list->controller(0);
    using Force = double[3];
    Force& force = value<Force>("testForce");
    Force& position = value<Force>("testPosition");
    const auto isForce = [&](double x, double y, double z) {
        tick();
        EXPECT_NEAR(force[0], x, 1e-9);
        EXPECT_NEAR(force[1], y, 1e-9);
        EXPECT_NEAR(force[2], z, 1e-9);
    };
    arm.setForce(2, 0, 0);
    isForce(3, 0, 0);
    arm.setForce(std::nan(""), 0, 0);
    isForce(0, 0, 0);

    // Each point of the grid has a force as long as its x: the hand feels where it is.
    std::vector<double> field;
    for (int node = 0; node < 8; ++node)
        field.insert(field.end(), {node < 4 ? -1.0 : 1.0, 0, 0});
    const int size[] = {2, 2, 2, 3}, flat[] = {1, 2, 4, 3};
    EXPECT_TRUE(arm.setForceField(MakePackedArrayExpr(size, field)));
    position[0] = 50;
    isForce(1.5, 0, 0);
    EXPECT_FALSE(arm.setForceField(MakePackedArrayExpr(flat, field)));
    isForce(1.5, 0, 0);

    EXPECT_FALSE(arm.setState(*ParseStringToExpr("{\"Roll\" -> 1}")));
    isForce(1.5, 0, 0);
    EXPECT_TRUE(arm.setState(*ParseStringToExpr("{\"X Axis\" -> 0.51}")));
    isForce(1, 0, 0);
}

TEST_F(HapticArm, IsReadWhileItMoves)
{
    value<int>("testButtons") = 1;
    value<double[3]>("testPosition")[1] = -50;
    Controller& arm = list->controller(0);
    EXPECT_TRUE(runUntil([&] { return arm.isPressed(0); }));
    EXPECT_EQ(arm.axisValue(1), -0.5);
    EXPECT_NE(arm.info()->debugPrint().find(
                  R"(Rule["Driver Version", "Unavailable"], Rule["Hardware Revision", 7])"),
              std::string::npos);
}

TEST(HapticKit, IsWholeOrNotThere)
{
    EXPECT_FALSE(FindHapticControllers("/nowhere/libHD.so"));
    EXPECT_FALSE(FindHapticControllers("libm.so.6"));
}

}
