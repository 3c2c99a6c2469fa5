// Values that only a kernel knows, in boxes that show them.
#include "Boxes/BoxDataBox.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/Layout/CellLayout.h"
#include "Controls/ControlBox.h"
#include "Export/DrawnCells.h"
#include "Export/OfferedFlavors.h"
#include "Export/PrintNotebook.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Geometry.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Dynamic/AutoUpdates.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Kernels/Dynamic/NumberedObjects.h"
#include "Kernels/KernelService.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/Commands.h"
#include "Support/Evaluating.h"
#include "Support/FirstBox.h"

#include <gtest/gtest.h>
#include <set>

namespace {

std::string shownIn(Cell& cell)
{
    const CellScope scope(cell);
    std::u16string text = TextOfCell(cell, TextUse::Spelling);
    std::erase_if(text, [](char16_t c) { return c >= 0xE000; }); // the edges of boxes
    return String(text).toUTF8();
}

bool isSoInTheEnd(Cell& cell, std::function<bool()> const& isSo)
{
    return test::serveUntil([&] {
        AnswerQuestions();
        ProcessAutoUpdates();
        {
            const NoLoopScope drawing;
            LayoutCell(cell);
        }
        return isSo();
    });
}

bool showsInTheEnd(Cell& cell, std::string_view text)
{
    return isSoInTheEnd(cell, [&] { return shownIn(cell) == text; });
}

TEST(DynamicValues, FollowWhatIsEvaluated)
{
    const auto shown =
        test::makeNotebook(R"(Cell[BoxData[DynamicBox[ToBoxes[followed^2, StandardForm]]], "Output"])");
    Cell& cell = *shown->cells.first();
    test::makeEvaluated(R"(Cell[BoxData["followed=3"], "Input"])");
    EXPECT_TRUE(showsInTheEnd(cell, "9")) << shownIn(cell);
    test::makeEvaluated(R"(Cell[BoxData["followed=5"], "Input"])");
    EXPECT_TRUE(showsInTheEnd(cell, "25")) << shownIn(cell);
}

TEST(DynamicValues, FollowASliderForTheLettersOfFunctions)
{
    const auto notebook = test::makeEvaluated(R"(Cell[BoxData["steered[x_]:=above x"], "Input"],
        Cell[BoxData["Manipulate[steered[3],{above,2,5}]"], "Input"])");
    Cell& cell = *notebook->cells.last();
    EXPECT_TRUE(isSoInTheEnd(cell, [&] { return shownIn(cell).ends_with("6"); })) << shownIn(cell);
    {
        const CellScope scope(cell);
        test::firstBox<ControlBox>(*scope.shown().boxTree(), BoxTypeNumber::SliderBox)
            ->setValue(MakeIntegerExpr(5));
    }
    EXPECT_TRUE(isSoInTheEnd(cell, [&] { return shownIn(cell).ends_with("15"); })) << shownIn(cell);
}

// One control whose kernel nobody had held up those of all windows.
TEST(DynamicValues, AreSetWhateverOtherControlsWaitFor)
{
    test::connectKernels();
    const auto notebook = test::makeNotebook(R"(
        Cell[BoxData[SliderBox[Dynamic[waiting], {0, 10}]], "Input", Evaluator -> "Nobody's"],
        Cell[BoxData[SliderBox[Dynamic[passing], {0, 10}]], "Output"],
        Cell[BoxData[DynamicBox[ToBoxes[{waiting, passing}, StandardForm]]], "Output"])");
    Cell &held = *notebook->cells.first(), &shown = *notebook->cells.last();
    RecordError({});
    for (Cell* const cell : {&held, notebook->cells.at(1)}) {
        LayoutCell(*cell);
        const CellScope scope(*cell);
        test::firstBox<ControlBox>(*scope.shown().boxTree(), BoxTypeNumber::SliderBox)
            ->setValue(MakeIntegerExpr(7));
    }
    EXPECT_TRUE(showsInTheEnd(shown, "{waiting,7}")) << shownIn(shown);
    EXPECT_EQ(GetLastError().number, MessageNumber(TextResource::evaluatorNotConfigured));
    SetOwnCellStyle(held, MarkCellStyleOption(held.ownStyle(), StyleOption::Evaluator, false));
    EXPECT_TRUE(showsInTheEnd(shown, "{7,7}")) << shownIn(shown);
}

// The window is drawn while the kernel works: a number stood beside the picture of an earlier one.
TEST(DynamicValues, AreOfOneMomentInACell)
{
    const auto notebook = test::makeNotebook(R"(Cell[BoxData[RowBox[{
        DynamicBox[ToBoxes[moving, StandardForm], SynchronousUpdating -> True],
        DynamicBox[FrontEndExecute[FrontEnd`FrontEndToken["ExplainBeepDialog"]]; ToBoxes[moving, StandardForm],
                   SynchronousUpdating -> True]}]], "Output"],
        Cell[BoxData[DynamicModuleBox[{$CellContext`moving$$ = 3}, RowBox[{
            SliderBox[Dynamic[$CellContext`moving$$], {0, 10}],
            DynamicBox[ToBoxes[$CellContext`moving$$, StandardForm]],
            DynamicBox[FrontEndExecute[FrontEnd`FrontEndToken["ExplainBeepDialog"]];
                       ToBoxes[$CellContext`moving$$, StandardForm], SynchronousUpdating -> True]}]]], "Output"])");
    static Cell* cell;
    static std::set<std::string> seen;
    cell = notebook->cells.first();
    static constexpr auto look = [](CommandCall&) {
        const NoLoopScope drawing;
        LayoutCell(*cell);
        return seen.insert(shownIn(*cell)).second;
    };
    static constexpr CommandHandler meanwhile[] = {{CommandOrOption::ExplainBeepDialog, look}};
    [[maybe_unused]] static const bool isAdded = (AddCommandHandlers(meanwhile), true);
    for (char const* const value : {"3", "5"}) {
        test::makeEvaluated(std::string("Cell[BoxData[\"moving=") + value + "\"], \"Input\"]");
        EXPECT_TRUE(showsInTheEnd(*cell, std::string(value) + value)) << shownIn(*cell);
    }
    EXPECT_TRUE(seen.contains("33"));
    EXPECT_FALSE(seen.contains("53"));

    // The program knows the first number by itself.
    cell = notebook->cells.last();
    seen.clear();
    EXPECT_TRUE(showsInTheEnd(*cell, "33")) << shownIn(*cell);
    {
        const CellScope scope(*cell);
        test::firstBox<ControlBox>(*scope.shown().boxTree(), BoxTypeNumber::SliderBox)
            ->setValue(MakeIntegerExpr(5));
    }
    EXPECT_TRUE(showsInTheEnd(*cell, "55")) << shownIn(*cell);
    EXPECT_TRUE(seen.contains("33"));
    EXPECT_FALSE(seen.contains("53"));
}

