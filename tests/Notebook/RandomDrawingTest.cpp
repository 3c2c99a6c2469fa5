// A hand that clicks, drags and draws anywhere in random graphics, with every tool and command. The tree
// stays in order, what was laid out step by step looks like the same notebook read anew, and Undo brings back
// each state.
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/Inspection/BoxCheck.h"
#include "Cells/CellOperations.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/GraphicsClicks.h"
#include "Drawing/BackEnds/DumpGraphics.h"
#include "Editing/Undo.h"
#include "Graphics/GraphicsTools.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Input/NotebookClicks.h"
#include "Notebook/View/NotebookWindow.h"
#include "Notebook/WindowlessDisplay.h"
#include "Platform/DesktopEvent.h"
#include "Support/Difference.h"
#include "Support/FailedAssertions.h"
#include "Support/NotebookScript.h"

#include <charconv>
#include <cmath>
#include <gtest/gtest.h>
#include <random>
#include <string_view>

namespace {

class RandomDrawing
{
public:
    explicit RandomDrawing(unsigned seed) : random(seed)
    {
        std::string elements;
        const std::size_t count = below(7);
        for (std::size_t left = count; left > 0; --left)
            elements += (elements.empty() ? "" : ", ") + element(2);
        if (count != 1) // one alone stands in no list
            elements = "{" + elements + "}";
        static constexpr char const* options[] = {
            "",
            ", Axes->True",
            ", PlotRange->{{0, 10}, {0, 10}}",
            ", ImageSize->{200, 150}, ImageMargins->{{5, 10}, {15, 20}}",
            ", Frame->True, AspectRatio->0.5",
            ", ContentSelectable->True, Axes->True",
        };
        notebook = test::makeNotebook("Cell[BoxData[RowBox[{\"a\", \"+\", GraphicsBox[" + elements +
                                      options[below(std::size(options))] + "]}]], \"Input\"]");
        window = CountedRef<NotebookWindow>::make(*notebook);
        window->view().update();
    }

    std::string step()
    {
        const std::size_t kind = below(10);
        return kind < 5 ? press() : kind < 7 ? chooseTool() : command();
    }

    // What the pointer could take hold of anywhere is looked up without harm.
    void hover()
    {
        const CellScope scope(cell());
        for (int i = 0; i < 5; ++i)
            CursorInGraphic(*scope.shown().boxTree(), somewhere(), 0);
    }

    Cell& cell() const { return *notebook->cells.first(); }
    // All that shows but the selection.
    static std::string picture(Notebook& notebook)
    {
        Cell& cell = *notebook.cells.first();
        LayoutCell(cell);
        const CellScope scope(cell);
        DumpGraphics graphics;
        BoxDataBox& root = *scope.shown().boxTree();
        DrawBox(graphics, root, 0, root.ascent, Place::current(), LargeRect);
        return graphics.getText();
    }
    std::string cellText() const
    {
        WritingOptions options;
        options.lineWidth = -1;
        options.copiesStored = false;
        return WriteCellText(cell(), options);
    }

