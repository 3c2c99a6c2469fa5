#include "Graphics3D/ViewPress.h"

#include "Boxes/BoxTree.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/FormulaSheet.h"
#include "Expressions/WriteExpr.h"
#include "Graphics/GraphicDecoration.h"
#include "Graphics3D/Graphics3DBox.h"
#include "Support/Boxes.h"
#include "Support/BoxText.h"
#include "Support/Graphics3D.h"

#include <gtest/gtest.h>

namespace {

using test::graphicIn;

// Where a place of the plot shows, in points.
FloatPoint shown(Graphics3DBox const& graphic, Vector3 const& place)
{
    CoordinateFrames frames;
    BoxComputeRootOffset(graphic.child(0), frames);
    Camera const& camera = graphic.camera();
    const Vector3 inPlane = camera.fullMatrix().mapPoint(camera.plotBox().toBoxUnits(place));
    FloatPoint point;
    frames.frame().kind(CoordinateKind::Plain).mapXY(inPlane.x, inPlane.y, point.x, point.y);
    return point;
}

// How long a short way upward in the picture is, from the middle of the box.
double shownUnit(Graphics3DBox const& graphic)
{
    auto const& upward = graphic.camera().viewMatrix()[1];
    const Vector3 up = Normalized(Vector3{upward[0], upward[1], upward[2]}) * 0.05;
    PlotBox const& box = graphic.camera().plotBox();
    const FloatPoint from = shown(graphic, box.toPlot({})), to = shown(graphic, box.toPlot(up));
    return std::hypot(to.x - from.x, to.y - from.y);
}

constexpr char ThroughMatrix[] =
    ", ViewMatrix -> {{{0.7, 0.7, 0, -0.7}, {-0.3, 0.3, 0.9, -0.4}, {-0.6, 0.6, -0.5, 3}, {0, 0, 0, 1}}, "
    "{{1.5, 0, 0.5, 0}, {0, 1.5, 0.5, 0}, {0, 0, 1, -1}, {0, 0, 1, 0}}}";

}

TEST(ViewPress, TurnsWithoutTheMouseToo)
{
    FormulaSheet const sheet("Graphics3DBox[SphereBox[{0, 0, 0}], ImageSize -> 200]");
    BoxSlot root = sheet.formulas().at(0).box->clone();
    FormatBox(root, DefaultSheetStyle("Output"));
    const Vector3 nearest = Normalized(graphicIn(*root).camera().eye());
    const FloatPoint before = shown(graphicIn(*root), nearest);
    TurnView(graphicIn(*root), {2, -1});
    FormatBox(root, DefaultSheetStyle("Output"));
    const FloatPoint after = shown(graphicIn(*root), nearest);
    EXPECT_GT(after.x - before.x, 20);
    EXPECT_LT(after.y - before.y, -10);
}

// What is nearest to the eye, in the middle, goes where the mouse goes.
TEST(ViewPress, MovesWhatIsSeenWithTheMouse)
{
    struct Case
    {
        char const* options;
        ViewMotion motion;
    };
    const Case cases[] = {
        {"", ViewMotion::Rotate},
        {", Method -> {\"RotationControl\" -> \"Globe\"}", ViewMotion::Rotate},
        {", Method -> {\"RotationControl\" -> \"TrackBall\"}, ViewPoint -> {2, 1, -1}", ViewMotion::Rotate},
        {", ViewVector -> {{3, -4, 1}, {0, 0, 0}}, ViewAngle -> 0.5", ViewMotion::Rotate},
        {ThroughMatrix, ViewMotion::Rotate},
        {"", ViewMotion::Pan},
    };
    for (Case const& each : cases)
        for (Point const& way : {Point{400, 0}, Point{0, 400}, Point{-300, -300}}) {
            const std::string source =
                std::string("Graphics3DBox[SphereBox[{0, 0, 0}]") + each.options + ", ImageSize -> 200]";
            FormulaSheet const sheet(source);
            BoxSlot root = sheet.formulas().at(0).box->clone();
            FormatBox(root, DefaultSheetStyle("Output"));
            Graphics3DBox& graphic = graphicIn(*root);
            const Vector3 nearest = Normalized(graphic.camera().eye());

            const std::unique_ptr<GraphicsPress> press = PressView(graphic, each.motion);
            const Point start = {100 * FixCoordsPerPoint, 0};
            ASSERT_TRUE(press->dragTo(*root, {start, start}));
            FormatBox(root, DefaultSheetStyle("Output"));
            const FloatPoint before = shown(graphicIn(*root), nearest);
            ASSERT_TRUE(press->dragTo(*root, {start, {start.x + way.x, start.y + way.y}}));
            FormatBox(root, DefaultSheetStyle("Output"));
            const FloatPoint after = shown(graphicIn(*root), nearest);
            EXPECT_GT((after.x - before.x) * way.x + (after.y - before.y) * way.y, 0)
                << source << ' ' << way.x << ' ' << way.y;
            EXPECT_EQ(graphicIn(*root).width, 200 * FixCoordsPerPoint);
        }
}

