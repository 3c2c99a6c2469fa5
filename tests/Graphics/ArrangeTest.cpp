#include "Graphics/Editing/Arrange.h"
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/BoxCheck.h"
#include "Editing/Selection.h"
#include "Graphics/Editing/ElementStyles.h"
#include "Graphics/Editing/NewElement.h"
#include "Graphics/Editing/SelectedElements.h"
#include "Graphics/GraphicRoot.h"
#include "Support/BoxText.h"

#include <functional>

namespace {

class ArrangeTest : public testing::Test
{
protected:
    ArrangeTest()
        : box(MakeBoxDataBox(test::boxFromText("GraphicsBox[{PointBox[{1, 1}], RGBColor[1, 0, 0], "
                                               "PointBox[{2, 2}], PointBox[{3, 3}]}]")))
    {
        layOut();
        selection.reset(box.get(), nullptr);
    }

    void layOut() { FormatBox(box, DefaultSheetStyle("Output"), BoxContext::Typeset); }
    // By their numbers; a point has one character.
    void select(std::vector<int> const& points)
    {
        int position = 0, number = 0;
        selection.clearSegments();
        visit(*box, [&](Box const& point) {
            position = point.characterOffsetInAncestor(box.get());
            if (std::ranges::find(points, number++) != points.end())
                selection.segments.include(position, position + point.characterCount);
        });
        selection.restructureAndCompute(RetryNearest);
    }
    static void visit(Box const& from, std::function<void(Box const&)> const& visitor)
    {
        if (from.is(BoxTypeNumber::PointBox))
            visitor(from);
        for (BoxSlot const& child : from.children())
            if (child)
                visit(*child, visitor);
    }
    // What stands in the graphic, after all was checked.
    std::string content()
    {
        layOut();
        EXPECT_EQ(CheckBoxTree(*box, BoxState::LaidOut), "");
        selection.restructureAndCompute(RetryNearest);
        const std::string text = test::expressionText(*box);
        return text.substr(20, text.size() - 22);
    }