    LiveOwner<Notebook> notebook;
    bool wasInterfered = false; // in the last step

private:
    std::size_t below(std::size_t limit) { return random() % limit; }
    std::string number() { return std::to_string(int(below(201)) / 20.0); }
    std::string point()
    {
        static constexpr char const* odd[] = {"Scaled[{0.5, 0.25}]", "Offset[{10, -5}, {3, 4}]", "{5, 5}",
                                              "{1.*^9, 3}", "ImageScaled[{1, 1}]"};
        return below(8) == 0 ? odd[below(std::size(odd))] : "{" + number() + ", " + number() + "}";
    }
    std::string points()
    {
        std::string text = "{" + point();
        for (std::size_t left = 1 + below(4); left > 0; --left)
            text += ", " + point();
        return text + "}";
    }
    std::string element(int depth)
    {
        static constexpr char const* sharing[] = {
            "LineBox[{1, 2}]", "{DiskBox[1, 3], PointBox[2]}", "RectangleBox[1, {5, 5}]",
            "GraphicsGroupBox[{PolygonBox[{{1, 2, 1}}], CircleBox[2, 300]}]"};
        switch (below(depth > 0 ? 13 : 9)) {
        case 0:
            return "PointBox[" + point() + "]";
        case 1:
            return "LineBox[" + points() + "]";
        case 2:
            return "PolygonBox[" + points() + "]";
        case 3:
            return "DiskBox[" + point() + ", " + number() + "]";
        case 4:
            return "CircleBox[" + point() + ", {" + number() + ", 0}]";
        case 5:
            return "RectangleBox[" + point() + ", " + point() + "]";
        case 6:
            return "ArrowBox[" + points() + "]";
        case 7:
            return "InsetBox[\"text\", " + point() + "]";
        case 8:
            return "RasterBox[{{0, 1}, {0.5, 0.2}}]";
        case 9:
            return "GraphicsGroupBox[{" + element(depth - 1) + ", " + element(depth - 1) + "}]";
        case 10:
            return "GeometricTransformationBox[" + element(depth - 1) +
                   ", {{{0.5, 0.5}, {-0.5, 1}}, {1, 1}}]";
        case 11:
            return "GraphicsComplexBox[" + points() + ", " + sharing[below(std::size(sharing))] + "]";
        default:
            return "{RGBColor[1, 0, 0], " + element(depth - 1) + ", " + element(depth - 1) + "}";
        }
    }

    Point somewhere()
    {
        return {FixCoord(below(420 * FixCoordsPerPoint)), FixCoord(below(300 * FixCoordsPerPoint))};
    }
    std::string press()
    {
        static constexpr unsigned modifiers[] = {0, 0, 0, ShiftKey, CtrlKey, AltKey};
        NotebookView& view = window->view();
        const Point point = somewhere();
        Cell* const pressed = view.cellAt(point);
        if (!pressed)
            return "a click beside the cell";
        const CellClick down{pressed, view.inCell(*pressed, point), 1 + int(below(2)),
                             modifiers[below(std::size(modifiers))]};
        std::string text = "press " + placeText(point) + " times " + std::to_string(down.clickCount) +
                           " with " + std::to_string(down.modifiers);
        const std::unique_ptr<NotebookPress> press = PressInNotebook(*notebook, down);
        view.update();
        Point last = point;
        for (std::size_t left = press ? below(4) : 0; left > 0; --left) {
            last = somewhere();
            text += ", to " + placeText(last);
            if (below(20) == 0 && !notebook->cells.isEmpty())
                text += interfere();
            press->dragTo(view, last);
            view.update();
        }
        if (press)
            press->release(view, last);
        return text;
    }
    // What clocks, kernels and other programs do while the button is down.
    std::string interfere()
    {
        wasInterfered = true;
        switch (below(4)) {
        case 0:
            notebook->changes().undo();
            return " while it is taken back";
        case 1:
            DeselectAll(*notebook);
            return " without a selection";
        case 2: {
            const LiveOwner<Notebook> answer = test::makeNotebook(cellText());
            CellListEdit edit(*notebook);
            edit.replace(cell(), DuplicateCell(*answer->cells.first(), *notebook));
            return " while it is made anew";
        }
        default: {
            CellListEdit edit(*notebook);
            edit.remove(cell());
            return " after the cell has gone";
        }
        }
    }
    std::string chooseTool()
    {
        const auto tool = GraphicsTool(1 + below(int(GraphicsTool::PanView)));
        SetGraphicsTool(Tools2D, tool, below(3) == 0);
        return "tool " + std::to_string(int(tool));
    }
    std::string command()
    {
        static constexpr char const* steps[] = {"!Group",
                                                "!Ungroup",
                                                "!MoveToFront",
                                                "!MoveToBack",
                                                "!Copy",
                                                "!Cut",
                                                "!Paste",
                                                "Backspace",
                                                "Command-Right*3",

                                                "!Clear",
                                                "!SelectAll",
                                                "!GraphicsPlotRange:All",
                                                "!GraphicsNormalSize",
                                                "Left",
                                                "Escape",
                                                "!DrawEdges:True",
                                                "!DrawFrontFaces:False",
                                                "!Opacity:0.5",
                                                "!GraphicsColor:RGBColor[1,0,1]",
                                                "!FontColor:GrayLevel[0.5]",
                                                "!GraphicsDirective:FaceForm[RGBColor[1,1,0]]",
                                                "!GraphicsDirective:FaceForm[None]",
                                                "!GraphicsDirective:EdgeForm[RGBColor[0,0,1]]",
                                                "!GraphicsDirective:EdgeForm[None]",
                                                "!GraphicsDirective:EdgeForm[AbsoluteThickness[3]]",
                                                "!GraphicsDirective:EdgeForm[AbsoluteDashing[{4,3}]]",
                                                "!GraphicsDirective:Arrowheads[{-0.04,0.04}]"};
        const std::string step = steps[below(std::size(steps))];
        test::runNotebookSteps(*notebook, step);
        return step;
    }
    static std::string placeText(Point point)
    {
        return std::to_string(point.x) + "," + std::to_string(point.y);
    }

