// From a notebook's cells to a kernel and back.
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Support/ErrorOutput.h"
#include "Support/Evaluating.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Export/ExportForms.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/SaveNotebook.h"
#include "Files/Version2/ConvertVersion2.h"
#include "Foundation/ByteArray.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/System/Threads.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Kernels/Kernel.h"
#include "Kernels/Output/AutomaticSaving.h"
#include "Kernels/Output/OutputLabels.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/CellCommands.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/Input/CompleteName.h"
#include "Notebook/StyleCommands.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Options/Values/OptionStyles.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Fixtures.h"
#include "Support/PlainMainLoop.h"
#include "Support/SilentDisk.h"
#include "Support/TrustedFolder.h"
#include "Synaptor/Peers/Descriptor.h"
#include "Synaptor/Programs.h"

#include <arpa/inet.h>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/socket.h>

namespace {

// The styles of the cells in their order, "Input Output Input".
std::string stylesOf(Notebook const& notebook)
{
    std::string styles;
    for (Cell const& cell : notebook.cells)
        styles += (styles.empty() ? "" : " ") + std::string(cell.styleName);
    return styles;
}

std::string answerBelow(Cell const& cell)
{
    Cell* const answer = cell.node().next;
    WritingOptions options;
    options.lineWidth = -1;
    const std::string text = answer ? WriteCellText(*answer, options) : "";
    return text.substr(0, text.find(", \"Output\""));
}

bool isEvaluatingCell(Notebook& notebook)
{
    Kernel* const kernel = KernelForPlace({notebook, nullptr}, Launch::Never);
    return kernel && kernel->isEvaluating() && kernel->currentTask()->is<KernelTask::WholeCell>();
}

void killKernel(Notebook& notebook)
{
    Kernel* const kernel = KernelForPlace({notebook, nullptr}, Launch::Never);
    const int program = kernel ? SYLinkProgram(kernel->links.main.get()) : 0;
    ASSERT_GT(program, 0);
    kill(program, SIGKILL);
}

TEST(Evaluation, AnswersStandBelowTheirCells)
{
    const auto notebook = test::makeEvaluated(R"(Cell[BoxData["2+2"], "Input"], Cell["Text", "Text"],
        Cell[BoxData["x=5;"], "Input"], Cell[BoxData["x^2"], "Input"])");
    EXPECT_EQ(stylesOf(*notebook), "Input Output Text Input Input Output");
    EXPECT_EQ(answerBelow(*notebook->cells.first()), "Cell[BoxData[\"4\"]");
    EXPECT_EQ(answerBelow(*notebook->cells.at(4)), "Cell[BoxData[\"25\"]");

    // Once more: the old answers make room.
    ASSERT_TRUE(test::evaluateAll(*notebook));
    EXPECT_EQ(stylesOf(*notebook), "Input Output Text Input Input Output");
}

TEST(Evaluation, ALetterWhoseNameWasBegunBeforeTheAnswerCameIsOne)
{
    const auto notebook = test::makeEvaluated(R"(Cell[BoxData["1"], "Input"])");
    for (int i = 0; i < 2; ++i) { // the second time an old answer makes room
        SelectCells(*notebook, std::vector<LiveRef<Cell>>{*notebook->cells.first()});
        EvaluateSelectedCells(*notebook, {.movesSelection = true});
        test::runNotebookSteps(*notebook, "Escape");
        ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
        test::runNotebookSteps(*notebook, "\"omega\" Escape");
        EXPECT_EQ(ToUTF8(TextOfCell(*notebook->selection.anchorCell)), "ω");
        EXPECT_EQ(stylesOf(*notebook), i ? "Input Output Input Input" : "Input Output Input");
    }
}

TEST(Evaluation, TellsInputsAboveThatAnEarlierKernelHasEvaluated)
{
    test::connectKernels();
    const auto notebook = test::makeNotebook(R"(Cell[BoxData["m=2"], "Input", CellLabel->"In[80000]:="],
        Cell[BoxData["m+1"], "Input", CellLabel->"In[80001]:="])");
    Cell& below = *notebook->cells.last();
    SelectCells(*notebook, std::vector<LiveRef<Cell>>{below});
    EvaluateSelectedCells(*notebook, {});
    ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
    EXPECT_TRUE(FollowsFormerSession(below));
    ASSERT_TRUE(test::evaluateAll(*notebook));
    EXPECT_FALSE(FollowsFormerSession(below));
}

TEST(Evaluation, LeavesInputsHiddenThatTheirResultsHide)
{
    test::connectKernels();
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[CellGroupData[{Cell[BoxData["Print[7]; 6*7"], "Input"], Cell[BoxData["old"], "Output"]}, {2}]],
        Cell["Below", "Text"])");
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(test::evaluateAll(*notebook));
        std::vector<bool> hidden;
        for (Cell const& cell : notebook->cells)
            hidden.push_back(cell.isHidden);
        EXPECT_EQ(hidden, (std::vector{true, false, false, false})) << WriteNotebookText(*notebook);
    }
}

