// Graphics in space that nobody would make, but a file may hold: they are laid out, drawn, pointed at and
// turned, and come back as they were written.
#include "Boxes/BoxWalks.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/BoxCheck.h"
#include "Drawing/BackEnds/DumpGraphics.h"
#include "Graphics3D/Graphics3DBox.h"
#include "Graphics3D/ViewPress.h"
#include "Support/BoxText.h"
#include "Support/FirstBox.h"
#include "Support/RandomGraphicText.h"

namespace {

class RandomScene final : test::RandomGraphicText
{
public:
    using RandomGraphicText::RandomGraphicText;

    std::string make()
    {
        return "Graphics3DBox[" + item(4) + ", Method -> {\"SpherePoints\" -> {" + number() +
               ", 5}}, ImageSize -> 60" + options();
    }

private:
    std::string number()
    {
        static constexpr char const* odd[] = {"0",        "-1",  "1.*^300",  "-1.*^300", "1.*^-300",
                                              "Infinity", "x",   "\"y\"",    "5",        "Indeterminate",
                                              "-0.",      "1/2", "Automatic"};
        return below(8) == 0 ? oneOf(odd) : std::to_string((below(2001) - 1000) / 100.0);
    }
    std::string triple() { return "{" + number() + ", " + number() + ", " + number() + "}"; }
    std::string point()
    {
        switch (below(16)) {
        case 0:
            return "Scaled[" + triple() + "]";
        case 1:
            return "Offset[{3, 4}, " + point() + "]";
        case 2:
            return std::to_string(below(6));
        default:
            return triple();
        }
    }
    std::string points()
    {
        return list(6, [this] { return point(); });
    }
    std::string index() { return std::to_string(below(7)); }
    std::string indices()
    {
        return list(5, [this] { return index(); });
    }

    std::string directive() override
    {
        static constexpr char const* all[] = {
            "RGBColor[1, 0, 0]",   "Opacity[0.4]",        "Thickness[0.01]",
            "Specularity[1, 5]",   "Glow[GrayLevel[1]]",  "EdgeForm[None]",
            "PointSize[Large]",    "Dashing[{0.01}]",     "FaceForm[RGBColor[0, 1, 0], None]",
            "Lighting -> Neutral", "Opacity[x]",          "AbsoluteDashing[{0, 1.*^-9}]",
            "Thickness[1.*^300]",  "EdgeForm[Opacity[0]]"};
        return oneOf(all);
    }
    std::string item(int depth) override
    {
        static constexpr char const* primitives[] = {"Line3DBox", "Point3DBox", "Polygon3DBox"};
        switch (below(depth > 0 ? 14 : 8)) {
        case 0:
            return "SphereBox[" + point() + ", " + number() + "]";
        case 1:
            return "CylinderBox[{" + point() + ", " + point() + "}, " + number() + "]";
        case 2:
            return "CuboidBox[" + point() + ", " + triple() + "]";
        case 3:
            return "Text3DBox[\"text\", " + point() + ", " + triple() + ", {" + number() + ", " + number() +
                   "}]";
        case 8:
            return "GraphicsComplex3DBox[" + points() + ", " + oneOf(primitives) + "[" + indices() + "]]";
        case 9:
            return "GeometricTransformation3DBox[" + item(depth - 1) + ", " + triple() + "]";
        case 10:
            return "GeometricTransformation3DBox[" + item(depth - 1) + ", {{" + triple() + ", " + triple() +
                   ", " + triple() + "}, " + triple() + "}]";
        case 11:
            return "StyleBox[" + item(depth - 1) + ", " + directive() + "]";
        case 12:
        case 13:
            return items(depth);
        default:
            return oneOf(primitives) + "[" +
                   (below(3) == 0 ? list(3, [this] { return points(); }) : points()) + "]";
        }
    }
    std::string option() override
    {
        static constexpr char const* names[] = {"ViewPoint",  "ViewVertical", "ViewCenter", "BoxRatios",
                                                "ViewVector", "ViewAngle",    "ViewRange",  "PlotRange"};
        static constexpr char const* others[] = {"Axes -> True",
                                                 "FaceGrids -> All",
                                                 "Boxed -> False",
                                                 "SphericalRegion -> True",
                                                 "ViewPoint -> {0, 0, Infinity}",
                                                 "ViewAngle -> All",
                                                 "AxesEdge -> {{-1, 1}, None, Automatic}",
                                                 "AxesLabel -> {x, y, z}",
                                                 "Ticks -> {{0, {1, one}}, None, Automatic}",
                                                 "Ticks -> {{{0, one, {x, 1}}}, x}",
                                                 "AxesStyle -> {RGBColor[1, 0, 0], x}",
                                                 "PlotLabel -> SqrtBox[\"x\"]",
                                                 "Prolog -> {RectangleBox[{0, 0}], x}",
                                                 "Epilog -> InsetBox[\"x\", Scaled[{2, 1}]]",
                                                 "RotationAction -> Clip",
                                                 "Lighting -> {{x, {{{0, 0, 1}, x}, 1}}, \"Spot\", {}}",
                                                 "ClipPlanes -> {{1, 0, 0, 0}}",
                                                 "ViewMatrix -> {{{1, 0}}, x}",
                                                 "Lighting -> {{\"Point\", x, {1, 2}}}"};
        switch (below(4)) {
        case 0:
            return oneOf(names) + " -> " + number();
        case 1:
            return oneOf(names) + " -> " + triple();
        default:
            return oneOf(others);
        }
    }
};

TEST(RandomScenes, AreDrawnTurnedAndComeBackAsTheyWereWritten)
{
    for (unsigned seed = 1; seed <= 60; ++seed) {
        const std::string source = RandomScene(seed).make();
        SCOPED_TRACE(std::to_string(seed) + ": " + source);
        BoxSlot box = test::boxFromText(source);
        ASSERT_TRUE(box);
        const auto show = [&box] {
            FormatBox(box, DefaultSheetStyle("Output"));
            ASSERT_EQ(CheckBoxTree(*box, BoxState::LaidOut), "");
            DumpGraphics graphics;
            DrawBox(graphics, *box, 0, box->ascent, {}, LargeRect);
        };
        show();
        const std::string text = test::boxText(*box);
        BoxSlot again = test::boxFromText(text);
        ASSERT_TRUE(again);
        ASSERT_EQ(test::boxText(*again), text);

        auto* const graphic = test::firstBox<Graphics3DBox>(*box, BoxTypeNumber::Graphics3DBox);
        if (!graphic)
            continue;
        for (int i = 0; i < 5; ++i)
            graphic->boxAtPoint({graphic->width * i / 4, -graphic->ascent * i / 4});
        const std::unique_ptr<GraphicsPress> press = PressView(*graphic, ViewMotion(seed % 4));
        press->dragTo(*box, {{100, 100}, {900, -700}});
        show();
        press->end(*box);
        show();
    }
}

}