// Somebody waits for the first value, so it may be had sooner for less. The rest follows.
TEST(DynamicValues, KnowThatTheyAreWaitedFor)
{
    test::makeEvaluated(R"(Cell[BoxData["waited={}"], "Input"])");
    const auto notebook = test::makeNotebook(R"(Cell[BoxData[
        DynamicBox[waited = Join[waited, {CurrentValue[$ControlActive]}]; ToBoxes[waited, StandardForm],
                   TrackedSymbols :> {}, SynchronousUpdating -> Automatic]], "Output"])");
    Cell& cell = *notebook->cells.first();
    EXPECT_TRUE(showsInTheEnd(cell, "{True,False}")) << shownIn(cell);
}

// Each new kernel ended as well, and nothing could be evaluated any more.
TEST(DynamicValues, EndNoMoreThanOneKernel)
{
    for (std::string const option : {"True", "False"}) {
        test::makeEvaluated(R"(Cell[BoxData["1"], "Input"])");
        const KernelRef before = FindKernel(InternText("Local"), Launch::Never);
        const auto notebook = test::makeNotebook("Cell[BoxData[DynamicBox[Quit[], SynchronousUpdating -> " +
                                                 option + R"(]], "Output"],
            Cell[BoxData[DynamicBox[ToBoxes[alive^2, StandardForm]]], "Output"])");
        Cell &ending = *notebook->cells.first(), &other = *notebook->cells.last();
        RecordError({});
        EXPECT_TRUE(isSoInTheEnd(ending, [&] { return !before; }));
        EXPECT_EQ(GetLastError().number, MessageNumber(TextResource::valueEndedKernel));
        test::makeEvaluated(R"(Cell[BoxData["alive=3"], "Input"])");
        const KernelRef next = FindKernel(InternText("Local"), Launch::Never);
        EXPECT_TRUE(next);
        RefreshDynamicValues(*notebook, ValuesToRefresh::All);
        EXPECT_TRUE(isSoInTheEnd(ending, [&] { return showsInTheEnd(other, "9"); })) << shownIn(other);
        EXPECT_TRUE(next) << "with SynchronousUpdating -> " << option;
    }
}

