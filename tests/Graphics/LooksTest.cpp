// What graphics look like, by the calls that draw them.
#include "Boxes/BoxWalks.h"
#include "Boxes/FormatPass.h"
#include "Drawing/BackEnds/DumpGraphics.h"
#include "Drawing/PostScript/PostScriptGraphics.h"
#include "Foundation/ByteArray.h"
#include "Graphics/ForEachGraphic.h"
#include "Graphics/PaperLooks.h"
#include "Support/BoxText.h"

#include <gtest/gtest.h>

namespace {

BoxSlot laidOut(std::string const& source)
{
    BoxSlot box = test::boxFromText(source);
    FormatBox(box, DefaultSheetStyle("Output"));
    return box;
}

std::string drawn(std::string const& source)
{
    const BoxSlot box = laidOut(source);
    DumpGraphics graphics;
    DrawBox(graphics, *box, 0, box->ascent, {}, LargeRect);
    return graphics.takeText();
}

}

TEST(GraphicsLooks, AreTheSameHoweverTheyAreSaid)
{
    struct
    {
        char const *one, *other;
    } const pairs[] = {
        // A list of directives for ticks and grid lines.
        {"GraphicsBox[CircleBox[], Axes -> True, Ticks -> {{{0.5, \"A\", {0.1, 0}, {RGBColor[1, 0, 0], "
         "Thickness[0.02]}}}, None}]",
         "GraphicsBox[CircleBox[], Axes -> True, Ticks -> {{{0.5, \"A\", {0.1, 0}, Directive[RGBColor[1, 0, "
         "0], Thickness[0.02]]}}, None}]"},
        {"Graphics3DBox[SphereBox[{0, 0, 0}], FaceGrids -> {{{0, 0, -1}, {{{0.5, {RGBColor[1, 0, 0]}}}, "
         "{}}}}]",
         "Graphics3DBox[SphereBox[{0, 0, 0}], FaceGrids -> {{{0, 0, -1}, {{{0.5, RGBColor[1, 0, 0]}}, "
         "{}}}}]"},
        // The sides of a frame.
        {"GraphicsBox[CircleBox[], Frame -> {{True, False}, {False, False}}, FrameStyle -> {{RGBColor[1, 0, "
         "0], GrayLevel[0.5]}, {GrayLevel[0.6], GrayLevel[0.7]}}]",
         "GraphicsBox[CircleBox[], Frame -> {{True, False}, {False, False}}, FrameStyle -> RGBColor[1, 0, "
         "0]]"},
        {"GraphicsBox[CircleBox[], Frame -> {{False, False}, {False, True}}, FrameStyle -> {{RGBColor[1, 0, "
         "0], GrayLevel[0.5]}, {GrayLevel[0.6], GrayLevel[0.7]}}]",
         "GraphicsBox[CircleBox[], Frame -> {{False, False}, {False, True}}, FrameStyle -> GrayLevel[0.7]]"},
        // Sizes and bold type, as kernels write them.
        {"GraphicsBox[{CircleBox[], InsetBox[StyleBox[\"x\", 24, Italic], {0, 0}]}, Axes -> True, LabelStyle "
         "-> "
         "Directive[16, Bold], TicksStyle -> 7]",
         "GraphicsBox[{CircleBox[], InsetBox[StyleBox[\"x\", FontSize -> 24, FontSlant -> \"Italic\"], {0, "
         "0}]}, Axes -> True, LabelStyle -> {FontSize -> 16, FontWeight -> \"Bold\"}, TicksStyle -> "
         "{FontSize -> "
         "7}]"},
        {"GraphicsBox[CircleBox[], Axes -> True, PlotLabel -> \"x\", LabelStyle -> {Large, RGBColor[1, 0, "
         "0]}]",
         "GraphicsBox[CircleBox[], Axes -> True, PlotLabel -> \"x\", LabelStyle -> {FontSize -> Large, "
         "FontColor -> RGBColor[1, 0, 0]}]"},
        // Directives around a graphic that stands in another.
        {"GraphicsBox[{RGBColor[1, 0, 0], AbsoluteThickness[3], Opacity[0.5], "
         "InsetBox[GraphicsBox[CircleBox[], "
         "Frame -> True], {0, 0}]}]",
         "GraphicsBox[InsetBox[GraphicsBox[CircleBox[], Frame -> True], {0, 0}]]"},
        {"GraphicsBox[InsetBox[BoxData[FractionBox[\"x\", \"2\"], TraditionalForm], {0, 0}]]",
         "GraphicsBox[InsetBox[FractionBox[\"x\", \"2\"], {0, 0}]]"},
        {"Graphics3DBox[{SphereBox[{0, 0, 0}, Dynamic[2]], CuboidBox[{0, 0, 0}, Dynamic[{3, 3, 3}]]}]",
         "Graphics3DBox[{SphereBox[{0, 0, 0}, 2], CuboidBox[{0, 0, 0}, {3, 3, 3}]}]"},
    };
    for (auto const& [one, other] : pairs)
        EXPECT_EQ(drawn(one), drawn(other)) << one;
}

