#include "Platform/Devices/HapticController.h"

#include "Expressions/MakeExpr.h"
#include "Foundation/ProgramState.h"
#include "Platform/Devices/ControllerFilter.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr unsigned short Priority = 0x7FFF;
constexpr double PollInterval = 0.01;

// The parameters of the library.
enum Parameter : unsigned
{
    CurrentButtons = 0x2000,
    SafetySwitch = 0x2001,
    CurrentPosition = 0x2050,
    CurrentVelocity = 0x2051,
    GimbalAngles = 0x2150,
    ModelName = 0x2501,
    DriverVersion = 0x2502,
    VendorName = 0x2503,
    HardwareRevision = 0x2505,
    UsableWorkspace = 0x2550,
    LargestForce = 0x2603,
    AppliedForce = 0x2700,
    ForceOutput = 0x4000
};

double lengthOf(HapticVector const& vector)
{
    return std::hypot(vector[0], vector[1], vector[2]);
}

bool isFinite(HapticVector const& vector)
{
    return std::ranges::all_of(vector, [](double part) { return std::isfinite(part); });
}

}

HapticVector FieldForceAt(HapticCommand const& command, HapticVector const& position)
{
    std::array<int, 3> cell;
    HapticVector part;
    for (std::size_t axis = 0; axis < 3; ++axis) {
        const int cells = command.fieldSize[axis] - 1;
        const double place = (std::clamp(position[axis], -1.0, 1.0) + 1) / 2 * cells;
        cell[axis] = std::clamp(int(place), 0, cells - 1);
        part[axis] = std::clamp(place - cell[axis], 0.0, 1.0);
    }
    HapticVector force{};
    for (int corner = 0; corner < 8; ++corner) {
        double weight = 1;
        std::size_t node = 0;
        for (std::size_t axis = 0; axis < 3; ++axis) {
            const int step = corner >> axis & 1;
            weight *= step ? part[axis] : 1 - part[axis];
            node = node * std::size_t(command.fieldSize[axis]) + std::size_t(cell[axis] + step);
        }
        for (std::size_t i = 0; i < 3; ++i)
            force[i] += weight * command.field[3 * node + i];
    }
    return force;
}

std::unique_ptr<HapticController> HapticController::open(HapticKit const& kit)
{
    std::unique_ptr<HapticController> controller(new HapticController(kit));
    return controller->start() ? std::move(controller) : nullptr;
}

template <void (HapticController::*Function)()>
void HapticController::callOnItsThread()
{
    kit.scheduleSynchronous(
        [](void* self) {
            (static_cast<HapticController*>(self)->*Function)();
            return 0;
        },
        this, Priority);
}

bool HapticController::start()
{
    device = kit.initDevice(nullptr);
    if (kit.getError().code != 0) {
        device = None;
        return false;
    }
    kit.enable(ForceOutput);
    callback = kit.scheduleAsynchronous(
        [](void* self) {
            static_cast<HapticController const*>(self)->renderForce();
            return 1;
        },
        this, Priority);
    if (callback == None)
        return false;
    kit.startScheduler();
    if (kit.getError().code != 0)
        return false;
    vendor = kit.getString(VendorName);
    model = kit.getString(ModelName);
    gimbalShift = model == "PHANTOM Desktop" ? -std::numbers::pi
                  : model == "PHANTOM Omni"  ? std::numbers::pi
                                             : 0;
    if (!IsControllerEnabled(*this))
        return false;
    timer = std::make_unique<CallbackTimer>(PollInterval, true, [this](CallbackTimer&) { poll(); });
    return true;
}

HapticController::~HapticController()
{
    timer.reset();
    if (callback != None) {
        kit.stopScheduler();
        kit.unschedule(callback);
    }
    if (device != None)
        kit.disableDevice(device);
}

// What follows a change belongs to this thread, not to the arm's.
void HapticController::poll()
{
    callOnItsThread<&HapticController::readState>();
    if (std::exchange(hasChanged, false))
        noteChange(true);
}

void HapticController::readState()
{
    int pressed = 0;
    unsigned char safety = 0;
    kit.getIntegers(CurrentButtons, &pressed);
    kit.getBooleans(SafetySwitch, &safety);
    constexpr int safetyButton = 0x10;
    pressed = (pressed & ~safetyButton) | (safety ? safetyButton : 0);

    const std::array<double, 6> space = workspace();
    HapticVector speed{}, angles{};
    kit.getDoubles(CurrentVelocity, speed.data());
    kit.getDoubles(GimbalAngles, angles.data());
    constexpr double turn = 2 * std::numbers::pi, tremble = 0.001;
    for (std::size_t i = 0; i < 3; ++i) {
        speed[i] /= (space[i + 3] - space[i]) / 2;
        angles[i] = std::clamp(angles[i] + gimbalShift, -turn, turn);
    }
    const HapticVector place = position();
    bool isTurned = false;
    for (std::size_t i = 0; i < 3; ++i)
        isTurned |= std::abs(angles[i] - gimbal[i]) > tremble;
    hasChanged |= pressed != buttons || place != stylus || speed != velocity || isTurned;
    buttons = pressed;
    stylus = place;
    velocity = speed;
    if (isTurned)
        gimbal = angles;
}