TEST(Evaluation, GoesOnWithoutWhatWasDeletedMeanwhile)
{
    test::connectKernels();
    const auto notebook =
        test::makeNotebook(R"(Cell[BoxData["Pause[0.2];1"], "Input"], Cell[BoxData["2"], "Input"])");
    EvaluateSelectedCells(*notebook, {.wholeNotebook = true});
    ServiceKernels();
    {
        CellListEdit edit(*notebook);
        edit.remove(*notebook->cells.first());
    }
    ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
    EXPECT_EQ(stylesOf(*notebook), "Input Output");

    // The notebook itself goes while its kernel works.
    {
        const auto closing = test::makeNotebook(R"(Cell[BoxData["Pause[0.1];1"], "Input"])");
        EvaluateSelectedCells(*closing, {.wholeNotebook = true});
        ServiceKernels();
    }
    ASSERT_TRUE(test::evaluateAll(*notebook));
}

TEST(Evaluation, AnswersFollowAnInputThatIsCutAndPastedMeanwhile)
{
    test::connectKernels();
    const auto notebook =
        test::makeNotebook(R"(Cell[BoxData["Pause[0.5];1"], "Input"], Cell[BoxData["2"], "Input"])");
    ASSERT_TRUE(test::evaluateAll(*notebook));
    EvaluateSelectedCells(*notebook, {.wholeNotebook = true});
    ASSERT_TRUE(test::serveUntil([&] { return isEvaluatingCell(*notebook); }));
    SelectCellRange(*notebook, *notebook->cells.first(), *notebook->cells.at(1));
    test::runNotebookSteps(*notebook, "!Cut");
    SelectGapBefore(*notebook, nullptr);
    test::runNotebookSteps(*notebook, "!Paste");
    ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
    EXPECT_EQ(stylesOf(*notebook), "Input Output Input Output");
    EXPECT_EQ(answerBelow(*notebook->cells.at(2)), "Cell[BoxData[\"1\"]");
    // Undo takes the answers back before the input that they stand below.
    while (notebook->changes().undo()) {
    }
    EXPECT_EQ(stylesOf(*notebook), "Input Input");
}

TEST(Evaluation, AKernelThatDiesCostsItsTaskAlone)
{
    test::connectKernels();
    const auto notebook =
        test::makeNotebook(R"(Cell[BoxData["Pause[60]"], "Input"], Cell[BoxData["7"], "Input"])");
    EvaluateSelectedCells(*notebook, {.wholeNotebook = true});
    ASSERT_TRUE(test::serveUntil([&] { return isEvaluatingCell(*notebook); }));
    killKernel(*notebook);
    ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
    ASSERT_TRUE(test::evaluateAll(*test::makeNotebook(R"(Cell[BoxData["1"], "Input"])")));
}

TEST(Evaluation, AbortEndsWhatRunsAndWhatWaits)
{
    test::connectKernels();
    const auto notebook =
        test::makeNotebook(R"(Cell[BoxData["Pause[60]"], "Input"], Cell[BoxData["2"], "Input"])");
    EvaluateSelectedCells(*notebook, {.wholeNotebook = true});
    ASSERT_TRUE(test::serveUntil([&] { return isEvaluatingCell(*notebook); }));
    AbortEvaluation(*KernelForPlace({*notebook, nullptr}, Launch::Never));
    ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
    EXPECT_EQ(stylesOf(*notebook), "Input Output Input");
    EXPECT_EQ(answerBelow(*notebook->cells.first()), "Cell[BoxData[\"$Aborted\"]");
    EXPECT_EQ(notebook->cells.last()->queuedEvaluations, 0);
}

TEST(Evaluation, AbortLeavesAloneWhatRunsForAnotherNotebookThatOneWaitsFor)
{
    test::connectKernels();
    const auto running = test::makeNotebook(R"(Cell[BoxData["Pause[60]"], "Input"])");
    const auto waiting = test::makeNotebook(R"(Cell[BoxData["1"], "Input"], Cell[BoxData["2"], "Input"])");
    EvaluateSelectedCells(*running, {.wholeNotebook = true});
    ASSERT_TRUE(test::serveUntil([&] { return isEvaluatingCell(*running); }));
    EvaluateSelectedCells(*waiting, {.wholeNotebook = true});
    test::runNotebookSteps(*waiting, "!EvaluatorAbort");
    EXPECT_FALSE(HasEvaluation(*waiting));
    for (int turn = 0; turn < 20; ++turn)
        ServiceKernels();
    EXPECT_TRUE(isEvaluatingCell(*running));
    test::runNotebookSteps(*waiting, "!EvaluatorAbort");
    ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*running); }));
    EXPECT_EQ(answerBelow(*running->cells.first()), "Cell[BoxData[\"$Aborted\"]");
    EXPECT_EQ(stylesOf(*waiting), "Input Input");
}

namespace {

// A shell script that is found before the program of its name.
class StandIn
{
public:
    StandIn(std::string const& name, std::string const& script)
    {
        there.write(name, "#!/bin/sh\n" + script);
        std::filesystem::permissions(there / name, std::filesystem::perms::owner_all);
        setenv("PATH", (there.path() + ':' + path).c_str(), 1);
    }
    ~StandIn() { setenv("PATH", path.c_str(), 1); }

    test::TemporaryDirectory const there;

private:
    std::string const path = std::getenv("PATH");
};

using test::configureKernel;

// As the dialog does.
void configureKernelOfText()
{
    configureKernel("Awk", "\"Executable\" -> \"" + test::programPath("ExampleKernel") +
                               "\", \"NotebookOptions\" -> {TraditionalFunctionNotation -> True, "
                               "CommonDefaultFormatTypes -> {\"Input\" -> TextForm}}");
}

}

