#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/BoxCheck.h"
#include "Editing/Selection.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Editing/Arrange.h"
#include "Graphics/Editing/AxisPress.h"
#include "Graphics/Editing/ElementAt.h"
#include "Graphics/Editing/ElementPress.h"
#include "Graphics/Editing/GraphicsPoint.h"
#include "Graphics/Editing/RangePress.h"
#include "Graphics/GraphicRoot.h"
#include "Graphics/SettingsByHand.h"
#include "Graphics2D/GraphicsBox.h"
#include "Options/CommandNumbers.h"
#include "Support/BoxText.h"

#include <algorithm>

namespace {

class GraphicEditingTest : public testing::Test
{
protected:
    static BoxSlot laidOut(std::string const& text)
    {
        BoxSlot box = test::boxFromText(text);
        FormatBox(box, DefaultSheetStyle("Output"), BoxContext::Typeset);
        return box;
    }
    static std::vector<GraphicRoot*> graphicsIn(Box& box)
    {
        if (box.isGraphicsRoot())
            return {static_cast<GraphicRoot*>(&box)};
        std::vector<GraphicRoot*> all;
        for (BoxSlot const& child : box.children())
            if (child)
                std::ranges::copy(graphicsIn(*child), std::back_inserter(all));
        return all;
    }
    static GraphicRoot& graphicIn(Box& box) { return *graphicsIn(box).front(); }
    static Point shownAt(CoordinateFrames const& frames, double x, double y)
    {
        const FloatPoint place = frames.pointToDrawing({.plain = {x, y}});
        return {PointsToFixCoord(place.x), PointsToFixCoord(place.y)};
    }
};

// Positions are counted in the graphic: a line of two points has three characters.
TEST_F(GraphicEditingTest, ReplacesWholeElements)
{
    struct
    {
        char const* content;
        int left, right;
        char const *added, *after;
        int selected;
    } const cases[] = {
        {"{LineBox[{{0, 0}, {1, 1}}], LineBox[{{0, 0}, {2, 2}}]}", 1, 4, "", "LineBox[{{0, 0}, {2, 2}}]", 1},
        {"{LineBox[{{0, 0}, {1, 1}}], LineBox[{{0, 0}, {2, 2}}]}", 1, 7, "", "{}", 1},
        // A point that cannot be edited alone takes its line along.
        {"{LineBox[{{0, 0}, {1, 1}}], LineBox[{{0, 0}, {2, 2}}]}", 5, 6, "", "LineBox[{{0, 0}, {1, 1}}]", 4},
        {"{LineBox[{{0, 0}, {1, 1}}]}", 4, 4, "LineBox[{{3, 3}, {4, 4}}]",
         "{LineBox[{{0, 0}, {1, 1}}], LineBox[{{3, 3}, {4, 4}}]}", 7},
        {"LineBox[{{0, 0}, {1, 1}}]", 1, 1, "LineBox[{{3, 3}, {4, 4}}]",
         "{LineBox[{{3, 3}, {4, 4}}], LineBox[{{0, 0}, {1, 1}}]}", 4},
        {"{RGBColor[1, 0, 0], LineBox[{{0, 0}, {1, 1}}], LineBox[{{0, 0}, {2, 2}}]}", 1, 4, "",
         "{RGBColor[1, 0, 0], LineBox[{{0, 0}, {2, 2}}]}", 1},
    };
    for (auto const& each : cases) {
        BoxSlot box = laidOut("GraphicsBox[" + std::string(each.content) + "]");
        GraphicRoot& graphic = graphicIn(*box);
        BoxSlot added;
        if (*each.added)
            added = BoxFromExpression(ParseStringToExpr(each.added).get(), BoxContext::Graphics2D);
        CharacterRange selected;
        BoxSlot& slot = box->children()[0];
        EXPECT_TRUE(graphic.replace(slot, each.left, each.right, added, selected, nullptr)) << each.content;
        EXPECT_EQ(test::expressionText(graphic), "GraphicsBox[" + std::string(each.after) + "]");
        EXPECT_EQ(selected, (CharacterRange{each.selected, 0})) << each.after;
        box->recomputeMarks();
        FormatBox(box, DefaultSheetStyle("Output"), BoxContext::Typeset);
        EXPECT_EQ(CheckBoxTree(*box, BoxState::LaidOut), "") << each.after;
    }
}

TEST_F(GraphicEditingTest, ChangesOptionsOfBothKindsByTheSameNumbers)
{
    BoxSlot box = laidOut("GraphicsBox[LineBox[{{0, 0}, {1, 1}}], ImageSize -> 100]");
    GraphicRoot& graphic = graphicIn(*box);
    const OptionRule size = {CommandOrOption::GraphicsBoxOptionsImageSize, false, MakeIntegerExpr(200)};
    EXPECT_TRUE(ChangeGraphicOptions(graphic, {&size, 1}));
    EXPECT_FALSE(ChangeGraphicOptions(graphic, {&size, 1}));
    FormatBox(box, DefaultSheetStyle("Output"), BoxContext::Typeset);
    EXPECT_EQ(graphic.width, PointsToFixCoord(200));
    EXPECT_EQ(test::expressionText(graphic), "GraphicsBox[LineBox[{{0, 0}, {1, 1}}], ImageSize->200]");
}

TEST_F(GraphicEditingTest, KnowsTheCoordinatesUnderAPoint)
{
    BoxSlot box = laidOut("RowBox[{\"x\", GraphicsBox[LineBox[{{0, 0}, {10, 10}}], ImageSize -> 100, "
                          "PlotRange -> {{0, 10}, {0, 20}}, AspectRatio -> 1]}]");
    Box const& graphic = *box->child(box->childCount() - 1)->child(0);
    const Point corner = graphic.pointOffsetInAncestor();
    const Point middle = {corner.x + graphic.width / 2, corner.y + (graphic.descent - graphic.ascent) / 2};
    const GraphicsPoint found = GraphicsAt(*box, middle);
    EXPECT_EQ(found.graphic, &graphic);
    EXPECT_NEAR(found.plain.x, 5, 0.1);
    EXPECT_NEAR(found.plain.y, 10, 0.2);
    EXPECT_NEAR(found.scaled.y, 0.5, 0.01);
    EXPECT_NEAR(found.imageScaled.x, 0.5, 0.01);
    EXPECT_FALSE(GraphicsAt(*box, {1, 0}).graphic);
}

// Ten points of the picture are one unit of the plot.
TEST_F(GraphicEditingTest, MovesTheElementUnderThePointer)
{
    struct
    {
        char const* element;
        FloatPoint pressed; // in the plot
        char const* after;  // two units to the right and one up; none where nothing is hit or can move
    } const cases[] = {
        {"PointBox[{3, 3}]", {3.1, 3}, "PointBox[{5., 4.}]"},
        {"PointBox[{3, 3}]", {4, 3}, ""},
        {"LineBox[{{1, 1}, {5, 5}}]", {3.1, 3}, "LineBox[{{3., 2.}, {7., 6.}}]"},
        {"LineBox[{{1, 1}, {5, 5}}]", {4, 2}, ""},
        {"PolygonBox[{{1, 1}, {5, 1}, {5, 5}}]", {4, 2}, "PolygonBox[{{3., 2.}, {7., 2.}, {7., 6.}}]"},
        {"PolygonBox[{{1, 1}, {5, 1}, {5, 5}}]", {2, 4}, ""},
        {"ArrowBox[{{1, 1}, {5, 1}}]", {5, 1}, "ArrowBox[{{3., 2.}, {7., 2.}}]"},
        {"CircleBox[{4, 4}, 2]", {6, 4}, "CircleBox[{6., 5.}, 2]"},
        {"CircleBox[{4, 4}, 2]", {4, 4}, ""},
        {"DiskBox[{4, 4}, {2, 1}]", {5, 4}, "DiskBox[{6., 5.}, {2, 1}]"},
        {"DiskBox[{4, 4}, 2, {0, 1.5}]", {3, 3}, ""},
        // As flat as a line, or nearly so.
        {"CircleBox[{4, 4}, {0, 2}]", {4, 5}, "CircleBox[{6., 5.}, {0, 2}]"},
        {"CircleBox[{4, 4}, {2, 0.05}]", {5, 4.2}, "CircleBox[{6., 5.}, {2, 0.05}]"},
        {"CircleBox[{4, 4}, {2, 0}]", {5, 5}, ""},
        {"RectangleBox[{1, 1}, {3, 2}]", {2, 1.5}, "RectangleBox[{3., 2.}, {5., 3.}]"},
        {"PointBox[Scaled[{0.5, 0.5}]]", {5, 5}, "PointBox[Scaled[{0.7, 0.6}]]"},
        {"PointBox[Offset[{10, 0}, {4, 5}]]", {5, 5}, "PointBox[Offset[{10, 0}, {6., 6.}]]"},
        {"GeometricTransformationBox[PointBox[{1, 1}], {{{2, 0}, {0, 2}}, {0, 0}}]",
         {2, 2},
         "GeometricTransformationBox[PointBox[{2., 1.5}], {{{2, 0}, {0, 2}}, {0, 0}}]"},
    };
    for (auto const& each : cases) {
        const auto graphicWith = [](std::string const& element) {
            return "GraphicsBox[" + element +
                   ", ImagePadding->0, ImageSize->{100, 100}, PlotRange->{{0, 10}, {0, 10}}]";
        };
        BoxSlot box = laidOut(graphicWith(each.element));
        GraphicRoot& graphic = graphicIn(*box);
        CoordinateFrames frames;
        graphic.pushTransform(frames, {});
        GraphicElement const* const element =
            ElementAt(graphic, shownAt(frames, each.pressed.x, each.pressed.y));
        const auto press = element ? PressElements({{const_cast<GraphicElement*>(element), 0, {}}}) : nullptr;
        ASSERT_EQ(bool(press), *each.after != 0) << each.element;
        if (!press)
            continue;
        constexpr Point way = {20 * FixCoordsPerPoint, -10 * FixCoordsPerPoint};
        // Each step counts from the click.
        press->dragTo(*box, {{}, {way.x / 2, way.y * 3}});
        press->dragTo(*box, {{}, way});
        press->end(*box);
        EXPECT_TRUE(graphic.child(0)->equal(*graphicIn(*laidOut(graphicWith(each.after))).child(0),
                                            {.isStrict = true}))
            << test::expressionText(graphic);
    }
}

// The graphic's own characters count from 1: a line has one for each point and one for each way between two.
TEST_F(GraphicEditingTest, MovesTheChosenPoints)
{
    struct
    {
        char const* element;
        int left, right; // in the element
        bool isConstrained;
        char const* after; // two units to the right and one up
    } const cases[] = {
        {"LineBox[{{1, 1}, {5, 5}, {9, 1}}]", 2, 3, false, "LineBox[{{1, 1}, {7., 6.}, {9, 1}}]"},
        {"LineBox[{{1, 1}, {5, 5}, {9, 1}}]", 1, 2, false, "LineBox[{{3., 2.}, {7., 6.}, {9, 1}}]"},
        {"LineBox[{{1, 1}, {5, 5}, {9, 1}}]", 2, 3, true, "LineBox[{{1, 1}, {6.5, 6.5}, {9, 1}}]"},
        {"LineBox[{{{1, 1}, {2, 2}}, {{3, 3}, {4, 4}}}]", 4, 5, false,
         "LineBox[{{{1, 1}, {2, 2}}, {{5., 4.}, {4, 4}}}]"},
        {"PolygonBox[{{1, 1}, {5, 1}, {5, 5}}]", 6, 7, false, "PolygonBox[{{3., 2.}, {5, 1}, {7., 6.}}]"},
        {"DiskBox[{4, 4}, {2, 1}]", 1, 2, false, "DiskBox[{4, 4}, {4., 2.}]"},
        {"DiskBox[{4, 4}, {2, 1}]", 1, 2, true, "DiskBox[{4, 4}, {4., 2.}]"},
        {"DiskBox[{4, 4}, {3, 3}]", 0, 1, false, "DiskBox[{6., 5.}, {1., 2.}]"},
        {"RectangleBox[{1, 1}, {3, 2}]", 1, 2, false, "RectangleBox[{1, 1}, {5., 3.}]"},
        {"RasterBox[{{0, 1}}]", 1, 2, false, "RasterBox[{{0, 1}}, {{0, 0}, {4., 2.}}]"},
    };
    for (auto const& each : cases) {
        BoxSlot box = laidOut("GraphicsBox[" + std::string(each.element) +
                              ", ImagePadding->0, ImageSize->{100, 100}, PlotRange->{{0, 10}, {0, 10}}]");
        GraphicRoot& graphic = graphicIn(*box);
        Selection selection(box.get(), nullptr);
        const int start = graphic.child(0)->characterOffsetInAncestor(box.get());
        selection.setSegment(start + each.left, start + each.right);
        const auto press = PressElements(SelectedElements(selection));
        ASSERT_TRUE(press) << each.element;
        constexpr Point way = {20 * FixCoordsPerPoint, -10 * FixCoordsPerPoint};
        press->dragTo(*box, {{}, way, each.isConstrained});
        EXPECT_EQ(test::expressionText(*graphic.child(0)), each.after) << each.element;
    }
}

// Two points, the first of them at {1, 1}, are shared; the element moves two units to the right and one up.
TEST_F(GraphicEditingTest, MovesSharedPointsWithWhatElementsHaveThemselves)
{
    struct
    {
        char const *element, *points, *after;
    } const cases[] = {
        {"InsetBox[\"a\", 1]", "{{3., 2.}, {4, 4}}", "InsetBox[\"a\", 1]"},
        {"RectangleBox[1, {3, 2}]", "{{3., 2.}, {4, 4}}", "RectangleBox[1, {5., 3.}]"},
        {"RectangleBox[{0, 0}, 2]", "{{1, 1}, {6., 5.}}", "RectangleBox[{2., 1.}, 2]"},
        {"DiskBox[1, 2]", "{{3., 2.}, {4, 4}}", "DiskBox[1, 2]"},
    };
    for (auto const& each : cases) {
        BoxSlot box =
            laidOut("GraphicsBox[GraphicsComplexBox[{{1, 1}, {4, 4}}, " + std::string(each.element) +
                    "], ImagePadding->0, ImageSize->{100, 100}, PlotRange->{{0, 10}, {0, 10}}]");
        auto& element = static_cast<GraphicElement&>(*graphicIn(*box).child(0)->child(0));
        const Rect before = RectOfElement(element);
        const auto press = PressElements({{&element, 0, {}}});
        ASSERT_TRUE(press) << each.element;
        for (const int step : {1, 2}) {
            press->dragTo(*box, {{}, {10 * step * FixCoordsPerPoint, -5 * step * FixCoordsPerPoint}});
            FormatBox(box, DefaultSheetStyle("Output"), BoxContext::Typeset);
        }
        press->end(*box);
        EXPECT_NE(RectOfElement(element), before) << each.element;
        EXPECT_EQ(test::expressionText(*graphicIn(*box).child(0)),
                  "GraphicsComplexBox[" + std::string(each.points) + ", " + each.after + "]");
    }
}

// Ranges count in the content; between two points of a line stands the way from one to the other.
TEST_F(GraphicEditingTest, DeletesTheChosenPoints)
{
    struct
    {
        char const* content;
        std::vector<SelectionSegment> chosen;
        char const* after;
    } const cases[] = {
        {"LineBox[{{1, 1}, {2, 2}, {3, 1}, {4, 2}}]", {{0, 1}, {4, 5}}, "LineBox[{{2, 2}, {4, 2}}]"},
        {"{LineBox[{{1, 1}, {2, 2}, {3, 1}}], DiskBox[{4, 4}]}", {{1, 2}, {3, 4}}, "DiskBox[{4, 4}]"},
        {"LineBox[{{{1, 1}, {2, 2}}, {{3, 3}, {4, 4}, {5, 5}}}]",
         {{4, 5}},
         "LineBox[{{{1, 1}, {2, 2}}, {{4, 4}, {5, 5}}}]"},
        {"LineBox[{{{1, 1}, {2, 2}}, {{3, 3}, {4, 4}, {5, 5}}}]",
         {{0, 1}},
         "LineBox[{{{3, 3}, {4, 4}, {5, 5}}}]"},
        {"{PolygonBox[{{1, 1}, {5, 1}, {5, 5}}], DiskBox[{4, 4}]}", {{2, 3}}, "DiskBox[{4, 4}]"},
        {"{PointBox[{4, 4}], {Hue[0]}, LineBox[{{1, 1}, {2, 2}, {3, 3}}]}",
         {{0, 2}},
         "{{Hue[0]}, LineBox[{{2, 2}, {3, 3}}]}"},
        {"PolygonBox[{{1, 1}, {5, 1}, {5, 5}, {1, 5}}, VertexColors->{GrayLevel[0], GrayLevel[1], Hue[0], "
         "Hue[1]}]",
         {{3, 4}},
         "PolygonBox[{{1, 1}, {5, 5}, {1, 5}}, VertexColors->{GrayLevel[0], Hue[0], Hue[1]}]"},
        {"PolygonBox[{{{1, 1}, {2, 2}, {3, 1}}, {{3, 3}, {4, 4}, {5, 5}, {5, 3}}}, "
         "VertexColors->{{Hue[0], Hue[0], Hue[0]}, {GrayLevel[0], Hue[0], Hue[1], Hue[0.5]}}]",
         {{1, 2}, {7, 8}},
         "PolygonBox[{{{4, 4}, {5, 5}, {5, 3}}}, VertexColors->{{Hue[0], Hue[1], Hue[0.5]}}]"},
    };
    for (auto const& each : cases) {
        BoxSlot box = MakeBoxDataBox(test::boxFromText("GraphicsBox[" + std::string(each.content) + "]"));
        FormatBox(box, DefaultSheetStyle("Output"), BoxContext::Typeset);
        GraphicRoot& graphic = graphicIn(*box);
        Selection selection(box.get(), nullptr);
        const int start = graphic.child(0)->characterOffsetInAncestor(box.get());
        selection.clearSegments();
        for (SelectionSegment const& chosen : each.chosen)
            selection.segments.include(start + chosen.left, start + chosen.right);
        selection.type = GraphicsBoxRange;
        EXPECT_TRUE(RemovePoints(selection)) << each.content;
        EXPECT_EQ(test::expressionText(*graphicIn(*box).child(0)), each.after) << each.content;
        FormatBox(box, DefaultSheetStyle("Output"), BoxContext::Typeset);
        EXPECT_EQ(CheckBoxTree(*box, BoxState::LaidOut), "") << each.after;
    }
}

// Its right side is moved by twenty points.
TEST_F(GraphicEditingTest, MakesTextsAndGraphicsInItWider)
{
    struct
    {
        char const *inset, *size;
    } const cases[] = {
        {"InsetBox[\"a b\", {5, 5}]", "Offset[{%, Automatic}]"},
        {"InsetBox[GraphicsBox[{}, ImageSize->{40, 20}], {5, 5}]", "Offset[{60., Automatic}]"},
        {"InsetBox[GraphicsBox[{}], {5, 5}, Automatic, 4]", "{6., Automatic}"},
        {"InsetBox[GraphicsBox[{}], {5, 5}, Automatic, {4, 2}]", "{6., 2.}"},
        {"InsetBox[GraphicsBox[{}], {5, 5}, Automatic, Scaled[{0.5, 0.2}]]", "Scaled[{0.7, 0.2}]"},
    };
    for (auto const& each : cases) {
        BoxSlot box = laidOut("GraphicsBox[" + std::string(each.inset) +
                              ", ImagePadding->0, ImageSize->{100, 100}, PlotRange->{{0, 10}, {0, 10}}]");
        GraphicRoot& graphic = graphicIn(*box);
        auto& inset = static_cast<GraphicElement&>(*graphic.child(0));
        const Rect before = RectOfElement(inset);
        const auto press = PressElementHandle({{&inset, 0, {}}}, before, RectHandle::Right);
        ASSERT_TRUE(press) << each.inset;
        press->dragTo(*box, {{}, {20 * FixCoordsPerPoint, 0}});
        press->end(*box);
        FormatBox(box, DefaultSheetStyle("Output"), BoxContext::Typeset);
        const Rect after = RectOfElement(static_cast<GraphicElement&>(*graphicIn(*box).child(0)));
        EXPECT_NEAR(after.left, before.left, FixCoordsPerPoint / 2) << each.inset;
        EXPECT_NEAR(after.right, before.right + 20 * FixCoordsPerPoint, FixCoordsPerPoint / 2) << each.inset;
        const std::string written = test::expressionText(*graphicIn(*box).child(0)), size = each.size;
        const std::size_t open = size.find('%');
        EXPECT_NE(written.find(size.substr(open == size.npos ? 0 : open + 1)), written.npos) << written;
    }
}

TEST_F(GraphicEditingTest, MovesAxesAndTheEpilog)
{
    BoxSlot box =
        laidOut("GraphicsBox[{}, ImagePadding->0, ImageSize->{100, 100}, PlotRange->{{0, 10}, {0, 10}}, "
                "Axes->True, Epilog->DiskBox[{5, 5}, 1]]");
    GraphicRoot& graphic = graphicIn(*box);
    CoordinateFrames frames;
    BoxComputeRootOffset(graphic.child(0), frames);
    const AxesAtPoint axes = AxesAt(static_cast<GraphicsBox&>(graphic), shownAt(frames, 7, 0));
    EXPECT_TRUE(axes.across && !axes.up);
    const auto axis = PressAxes(static_cast<GraphicsBox&>(graphic), axes);
    axis->dragTo(*box, {{}, {0, -30 * FixCoordsPerPoint}});
    axis->end(*box);

    frames = {};
    graphic.pushTransform(frames, {});
    GraphicElement const* const disk = ElementAt(graphic, shownAt(frames, 5, 5));
    ASSERT_TRUE(disk);
    const auto press = PressElements({{const_cast<GraphicElement*>(disk), 0, {}}});
    press->dragTo(*box, {{}, {20 * FixCoordsPerPoint, 0}});
    press->end(*box);
    FormatBox(box, DefaultSheetStyle("Output"), BoxContext::Typeset);
    EXPECT_EQ(test::expressionText(graphicIn(*box)),
              "GraphicsBox[{}, Axes->True, AxesOrigin->{Automatic, 3.}, Epilog->DiskBox[{7., 5.}, 1], "
              "ImagePadding->0, ImageSize->{100, 100}, PlotRange->{{0, 10}, {0, 10}}]");
}

// Where the other axis would cross outside of the range, it is seen at its edge.
TEST_F(GraphicEditingTest, KeepsTheAxesInSightWhenThePlotMoves)
{
    BoxSlot box =
        laidOut("GraphicsBox[{}, Axes->True, AxesOrigin->{0., 5.}, ImagePadding->0, ImageSize->{100, 100}, "
                "PlotRange->{{0, 10}, {0, 10}}]");
    auto const& graphic = static_cast<GraphicsBox&>(graphicIn(*box));
    const auto press = PressRange(graphic, RangeMotion::Pan);
    const auto originAfter = [&](FixCoord x, FixCoord y) {
        press->dragTo(*box, {{}, {x * FixCoordsPerPoint, y * FixCoordsPerPoint}});
        return ExprToString(graphic.option(Graphic2DOption::AxesOrigin).display());
    };
    EXPECT_EQ(originAfter(-20, 0), "{Automatic, 5.}");
    EXPECT_EQ(originAfter(-20, 60), "{Automatic, Automatic}");
    EXPECT_EQ(originAfter(20, 0), "{0., 5.}");
}

TEST_F(GraphicEditingTest, GivesWhatTheUserHasSetToTheGraphicsThatComeInstead)
{
    const OptionRule changes[] = {{CommandOrOption::GraphicsBoxOptionsImageSize, false, MakeIntegerExpr(200)},
                                  {CommandOrOption::GraphicsBoxOptionsAxes, false, Symbol::True}};
    struct
    {
        char const *before, *after;
        bool isChanged = true, isOfFile = false;
        char const* expected;
    } const cases[] = {
        {.before = "", .after = "", .expected = ", ImageSize->200"},
        {.before = ", ImageSize->20", .after = ", ImageSize->20", .expected = ", ImageSize->200"},
        // What the input says now is newer.
        {.before = "", .after = ", ImageSize->5", .expected = ", ImageSize->5"},
        {.before = ", ImageSize->20", .after = "", .expected = ""},
        {.before = ", ImageSize->20", .after = "", .isChanged = false, .expected = ""},
        {.before = ", ImageSize->20",
         .after = ", PreserveImageOptions->True",
         .isChanged = false,
         .expected = ", ImageSize->20, PreserveImageOptions->True"},
        {.before = "", .after = ", PreserveImageOptions->False", .expected = ", PreserveImageOptions->False"},
        {.before = ", ImageSize->20",
         .after = "",
         .isChanged = false,
         .isOfFile = true,
         .expected = ", ImageSize->20"},
        {.before = ", ImageSize->20",
         .after = ", ImageSize->5",
         .isOfFile = true,
         .expected = ", ImageSize->5"},
    };
    for (auto const& each : cases) {
        const auto graphicWith = [](char const* options) {
            return "GraphicsBox[{}" + std::string(options) + "]";
        };
        const auto row = [&](char const* options) {
            return "RowBox[{GraphicsBox[{}, ImageSize->10], " + graphicWith(options) + "}]";
        };
        const BoxSlot old = test::boxFromText(row(each.before)), fresh = test::boxFromText(row(each.after));
        if (!each.isOfFile)
            SettingsByHand().giveTo(*old);
        if (each.isChanged)
            ChangeGraphicOptions(*graphicsIn(*old).at(1), changes);
        SettingsByHand settings;
        settings.gather(*old);
        settings.giveTo(*fresh);
        EXPECT_EQ(test::expressionText(*fresh), row(each.expected)) << each.before << " -> " << each.after;
    }
}

}
