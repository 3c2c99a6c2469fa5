// Coordinates, directives and options of graphics that follow variables.
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxWalks.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellLayout.h"
#include "Controls/ControlBox.h"
#include "Drawing/BackEnds/DumpGraphics.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/GraphicRoot.h"
#include "Graphics2D/LineBox.h"
#include "Kernels/Dynamic/AutoUpdates.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Support/Evaluating.h"
#include "Support/FirstBox.h"

#include <gtest/gtest.h>

namespace {

class DynamicGraphics : public testing::TestWithParam<char const*>
{
protected:
    DynamicGraphics()
    {
        notebook = test::makeNotebook(R"(Cell[BoxData[DynamicModuleBox[{x$$ = 3}, RowBox[{
            SliderBox[Dynamic[x$$], {0, 10, 1}],
            GraphicsBox[{Thickness[Dynamic[x$$ / 100]], )" +
                                      std::string(GetParam()) + R"(},
                ImageSize -> Dynamic[20 x$$]]}]]], "Output"])");
    }

    template <class BoxOfType>
    BoxOfType& box(BoxTypeNumber type)
    {
        return *test::firstBox<BoxOfType>(*notebook->cells.first()->content->boxTree(), type);
    }
    bool showsInTheEnd(double x, double y)
    {
        Cell& cell = *notebook->cells.first();
        return test::serveUntil([&] {
            AnswerQuestions();
            ProcessAutoUpdates();
            ValidateCell(cell);
            const std::span<double const> points =
                box<LineBox>(BoxTypeNumber::LineBox).coordinates().packedReals();
            return points.size() == 4 && points[2] == x && points[3] == y;
        });
    }

    LiveOwner<Notebook> notebook;
};

}

TEST_P(DynamicGraphics, FollowVariables)
{
    // The kernel knows one of the coordinates.
    ASSERT_TRUE(showsInTheEnd(3, 7));
    auto& graphic = box<GraphicRoot>(BoxTypeNumber::GraphicsBox);
    EXPECT_EQ(graphic.width, PointsToFixCoord(60));
    box<ControlBox>(BoxTypeNumber::SliderBox).setValue(MakeIntegerExpr(5));
    ASSERT_TRUE(showsInTheEnd(5, 9));
    EXPECT_EQ(graphic.width, PointsToFixCoord(100));
    LineBox const& line = box<LineBox>(BoxTypeNumber::LineBox);
    EXPECT_EQ(GetStyleLengthCoefficients(line.resolvedStyle, StyleOption::Thickness).scaled, 0.05);
}

INSTANTIATE_TEST_SUITE_P(
    Kernels, DynamicGraphics,
    testing::Values(
        "LineBox[{{0, 0}, {Dynamic[x$$], Dynamic[Mod[x$$ + 4, 100]]}}]",
        "GraphicsComplexBox[{{0, 0}, {Dynamic[x$$], Dynamic[Mod[x$$ + 4, 100]]}}, LineBox[{1, 2}]]"));

namespace {

std::string drawn(Cell& cell)
{
    const CellScope scope(cell);
    Box& box = *cell.content->boxTree();
    DumpGraphics graphics;
    DrawBox(graphics, box, 0, box.ascent, {}, LargeRect);
    return graphics.takeText();
}

// Where @ stands for a number, and # for a text that shows it.
class LiveParts : public testing::TestWithParam<char const*>
{
protected:
    static std::string cellWith(std::string const& number, std::string const& text)
    {
        std::string graphic;
        for (char const* c = GetParam(); *c; ++c)
            graphic += *c == '@' ? number : *c == '#' ? text : std::string(1, *c);
        return "Cell[BoxData[DynamicModuleBox[{x$$ = 0.5}, " + graphic + "]], \"Output\"]";
    }
};

}

TEST_P(LiveParts, LookAsTheirValuesDo)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        cellWith("0.5", "DynamicBox[\"0.5\"]") + ", " +
        cellWith("Dynamic[Mod[x$$, 100]]", "DynamicBox[ToBoxes[Mod[x$$, 100], StandardForm]]"));
    Cell &plain = *notebook->cells.first(), &live = *notebook->cells.last();
    ValidateCell(plain);
    const bool isShown = test::serveUntil([&] {
        AnswerQuestions();
        ProcessAutoUpdates();
        ValidateCell(live);
        return drawn(live) == drawn(plain);
    });
    EXPECT_TRUE(isShown) << drawn(live) << "instead of\n" << drawn(plain);
    // They ask no more: the next layout has the same boxes.
    SweepCellStyles();
    InvalidateCellLayout(live);
    LayoutCell(live);
    EXPECT_EQ(drawn(live), drawn(plain));
}

INSTANTIATE_TEST_SUITE_P(
    Kernels, LiveParts,
    testing::Values("GraphicsBox[{Hue[@], DiskBox[{0, 0}]}]",
                    "GraphicsBox[{RGBColor[@, 0, 0], Opacity[@], DiskBox[{0, 0}]}]",
                    "GraphicsBox[{EdgeForm[GrayLevel[@]], FaceForm[Opacity[@]], DiskBox[{0, 0}]}]",
                    "GraphicsBox[CircleBox[{0, 0}], Epilog -> {RGBColor[1, 0, 0], PointBox[{@, @}]}]",
                    "GraphicsBox[CircleBox[{0, 0}], Prolog -> LocatorBox[{@, @}]]",
                    "GraphicsBox[CircleBox[{0, 0}], PlotLabel -> FormBox[#, TraditionalForm]]",
                    "GraphicsBox[CircleBox[{0, 0}], Axes -> True, AxesLabel -> {#, None}]",
                    "GraphicsBox[CircleBox[{0, 0}], Frame -> True, FrameLabel -> {#, None}]",
                    "GraphicsBox[CircleBox[{0, 0}], Axes -> True, Ticks -> {{{1, #}}, None}]",
                    "Graphics3DBox[{}, Axes -> True, ImageSize -> 50, AxesLabel -> {#, None, None}]"));