// Typed as formulas, in a notebook of another kernel.
TEST(Evaluation, FormulasBecomeTextOfTheKernelsLanguageAndTheRestStaysAsItStands)
{
    test::connectKernels();
    configureKernel("Python", "\"Executable\" -> \"" + test::sourcePath("docs/python-kernel.py") + '"');
    for (char const* const typed :
         {"max([2*3, len(\"a  b\")])", "2e-3*10**2", "x=5\nx!=4", "[k for k in range(3)]"}) {
        const auto notebook = test::makeNotebook(R"(Cell[BoxData[""], "Input", Evaluator -> "Python"])");
        SelectContent(*notebook, *notebook->cells.first(), 0, 0);
        TypeTextAtSelection(*notebook, String(std::string_view(typed)).view());
        const bool hasCaret = typed[0] == '[';
        if (!hasCaret)
            SelectCells(*notebook, std::vector<LiveRef<Cell>>{*notebook->cells.first()});
        ASSERT_TRUE(ConvertSelectedCells(*notebook, "TextForm"));
        ASSERT_TRUE(test::serveUntil([&] { return notebook->cells.first()->type == CellType::Text; }));
        EXPECT_EQ(String(TextOfCell(*notebook->cells.first())).toUTF8(), typed);
        EXPECT_EQ(SelectedCells(*notebook), std::vector{notebook->cells.first()});
        EXPECT_EQ(bool(notebook->selection.content), hasCaret);
    }
    const auto notebook = test::makeNotebook(
        R"(Cell[BoxData[{RowBox[{"x", "=", "3"}], SuperscriptBox["x", "2"]}], "Input", Evaluator -> "Python"])");
    SelectCells(*notebook, std::vector<LiveRef<Cell>>{*notebook->cells.first()});
    ASSERT_TRUE(ConvertSelectedCells(*notebook, "TextForm"));
    ASSERT_TRUE(test::serveUntil([&] { return notebook->cells.first()->type == CellType::Text; }));
    EXPECT_EQ(String(TextOfCell(*notebook->cells.first())).toUTF8(), "x=3\n((x)**(2))");
    QuitKernel(*FindKernel(InternText("Python"), Launch::Never), true);
}

// docs/python-kernel.py
TEST(Evaluation, TheKernelInPythonAnswersAndStops)
{
    test::connectKernels();
    configureKernel("Python", "\"Executable\" -> \"" + test::sourcePath("docs/python-kernel.py") + '"');
    const test::TemporaryDirectory folder;
    std::ofstream(folder / "six.txt") << 6;
    const auto notebook = test::makeNotebook(R"nb(
        Cell["x = int(open('six.txt').read())\nx * 7", "Input", Evaluator -> "Python"],
        Cell["print('gr\:00f6\:00dfe \:65e5', end='\\r\\n')", "Input", Evaluator -> "Python"],
        Cell["1 / 0", "Input", Evaluator -> "Python"],
        Cell[TextData[{"2*", Cell[BoxData[RowBox[{SuperscriptBox["3", "2"], "+", SqrtBox["4"], "+",
            FractionBox["1", "2"], "+", RadicalBox["8", "3"]}]]]}], "Input", Evaluator -> "Python"],
        Cell[TextData[{"[", Cell[BoxData[RowBox[{SuperscriptBox["k", "2"], "for", "k", "in", RowBox[{"range", "(",
            "3", ")"}]}]]], "]"}], "Input", Evaluator -> "Python"],
        Cell["try:\n  while True: pass\nexcept: pass\nwhile True: pass", "Input", Evaluator -> "Python"])nb");
    notebook->filePath = folder / "beside.nb";
    Cell& endless = *notebook->cells.last();
    EvaluateSelectedCells(*notebook, {.wholeNotebook = true});
    ASSERT_TRUE(test::serveUntil([&] {
        Kernel* const kernel = FindKernel(InternText("Python"), Launch::Never);
        return kernel && kernel->currentTask() && kernel->currentTask()->isStarted &&
               kernel->currentTask()->place.cell.get() == &endless;
    }));
    Kernel& kernel = *FindKernel(InternText("Python"), Launch::Never);
    AbortEvaluation(kernel);
    ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
    constexpr char const* answers[] = {"42",
                                       R"(gr\[ODiaeresis]\[SharpS]e \:65e5)",
                                       "ZeroDivisionError: division by zero",
                                       "22.5",
                                       "[0, 1, 4]",
                                       "$Aborted"};
    for (int i = 0; i < int(std::size(answers)); ++i) {
        const std::string shown = answerBelow(*notebook->cells.at(2 * i));
        EXPECT_TRUE(shown.starts_with("Cell[\"" + std::string(answers[i]) + '"')) << shown;
    }
    // As a button asks.
    ExprRef reply;
    EXPECT_TRUE(test::serveUntil([&] {
        reply = EvaluateAtOnce(kernel, {}, ParseStringToExpr("Function[f][1]"));
        return bool(reply);
    }));
    EXPECT_EQ(reply ? reply->debugPrint() : "nothing", "$Failed");
    QuitKernel(kernel, true);
}

