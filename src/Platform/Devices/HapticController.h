// An arm that pushes back at the hand that holds its stylus: with a constant force, with that of a field, or
// towards a place. Positions are in the cube from -1 to 1, forces are parts of the largest one.
#pragma once

#include "Foundation/System/CallbackTimer.h"
#include "Platform/Devices/ControllerList.h"
#include "Platform/Devices/HapticKit.h"

#include <array>

using HapticVector = std::array<double, 3>;

// The arm's thread has a copy of its own, which changes between two of its ticks.
struct HapticCommand
{
    enum class Mode
    {
        Force,
        Field,
        Target
    };
    Mode mode = Mode::Force;
    HapticVector force{}, target{};
    // A vector for each point of a grid over the cube, z running fastest.
    double const* field = nullptr;
    std::array<int, 3> fieldSize{};
};

// Between the points of the grid around it.
HapticVector FieldForceAt(HapticCommand const& command, HapticVector const& position);

class HapticController final : public Controller
{
public:
    // Null when no arm answers, or when it shall be left alone.
    static std::unique_ptr<HapticController> open(HapticKit const& kit);
    ~HapticController() override;

    DeviceKind deviceKind() const override { return DeviceKind::HapticArm; }
    ControllerType type() const override { return ControllerType::MultiAxis; }
    std::string productName() const override { return model; }
    std::string manufacturerName() const override { return vendor; }
    std::optional<DeviceIDs> deviceIDs() const override { return std::nullopt; }
    std::vector<ExprRef> furtherInfo() const override;
    int axisCount() const override { return 9; }
    AxisKind axisKind(int axis) const override;
    double axisValue(int axis) const override;
    int buttonCount() const override { return 5; }
    bool isPressed(int button) const override { return (buttons >> button & 1) != 0; }
    bool setForce(double x, double y, double z) override;
    bool setForceField(ExprRef const& field) override;
    // Pulls the stylus to the values of the first three axes.
    bool setState(ExprObject const& rules) override;

private:
    explicit HapticController(HapticKit const& kit) : kit(kit) {}

    bool start();
    void poll();
    void commit(HapticCommand const& next, ExprRef field = nullptr);
    // Below on the arm's thread.
    void readState();
    void renderForce() const;
    HapticVector force(double largest) const;
    HapticVector position() const;
    std::array<double, 6> workspace() const;
    template <void (HapticController::*Function)()>
    void callOnItsThread();

    HapticKit const& kit;
    static constexpr unsigned None = ~0U;
    unsigned device = None, callback = None;
    std::string vendor, model;
    double gimbalShift = 0; // some models count their angles from the other side
    int buttons = 0;
    HapticVector stylus{}, gimbal{}, velocity{};
    bool hasChanged = false;
    HapticCommand command, rendered;
    ExprRef fieldInUse;
    std::unique_ptr<CallbackTimer> timer;
};

// Null without the library in the installation.
std::unique_ptr<ControllerList> FindHapticControllers();
std::unique_ptr<ControllerList> FindHapticControllers(std::string const& library);