// All of it goes as far as the mouse, however often it is moved: nothing is scaled.
TEST(ViewPress, PansWithoutScaling)
{
    for (char const* const options :
         {"", ", Axes -> True", ", ViewAngle -> 0.5", ", SphericalRegion -> True"}) {
        SCOPED_TRACE(options);
        FormulaSheet const sheet("Graphics3DBox[CuboidBox[{0, 0, 0}, {1, 2, 1}]" + std::string(options) +
                                 ", ImageSize -> 300]");
        BoxSlot root = sheet.formulas().at(0).box->clone();
        const auto cornersAfter = [&](Point const& way) {
            const std::unique_ptr<GraphicsPress> press = PressView(graphicIn(*root), ViewMotion::Pan);
            const Point start = {150 * FixCoordsPerPoint, 0};
            EXPECT_TRUE(press->dragTo(*root, {start, {start.x + way.x, start.y + way.y}, true}));
            press->end(*root);
            FormatBox(root, DefaultSheetStyle("Output"));
            return std::array{shown(graphicIn(*root), {0, 0, 0}), shown(graphicIn(*root), {1, 2, 1})};
        };
        FormatBox(root, DefaultSheetStyle("Output"));
        const std::array before = {shown(graphicIn(*root), {0, 0, 0}), shown(graphicIn(*root), {1, 2, 1})};
        for (int turn = 1; turn <= 3; ++turn) {
            const std::array after = cornersAfter({-30 * FixCoordsPerPoint, 20 * FixCoordsPerPoint});
            for (std::size_t i = 0; i < after.size(); ++i) {
                EXPECT_NEAR(after[i].x - before[i].x, -30 * turn, 1);
                EXPECT_NEAR(after[i].y - before[i].y, 20 * turn, 1);
            }
        }
    }
}

TEST(ViewPress, EndsWhenTheGraphicHasGone)
{
    FormulaSheet const sheet("Graphics3DBox[SphereBox[{0, 0, 0}]]\n\nFractionBox[\"a\", \"b\"]");
    const std::unique_ptr<GraphicsPress> press =
        PressView(graphicIn(*sheet.formulas().at(0).box), ViewMotion::Rotate);
    EXPECT_FALSE(press->dragTo(*sheet.formulas().at(1).box, {}));
}

// They jump to other edges of the box when the mouse is released.
TEST(ViewPress, KeepsTheAxesWhereTheyAre)
{
    struct
    {
        char const* method;
        bool isShown, staysPut;
    } const cases[] = {{"Lock", true, true}, {"ContinuousUpdate", true, false}, {"Hide", false, false}};
    for (auto const& each : cases) {
        FormulaSheet const sheet(
            "Graphics3DBox[SphereBox[{0, 0, 0}], Axes -> {True, False, False}, Ticks -> None, "
            "Method -> {\"AxesDuringInteraction\" -> \"" +
            std::string(each.method) + "\"}]");
        BoxSlot root = sheet.formulas().at(0).box->clone();
        const auto axes = [&root] {
            FormatBox(root, DefaultSheetStyle("Output"));
            return test::expressionText(*graphicIn(*root).decorationBox(BoxTypeNumber::Axes3DBox)->child(0));
        };
        const std::string before = axes();
        ASSERT_NE(before.find("Line3DBox"), before.npos) << before;
        const std::unique_ptr<GraphicsPress> press = PressView(graphicIn(*root), ViewMotion::Rotate);
        ASSERT_TRUE(press->dragTo(*root, {{180 * FixCoordsPerPoint, 100 * FixCoordsPerPoint},
                                          {180 * FixCoordsPerPoint, -100 * FixCoordsPerPoint}}));
        const std::string moved = axes();
        EXPECT_EQ(moved.find("Line3DBox") != moved.npos, each.isShown) << each.method;
        EXPECT_EQ(moved == before, each.staysPut) << each.method << moved;
        press->end(*root);
        const std::string after = axes();
        EXPECT_NE(after, before) << each.method;
        EXPECT_NE(after.find("Line3DBox"), after.npos) << each.method;
    }
}