TEST(Evaluation, AnInputTakesTheFormOfTheKernelThatIsChosenForIt)
{
    test::connectKernels();
    configureKernelOfText();
    const auto chosen = [](Notebook& notebook, char const* kernel) {
        test::runNotebookSteps(notebook, "!Evaluator:\"" + std::string(kernel) + '"');
        return String(TextOfCell(*notebook.cells.first())).toUTF8();
    };
    for (char const* const typed : {"max([2*3, len(\"a  b\")])", "2e-3*10**2", "x=5\nx!=4",
                                    "[k for k in range(3)]", "a->b<=c", "def f(x):\n    return x"}) {
        const auto notebook = test::makeNotebook(R"(Cell[BoxData[""], "Input"])");
        Cell& input = *notebook->cells.first();
        SelectContent(*notebook, input, 0, 0);
        TypeTextAtSelection(*notebook, String(std::string_view(typed)).view());
        const auto written = [&] {
            LayoutCell(input); // by which its rows are parsed
            return WriteCellText(input);
        };
        const std::string before = written();
        EXPECT_EQ(chosen(*notebook, "Awk"), typed);
        EXPECT_EQ(input.type, CellType::Text);
        EXPECT_TRUE(input.isOn(StyleOption::TraditionalFunctionNotation));
        EXPECT_TRUE(notebook->selection.content) << "goes on typing";
        test::runNotebookSteps(*notebook, "!Undo");
        EXPECT_EQ(written(), before);
        SetOptionInScope(*notebook, OptionScope::NotebookDefault, CommandOrOption::Evaluator,
                         MakeStringExpr("Awk").get());
        EXPECT_EQ(String(TextOfCell(input)).toUTF8(), typed);
        EXPECT_EQ(input.type, CellType::Text);
        test::runNotebookSteps(*notebook, "!Undo");
        EXPECT_EQ(written(), before);
    }
    // The calculator reads its own language in a notebook of another kernel.
    const auto notebook = test::makeNotebook(R"(Cell["a=2", "Input"])");
    notebook->setOwnStyle(SetCellStyleString(notebook->ownStyle(), StyleOption::Evaluator, "Awk"));
    SelectContent(*notebook, *notebook->cells.first(), 0, 0);
    EXPECT_EQ(chosen(*notebook, "Local"), "a=2");
    EXPECT_EQ(notebook->cells.first()->type, CellType::Typeset);
    EXPECT_FALSE(notebook->cells.first()->isOn(StyleOption::TraditionalFunctionNotation));
}

// They were typed when another kernel was the default one, or come from a notebook of another one.
TEST(Evaluation, FormulasOfCharactersAreReadAsTextWhereInputsAreText)
{
    test::connectKernels();
    configureKernelOfText();
    const auto notebook = test::makeNotebook(R"(Cell[BoxData[""], "Input"])");
    SelectContent(*notebook, *notebook->cells.first(), 0, 0);
    TypeTextAtSelection(*notebook, u"2e-1*length(12  )");
    notebook->setOwnStyle(SetCellStyleString(notebook->ownStyle(), StyleOption::Evaluator, "Awk"));
    EXPECT_TRUE(test::evaluateAll(*notebook));
    EXPECT_EQ(answerBelow(*notebook->cells.first()), R"(Cell["0.4")");
    EXPECT_EQ(notebook->cells.first()->type, CellType::Typeset);

    // A kernel gets formulas as such when only the user prefers to type text.
    configureKernel("Awk", "\"Executable\" -> \"" + test::programPath("ExampleKernel") + '"');
    notebook->setOwnStyle(
        SetCellStyleString(notebook->ownStyle(), StyleOption::CommonDefaultFormatTypesInput, "TextForm"));
    EXPECT_TRUE(test::evaluateAll(*notebook));
    EXPECT_EQ(stylesOf(*notebook), "Input Print");
    if (Kernel* const kernel = FindKernel(InternText("Awk"), Launch::Never))
        QuitKernel(*kernel, true);
}

// docs/awk-kernel.cpp
TEST(Evaluation, TheKernelOfTheDocumentationAnswers)
{
    test::connectKernels();
    configureKernelOfText();
    const auto notebook =
        test::makeNotebook(R"(Cell["2^10 \"'\"", "Input"], Cell["1+", "Input"], Cell["7", "Input"])");
    notebook->setOwnStyle(SetCellStyleString(notebook->ownStyle(), StyleOption::Evaluator, "Awk"));
    Cell &second = *notebook->cells.at(1), &last = *notebook->cells.last();
    ASSERT_TRUE(test::evaluateAll(*notebook));
    EXPECT_EQ(answerBelow(*notebook->cells.first()), R"(Cell["1024'")");
    EXPECT_NE(answerBelow(second).find("yntax error"), std::string::npos);
    EXPECT_EQ(answerBelow(last), R"(Cell["7")");
    EXPECT_NE(WriteCellText(last).find("In[3]:="), std::string::npos);
    QuitKernel(*FindKernel(InternText("Awk"), Launch::Never), true);
}