// Alone, where they are lists, and inside of what only the kernel works out.
TEST(DynamicValues, FollowWhatTheProgramKnows)
{
    const auto notebook = test::makeNotebook(R"(
        Cell[BoxData[DynamicBox[ToBoxes[CurrentValue[WindowTitle], StandardForm]]], "Output"],
        Cell[BoxData[DynamicBox[ToBoxes[CurrentValue[WindowSize], StandardForm]]], "Output"],
        Cell[BoxData[DynamicBox[ToBoxes[{CurrentValue[WindowTitle]}, StandardForm]]], "Output"])");
    for (const int size : {300, 400}) {
        const std::string title = std::to_string(size);
        CellStyle* const style = SetCellStylePoint(notebook->ownStyle(), StyleOption::WindowSize,
                                                   {size * FixCoordsPerPoint, size * FixCoordsPerPoint});
        CellListEdit(*notebook).setNotebookStyle(
            SetCellStyleString(style, StyleOption::WindowTitle, title.c_str()));
        const std::string shown[] = {title, "{" + title + ", " + title + "}", "{" + title + "}"};
        for (int i = 0; i < 3; ++i)
            EXPECT_TRUE(showsInTheEnd(*notebook->cells.at(i), shown[i])) << shownIn(*notebook->cells.at(i));
    }
}

// Also where the cell was first laid out while nobody may wait for a kernel.
TEST(DynamicValues, KnowWhetherTheyAreForAPicture)
{
    test::makeEvaluated(R"(Cell[BoxData["1"], "Input"])");
    const auto notebook =
        test::makeNotebook(R"(Cell[BoxData[DynamicBox[ToBoxes[FE`$RasterizingQ]]], "Output"])");
    const std::string drawn = DrawnCells(*notebook, {}).document(FileFormat::Text);
    EXPECT_NE(drawn.find("True"), drawn.npos) << drawn;
    EXPECT_EQ(DrawPrintedPages(*notebook, PrintedPart::All, FileFormat::Text).find("True"), drawn.npos);
}

// Before any window has shown them, and without a kernel.
TEST(DynamicValues, StandInWhatLeavesTheProgramAtOnce)
{
    test::connectKernels();
    const auto notebook = test::makeNotebook(R"(
        Cell[BoxData[SliderBox[Dynamic[leaving], {8, 9}]], "Output"],
        Cell[BoxData[DynamicBox[ToBoxes[leaving^4, StandardForm]]], "Output"], Cell["Words", "Text"])");
    const auto copy = [&](ExchangeFormat flavor) {
        Clipboard copied;
        copied.setCells({notebook->cells.first(), notebook->cells.at(1), notebook->cells.last()});
        return RenderInExchangeFormat(copied, flavor).value_or("");
    };
    const std::function<std::string()> ways[] = {
        [&] { return DrawnCells(*notebook, {}).document(FileFormat::Text); },
        [&] { return copy(ExchangeFormat::Text); },
        [&] { return DrawPrintedPages(*notebook, PrintedPart::All, FileFormat::Text); }};
    const auto quitKernel = [] {
        if (Kernel* const used = FindKernel(InternText("Local"), Launch::Never))
            QuitKernel(*used, true);
    };
    for (std::function<std::string()> const& way : ways) {
        quitKernel();
        const std::string left = way();
        EXPECT_NE(left.find("4096"), left.npos) << left;
    }
    const std::string picture = copy(ExchangeFormat::RichText);
    quitKernel();
    EXPECT_EQ(copy(ExchangeFormat::RichText), picture);
}

// Also where nobody has looked at the cell since they changed.
TEST(DynamicValues, AreCopiedAsTheyAreNow)
{
    const auto notebook =
        test::makeNotebook(R"(Cell[BoxData[DynamicBox[ToBoxes[unseen^2, StandardForm]]], "Output"])");
    Cell& cell = *notebook->cells.first();
    test::makeEvaluated(R"(Cell[BoxData["unseen=3"], "Input"])");
    ASSERT_TRUE(showsInTheEnd(cell, "9")) << shownIn(cell);
    test::makeEvaluated(R"(Cell[BoxData["unseen=5"], "Input"])");
    ASSERT_TRUE(test::serveUntil([&] {
        ProcessAutoUpdates();
        return !IsCellValid(cell);
    }));
    Clipboard copied;
    copied.setCells({&cell});
    EXPECT_EQ(RenderInExchangeFormat(copied, ExchangeFormat::Text), "25");
}

