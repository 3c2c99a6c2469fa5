// Coordinates, directives and options of graphics that follow variables.
#include "Boxes/BoxDataBox.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellLayout.h"
#include "Controls/ControlBox.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/GraphicRoot.h"
#include "Graphics2D/LineBox.h"
#include "Kernels/Dynamic/AutoUpdates.h"
#include "Kernels/Dynamic/KernelValues.h"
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