TEST(Evaluation, ButtonsOfAKernelWriteWhatStandsOnThem)
{
    configureKernelOfText();
    for (char const* const label :
         {"f'{x}'", "1e-3", "(+ 1 2)", "fd 10 rt 90", "say \"a b\"", "x != [1, 2]"}) {
        const std::string written(ExprToInputText(MakeStringExpr(label).get())->text());
        const auto palette = test::makeNotebook("Cell[BoxData[" + written + R"(], "Output"])");
        const auto notebook = test::makeNotebook(R"(Cell["a ", "Input"])");
        for (Notebook* const each : {palette.get(), notebook.get()})
            each->setOwnStyle(SetCellStyleString(each->ownStyle(), StyleOption::Evaluator, "Awk"));
        Cell &button = *palette->cells.first(), &input = *notebook->cells.first();
        LayoutCell(button); // by which its rows are parsed
        SelectContent(*notebook, input, 2, 2);
        ServeOwnPacket(input, button,
                       MakeFunctionExpr("FrontEnd`NotebookApply",
                                        ParseStringToExpr("FrontEnd`EvaluationNotebook[]"),
                                        ExpressionFromBox(*CellScope(button).shown().boxTree()),
                                        MakeSymbolExpr("Placeholder")));
        EXPECT_EQ(String(TextOfCell(input)).toUTF8(), std::string("a ") + label);
        EXPECT_TRUE(CellScope(input).shown().isPlainText()) << label;
    }
}

TEST(Evaluation, TellsOnceThatAKernelRunsWhoseProgramHasChanged)
{
    test::connectKernels();
    const test::TemporaryDirectory folder;
    const std::string program = folder / "kernel";
    std::filesystem::copy_file(test::programPath("QuorKernel"), program);
    configureKernel("Mine", "\"Executable\" -> \"" + program + '"');
    const auto notebook = test::makeNotebook(R"(Cell["1", "Input", Evaluator -> "Mine"])");
    const auto isTold = [&] {
        RecordError({});
        EXPECT_TRUE(test::evaluateAll(*notebook));
        return GetLastError().number == MessageNumber(TextResource::kernelProgramChanged);
    };
    const auto touch = [&] {
        std::filesystem::last_write_time(program,
                                         std::filesystem::last_write_time(program) + std::chrono::hours(1));
    };
    EXPECT_FALSE(isTold());
    EXPECT_FALSE(isTold());
    touch();
    EXPECT_TRUE(isTold());
    EXPECT_FALSE(isTold());
    QuitKernel(*FindKernel(InternText("Mine"), Launch::Never), true);
    touch();
    EXPECT_FALSE(isTold()) << "the new one runs";
    configureKernel("Mine", "\"Executable\" -> \"" + test::programPath("QuorKernel") + '"');
    EXPECT_TRUE(isTold());
    QuitKernel(*FindKernel(InternText("Mine"), Launch::Never), true);
}

// Its live parts are asked for there; a plot stood still below a cell with a kernel of its own.
TEST(Evaluation, AResultBelongsToTheKernelThatBroughtIt)
{
    test::connectKernels();
    const auto notebook =
        test::makeNotebook(R"(Cell["2+3", "Input", Evaluator -> "Local"], Cell["4", "Text"])");
    notebook->setOwnStyle(SetCellStyleString(notebook->ownStyle(), StyleOption::Evaluator, "Elsewhere"));
    Cell& input = *notebook->cells.first();
    const auto kernelOfResult = [&] {
        test::evaluateAll(*notebook);
        return std::string(EvaluatorAt({notebook.get(), input.node().next}));
    };
    EXPECT_EQ(kernelOfResult(), "Local");
    SetOwnCellStyle(input, MarkCellStyleOption(input.ownStyle(), StyleOption::Evaluator, false));
    notebook->setOwnStyle(MarkCellStyleOption(notebook->ownStyle(), StyleOption::Evaluator, false));
    EXPECT_EQ(kernelOfResult(), "Local");
    EXPECT_FALSE(CellStyleSetsOption(input.node().next->ownStyle(), StyleOption::Evaluator));
}

// Sliders moved in vain, and plots became $Failed, when the notebook or all of them got another kernel.
TEST(Evaluation, WhatIsLiveStaysWithTheKernelThatBroughtIt)
{
    test::connectKernels();
    configureKernel("Own", "\"Executable\" -> \"" + test::programPath("QuorKernel") + '"');
    for (auto const& [chosen, brought] : {std::pair("Automatic", "Local"), std::pair("Own", "Own")}) {
        const auto notebook = test::makeNotebook(R"(Cell["Dynamic[2+3]", "Input"], Cell["4", "Text"])");
        const auto choose = [&](char const* kernel) {
            notebook->setOwnStyle(SetCellStyleString(notebook->ownStyle(), StyleOption::Evaluator, kernel));
        };
        choose(chosen);
        ASSERT_TRUE(test::evaluateAll(*notebook));
        choose("Elsewhere");
        Cell& input = *notebook->cells.first();
        EXPECT_STREQ(EvaluatorAt({notebook.get(), input}), "Elsewhere");
        EXPECT_STREQ(EvaluatorAt({notebook.get(), input.node().next}), brought);
    }
    QuitKernel(*FindKernel(InternText("Own"), Launch::Never), true);
}

// The slider of a colleague, or of a kernel that is called otherwise by now, moved in vain for ever.
TEST(Evaluation, ResultsOfAnUnknownKernelBelongToThatOfTheNotebook)
{
    const auto notebook = test::makeNotebook(
        R"(Cell["1", "Input", Evaluator -> "Gone"], Cell["1", "Output", Evaluator -> "Gone"])");
    notebook->setOwnStyle(SetCellStyleString(notebook->ownStyle(), StyleOption::Evaluator, "Chosen"));
    EXPECT_STREQ(EvaluatorAt(*notebook->cells.first()), "Gone") << "as the user has said of this input";
    EXPECT_STREQ(EvaluatorAt(*notebook->cells.last()), "Chosen");
}