    CountedRef<NotebookWindow> window;
    std::mt19937 random;
};

// Places that lie between two units may have been rounded either way.
bool looksAlike(std::string_view one, std::string_view other)
{
    while (!one.empty() && !other.empty()) {
        double numbers[] = {0, 0};
        const auto oneEnd = std::from_chars(one.data(), one.data() + one.size(), numbers[0]);
        const auto otherEnd = std::from_chars(other.data(), other.data() + other.size(), numbers[1]);
        const bool areNumbers = oneEnd.ec == std::errc() && otherEnd.ec == std::errc();
        if (areNumbers ? std::abs(numbers[0] - numbers[1]) > 1.0 / FixCoordsPerPoint
                       : one.front() != other.front())
            return false;
        one.remove_prefix(areNumbers ? std::size_t(oneEnd.ptr - one.data()) : 1);
        other.remove_prefix(areNumbers ? std::size_t(otherEnd.ptr - other.data()) : 1);
    }
    return one.empty() && other.empty();
}

unsigned numberOr(char const* variable, unsigned otherwise)
{
    char const* const text = std::getenv(variable);
    return text ? unsigned(std::atoi(text)) : otherwise;
}

}

TEST(RandomDrawing, KeepsGraphicsInOrder)
{
    test::gatherFailedAssertions();
    const unsigned start = numberOr("SEED", 1), end = start + numberOr("ROUNDS", 15);
    for (unsigned seed = start; seed < end; ++seed) {
        RandomDrawing run(seed);
        SetGraphicsTool(Tools2D, GraphicsTool::Select, false);
        std::string trace = "SEED=" + std::to_string(seed) + "\n" + run.cellText() + "\n";
        for (int count = 0; count < 25 && !run.notebook->cells.isEmpty(); ++count) {
            run.notebook->changes().endRun();
            const std::string before = run.cellText();
            trace += run.step() + "\n";
            SCOPED_TRACE(trace);
            ASSERT_EQ(test::takeFailedAssertions(), "");
            if (std::getenv("TRACE"))
                std::fprintf(stderr, "%s\n", trace.c_str());
            if (run.notebook->cells.isEmpty() || run.cell().type != CellType::Typeset)
                break;
            if (Selection const* const selected = SelectionInBoxes(run.notebook->selection)) {
                ASSERT_EQ(selected->root, CellScope(*run.notebook->selection.anchorCell).shown().boxTree());
            }
            const std::string picture = RandomDrawing::picture(*run.notebook), text = run.cellText();
            run.hover();
            ASSERT_EQ(CheckBoxTree(*CellScope(run.cell()).shown().boxTree(), BoxState::LaidOut), "");
            const LiveOwner<Notebook> again = test::makeNotebook(text);
            const WindowlessDisplay sameWidth(*again, run.notebook->cellAreaWidth());
            const std::string whole = RandomDrawing::picture(*again);
            NotebookSelection const& selection = run.notebook->selection;
            // Carets, and formulas that wait for one, look different.
            const bool isInText = selection.anchorCell != &run.cell() ||
                                  (selection.content && selection.content->range().isCaret()) ||
                                  text.find("TagBox[\"\"") != text.npos;
            ASSERT_TRUE(isInText || looksAlike(picture, whole)) << test::difference(whole, picture) << text;
            // A label in which nothing was written goes with the next change.
            const bool hadEmptyLabel = before.find("Cell[\"\", \"Text\"]") != before.npos;
            if (std::exchange(run.wasInterfered, false) || text == before || hadEmptyLabel)
                continue;
            run.notebook->changes().undo();
            ASSERT_EQ(run.cellText(), before) << text;
            run.notebook->changes().redo();
            ASSERT_EQ(run.cellText(), text);
        }
    }
    SetGraphicsTool(Tools2D, GraphicsTool::Select, false);
}