TEST(GraphicsLooks, KeepTheGapsOfDashedLines)
{
    const auto hasGaps = [](std::string const& directive) {
        return drawn("GraphicsBox[{" + directive + ", LineBox[{{0, 0}, {1, 1}}]}]").find(" butt") !=
               std::string::npos;
    };
    EXPECT_TRUE(hasGaps("AbsoluteDashing[{4, 2}]"));
    EXPECT_FALSE(hasGaps("AbsoluteDashing[{0, 4}]")); // dots
    EXPECT_FALSE(hasGaps("AbsoluteThickness[2]"));
}

// A legend as white as the page hides the curves behind it.
TEST(GraphicsLooks, KeepTheGroundOfLegends)
{
    const auto legend = [](std::string const& ground) {
        return drawn("GraphicsBox[{LineBox[{{0, 0}, {1, 1}}], InsetBox[FrameBox[\"x\"" + ground +
                     "], {0, 0}]}]");
    };
    EXPECT_NE(legend(", Background -> GrayLevel[1]"), legend(""));
}

// PostScript knows no opacity: only a picture shows what lies behind.
TEST(GraphicsLooks, KeepWhatTranslucentAreasShowInPostScript)
{
    const auto holdsPicture = [](std::string const& directive) {
        const BoxSlot box = laidOut("GraphicsBox[{" + directive + ", DiskBox[{0, 0}], DiskBox[{1, 0}]}]");
        PostScriptGraphics graphics(nullptr, PostScriptOutput::Picture);
        graphics.startDocument();
        graphics.startPage({0, 0, 400 * FixCoordsPerPoint, 400 * FixCoordsPerPoint}, 1);
        DrawBox(graphics, *box, 0, box->ascent, {}, LargeRect);
        graphics.endPage(1);
        graphics.endDocument(1);
        return std::string(graphics.getStreamData()->text()).find("colorimage") != std::string::npos;
    };
    EXPECT_TRUE(holdsPicture("Opacity[0.5]"));
    EXPECT_FALSE(holdsPicture("RGBColor[1, 0, 0]"));
}

TEST(GraphicsLooks, TellWhatWasMadeForPaper)
{
    constexpr RGBColor darkPage = {0x1F00, 0x2100, 0x2600};
    struct
    {
        char const* source;
        bool isForPaper;
    } const cases[] = {
        {"GraphicsBox[{CircleBox[], InsetBox[\"a\", {0, 0}]}, Frame -> True]", false},
        {"GraphicsBox[{GrayLevel[0], InsetBox[\"a\", {0, 0}]}]", false}, // texts are as light as it takes
        {"GraphicsBox[{RGBColor[1, 0.5, 0], CircleBox[]}]", false},
        {"GraphicsBox[{GrayLevel[0], CircleBox[]}]", true},
        {"GraphicsBox[{GrayLevel[0], {RGBColor[1, 0.5, 0], CircleBox[]}}]", false},
        {"GraphicsBox[{GrayLevel[0], CircleBox[]}, Background -> GrayLevel[1]]", false},
        {"GraphicsBox[CircleBox[], Axes -> True, AxesStyle -> GrayLevel[0]]", true},
        {"GraphicsBox[{EdgeForm[GrayLevel[0]], FaceForm[], DiskBox[]}]", true},
        {"GraphicsBox[{EdgeForm[GrayLevel[0]], FaceForm[GrayLevel[0.9]], DiskBox[]}]", true},
        {"GraphicsBox[{FaceForm[GrayLevel[0.9]], DiskBox[]}]", false},
        {"GraphicsBox[{{FaceForm[GrayLevel[0.9]], DiskBox[]}, CircleBox[]}]", true},
        {"Graphics3DBox[{EdgeForm[GrayLevel[0]], CuboidBox[{0, 0, 0}]}]", false},
        {"GraphicsBox[{FaceForm[GrayLevel[0.9]], DiskBox[], InsetBox[\"a\", {0, 0}]}]", true},
        {"GraphicsBox[{CircleBox[], InsetBox[\"a\", {0, 0}, Background -> GrayLevel[1]]}]", true},
        {"GraphicsBox[InsetBox[GraphicsBox[{GrayLevel[0], CircleBox[]}], {0, 0}]]", true},
        {"Graphics3DBox[{GrayLevel[0], Line3DBox[{{0, 0, 0}, {1, 1, 1}}]}]", true},
        {"Graphics3DBox[SphereBox[{0, 0, 0}], Axes -> True]", false},
    };
    for (auto const& [source, isForPaper] : cases) {
        const BoxSlot box = laidOut(source);
        ForEachGraphic(*box, [&](GraphicRoot const& graphic) {
            EXPECT_EQ(IsMadeForPaper(graphic, darkPage), isForPaper) << source;
        });
    }
}