TEST(Evaluation, LinesStayLinesWhenTheirPlaceIsTaken)
{
    test::connectKernels();
    const auto notebook = test::makeNotebook(R"(Cell[BoxData["1+1\n2+2"], "Input"])");
    Cell& cell = *notebook->cells.first();
    const auto textAfter = [&](int end, std::function<void()> const& act) {
        SelectContent(*notebook, cell, 0, end);
        act();
        EXPECT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
        return ToUTF8(CellScope(cell).shown().asText(TextUse::Input));
    };
    const auto evaluate = [&] { EvaluateSelectedCells(*notebook, {.inPlace = true}); };
    EXPECT_EQ(textAfter(7, evaluate), "1 + 1\n2 + 2");
    EXPECT_EQ(textAfter(4, evaluate), "2\n2 + 2");
    EXPECT_EQ(textAfter(2, [&] { QueueConversion(cell, "InputForm"); }), "2\n2 + 2");
}

TEST(Evaluation, WhoStopsItInPlaceKeepsTheInput)
{
    test::connectKernels();
    const auto notebook = test::makeNotebook(R"(Cell[BoxData["a+Pause[60]"], "Input"])");
    SelectContent(*notebook, *notebook->cells.first(), 2, 11);
    const std::string before = WriteCellText(*notebook->cells.first());
    EvaluateSelectedCells(*notebook, {.inPlace = true});
    Kernel& kernel = *KernelForPlace({notebook.get(), nullptr}, Launch::Never);
    ASSERT_TRUE(test::serveUntil([&] {
        return kernel.currentTask() && kernel.currentTask()->is<KernelTask::SelectedPart>() &&
               kernel.currentTask()->isStarted;
    }));
    AbortEvaluation(kernel);
    ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
    EXPECT_EQ(WriteCellText(*notebook->cells.first()), before);
}

TEST(Evaluation, ConvertsTheFormulasAmongPicturesAndWords)
{
    test::connectKernels();
    const auto notebook = test::makeNotebook(R"nb(
        Cell["words", "Text"],
        Cell[GraphicsData["PostScript", "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 9 9\n"], "Graphics"],
        Cell[BoxData[RowBox[{"1", "+", "x"}]], "Input"],
        Cell[OLEData["ab"], "Graphics"],
        Cell[StyleData["Section"], FontSize -> 20],
        Cell[BoxData[FractionBox["1", "x"]], "Output"])nb");
    const auto texts = [&] {
        std::vector<std::string> texts;
        for (Cell& cell : notebook->cells)
            texts.push_back(cell.type == CellType::Text ? ToUTF8(TextOfCell(cell)) : WriteCellText(cell));
        return texts;
    };
    std::vector<std::string> expected = texts();
    expected[2] = "1 + x";
    expected[5] = "1/x";
    SelectAllCells(*notebook);
    ASSERT_TRUE(ConvertSelectedCells(*notebook, "TextForm"));
    ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
    EXPECT_EQ(texts(), expected);
    EXPECT_EQ(SelectedCells(*notebook).size(), 6u) << "to be evaluated next";
}

// A server that takes the request and never answers.
TEST(Evaluation, AWebPageThatNeverComesHoldsNobodyElse)
{
    test::connectKernels();
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    const Descriptor server(socket(AF_INET, SOCK_STREAM, 0));
    ASSERT_EQ(bind(server.get(), reinterpret_cast<sockaddr*>(&address), size), 0);
    ASSERT_EQ(listen(server.get(), 1), 0);
    getsockname(server.get(), reinterpret_cast<sockaddr*>(&address), &size);
    const auto notebook = test::makeNotebook(
        "Cell[BoxData[\"SYFS`Get[URLRequest[\\\"http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)) +
        "/page\\\"]]\"], \"Input\"]");
    EvaluateSelectedCells(*notebook, {.wholeNotebook = true});
    ASSERT_TRUE(test::serveUntil([&] {
        pollfd request{server.get(), POLLIN, 0};
        return poll(&request, 1, 0) == 1;
    }));
    ServiceKernels();
    EXPECT_TRUE(isEvaluatingCell(*notebook));
    AbortEvaluation(*KernelForPlace({*notebook, nullptr}, Launch::Never));
    ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
    EXPECT_EQ(answerBelow(*notebook->cells.first()), "Cell[BoxData[\"$Aborted\"]");
}

// What stands in for ssh has a shell read its words once more, as the other machine does, where no key of
// this user lies.
TEST(Evaluation, ReachesAKernelOfAnotherMachine)
{
    test::connectKernels();
    const StandIn ssh("ssh", "while [ \"$1\" != -- ]; do shift; done; shift 2\n"
                             "XDG_RUNTIME_DIR=$(dirname \"$0\") exec sh -c \"$*\"\n");
    std::filesystem::create_symlink(test::programPath("QuorKernel"), ssh.there / "my kernel");
    configureKernel("Far", R"("RemoteMachine" -> True, "HostName" -> "far", "Executable" -> ")" +
                               ssh.there / "my kernel" + '"');
    const auto notebook = test::makeNotebook(R"(Cell[BoxData["1+1"], "Input", Evaluator -> "Far"])");
    EXPECT_TRUE(test::evaluateAll(*notebook));
    EXPECT_EQ(answerBelow(*notebook->cells.first()), "Cell[BoxData[\"2\"]");

    // Without links of its own for questions, it is asked while it is idle.
    Kernel* const far = FindKernel(InternText("Far"), Launch::Never);
    ASSERT_TRUE(far);
    ASSERT_TRUE(test::serveUntil([&] { return far->isReadyForDynamics && !far->currentTask(); }));
    const ExprRef sum = EvaluateAtOnce(*far, {*notebook, nullptr}, ParseStringToExpr("1+2"));
    EXPECT_EQ(sum ? sum->integerValue() : 0, 3);
    QuitKernel(*far, true);
}

