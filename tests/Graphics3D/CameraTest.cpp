#include "Graphics3D/Camera.h"

#include "Boxes/BoxErrors.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/FormulaSheet.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics3D/Graphics3DBox.h"
#include "Graphics3D/ViewOptions.h"
#include "Support/Boxes.h"
#include "Support/Graphics3D.h"

#include <gtest/gtest.h>

namespace {

constexpr PlotBox Tall = {{0, 0, 0}, {2, 1000, 4}, {1, 1, 0.5}};

void expectNear(Vector3 const& place, Vector3 const& expected)
{
    EXPECT_LT(Distance(place, expected), 1e-6 * (1 + Length(expected)))
        << place.x << ' ' << place.y << ' ' << place.z;
}

}

TEST(Camera, FollowsTheLineOfSightThroughTheBox)
{
    Camera camera;
    ViewRequest fromAbove;
    fromAbove.viewPoint = {0, 0, 2};
    fromAbove.isAtInfinity = true;
    camera.setUp(Tall, fromAbove);
    const auto [enters, leaves] = camera.lineOfSight({0.5, 0.5});
    expectNear(enters, {1, 500, 4});
    expectNear(leaves, {1, 500, 0});
    // Beside the box it goes from the height of its top to that of its bottom.
    const auto [above, below] = camera.lineOfSight({5, 0.5});
    EXPECT_NEAR(above.z, 4, 1e-9);
    EXPECT_NEAR(below.z, 0, 1e-9);
}

// A kernel gets the view in numbers. Set again, they show the same.
TEST(Camera, LooksTheSameWithTheNumbersThatItTells)
{
    char const* const views[] = {"",
                                 "ViewPoint -> {-1, 2, 0.3}, BoxRatios -> {1, 2, 0.5}",
                                 "ViewPoint -> {0, Infinity, 0}",
                                 "ViewVector -> {{3, -4, 1}, {0, 0.5, 0}}, ViewAngle -> 0.7",
                                 "ViewVertical -> {1, 0, 0.5}, ViewCenter -> {{0.5, 0.2, 0.5}, {0.3, 0.5}}",
                                 "ViewPoint -> Top, SphericalRegion -> True"};
    for (std::string const view : views) {
        FormulaSheet const sheet("Graphics3DBox[CuboidBox[{0, 0, 0}, {1, 2, 300}]" +
                                 (view.empty() ? "" : ", " + view) + "]");
        BoxSlot root = sheet.formulas().at(0).box->clone();
        Graphics3DBox& graphic = test::graphicIn(*root);
        const auto shown = [&] {
            FormatBox(root, DefaultSheetStyle("Output"));
            Camera const& camera = graphic.camera();
            const Vector3 inPlane = camera.fullMatrix().mapPoint({0.1, -0.2, 0.05});
            return Vector3{inPlane.x - camera.imageCenter().x, inPlane.y - camera.imageCenter().y, 0};
        };
        const Vector3 before = shown();
        ChangeGraphicOptions(graphic, ViewInNumbers(graphic));
        SCOPED_TRACE(view);
        expectNear(shown(), before);
    }
}

TEST(Camera, ReportsWhatIsWrongWithAView)
{
    struct
    {
        char const* option;
        TextResource message;
    } const cases[] = {{"ViewPoint -> {1, 2}", TextResource::GEBadViewPoint},
                       {"ViewAngle -> 4.", TextResource::GEBadViewAngle},
                       {"ViewRange -> {5}", TextResource::GEBadViewRange},
                       {"ViewVector -> x", TextResource::GEBadViewVector},
                       {"ViewPoint -> {0, 0, 0}", TextResource::GEViewPointAtCenter},
                       {"ViewVertical -> {0, 0, 0}", TextResource::GEBadViewVertical},
                       {"ViewMatrix -> x", TextResource::GEBadViewMatrix},
                       {"ViewMatrix -> {x, y}", TextResource::GEBadViewMatrixElement}};
    for (auto const& [option, message] : cases) {
        FormulaSheet const sheet("Graphics3DBox[SphereBox[{0, 0, 0}], " + std::string(option) + "]");
        const ErrorList errors = BoxFullErrorList(test::graphicIn(*sheet.formulas().at(0).box));
        ASSERT_FALSE(errors.empty()) << option;
        EXPECT_EQ(errors.front().number, int(message)) << option;
    }
}