// What people draw: in the file it looks the same, holds no more than it has to, and goes on being changed.
TEST(HandDrawing, LastsInTheFile)
{
    constexpr char const* empty = R"(Cell[BoxData[GraphicsBox[{}, ImageSize -> {300, 200}, )"
                                  R"(PlotRange -> {{0, 300}, {0, 200}}]], "Text"])";
    constexpr char const* plot = R"(Cell[BoxData[GraphicsBox[LineBox[{{0, 0}, {1, 3}, {2, 1}}], )"
                                 R"(Axes -> True, ImageSize -> {300, 200}]], "Output"])";
    struct
    {
        char const *cells, *drawn, *changed;
        std::vector<char const*> before, after;
    } const figures[] = {
        // A circuit.
        {empty,
         "!DrawingTool:DrawLine @1:100,60-320,60 !DrawingTool:DrawLine @1:100,60-100,170 "
         "!DrawingTool:DrawRectangle @1:180,50-240,70 !DrawingTool:DrawCircle @1:100,115-116,131 "
         "!DrawingTool:PlaceQuor @1:205,35 \"R\" Escape Escape !DrawingTool:PlaceText @1:130,115 \"Source\" "
         "Escape Escape Escape Escape",
         "@1:330,190 @1:190,60 !GraphicsDirective:FaceForm[RGBColor[1,0,0]] "
         "!GraphicsDirective:FaceForm[RGBColor[0,0,1]]",
         {"{EdgeForm[GrayLevel[0]], FaceForm[GrayLevel[1]],", "TagBox[\"R\"", "Cell[\"Source\", \"Text\"]"},
         {"{EdgeForm[GrayLevel[0]], FaceForm[RGBColor[0, 0, 1]],"}},
        // Forces with labels: arrows begin in what was drawn before.
        {empty,
         "!DrawingTool:DrawCircle @1:200,100-215,115 !DrawingTool:DrawArrow @1:200,100-200,180 "
         "!GraphicsDirective:EdgeForm[{RGBColor[1,0,0],AbsoluteThickness[2]}] "
         "!DrawingTool:DrawArrow @1:200,100-280,60 !DrawingTool:PlaceText @1:285,60 \"Wind\" "
         "Escape Escape Escape Escape",
         "@1:330,190 @1:200,150 !FontColor:RGBColor[0,1,0]",
         {"{RGBColor[1, 0, 0], AbsoluteThickness[2],", "ArrowBox[{{134., 105.}, {214., 145.}}]"},
         {"{RGBColor[0, 1, 0], AbsoluteThickness[2],"}},
        // An arrow that is selected turns around its tail with the tool for points.
        {empty,
         "!DrawingTool:DrawArrow @1:200,100-200,180",
         "@1:330,190 @1:200,140 !DrawingTool:Reshape @1:200,180-280,100 !DrawingTool:Select",
         {"ArrowBox[{{134., 105.}, {134., 25.}}]"},
         {"ArrowBox[{{134., 105.}, {214., 105.}}]"}},
        // A label of which the words have a colour of their own.
        {empty,
         "!DrawingTool:PlaceText @1:100,60 \"Wind\" Shift-Left*4 !FontColor:RGBColor[1,0,0] "
         "Escape Escape Escape Escape",
         "@1:330,190 @1:105,60 !FontColor:RGBColor[0,0,1]",
         {"StyleBox[\"Wind\""},
         {"{RGBColor[0, 0, 1],", "Cell[\"Wind\", \"Text\"]"}},
        // A photograph and the mark on it become smaller together.
        {R"(Cell[BoxData[GraphicsBox[{InsetBox[Cell[GraphicsData["PostScript", )"
         R"("%!\n%%BoundingBox: 0 0 100 50\n0 0 moveto 100 50 lineto stroke"], "Graphics", )"
         R"(ImageSize -> {100, 50}], {150, 100}], RectangleBox[{100, 75}, {200, 125}]}, )"
         R"(ImageSize -> {300, 200}, PlotRange -> {{0, 300}, {0, 200}}]], "Text"])",
         "@1:330,190 @1:200,100",
         "@1:330,190 @1:200,100 !SelectAll @1:269,133-219,108",
         {},
         {"Offset[{50., 25.}]"}},
        // A figure in another one has its own size again where it stands alone.
        {R"(Cell[BoxData[GraphicsBox[InsetBox[GraphicsBox[DiskBox[{0, 0}]], {150, 100}, Automatic, )"
         R"({60, 60}], ImageSize -> {300, 200}, PlotRange -> {{0, 300}, {0, 200}}]], "Text"])",
         "@1:330,190 @1:216,105 !Copy @1:500,105 !Paste",
         "",
         {"RowBox[{"},
         {}},
        // A diagram: an arrow from the side of a box.
        {empty,
         "!DrawingTool:DrawRectangle @1:90,40-160,80 !DrawingTool:DrawArrow @1:163,60-230,60 "
         "!DrawingTool:DrawRectangle @1:230,40-310,80 !GraphicsDirective:EdgeForm[AbsoluteDashing[{4,3}]] "
         "!DrawingTool:PlaceText @1:245,60 \"Decison\" Escape Escape Escape Escape",
         "@1:330,190 @1:260,60 @1:260,60*2 End Left*2 \"i\"",
         {"ArrowBox[{{97., 145.}, {164., 145.}}]", "EdgeForm[{GrayLevel[0], AbsoluteDashing[{4, 3}]}]"},
         {"Cell[\"Decision\", \"Text\"]"}},
        // Notes in a plot: the label begins at the tail of its arrow.
        {plot,
         "!DrawingTool:DrawArrow @1:260,40-230,80 !DrawingTool:PlaceText @1:260,40 \"Peak\" "
         "Escape Escape Escape Escape",
         "@1:330,190 @1:245,60 !GraphicsDirective:EdgeForm[RGBColor[1,0,0]]",
         {"LineBox[{{0, 0}, {1, 3}, {2, 1}}]", "ArrowBox[", "Cell[\"Peak\", \"Text\"]"},
         {"{RGBColor[1, 0, 0], \n    ArrowBox["}},
    };
    const auto textOf = [](Notebook& notebook) {
        WritingOptions options;
        options.lineWidth = -1;
        options.copiesStored = false;
        return WriteCellText(*notebook.cells.first(), options);
    };
    const auto expectAll = [](std::string const& text, std::vector<char const*> const& parts) {
        for (char const* const part : parts)
            EXPECT_NE(text.find(part), text.npos) << part << "\nis not in\n" << text;
    };
    for (auto const& [cells, drawn, changed, before, after] : figures) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(cells);
        test::runNotebookSteps(*notebook, drawn);
        const std::string text = textOf(*notebook);
        expectAll(text, before);
        const LiveOwner<Notebook> again = test::makeNotebook(text);
        const WindowlessDisplay sameWidth(*again, notebook->cellAreaWidth());
        EXPECT_EQ(RandomDrawing::picture(*notebook), RandomDrawing::picture(*again));
        test::runNotebookSteps(*again, changed);
        expectAll(textOf(*again), after);
    }
}

TEST(HandDrawing, PutsNoLabelInThePlaceOfAPicture)
{
    for (char const* const cell :
         {R"(Cell[BoxData[Graphics3DBox[SphereBox[{0, 0, 0}], ImageSize -> {200, 200}]], "Output"])",
          R"(Cell[TextData[Cell[GraphicsData["PostScript", )"
          R"("%!\n%%BoundingBox: 0 0 200 200\n0 0 moveto 100 50 lineto stroke"], "Graphics"]], "Text"])"}) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(cell);
        const std::string before = WriteCellText(*notebook->cells.last());
        test::runNotebookSteps(*notebook, "!DrawingTool:PlaceText @1:150,100 \"Label\"");
        EXPECT_EQ(WriteCellText(*notebook->cells.last()), before);
        EXPECT_EQ(CurrentGraphicsTool(Tools2D), GraphicsTool::Select);
    }
}