TEST(Evaluation, TellsWhyAKernelOfAnotherMachineDidNotStart)
{
    test::connectKernels();
    configureKernel("Nowhere", R"("RemoteMachine" -> True, "HostName" -> "nowhere", "Executable" -> "kernel",
        "LoginScript" -> "echo 'nobody knows n\:00f6where' >&2; exit 1")");
    const auto notebook = test::makeNotebook(R"(Cell[BoxData["1+1"], "Input", Evaluator -> "Nowhere"])");
    EXPECT_TRUE(test::evaluateAll(*notebook));
    const std::string said = String(GetLastError().text).toUTF8();
    EXPECT_NE(said.find("nowhere:kernel"), said.npos) << said;
    EXPECT_NE(said.find("nobody knows n\u00f6where"), said.npos) << said;
}

// A script with a mistake, a file that is none, and one that forgets its prompt.
TEST(Evaluation, TellsTheAuthorOfAKernelWhatIsWrong)
{
    test::connectKernels();
    const test::TemporaryDirectory folder;
    constexpr char const* cases[][2] = {
        {"#!/bin/sh\necho 'line 7: no bracket' >&2; exit 1\n", "line 7: no bracket"},
        {"print('hello')\n", "#!/usr/bin/python3"},
        {"#!/nowhere/python\n", "#!/usr/bin/python3"},
    };
    for (auto const& [program, answer] : cases) {
        const std::string path = folder / "kernel";
        std::ofstream(path) << program;
        std::filesystem::permissions(path, std::filesystem::perms::owner_all);
        configureKernel("Mine", "\"Executable\" -> \"" + path + '"');
        const auto notebook = test::makeNotebook(R"(Cell[BoxData["1+1"], "Input", Evaluator -> "Mine"])");
        EXPECT_TRUE(test::evaluateAll(*notebook));
        const std::string said = String(GetLastError().text).toUTF8();
        EXPECT_NE(said.find(answer), said.npos) << said;
    }
}

TEST(Evaluation, WaitsForNoKernelWhoseDiskIsSilent)
{
    test::connectKernels();
    configureKernel("Away", "\"Executable\" -> \"" + test::programPath("QuorKernel") + '"');
    const auto notebook = test::makeNotebook(R"(Cell[BoxData["1+1"], "Input", Evaluator -> "Away"])");
    {
        const test::SilentDisk silent;
        EXPECT_TRUE(test::evaluateAll(*notebook));
        const std::string said = String(GetLastError().text).toUTF8();
        EXPECT_NE(said.find(std::strerror(ETIMEDOUT)), said.npos) << said;
    }
    EXPECT_EQ(stylesOf(*notebook), "Input");
    EXPECT_TRUE(test::evaluateAll(*notebook));
    EXPECT_EQ(answerBelow(*notebook->cells.first()), "Cell[BoxData[\"2\"]");
}

// Nothing is lost with a kernel that quits at the end.
TEST(Evaluation, TellsOfInputsThatAKernelLeavesWhenItQuits)
{
    test::connectKernels();
    for (const bool isLast : {true, false}) {
        RecordErrorQuietly(TextResource::cantUndoThat);
        const auto notebook =
            test::makeNotebook(R"(Cell[BoxData["1"], "Input"], Cell[BoxData["Quit[]"], "Input"])" +
                               std::string(isLast ? "" : R"(, Cell[BoxData["2"], "Input"])"));
        EXPECT_TRUE(test::evaluateAll(*notebook));
        const std::string said = String(GetLastError().text).toUTF8();
        EXPECT_EQ(said.find("has stopped") == said.npos, isLast) << said;
    }
}

// What a new kernel has to hear reaches it, also when the user stops at once what was to come behind.
TEST(Evaluation, AnAbortLeavesANewKernelWhatItNeeds)
{
    test::connectKernels();
    if (Kernel* const used = FindKernel(InternText("Local"), Launch::Never))
        QuitKernel(*used, true);
    const auto notebook = test::makeNotebook(R"(Cell[BoxData["1"], "Input"])");
    EvaluateSelectedCells(*notebook, {.wholeNotebook = true});
    const KernelRef kernel = KernelForPlace({*notebook, nullptr}, Launch::Never);
    AbortEvaluation(*kernel);
    ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
    EXPECT_EQ(stylesOf(*notebook), "Input");
    EXPECT_TRUE(test::serveUntil([&] { return kernel && kernel->isReadyForDynamics; }));
}