    BoxSlot box;
    Selection selection;
};

TEST_F(ArrangeTest, TakesTheLookAlongWhenTheOrderChanges)
{
    select({1});
    EXPECT_TRUE(MoveElements(selection, false));
    EXPECT_TRUE(selection.highlightShown);
    EXPECT_EQ(content(), "{{RGBColor[1, 0, 0], PointBox[{2, 2}]}, PointBox[{1, 1}], "
                         "{RGBColor[1, 0, 0], PointBox[{3, 3}]}}");
    EXPECT_TRUE(MoveElements(selection, true));
    EXPECT_EQ(content(), "{PointBox[{1, 1}], {RGBColor[1, 0, 0], PointBox[{3, 3}]}, "
                         "{RGBColor[1, 0, 0], PointBox[{2, 2}]}}");
}

TEST_F(ArrangeTest, MakesGroupsAndTakesThemApart)
{
    select({0, 2});
    EXPECT_TRUE(GroupElements(selection));
    EXPECT_EQ(content(), "{RGBColor[1, 0, 0], PointBox[{2, 2}], "
                         "GraphicsGroupBox[{{GrayLevel[0], PointBox[{1, 1}]}, PointBox[{3, 3}]}]}");
    EXPECT_FALSE(GroupElements(selection));
    EXPECT_TRUE(UngroupElements(selection));
    EXPECT_EQ(content(),
              "{RGBColor[1, 0, 0], PointBox[{2, 2}], {{GrayLevel[0], PointBox[{1, 1}]}, PointBox[{3, 3}]}}");
    EXPECT_FALSE(UngroupElements(selection));
}

TEST_F(ArrangeTest, CopiesElementsAsTheyLook)
{
    select({1});
    BoxSlot copy = CopyOfElements(selection);
    ASSERT_TRUE(copy);
    EXPECT_TRUE(PasteElements(selection, std::move(copy)));
    EXPECT_EQ(content(), "{PointBox[{1, 1}], {RGBColor[1, 0, 0], PointBox[{2, 2}], PointBox[{3, 3}]}, "
                         "{RGBColor[1, 0, 0], PointBox[{2.0578703703703702`, 1.9421296296296295`}]}}");
    select({});
    EXPECT_FALSE(CopyOfElements(selection));
}

// As it comes from a file, where nothing has made a list of it yet.
TEST_F(ArrangeTest, DrawsBesideWhateverIsThere)
{
    for (std::string const content :
         {"PointBox[{1, 1}]", "GraphicsGroupBox[PointBox[{1, 1}]]",
          "GraphicsGroupBox[{PointBox[{1, 1}], PointBox[{2, 2}]}]",
          "GraphicsGroupBox[GraphicsGroupBox[PointBox[{1, 1}]]]",
          "GeometricTransformationBox[PointBox[{1, 1}], {1, 1}]", "GraphicsComplexBox[{{1, 1}}, PointBox[1]]",
          "InsetBox[\"a\", {1, 1}]", "{PointBox[{1, 1}], PointBox[{2, 2}]}"}) {
        SCOPED_TRACE(content);
        box = MakeBoxDataBox(test::boxFromText("GraphicsBox[" + content + "]"));
        layOut();
        selection.reset(box.get(), nullptr);
        auto& graphic = static_cast<GraphicRoot&>(*StripWrapperBoxes(box.get()));
        AddElement(graphic,
                   BoxFromExpression(ParseStringToExpr("DiskBox[{3, 3}]").get(), BoxContext::Graphics2D));
        const std::string before = content.front() == '{' ? content.substr(1, content.size() - 2) : content;
        EXPECT_EQ(this->content(), "{" + before + ", DiskBox[{3, 3}]}");
    }
}

// A photograph that is pasted into a new figure can be drawn on.
TEST_F(ArrangeTest, PutsPicturesIntoAnEmptyFigureOnly)
{
    const BoxSlot picture = test::boxFromText("GraphicsBox[PointBox[{0, 0}]]");
    for (auto const& [content, isTaken] : {std::pair("{}", true), {"PointBox[{1, 1}]", false}}) {
        box = MakeBoxDataBox(test::boxFromText("GraphicsBox[" + std::string(content) + "]"));
        layOut();
        selection.reset(box.get(), nullptr);
        selection.setRange(0, box->characterCount);
        selection.restructureAndCompute(RetryNearest);
        EXPECT_EQ(TakesElements(selection, *picture), isTaken) << content;
    }
}

TEST_F(ArrangeTest, FillsNoTexts)
{
    const ExprRef red = ParseStringToExpr("FaceForm[RGBColor[1, 0, 0]]");
    for (auto const& [element, able] : {std::pair("InsetBox[\"a\", {1, 1}]", 0), {"DiskBox[{1, 1}]", 1}}) {
        box = MakeBoxDataBox(
            test::boxFromText("GraphicsBox[{PointBox[{0, 0}], " + std::string(element) + "}]"));
        layOut();
        selection.reset(box.get(), nullptr);
        Box const& content = *StripWrapperBoxes(box.get())->child(0);
        const int start = content.child(1)->characterOffsetInAncestor(box.get());
        selection.clearSegments();
        selection.segments.include(start, start + content.child(1)->characterCount);
        selection.restructureAndCompute(RetryNearest);
        EXPECT_EQ(CountStyledElements(selection, StyleOfDirective(red.get())).able, able) << element;
    }
}

// They come from a graphic with another range.
TEST_F(ArrangeTest, ShowsWhatIsPasted)
{
    for (char const* const pasted :
         {"PointBox[{50, -20}]", "LineBox[{{4, 1000000}, {9, 3000000}}]", "InsetBox[\"a\", {-7, 1}]",
          "DiskBox[{1, 30}, 20]", "{PointBox[{500, 1}], LineBox[{{400, 100}, {900, 300}}]}"}) {
        SCOPED_TRACE(pasted);
        box = MakeBoxDataBox(
            test::boxFromText("GraphicsBox[PointBox[{0.5, 0.5}], PlotRange->{{0, 1}, {0, 1}}]"));
        layOut();
        selection.reset(box.get(), nullptr);
        select({0});
        for (int copies = 0; copies < 2; ++copies) {
            EXPECT_TRUE(PasteElements(
                selection, BoxFromExpression(ParseStringToExpr(pasted).get(), BoxContext::Graphics2D)));
            layOut();
            EXPECT_EQ(CheckBoxTree(*box, BoxState::LaidOut), "");
            selection.restructureAndCompute(RetryNearest);
            const std::vector<SelectedElement> elements = SelectedElements(selection);
            EXPECT_FALSE(elements.empty());
            for (SelectedElement const& each : elements) {
                CoordinateFrames frames;
                BoxComputeRootOffset(each.element, frames);
                ForEachElementPoint(*each.element, frames, [&](ElementPoint const& point) {
                    FloatPoint place;
                    frames.frame().inverseKind(CoordinateKind::Plain).mapPoint(point.shown, place);
                    EXPECT_NEAR(place.x, 0.5, 0.6);
                    EXPECT_NEAR(place.y, 0.5, 0.6);
                });
            }
        }
    }
}

// So what is drawn on it stays there when the figure becomes smaller.
TEST_F(ArrangeTest, LetsPicturesGrowWithTheFigure)
{
    box = MakeBoxDataBox(test::boxFromText("GraphicsBox[PointBox[{0.5, 0.5}], ImagePadding->0, "
                                           "PlotRange->{{0, 2}, {0, 2}}, ImageSize->{400, 400}]"));
    layOut();
    selection.reset(box.get(), nullptr);
    select({0});
    EXPECT_TRUE(
        PasteElements(selection, test::boxFromText("GraphicsBox[PointBox[{0, 0}], ImageSize->{100, 50}]")));
    const std::string text = content();
    EXPECT_NE(text.find(", {1., 1.}, Automatic, {0.5, 0.25}]"), text.npos) << text;
}

// In points, from a graphic of 360 points for one unit.
TEST_F(ArrangeTest, KeepsTheLookOfWhatNoAxesTell)
{
    const GraphicUnits drawing = {{360, 360}, false}, plot = {{36, 90}, true};
    constexpr char alike[] = "PlotRange->{{0, 1}, {0, 1}}, ImageSize->{360, 360}";
    constexpr char large[] = "Axes->True, PlotRange->{{0, 1000}, {0, 1000000}}, ImageSize->{360, 360}";
    constexpr char arrow[] = "ArrowBox[{{0.25, 0.5}, {0.75, 0.5}}]";
    struct Case
    {
        char const *options, *pasted;
        GraphicUnits units;
        double across; // between its first and its last point
    };
    for (auto const& [options, pasted, units, across] :
         {Case{alike, arrow, drawing, 180},
          {large, arrow, drawing, 180},
          {large, "{ArrowBox[{{0.25, 0.5}, {0.75, 0.5}}], InsetBox[\"a label\", {0.5, 0.6}]}", drawing, 180},
          {large, arrow, plot, 0},
          {alike, "LineBox[{{4, 0}, {6, 1}}]", plot, 72},
          {large, "DiskBox[{0.5, 0.5}, 0.25]", drawing, 90},
          {large, "InsetBox[\"a\", {0.5, 0.5}]", drawing, 0}}) {
        SCOPED_TRACE(std::string(pasted) + " into " + options);
        box = MakeBoxDataBox(test::boxFromText("GraphicsBox[PointBox[{0.5, 0.5}], ImagePadding->0, "
                                               "PlotRangePadding->None, AspectRatio->1, " +
                                               std::string(options) + "]"));
        layOut();
        selection.reset(box.get(), nullptr);
        select({0});
        EXPECT_TRUE(PasteElements(
            selection, BoxFromExpression(ParseStringToExpr(pasted).get(), BoxContext::Graphics2D), units));
        layOut();
        selection.restructureAndCompute(RetryNearest);
        const std::vector<SelectedElement> elements = SelectedElements(selection);
        ASSERT_FALSE(elements.empty());
        std::vector<FloatPoint> points;
        CoordinateFrames frames;
        BoxComputeRootOffset(elements.front().element, frames);
        ForEachElementPoint(*elements.front().element, frames,
                            [&](ElementPoint const& point) { points.push_back(point.shown); });
        if (!elements.front().element->isText())
            EXPECT_NEAR(points.back().x - points.front().x, across, 1);
        else
            EXPECT_EQ(content().find("Offset"), std::string::npos) << "it got a size";
    }
}

}