std::array<double, 6> HapticController::workspace() const
{
    std::array<double, 6> space{};
    kit.getDoubles(UsableWorkspace, space.data());
    return space;
}

HapticVector HapticController::position() const
{
    const std::array<double, 6> space = workspace();
    HapticVector place{};
    kit.getDoubles(CurrentPosition, place.data());
    for (std::size_t i = 0; i < 3; ++i)
        place[i] = std::clamp(2 * (place[i] - space[i]) / (space[i + 3] - space[i]) - 1, -1.0, 1.0);
    return place;
}

void HapticController::renderForce() const
{
    kit.beginFrame(device);
    double largest = 0;
    kit.getDoubles(LargestForce, &largest);
    HapticVector applied = force(largest);
    if (!isFinite(applied))
        applied = {};
    if (const double length = lengthOf(applied); length > largest)
        for (double& part : applied)
            part *= largest / length;
    kit.setDoubles(AppliedForce, applied.data());
    kit.endFrame(device);
}

HapticVector HapticController::force(double largest) const
{
    HapticVector force{};
    if (rendered.mode == HapticCommand::Mode::Target) {
        const std::array<double, 6> space = workspace();
        kit.getDoubles(CurrentPosition, force.data());
        for (std::size_t i = 0; i < 3; ++i)
            force[i] = space[i] + (rendered.target[i] + 1) * (space[i + 3] - space[i]) / 2 - force[i];
        return force;
    }
    const bool isField = rendered.mode == HapticCommand::Mode::Field;
    force = isField ? FieldForceAt(rendered, position()) : rendered.force;
    for (double& part : force)
        part = largest * (isField ? part : std::clamp(part, -1.0, 1.0));
    return force;
}

// The field of before stays until the arm's thread has the new command.
void HapticController::commit(HapticCommand const& next, ExprRef field)
{
    command = next;
    kit.scheduleSynchronous(
        [](void* self) {
            auto& controller = *static_cast<HapticController*>(self);
            controller.rendered = controller.command;
            return 0;
        },
        this, Priority);
    fieldInUse = std::move(field);
}

bool HapticController::setForce(double x, double y, double z)
{
    commit({.force = {x, y, z}});
    return true;
}

bool HapticController::setForceField(ExprRef const& field)
{
    const std::span<int const> size = field->dimensions();
    if (field->packedReals().empty() || size.size() != 4 || size[3] != 3 ||
        std::ranges::any_of(size.first(3), [](int nodes) { return nodes < 2; }))
        return false;
    commit({.mode = HapticCommand::Mode::Field,
            .field = field->packedReals().data(),
            .fieldSize = {size[0], size[1], size[2]}},
           field);
    return true;
}

bool HapticController::setState(ExprObject const& rules)
{
    HapticCommand next = {.mode = HapticCommand::Mode::Target, .target = command.target};
    bool isGiven = false;
    for (int i = 1; rules.isList() && i <= rules.length(); ++i)
        for (std::size_t axis = 0; axis < 3; ++axis)
            if (rules.part(i)->isRule() && rules.part(i, 1)->isString() &&
                rules.part(i, 1)->text() == axisNames()[axis]) {
                next.target[axis] = rules.partReal(i, 2);
                isGiven = true;
            }
    if (isGiven)
        commit(next);
    return isGiven;
}

AxisKind HapticController::axisKind(int axis) const
{
    using enum AxisKind;
    constexpr AxisKind kinds[] = {X, Y, Z, Yaw, Pitch, Roll, XVelocity, YVelocity, ZVelocity};
    return kinds[axis];
}

double HapticController::axisValue(int axis) const
{
    HapticVector const* const groups[] = {&stylus, &gimbal, &velocity};
    return (*groups[axis / 3])[std::size_t(axis % 3)];
}

std::vector<ExprRef> HapticController::furtherInfo() const
{
    char const* const version = kit.getString(DriverVersion);
    int revision = 0;
    kit.getIntegers(HardwareRevision, &revision);
    return {MakeRuleExpr(
        MakeStringExpr("Hardware Information"),
        MakeListExpr(
            MakeRuleExpr(MakeStringExpr("Driver Version"), MakeStringExpr(version ? version : "Unavailable")),
            MakeRuleExpr(MakeStringExpr("Hardware Revision"), MakeIntegerExpr(revision))))};
}

namespace {

class HapticControllerList final : public ControllerList
{
public:
    explicit HapticControllerList(std::unique_ptr<HapticKit> library)
        : kit(std::move(library)), arm(HapticController::open(*kit))
    {}

    int controllerCount() const override { return arm ? 1 : 0; }
    Controller& controller(int) const override { return *arm; }

private:
    std::unique_ptr<HapticKit> const kit;
    std::unique_ptr<HapticController> const arm;
};

}

std::unique_ptr<ControllerList> FindHapticControllers(std::string const& library)
{
    std::unique_ptr<HapticKit> kit = LoadHapticKit(library);
    return kit ? std::make_unique<HapticControllerList>(std::move(kit)) : nullptr;
}

std::unique_ptr<ControllerList> FindHapticControllers()
{
    return FindHapticControllers(GetStartupDirectories().top + "/Frameworks/libHD.so");
}