TEST(DynamicValues, NameTheNotebookOnPaper)
{
    const auto notebook = test::makeNotebook(R"(Cell["Words", "Text"])");
    notebook->name = "waves";
    const ExprRef header = ParseStringToExpr(R"(PageHeaders -> {{None, None, None},
        {None, Cell[TextData[{"File ", ValueBox["FileName"]}], "Header"], None}})");
    ExprObject const* const rules[] = {header.get()};
    notebook->setOwnStyle(ReadCellStyleFromExprs(rules, notebook->ownStyle()));
    const std::string drawn = DrawPrintedPages(*notebook, PrintedPart::All, FileFormat::Text);
    EXPECT_NE(drawn.find("waves"), drawn.npos) << drawn;
}

// What a parameter does not follow stays as it is.
TEST(DynamicValues, FollowParametersOfApplets)
{
    const auto notebook = test::makeNotebook(
        R"(Cell[JavaApplet["code", {}, {"size" -> Dynamic[appletSize], "name" -> "a"}], "Graphics"],)"
        R"(Cell[BoxData[DynamicBox[ToBoxes[appletSize, StandardForm]]], "Output"])");
    Cell &applet = *notebook->cells.first(), &shown = *notebook->cells.last();
    const std::string before = WriteCellText(applet);
    test::makeEvaluated(R"(Cell[BoxData["appletSize=3"], "Input"])");
    EXPECT_TRUE(showsInTheEnd(shown, "3")) << shownIn(shown);
    const std::string number = std::to_string(NumberedObjectAt(applet)->number);
    for (std::string const rules : {"{\"size\" -> 8, \"name\" -> 9}", "Null"})
        ServeOwnPacket({}, {}, ParseStringToExpr("FrontEnd`SetJavaParameter[" + number + ", " + rules + "]"));
    EXPECT_TRUE(showsInTheEnd(shown, "8")) << shownIn(shown);
    EXPECT_EQ(WriteCellText(applet), before);
}

TEST(DynamicValues, AreAskedOfTheNextKernelWhereOneDidNotKnowThem)
{
    test::connectKernels();
    test::configureKernel("Python", "\"Executable\" -> \"" + test::sourcePath("docs/python-kernel.py") + '"');
    const auto notebook =
        test::makeNotebook(R"(Cell[BoxData[DynamicBox[ToBoxes[Total[{2, 3}], StandardForm]]], "Output"])");
    Cell& cell = *notebook->cells.first();
    for (auto const& [kernel, shown] : {std::pair("Python", "$Failed"), std::pair("Local", "5")}) {
        FindKernel(InternText(kernel), Launch::IfNeeded);
        CellListEdit(*notebook).setNotebookStyle(
            SetCellStyleString(notebook->ownStyle(), StyleOption::Evaluator, kernel));
        EXPECT_TRUE(showsInTheEnd(cell, shown)) << shownIn(cell);
    }
    QuitKernel(*FindKernel(InternText("Python"), Launch::Never), true);
}

// It starts when somebody needs it, such as the first slider that is moved then.
TEST(DynamicValues, AreAskedOfTheNextKernelAlsoWhereItStartsLater)
{
    test::connectKernels();
    test::configureKernel("Later", "\"Executable\" -> \"" + test::programPath("QuorKernel") + '"');
    const auto notebook =
        test::makeNotebook(R"(Cell[BoxData[DynamicBox[ToBoxes[known, StandardForm]]], "Output"])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    Cell& cell = *notebook->cells.first();
    test::makeEvaluated(R"(Cell[BoxData["known=0.5"], "Input"])");
    EXPECT_TRUE(showsInTheEnd(cell, "0.5")) << shownIn(cell);
    CellListEdit(*notebook).setNotebookStyle(
        SetCellStyleString(notebook->ownStyle(), StyleOption::Evaluator, "Later"));
    EXPECT_TRUE(showsInTheEnd(cell, "0.5")) << shownIn(cell);
    FindKernel(InternText("Later"), Launch::IfNeeded);
    EXPECT_TRUE(showsInTheEnd(cell, "known")) << shownIn(cell);
    QuitKernel(*FindKernel(InternText("Later"), Launch::Never), true);
}

TEST(DynamicValues, FollowInOptionsOfCells)
{
    const auto shown = test::makeNotebook(R"(Cell["Text", "Text", FontSize -> Dynamic[letterSize]])");
    Cell& cell = *shown->cells.first();
    {
        const NoLoopScope drawing;
        LayoutCell(cell);
    }
    for (const int size : {24, 36}) {
        test::makeEvaluated(R"(Cell[BoxData["letterSize=)" + std::to_string(size) + R"("], "Input"])");
        EXPECT_TRUE(
            isSoInTheEnd(cell, [&] { return GetFontSize(cell.style()->font) == size * FixCoordsPerPoint; }));
    }
}

}