// The next kernel is told again what the last one knew from the initialization cells.
TEST(Evaluation, GoesOnWithANewKernelAsBefore)
{
    test::connectKernels();
    NoDialogMode = true;
    CellStyle* const settings = GetGlobalCellStyle();
    ApplyGlobalOptionChanges(
        SetCellStyleBool(settings, StyleOption::ClearEvaluationQueueOnKernelQuit, false));
    const auto notebook = test::makeNotebook(R"(
        Cell[BoxData["told=5;"], "Input", InitializationCell -> True],
        Cell[BoxData["Pause[60]"], "Input"], Cell[BoxData["told"], "Input"])");
    EvaluateSelectedCells(*notebook, {.wholeNotebook = true});
    ASSERT_TRUE(test::serveUntil([&] {
        return isEvaluatingCell(*notebook) &&
               KernelForPlace({*notebook, nullptr}, Launch::Never)->currentTask()->place.cell.get() ==
                   notebook->cells.at(1);
    }));
    killKernel(*notebook);
    EXPECT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
    NoDialogMode = false;
    ApplyGlobalOptionChanges(settings);
    EXPECT_EQ(answerBelow(*notebook->cells.at(2)), "Cell[BoxData[\"5\"]");
}

TEST(Evaluation, CellsHaveAPrologAndAnEpilog)
{
    const auto notebook = test::makeEvaluated(R"(
        Cell[BoxData["around=2 around"], "Input", CellProlog :> (around = 3), CellEpilog :> (around = 7)],
        Cell[BoxData["around"], "Input"])");
    EXPECT_EQ(answerBelow(*notebook->cells.first()), "Cell[BoxData[\"6\"]");
    EXPECT_EQ(answerBelow(*notebook->cells.at(2)), "Cell[BoxData[\"7\"]");
}

TEST(Evaluation, LabelsCellsWhoseTagsHaveChangedMeanwhile)
{
    test::connectKernels();
    const auto notebook =
        test::makeNotebook(R"(Cell[BoxData["Pause[0.1]"], "Input"], Cell[BoxData["2"], "Input"])");
    EvaluateSelectedCells(*notebook, {.wholeNotebook = true});
    Cell& waiting = *notebook->cells.last();
    waiting.tags = {"tag"};
    CellChanged(waiting, CellChange::Options);
    ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
    EXPECT_FALSE(waiting.label.empty());
}

// Only the kernel knows what made them.
TEST(Evaluation, CopiesControlsAsTheInputBehindThem)
{
    const auto notebook = test::makeEvaluated(R"(Cell[BoxData["1"], "Input"], Cell["Text", "Text"],
        Cell[BoxData[TagBox[RowBox[{"4", "+", "2"}], Manipulate`InterpretManipulate[1]]], "Output"])");
    SelectCells(*notebook, std::vector<LiveRef<Cell>>{*notebook->cells.last()});
    Clipboard copied;
    ASSERT_TRUE(CopySelection(*notebook, copied));
    const std::optional<RenderedForm> text = RenderForm(copied, ClipboardFormat::PlainText);
    EXPECT_EQ(text ? text->data : "nothing", "6");
}
}

// He may be typing the next input when the question comes.
TEST(Evaluation, ResultsAskNobodyAboutAFileThatOthersHaveChanged)
{
    test::PlainMainLoop loop;
    const test::TemporaryDirectory folder;
    const std::string other = R"(Notebook[{Cell["other", "Text"]}])";
    const auto notebook = test::makeNotebook(R"(Cell["one", "Text"])");
    notebook->setOwnStyle(SetCellStyleBool(notebook->ownStyle(), StyleOption::NotebookAutoSave, true));
    ASSERT_TRUE(SaveNotebookToPath(*notebook, folder / "a.nb"));
    const auto isSavedWithResult = [&] {
        notebook->setModified(true);
        const test::ErrorOutput errors;
        SaveWithNewOutput(*notebook);
        bool isDone = false;
        CallOnMainThread([&] { isDone = true; });
        EXPECT_TRUE(loop.runUntil([&] { return isDone; }));
        EXPECT_EQ(errors.text(), "") << "a question";
        return !notebook->isModified();
    };
    EXPECT_TRUE(isSavedWithResult());
    const std::string path = folder.write("a.nb", other);
    EXPECT_FALSE(isSavedWithResult());
    EXPECT_EQ(test::readFile(path), other);
    std::filesystem::remove(path);
    EXPECT_FALSE(isSavedWithResult());
    EXPECT_TRUE(SaveNotebookToPath(*notebook, folder / "mine.nb"));
    EXPECT_TRUE(isSavedWithResult());
    EXPECT_TRUE(loop.runUntil([] { return RunningThread::count() == 0; }));
}

TEST(Evaluation, ConvertsOldNotebooksWhileTheUserWaits)
{
    test::connectKernels();
    const test::TemporaryDirectory folder;
    const std::string old = folder.write("a.qa", "(*^\n:[font = input]\nx/2\n:[font = text]\nWords\n^*)");
    const auto converted = [&](char const* name) {
        const std::string made = ConvertVersion2Notebook(old, folder / name, {.inputToStandardForm = true});
        EXPECT_EQ(made, folder / name);
        return test::readFile(made);
    };
    EXPECT_NE(converted("others.nb").find("Cell[\"x/2\", \"Input\"]"), std::string::npos)
        << "what others wrote goes to no kernel unasked";
    const test::TrustedFolder trusted(folder.path());
    EXPECT_NE(converted("mine.nb").find("FractionBox[\"x\", \"2\"]"), std::string::npos);
}
