// Functions of kernels that move the view of a graphic in space, as the mouse or a game controller asks.
#include "Boxes/BoxDataBox.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Typeset/GraphicsClicks.h"
#include "Kernels/Dynamic/AutoUpdates.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Devices/ControllerList.h"
#include "Support/Evaluating.h"
#include "Support/Graphics3D.h"

#include <gtest/gtest.h>

namespace {

class SteeredView : public testing::Test
{
protected:
    // The function stands in the first cell.
    void open(std::string const& function)
    {
        notebook =
            test::makeEvaluated("Cell[\"" + function +
                                "; 1\", \"Input\"], Cell[BoxData[Graphics3DBox[SphereBox[{0, 0, 0}]]], "
                                "\"Input\", Evaluatable -> False, Graphics3DNavigationFunctions -> mine]");
        ValidateCell(cell());
    }
    Cell& cell() { return *notebook->cells.last(); }
    Vector3 eye()
    {
        ValidateCell(cell());
        const CellScope scope(cell());
        return test::graphicIn(*scope.shown().boxTree()).camera().eye();
    }

    LiveOwner<Notebook> notebook;
};

class Pad final : public Controller
{
public:
    DeviceKind deviceKind() const override { return DeviceKind::LinuxJoystick; }
    int axisCount() const override { return 1; }
    AxisKind axisKind(int) const override { return AxisKind::X; }
    double axisValue(int) const override { return value; }

    double value = 0;
};

class OnePad final : public ControllerList
{
public:
    explicit OnePad(Pad& pad) : pad(pad) {}
    int controllerCount() const override { return 1; }
    Controller& controller(int) const override { return pad; }

private:
    Pad& pad;
};

}

TEST_F(SteeredView, GoesWhereTheKernelSendsIt)
{
    open("FrontEnd`Execute3DNavigationFunction = Function[{ViewPoint -> {0, 0, 5}}]");
    const Vector3 before = eye();
    EXPECT_NE(before.z, 5);
    const Rect content = cell().frame.content;
    const Point start = {content.left + 100 * FixCoordsPerPoint, content.top + 100 * FixCoordsPerPoint};
    const std::unique_ptr<ContentPress> press = PressGraphic(cell(), start, 0);
    ASSERT_TRUE(press);
    press->dragTo({start.x + 800, start.y});
    EXPECT_EQ(eye(), (Vector3{0, 0, 5}));
}

TEST_F(SteeredView, FollowsControllers)
{
    InitControllers();
    Pad pad;
    ControllerSet::shared().add(std::make_unique<OnePad>(pad));
    open("FrontEnd`Execute3DControllerNavigationFunction = Function[{False, {ViewPoint -> {4, 0, 0}}}]");
    EXPECT_NE(eye().x, 4);
    pad.value = 1;
    pad.noteChange(false);
    ProcessAutoUpdates();
    EXPECT_EQ(eye(), (Vector3{4, 0, 0}));
    ControllerSet::close();
}