// While the box turns it is seen as large as before. What remains of that, RotationMode and RotationAction
// say.
TEST(ViewPress, KeepsTheSizeOfTheBoxWhileItTurns)
{
    struct
    {
        char const* options;
        bool isRegionLeft, isAngleLeft;
    } const cases[] = {
        {"", false, false},
        {", Method -> {\"RotationMode\" -> \"SphericalRegion\"}", false, false},
        {", Method -> {\"RotationMode\" -> \"None\"}", true, true},
        {", RotationAction -> \"Clip\"", false, true},
    };
    for (auto const& each : cases) {
        SCOPED_TRACE(each.options);
        FormulaSheet const sheet("Graphics3DBox[CuboidBox[{0, 0, 0}, {1, 3, 0.2}]" +
                                 std::string(each.options) + ", ImageSize -> 200]");
        BoxSlot root = sheet.formulas().at(0).box->clone();
        const auto unit = [&root] {
            FormatBox(root, DefaultSheetStyle("Output"));
            return shownUnit(graphicIn(*root));
        };
        const double before = unit();
        const std::unique_ptr<GraphicsPress> press = PressView(graphicIn(*root), ViewMotion::Rotate);
        const Point start = {100 * FixCoordsPerPoint, 0};
        // Around the line of sight, so that nothing changes but the box's outline.
        const Point across = {100 * FixCoordsPerPoint, 100 * FixCoordsPerPoint};
        ASSERT_TRUE(press->dragTo(*root, {start, across}));
        EXPECT_NEAR(unit() / before, 1, 0.2);
        ASSERT_TRUE(press->dragTo(*root, {start, across, false, true}));
        press->end(*root);
        unit();
        Graphics3DBox const& graphic = graphicIn(*root);
        EXPECT_EQ(graphic.option(Graphic3DOption::SphericalRegion).boolValue(), each.isRegionLeft);
        EXPECT_EQ(graphic.option(Graphic3DOption::ViewAngle).doubleValue() != OptionCode::Automatic,
                  each.isAngleLeft);
    }
}

// Also one from infinity, or through a matrix: at first as large as before, then larger each time.
TEST(ViewPress, ZoomsIntoEveryView)
{
    for (std::string const options : {"", ", ViewPoint -> {0, 0, Infinity}", ThroughMatrix}) {
        SCOPED_TRACE(options);
        FormulaSheet const sheet("Graphics3DBox[CuboidBox[{0, 0, 0}]" + options + ", ImageSize -> 200]");
        BoxSlot root = sheet.formulas().at(0).box->clone();
        const auto unit = [&root] {
            FormatBox(root, DefaultSheetStyle("Output"));
            return shownUnit(graphicIn(*root));
        };
        for (int i = 0; i < 2; ++i) {
            const double before = unit();
            const std::unique_ptr<GraphicsPress> press = PressView(graphicIn(*root), ViewMotion::Zoom);
            ASSERT_TRUE(press->dragTo(*root, {}));
            EXPECT_NEAR(unit() / before, 1, 0.03);
            ASSERT_TRUE(press->dragTo(*root, {{}, {0, -30 * FixCoordsPerPoint}}));
            EXPECT_GT(unit() / before, 1.1);
        }
    }
}

// Everything but their places stays as it is.
TEST(ViewPress, TurnsLightsWithTheMouse)
{
    FormulaSheet const sheet(
        "Graphics3DBox[SphereBox[{0, 0, 0}], Lighting -> {{\"Ambient\", GrayLevel[0.2]}, "
        "{\"Directional\", GrayLevel[1], ImageScaled[{0, 0, 1}]}, "
        "{\"Point\", GrayLevel[1], {0, -5, 0}, {1, 0, 0.5}}}, ViewPoint -> {0, -3, 0}, ImageSize -> 200]");
    BoxSlot root = sheet.formulas().at(0).box->clone();
    const std::unique_ptr<GraphicsPress> press = PressView(graphicIn(*root), ViewMotion::TurnLights);
    ASSERT_TRUE(press->dragTo(*root, {{}, {100 * FixCoordsPerPoint, 0}}));
    ExprObject const* const lights = graphicIn(*root).option(Graphic3DOption::Lighting).display();
    const std::string text = ExprToString(lights);
    EXPECT_EQ(text.find("{{\"Ambient\", GrayLevel[0.2]}"), 0u) << text;
    EXPECT_NE(text.find("{1, 0, 0.5}"), text.npos) << text;
    // Both shine from the right now, as the viewer sees it.
    EXPECT_GT(lights->part(2, 3)->part(1)->partReal(1), 0.3) << text;
    EXPECT_GT(lights->part(3, 3)->partReal(1), 1) << text;
}
