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

// Prompts as maxima does when it was told how, gives back each line that it gets, and takes a while to stop.
constexpr char const* Echo = R"(
read -r settings; read -r more; printf '\001(%%i1) \002'
trap 'sleep 0.5; stopped=1' INT
number=1
while read -r line || [ -n "$stopped" ]; do
    [ -n "$line" ] || { stopped=; continue; }
    stopped=
    case $line in
    spin*) echo spinning; while [ -z "$stopped" ]; do sleep 0.02; done ;;
    :lisp*code-char*) # a number that it has to say
        mark=${line#*) }
        printf '\003%d\004\n\001(%%i%d) \002' ${mark%% *} $number
        continue ;;
    esac
    printf '(%%o%d) <%s>\n' $number "$line"
    number=$((number + 1)); printf '\001(%%i%d) \002' $number
done
)";

// As the dialog does.
void configureMaximaWithOptions()
{
    configureKernel("Maxima", "\"Executable\" -> \"" + test::programPath("MaximaKernel") +
                                  "\", \"NotebookOptions\" -> {TraditionalFunctionNotation -> True, "
                                  "CommonDefaultFormatTypes -> {\"Input\" -> TextForm}}");
}

}

// docs/maxima-kernel.cpp
TEST(Evaluation, TheKernelOfTheDocumentationAnswersAndStops)
{
    test::connectKernels();
    const StandIn maxima("maxima", Echo);
    configureKernel("Maxima", "\"Executable\" -> \"" + test::programPath("MaximaKernel") + '"');
    const auto notebook = test::makeNotebook(
        R"nb(Cell["gr\:00f6\:00dfe + \[Infinity]", "Input", Evaluator -> "Maxima"],
           Cell[BoxData[RowBox[{"f", RowBox[{"(", FractionBox["a", "b"], ")"}]}]], "Input",
                Evaluator -> "Maxima"],
           Cell["spin", "Input", Evaluator -> "Maxima"], Cell["after", "Input", Evaluator -> "Maxima"])nb");
    Cell& spin = *notebook->cells.at(2);
    EvaluateSelectedCells(*notebook, {.wholeNotebook = true});
    ASSERT_TRUE(test::serveUntil([&] { return answerBelow(spin).starts_with(R"(Cell["spinning")"); }));
    EXPECT_EQ(answerBelow(*notebook->cells.at(0)), R"(Cell["<gr\[ODiaeresis]\[SharpS]e + inf;>")");
    EXPECT_EQ(answerBelow(*notebook->cells.at(2)), R"(Cell["<f((a/b));>")");

    // What is evaluated before it has stopped is evaluated then.
    Kernel& kernel = *FindKernel(InternText("Maxima"), Launch::Never);
    AbortEvaluation(kernel);
    SelectCells(*notebook, std::vector<LiveRef<Cell>>{*notebook->cells.last()});
    EvaluateSelectedCells(*notebook, {});
    ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
    EXPECT_EQ(answerBelow(*spin.node().next), R"(Cell["$Aborted")");
    EXPECT_EQ(stylesOf(*notebook), "Input Output Input Output Input Print Output Input Output");
    QuitKernel(kernel, true);
}

// What the calculator's language has otherwise comes back without an error.
TEST(Evaluation, MaximaTellsWhatItWritesOtherwise)
{
    test::connectKernels();
    std::string answers = Echo;
    answers.replace(answers.find("<%s>"), 4, "matrix(%s)");
    answers.insert(answers.find("spin*"),
                   R"(c*) printf 'incorrect syntax: d is not an infix operator\ncSpaced;\n  ^\n' ;;
                      '|'*) printf 'incorrect syntax: | is not a prefix operator\n|\n^\n' ;;
                      e*) printf 'printed\n\005\nundefined\n -- an error.\n' ;;)");
    const StandIn maxima("maxima", answers);
    configureMaximaWithOptions();
    const auto notebook = test::makeNotebook(
        R"nb(Cell["a >= 2; solve(a = 2, a); a: b = 2; x[1]; 2*A; A^^2; f(A*2); {5,6}", "Input"],
           Cell["a = 2", "Input"], Cell["a = 3", "Input"], Cell["Mean[{1, 2}]", "Input"],
           Cell["ListPlot[{1, 2}]", "Input"], Cell["(A^2)", "Input"], Cell["A*B", "Input"],
           Cell["{6, 5}", "Input"], Cell["{8, 8}", "Input"], Cell["plot2d(x, [x, 0, 1])", "Input"],
           Cell["mean([5, 6])", "Input"], Cell["|x", "Input"], Cell["Solve[a == 2, a]", "Input"], Cell["x(x+1)", "Input"],
           Cell["y(0)", "Input"], Cell["(f+g)(x)", "Input"], Cell["2*e^x+%e^x", "Input"], Cell["%e^x", "Input"], Cell["2*(d^2*y)/(dx^2)", "Input"],
           Cell["(a*dy)/dx", "Input"], Cell["q : 1", "Input"], Cell["w[q]+w[r]", "Input"], Cell["4*(1-0,25)", "Input"],
           Cell["(p: 2,5)+max (2,5)", "Input"], Cell["c d", "Input"], Cell["e", "Input"])nb");
    notebook->setOwnStyle(SetCellStyleString(notebook->ownStyle(), StyleOption::Evaluator, "Maxima"));
    // Results take the place of what was told before.
    for (const char* const time : {"first", "again"}) {
        ASSERT_TRUE(test::evaluateAll(*notebook));
        std::string remarks;
        for (Cell& cell : notebook->cells)
            if (cell.styleName == InternText("Print") || cell.styleName == InternText("Message"))
                remarks += String(TextOfCell(cell)).toUTF8() + '\n';
        const auto isTold = [&](std::string_view text) { return remarks.find(text) != remarks.npos; };
        for (const char* const told :
             {"a = ... is an equation", "Mean[...] is for", "ListPlot[...] is for", "entry by entry",
              "{...} for a set", "plots in the notebook", "load(descriptive)", "as in solve(x^2 = 4, x).",
              "abs(x)", "\nc d;", "product is x*(...)", "is (...)*(...)", "e as %e", "a * in products",
              "dy/dx for a quotient", "index in w[q]", "has a point: 3.5"})
            EXPECT_TRUE(isTold(told)) << told << ' ' << time << ": " << remarks;
        EXPECT_EQ(std::ranges::count(remarks, '\n'), 25) << time << ": " << remarks;
        EXPECT_TRUE(stylesOf(*notebook).ends_with("Input Print Message Output Input Print Message Output"))
            << stylesOf(*notebook);
    }
    if (Kernel* const kernel = FindKernel(InternText("Maxima"), Launch::Never))
        QuitKernel(*kernel, true);
}

// Out[1] of one kernel is not that of the other.
TEST(Evaluation, TellsWhoseLastResultIsMeant)
{
    test::connectKernels();
    const StandIn maxima("maxima", Echo);
    configureMaximaWithOptions();
    const auto notebook = test::makeNotebook(
        R"nb(Cell[BoxData["10"], "Input"], Cell["2", "Input", Evaluator -> "Maxima"], Cell["So:", "Text"],
           Cell[BoxData[RowBox[{"%", "+", "1"}]], "Input"], Cell[BoxData["%"], "Input"],
           Cell["%pi", "Input", Evaluator -> "Maxima"], Cell[BoxData["\"5 %\""], "Input"],
           Cell["% a remainder\n7 % (3)", "Input", Evaluator -> "Maxima"], Cell[BoxData["1"], "Input"],
           Cell["1 + %", "Input", Evaluator -> "Maxima"])nb");
    for (int time = 0; time < 2; ++time) {
        ASSERT_TRUE(test::evaluateAll(*notebook));
        EXPECT_EQ(stylesOf(*notebook), "Input Output Input Output Text Input Message Output Input Output "
                                       "Input Output Input Output Input Output Input Output "
                                       "Input Message Output");
    }
    if (Kernel* const kernel = FindKernel(InternText("Maxima"), Launch::Never))
        QuitKernel(*kernel, true);
}

// Who stops the first input at once would end it before it can answer anything.
TEST(Evaluation, MaximaIsNotStoppedWhileItStarts)
{
    test::connectKernels();
    const StandIn maxima("maxima", "sleep 1\n" + std::string(Echo));
    configureKernel("Maxima", "\"Executable\" -> \"" + test::programPath("MaximaKernel") + '"');
    const auto notebook = test::makeNotebook(R"(Cell["a", "Input", Evaluator -> "Maxima"])");
    EvaluateSelectedCells(*notebook, {.wholeNotebook = true});
    Kernel& kernel = *FindKernel(InternText("Maxima"), Launch::Never);
    ASSERT_TRUE(test::serveUntil([&] { return kernel.isEvaluating(); }));
    AbortEvaluation(kernel);
    ASSERT_TRUE(test::evaluateAll(*notebook));
    EXPECT_EQ(answerBelow(*notebook->cells.first()), R"(Cell["<a;>")");
    if (Kernel* const running = FindKernel(InternText("Maxima"), Launch::Never))
        QuitKernel(*running, true);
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

TEST(Evaluation, FormulasInATextAreWrittenByTheKernel)
{
    test::connectKernels();
    const StandIn maxima("maxima", Echo);
    configureMaximaWithOptions();
    const auto notebook = test::makeNotebook(
        R"nb(Cell[TextData[{"float(2*", Cell[BoxData[RowBox[{SqrtBox["2"], " ", "x"}]]], ")"}], "Input"])nb");
    EXPECT_FALSE(notebook->isOn(StyleOption::TraditionalFunctionNotation));
    SelectGapBefore(*notebook, nullptr);
    EXPECT_EQ(MakeProspectiveCell(*notebook).type, CellType::Typeset);
    notebook->setOwnStyle(SetCellStyleString(notebook->ownStyle(), StyleOption::Evaluator, "Maxima"));
    EXPECT_EQ(MakeProspectiveCell(*notebook).type, CellType::Text) << "what is typed next";
    EXPECT_EQ(GetStyleDefaultFormatType(
                  GetNamedCellStyle({.place = *notebook, .name = InternText("DisplayFormula")}), false)
                  .kind,
              FormatKind::BoxForm)
        << "which is no code";
    EXPECT_TRUE(notebook->isOn(StyleOption::TraditionalFunctionNotation));
    EXPECT_STREQ(GetCellStyleString(notebook->style(), StyleOption::CommonDefaultFormatTypesInput),
                 "TextForm");
    ASSERT_TRUE(test::evaluateAll(*notebook));
    EXPECT_EQ(answerBelow(*notebook->cells.first()), R"(Cell["<float(2*sqrt(2)*x);>")");
    if (Kernel* const kernel = FindKernel(InternText("Maxima"), Launch::Never))
        QuitKernel(*kernel, true);
}

TEST(Evaluation, AnInputTakesTheFormOfTheKernelThatIsChosenForIt)
{
    test::connectKernels();
    configureMaximaWithOptions();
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
        EXPECT_EQ(chosen(*notebook, "Maxima"), typed);
        EXPECT_EQ(input.type, CellType::Text);
        EXPECT_TRUE(input.isOn(StyleOption::TraditionalFunctionNotation));
        EXPECT_TRUE(notebook->selection.content) << "goes on typing";
        test::runNotebookSteps(*notebook, "!Undo");
        EXPECT_EQ(written(), before);
        SetOptionInScope(*notebook, OptionScope::NotebookDefault, CommandOrOption::Evaluator,
                         MakeStringExpr("Maxima").get());
        EXPECT_EQ(String(TextOfCell(input)).toUTF8(), typed);
        EXPECT_EQ(input.type, CellType::Text);
        test::runNotebookSteps(*notebook, "!Undo");
        EXPECT_EQ(written(), before);
    }
    // The calculator reads its own language in a notebook of another kernel.
    const auto notebook = test::makeNotebook(R"(Cell["a=2", "Input"])");
    notebook->setOwnStyle(SetCellStyleString(notebook->ownStyle(), StyleOption::Evaluator, "Maxima"));
    SelectContent(*notebook, *notebook->cells.first(), 0, 0);
    EXPECT_EQ(chosen(*notebook, "Local"), "a=2");
    EXPECT_EQ(notebook->cells.first()->type, CellType::Typeset);
    EXPECT_FALSE(notebook->cells.first()->isOn(StyleOption::TraditionalFunctionNotation));
}

// They were typed when another kernel was the default one, or come from a notebook of another one.
TEST(Evaluation, FormulasOfCharactersAreReadAsTextWhereInputsAreText)
{
    test::connectKernels();
    const StandIn maxima("maxima", Echo);
    configureMaximaWithOptions();
    const auto notebook = test::makeNotebook(R"(Cell[BoxData[""], "Input"])");
    SelectContent(*notebook, *notebook->cells.first(), 0, 0);
    TypeTextAtSelection(*notebook, u"2e-3*len(x  )");
    notebook->setOwnStyle(SetCellStyleString(notebook->ownStyle(), StyleOption::Evaluator, "Maxima"));
    EXPECT_TRUE(test::evaluateAll(*notebook));
    EXPECT_EQ(answerBelow(*notebook->cells.first()), R"(Cell["<2e-3*len(x  );>")");
    EXPECT_EQ(notebook->cells.first()->type, CellType::Typeset);

    // A kernel gets formulas as such when only the user prefers to type text.
    configureKernel("Maxima", "\"Executable\" -> \"" + test::programPath("MaximaKernel") + '"');
    notebook->setOwnStyle(
        SetCellStyleString(notebook->ownStyle(), StyleOption::CommonDefaultFormatTypesInput, "TextForm"));
    EXPECT_TRUE(test::evaluateAll(*notebook));
    EXPECT_EQ(answerBelow(*notebook->cells.first()), R"(Cell["<2e-3*len(x);>")");
    if (Kernel* const kernel = FindKernel(InternText("Maxima"), Launch::Never))
        QuitKernel(*kernel, true);
}

TEST(Evaluation, ButtonsOfAKernelWriteWhatStandsOnThem)
{
    configureMaximaWithOptions();
    for (char const* const label :
         {"f'{x}'", "1e-3", "(+ 1 2)", "fd 10 rt 90", "say \"a b\"", "x != [1, 2]"}) {
        const std::string written(ExprToInputText(MakeStringExpr(label).get())->text());
        const auto palette = test::makeNotebook("Cell[BoxData[" + written + R"(], "Output"])");
        const auto notebook = test::makeNotebook(R"(Cell["a ", "Input"])");
        for (Notebook* const each : {palette.get(), notebook.get()})
            each->setOwnStyle(SetCellStyleString(each->ownStyle(), StyleOption::Evaluator, "Maxima"));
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

// What shows is what is evaluated, wherever a formula begins in the text.
TEST(Evaluation, TheKernelForMaximaGetsTheValueOfFormulas)
{
    test::connectKernels();
    const StandIn maxima("maxima", Echo);
    configureKernel("Maxima", "\"Executable\" -> \"" + test::programPath("MaximaKernel") + '"');
    constexpr char const* whichInverse =
        R"(error(\"The power -1 of a function is 1/sin(x) for some, asin(x) for others: write one of them.\");)";
    constexpr char const* wantsBrackets =
        R"(error(\"Maxima wants brackets behind a function, as in sin(x)^2.\");)";
    constexpr char const* derivatives =
        R"(error(\"Maxima writes derivatives as in diff(f(x), x), and second ones as in diff(f(x), x, 2).\");)";
    constexpr char const* limits =
        R"(error(\"Maxima writes values between limits as in subst(1, x, x^2)-subst(0, x, x^2).\");)";
    constexpr char const* noComma =
        R"(error(\"Maxima takes a comma for the end of a value. A number has a point: 3.5.\");)";
    constexpr char const* noBlanks =
        R"(error(\"Maxima wants a number without blanks, as in 1250, and a product with its sign: 1*250.\");)";
    constexpr char const* noPercent =
        R"(error(\"Maxima takes % for the last result. 20 percent are 20/100, and a remainder is mod(7, 2).\");)";
    struct
    {
        std::string input, sent;
    } const cases[] = {
        {R"nb(BoxData[RowBox[{SubscriptBox["x", "1"], "+", "x"}]])nb", "x[1]+x;"},
        {R"nb(BoxData[RowBox[{"a", " ", RadicalBox["x", "3"]}]])nb", "a*(x^(1/3));"},
        {R"nb(BoxData[RowBox[{"2", "%", "pi", "%", SuperscriptBox["e", "x"]}]])nb", "2*%pi*(%e^x);"},
        {R"nb(BoxData[RowBox[{"a", "*", RowBox[{"x_", "1"}]}]])nb", "a*x_1;"},
        {R"nb(BoxData[RowBox[{"2", " ", ".", " ", "3"}]])nb", "2 . 3;"},
        {R"nb(BoxData[RowBox[{RowBox[{"1.0", "e"}], "-", RowBox[{"15", "*", "3"}]}]])nb", "1.0e-15*3;"},
        {R"nb(BoxData[RowBox[{RowBox[{"2", " ", "e"}], "-", RowBox[{"3", "e"}], "-", "x"}]])nb",
         "2*e-3*e-x;"},
        {R"nb(BoxData[RowBox[{"1.5`*^-3", "+", RowBox[{"7.`", " ", "x"}]}]])nb", "1.5e-3+7.0*x;"},
        {R"nb(BoxData[GridBox[{{"a", "b"}, {"c", "d"}}]])nb", "matrix([a,b],[c,d]);"},
        {R"nb(BoxData[GridBox[{{"a", RowBox[{"1", ",", "5"}]}, {"c", RowBox[{"2", ",", "5"}]}}]])nb",
         noComma},
        {R"nb(BoxData[RowBox[{RowBox[{UnderoverscriptBox["\[NArySummation]", RowBox[{"n", "=", "1"}], "5"],
            RowBox[{SubsuperscriptBox["\[NAryProduct]", RowBox[{"k", "=", "1"}], "n"], RowBox[{"k", " ", "n"}]}]}],
            "+", "1"}]])nb",
         "sum(product(k*n,k,1,n),n,1,5)+1;"},
        {R"nb(BoxData[{RowBox[{"a", ":", "5"}], "\n", "b"}])nb", "a:5;"},
        {R"nb(BoxData[RowBox[{SuperscriptBox["sin", "2"], RowBox[{"(", "x", ")"}]}]])nb",
         "lambda([%u],sin(%u)^2)(x);"},
        {R"nb(BoxData[RowBox[{SuperscriptBox["sin", RowBox[{"-", "1"}]], "(", "x", ")"}]])nb", whichInverse},
        {R"nb("f(x):=x")nb", "f(x):=x;"},
        {R"nb(BoxData[RowBox[{SuperscriptBox["f", "2"], "(", "x", ")"}]])nb", "lambda([%u],f(%u)^2)(x);"},
        {R"nb(BoxData[RowBox[{SubscriptBox["f", "1"], "(", "x", ")"}]])nb", "f[1](x);"},
        {R"nb(BoxData[RowBox[{RowBox[{"li", "[", "2", "]"}], RowBox[{"(", "x", ")"}]}]])nb", "li[2](x);"},
        {R"nb(BoxData[RowBox[{RowBox[{"f", "[", "2", "]"}], SuperscriptBox[RowBox[{"(", "x", ")"}], "3"]}]])nb",
         "f[2](x)^3;"},
        {R"nb(BoxData[RowBox[{RowBox[{"[", "2", "]"}], RowBox[{"(", "x", ")"}]}]])nb", "[2]*(x);"},
        {R"nb(TextData[{"(1+", Cell[BoxData[RowBox[{SuperscriptBox["x", "2"], ")", "/", "y"}]]]}])nb",
         "(1+(x^2))/y;"},
        {R"nb(TextData[{"a/", Cell[BoxData[RowBox[{SuperscriptBox["b", "2"], "+", "c"}]]]}])nb",
         "a/(b^2)+c;"},
        {R"nb(TextData[{"(a+", Cell[BoxData[FractionBox[RowBox[{"2", ")"}], "c"]]]}])nb",
         R"(error(\"A bracket has no partner in the same place.\");)"},
        {R"nb(TextData[{"(", Cell[BoxData[GridBox[{{"1"}, {RowBox[{"2", ")"}]}}]]]}])nb",
         R"(error(\"A bracket has no partner in the same place.\");)"},
        {R"nb(TextData[{"a ", Cell[BoxData[SuperscriptBox["x", "2"]]]}])nb", "a *(x^2);"},
        {R"nb(TextData[{"2\:00d7", Cell[BoxData[SuperscriptBox["x", "2"]]]}])nb", "2*(x^2);"},
        {R"nb(TextData[{"\[Pi]", Cell[BoxData[SuperscriptBox["x", "2"]]]}])nb", "%pi*(x^2);"},
        {R"nb(TextData[{"a$", Cell[BoxData[SuperscriptBox["x", "2"]]]}])nb", "a$"},
        {R"nb(TextData[{"sin ", Cell[BoxData[SuperscriptBox["x", "2"]]]}])nb", "sin (x^2);"},
        {R"nb(TextData[{"f(", Cell[BoxData[RowBox[{
            RowBox[{SuperscriptBox["x", "2"], "(", RowBox[{"x", "+", "1"}], ")"}], ")"}]]]}])nb",
         "f((x^2)*(x+1));"},
        {R"nb(TextData[{Cell[BoxData[RowBox[{
            SubscriptBox["a", "1"], " ", RowBox[{"(", "x", ")"}]}]]]}])nb",
         "a[1]*(x);"},
        {R"nb(BoxData[FractionBox["1", RowBox[{RowBox[{"3", "!"}], RowBox[{RowBox[{"(", "x", ")"}], "!"}]}]]])nb",
         "(1/(3!*(x)!));"},
        {R"nb(TextData[{"u+v\n", Cell[BoxData[RowBox[{SuperscriptBox["x", "2"], "+", "1"}]]]}])nb",
         R"(error(\"Maxima reads on in the next line: end each input with a semicolon.\");)"},
        {R"nb(TextData[{"block\n(a)\n+", Cell[BoxData[SuperscriptBox["x", "2"]]]}])nb", "block (a) +(x^2);"},
        {R"nb("/* a; b */ 3*\[Pi]")nb", "3*%pi;"},
        {R"nb("x\:00b2\:2070+\:03b1\:00a0*2")nb", R"(x^(20)+\[Alpha] *2;)"},
        {R"nb(BoxData[FractionBox[RowBox[{TagBox["d", "Differential"], "x"}], "t"]])nb", derivatives},
        {R"nb("cos(2\[Pi]x)")nb", "cos(2*%pi*x);"},
        {R"nb("\[DoubleStruckItalicE]^(\[DoubleStruckItalicI]\[Pi])")nb", "%e^(%i*%pi);"},
        {R"nb(BoxData[RowBox[{FractionBox["1", "x\[Pi]"], "+", "1"}]])nb", "(1/(x*%pi))+1;"},
        {R"nb("\[Pi]\:00b2*x^\[Infinity]*\[Pi] ")nb", "%pi^(2)*x^inf*%pi ;"},
        {R"nb(TextData[{"(a+", Cell[BoxData[SuperscriptBox["x", "\[Placeholder]"]]]}])nb",
         R"(error(\"A place is still empty.\");)"},
        {R"nb(BoxData[RowBox[{SubsuperscriptBox["\:222b", "0", "1"], "x", TagBox["d", "Differential"], "x"}]])nb",
         "integrate(x,x,0,1);"},
        {R"nb("2\:222b\:222bx*y\[DoubleStruckItalicD]x \[DoubleStruckItalicD]y-\:222b\[DoubleStruckItalicD]x/x+1")nb",
         "2*integrate(integrate(x*y,x),y)-integrate(1/x,x)+1;"},
        {R"nb("\:222bx dx")nb", R"(error(\"Maxima writes integrals as in integrate(x^2, x, 0, 1).\");)"},
        {R"nb("2|x-|y||^2*g(|z|)")nb", "2*in_bars(x-in_bars(y))^2*g(in_bars(z));"},
        // As the calculator's inputs have them, when they are given to maxima.
        {R"nb(TextData[Cell[BoxData[RowBox[{"diff", RowBox[{"(",
            RowBox[{RowBox[{"sin", RowBox[{"(", "t", ")"}]}], ",", "t"}], ")"}]}]]]])nb",
         "diff(sin(t),t);"},
        {R"nb(TextData[Cell[BoxData[RowBox[{"m", RowBox[{"(", "t", ")"}]}]]]])nb", "m*(t);"},
        {R"nb(TextData[{"|a| ", Cell[BoxData[SuperscriptBox["b", "2"]]]}])nb", "in_bars(a)* (b^2);"},
        {R"nb("2\:2016v\:2016")nb", "2*in_bars(in_bars(v));"},
        {R"nb("a:=5")nb", "a:=5;"},
        {R"nb(BoxData[RowBox[{"2", SuperscriptBox["\[Pi]x", "2"]}]])nb", "2*(%pi*x^2);"},
        {R"nb("x^2(x+1)")nb", "x^2*(x+1);"},
        {R"nb("sin^2(x)")nb", wantsBrackets},
        {R"nb("f^-1(x)+g^-1(x)")nb", whichInverse},
        {R"nb(BoxData[RowBox[{SuperscriptBox["g", "-1"], "(", "x", ")"}]])nb", whichInverse},
        {R"nb(BoxData[RowBox[{SuperscriptBox["y", RowBox[{"(", "2", ")"}]], "(", "x", ")"}]])nb",
         derivatives},
        {R"nb(BoxData[FractionBox["5", "2", FractionLine -> 0]])nb",
         R"(error(\"Without a line this is no fraction. Binomials are binomial(5, 2).\");)"},
        {R"nb("2x+3.5(x+1)-2e-3y2+2%pi-4e")nb", "2*x+3.5*(x+1)-2e-3*y2+2*%pi-4*e;"},
        {R"nb("postfix(\"deg\")")nb", R"(postfix(\"deg\");)"},
        {R"nb("if 2>1then 30deg else 2 . x2(\"2x\")")nb", R"(if 2>1then 30deg else 2 . x2(\"2x\");)"},
        {R"nb(BoxData[RowBox[{SuperscriptBox["x", "2"], "+", RowBox[{"sin", " ", "x"}]}]])nb", wantsBrackets},
        {R"nb(BoxData[RowBox[{SuperscriptBox["sin", "2"], " ", "x"}]])nb", wantsBrackets},
        {R"nb(BoxData[RowBox[{SuperscriptBox["k1", "2"], " ", RowBox[{"sin", "(", "x", ")"}], "x"}]])nb",
         "(k1^2)*sin(x)*x;"},
        {R"nb(BoxData[RowBox[{SubscriptBox["log", "2"], RowBox[{"(", "8", ")"}]}]])nb",
         R"(error(\"Maxima writes the logarithm of 8 to the base 2 as log(8)/log(2).\");)"},
        {R"nb(BoxData[SubsuperscriptBox[RowBox[{"[", SuperscriptBox["x", "2"], "]"}], "1", "2"]])nb", limits},
        {R"nb(BoxData[RowBox[{FractionBox["x", "2"], SubsuperscriptBox["|", "0", "1"]}]])nb", limits},
        {R"nb(BoxData[SubscriptBox[RowBox[{"[", RowBox[{"a", ",", "b"}], "]"}], "1"]])nb", "[a,b][1];"},
        {R"nb("a \[RightArrow] b")nb", R"(error(\"Maxima is not told what this means: \[RightArrow]\");)"},
        // Angles, as far as they go: not below the line alone.
        {R"nb("sin(30\[Degree])+90\[Degree]/1.5e-3\[Degree]+r \[Degree]")nb",
         "sin((30*%pi/180))+(90*%pi/180)/(1.5e-3*%pi/180)+(r*%pi/180);"},
        {R"nb(BoxData[RowBox[{"x", " ", RowBox[{"30", "\[Degree]"}], RowBox[{"(", "y", ")"}]}]])nb",
         "x*(30*%pi/180)*(y);"},
        {R"nb(BoxData[RowBox[{"20", "\[Degree]C"}]])nb",
         R"(error(\"Maxima is not told what this means: \[Degree]C\");)"},
        // Products, but where the next word can be a function, an operator or another input.
        {R"nb("a b sin(x) c+v0 t")nb", "a *b *sin(x) *c+v0 *t;"},
        {R"nb(TextData[{"m ", Cell[BoxData[FractionBox["v", "2"]]], " t(x)"}])nb", "m *(v/2) *t(x);"},
        {R"nb("load x")nb", "load x;"},
        {R"nb("a xor b+(a) %and (b)")nb", "a xor b+(a) %and (b);"},
        {R"nb("a: 5 b: 6")nb", "a: 5 b: 6;"},
        {R"nb("a+b\na and c")nb", "a+b a and c;"},
        {R"nb("(x+1) (x-1)(x^2)+sin(x)(x+1)+2(3)(4)")nb", "(x+1) *(x-1)*(x^2)+sin(x)*(x+1)+2*(3)*(4);"},
        {R"nb("f(2)(x)")nb", "f(2)(x);"},
        {R"nb(TextData[{Cell[BoxData[SuperscriptBox["sin", "2"]]], "(x)"}])nb", wantsBrackets},
        {R"nb("\:221a2")nb", R"(error(\"Maxima writes roots as in sqrt(2) and 8^(1/3).\");)"},
        // What is raised or has an index is the call.
        {R"nb(BoxData[RowBox[{"2", "max", SuperscriptBox[RowBox[{"(", "x", ")"}], "2"]}]])nb", "2*max(x)^2;"},
        {R"nb(BoxData[RowBox[{"x", SuperscriptBox[RowBox[{"(", "y", ")"}], "2"]}]])nb", "x*((y)^2);"},
        {R"nb(BoxData[RowBox[{"solve", SubscriptBox[RowBox[{"(", "x", ")"}], "1"]}]])nb", "solve(x)[1];"},
        {R"nb(BoxData[RowBox[{FractionBox["d", RowBox[{"d", "x"}]], "x"}]])nb", derivatives},
        // Of values side by side maxima would take the last one, and answer 1024.
        {R"nb(BoxData[SuperscriptBox["4", RowBox[{"0", ",", "5"}]]])nb", noComma},
        {R"nb(BoxData[FractionBox["5", RowBox[{"2", ",", "5"}]]])nb", noComma},
        {R"nb("\:222b0,5*x \[DoubleStruckItalicD]x")nb", noComma},
        {R"nb(BoxData[SuperscriptBox["x", RowBox[{"max", "(", "2", ",", "5", ")"}]]])nb", "(x^(max(2,5)));"},
        // Nor are 1 250/2 = 125, and 15%/2 half of 15 last results.
        {R"nb(BoxData[RowBox[{"1", " ", FractionBox["250", "2"]}]])nb", noBlanks},
        {R"nb(BoxData[SqrtBox[RowBox[{"1", " ", "600"}]]])nb", noBlanks},
        {R"nb(TextData[{"1 ", Cell[BoxData[SuperscriptBox["250", "2"]]]}])nb", noBlanks},
        {R"nb(BoxData[RowBox[{"1.5", " ", "250", " ", SuperscriptBox["10", "2"]}]])nb", "1.5*250*(10^2);"},
        {R"nb("2 (100+x)")nb", "2 *(100+x);"},
        {R"nb(BoxData[RowBox[{"R1250", " ", FractionBox[".00", "2"]}]])nb",
         R"(error(\"Maxima takes a letter and digits for a name. An amount has no letter: 1250.00.\");)"},
        {R"nb(BoxData[FractionBox[RowBox[{"15", "%"}], "2"]])nb", noPercent},
        {R"nb(TextData[{"15 ", Cell[BoxData[FractionBox["%", "2"]]]}])nb", noPercent},
        {R"nb(TextData[Cell[BoxData[RowBox[{"1", FractionBox["\:202f250", "2"]}]]]])nb", noBlanks},
        {R"nb(BoxData[SqrtBox[RowBox[{"1", "\:202f600"}]]])nb", noBlanks},
        {R"nb(BoxData[RowBox[{"2", "*", "%", "+", FractionBox["%", "2"]}]])nb", "2*%+(%/2);"},
    };
    std::string cells;
    for (auto const& each : cases)
        cells += (cells.empty() ? "Cell[" : ", Cell[") + each.input + R"(, "Input", Evaluator -> "Maxima"])";
    const auto notebook = test::makeNotebook(cells);
    std::vector<Cell*> inputs;
    for (Cell& cell : notebook->cells)
        inputs.push_back(&cell);
    ASSERT_TRUE(test::evaluateAll(*notebook));
    for (std::size_t i = 0; i < inputs.size(); ++i) {
        const std::string answer = answerBelow(*inputs[i]);
        EXPECT_NE(answer.find('<' + cases[i].sent + '>'), answer.npos) << cases[i].input << ": " << answer;
    }
    if (Kernel* const kernel = FindKernel(InternText("Maxima"), Launch::Never))
        QuitKernel(*kernel, true);
}

TEST(Evaluation, VectorsHaveTheirLengthAndProductsInMaxima)
{
    if (!std::filesystem::exists("/usr/bin/maxima"))
        GTEST_SKIP() << "no maxima here";
    test::connectKernels();
    configureMaximaWithOptions();
    const auto notebook = test::makeNotebook(
        R"nb(Cell["v:[-3,4]; v\:22c5v; v . v; 1/||v||; |matrix([3*%i],[4])|; |-x|; |matrix([1,2],[3,4])|", "Input",
                  Evaluator -> "Maxima"])nb");
    ASSERT_TRUE(test::evaluateAll(*notebook));
    std::string answers;
    for (Cell& cell : notebook->cells)
        answers += String(TextOfCell(cell)).toUTF8() + '\n';
    EXPECT_NE(answers.find("\n[9,16]\n25\n1/5\n5\nabs(x)\nA matrix in bars can be determinant(A)"),
              answers.npos)
        << answers;
    EXPECT_NE(answers.find("entry by entry. A . B is their product"), answers.npos) << answers;
    if (Kernel* const kernel = FindKernel(InternText("Maxima"), Launch::Never))
        QuitKernel(*kernel, true);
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

// Into other forms and back, also when it has that form already.
TEST(Evaluation, AConvertedResultStaysWhatItIs)
{
    test::connectKernels();
    const StandIn maxima("maxima", Echo);
    configureMaximaWithOptions();
    for (std::string const result :
         {"f(n+1)+3.5E-20*%i*sqrt(3)", "1.0b-5*'diff(y,x,1)+g[1](x)", "x_1+[a,b]"}) {
        const auto notebook = test::makeNotebook("Cell[\"" + result + "\", \"Output\"]");
        notebook->setOwnStyle(SetCellStyleString(notebook->ownStyle(), StyleOption::Evaluator, "Maxima"));
        for (char const* const form : {"StandardForm", "StandardForm", "TextForm"}) {
            SelectCells(*notebook, std::vector<LiveRef<Cell>>{*notebook->cells.first()});
            ConvertSelectedCells(*notebook, form);
            ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
            const bool isText = form == std::string_view("TextForm");
            EXPECT_EQ(notebook->cells.first()->type, isText ? CellType::Text : CellType::Typeset);
        }
        EXPECT_EQ(WriteCellText(*notebook->cells.first()), "Cell[\"" + result + "\", \"Output\"]");
    }
    if (Kernel* const kernel = FindKernel(InternText("Maxima"), Launch::Never))
        QuitKernel(*kernel, true);
}

// Whatever it makes of an input, the next one gets its own answer.
TEST(Evaluation, MaximaAnswersEachInputBelowIt)
{
    if (std::system("command -v maxima > /dev/null") != 0)
        GTEST_SKIP() << "no maxima here";
    test::connectKernels();
    configureKernel("Maxima", "\"Executable\" -> \"" + test::programPath("MaximaKernel") + '"');
    struct
    {
        std::string input, answer;
    } const cases[] = {
        {R"(m: 3,1\n2,2\n1,3\n1,3)", "incorrect syntax"},
        {R"(1 2;\n3;\n4)", "incorrect syntax"},
        {R"(3$\n4$\n5 6;\n7)", "incorrect syntax"},
        {R"(f(x;\ny);\n8)", "Missing )"},
        {R"([1,\n2;\n)\n])", "Missing ]"},
        {R"(\"a\nb\")", "a\nb"},
        {R"(1 2 \"a\n3;\n\";\n4)", "incorrect syntax"},
        {R"(5;\n\"a\n6)", "is missing at the end of a text"},
        {R"(5;\n/* a\n6)", "is missing at the end of a comment"},
        {R"(error(\"one\ntwo\");\n1/0;\n2)", "one\ntwo"},
        {R"(:lisp (+ 1\n(* 2 3)))", "7"},
        {R"(:lisp (+ 1\n(* 2 3))", "end of file"},
        {R"(f(?;\n9)", "end of file"},
        {R"(if true\nthen 11\nelse 12)", "11"},
        {R"((lambda([x],x^2))(3))", "9"},
        {R"(q: 5$ q(1-0.5))", "q is 5 here, and no function. The product is q*(...)."},
    };
    std::string cells;
    for (int control = 1000; auto const& each : cases)
        cells += (cells.empty() ? "Cell[\"" : ", Cell[\"") + each.input +
                 R"(", "Input", Evaluator -> "Maxima"], Cell[")" + std::to_string(++control) +
                 R"(+0", "Input", Evaluator -> "Maxima"])";
    const auto notebook = test::makeNotebook(cells);
    std::vector<Cell*> inputs;
    for (Cell& cell : notebook->cells)
        inputs.push_back(&cell);
    ASSERT_TRUE(test::evaluateAll(*notebook));
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        const std::string answer = answerBelow(*inputs[2 * i]);
        EXPECT_NE(answer.find(cases[i].answer), answer.npos) << cases[i].input << ": " << answer;
        EXPECT_EQ(answerBelow(*inputs[2 * i + 1]), "Cell[\"" + std::to_string(1001 + i) + '"')
            << "behind " << cases[i].input;
    }
    if (Kernel* const kernel = FindKernel(InternText("Maxima"), Launch::Never))
        QuitKernel(*kernel, true);
}

// Between two inputs, whose numbers go on as if nobody had asked.
TEST(Evaluation, MaximaCompletesNamesAndKeepsWhatControlsSet)
{
    if (std::system("command -v maxima > /dev/null") != 0)
        GTEST_SKIP() << "no maxima here";
    test::connectKernels();
    configureMaximaWithOptions();
    const auto notebook =
        test::makeNotebook(R"(Cell["lambda_1: 3$ q: 1/4$", "Input"], Cell["1+lambda_", "Input"])");
    notebook->setOwnStyle(SetCellStyleString(notebook->ownStyle(), StyleOption::Evaluator, "Maxima"));
    SelectCells(*notebook, std::vector<LiveRef<Cell>>{*notebook->cells.first()});
    EvaluateSelectedCells(*notebook, {});
    ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
    Kernel& kernel = *FindKernel(InternText("Maxima"), Launch::Never);
    constexpr std::pair<char const*, char const*> cases[] = {
        {"Set[lambda$1, 0.5]", "$Aborted"},
        {"Set[lam, 0.5]", "0.5"},
        {"lam", "0.5"},
        {"Set[text, \"a b\"]", "\"a b\""},
        {"Set[isOn, True]", "True"},
        {"Plot[Sin[x], {x, 0, 1}]", "$Aborted"},
        {"ToBoxes[q, StandardForm]", "\"1/4\""},
        {"N[q]", "0.25"},
    };
    for (auto const& [request, expected] : cases) {
        const std::string call = "FrontEnd`SynchronousDynamicEvaluate[TimeConstrained[" +
                                 std::string(request) + ", 6.], 5, 9., 1.]";
        ExprRef reply;
        EXPECT_TRUE(test::serveUntil([&] {
            reply = EvaluateAtOnce(kernel, {}, ParseStringToExpr(call));
            return bool(reply);
        }));
        ASSERT_TRUE(reply && reply->isListOf(3)) << request;
        EXPECT_EQ(reply->part(1)->debugPrint(), expected) << request;
        const bool isSet =
            reply->part(1)->debugPrint() != "$Aborted" && std::string_view(request).starts_with("Set");
        EXPECT_EQ(reply->part(3)->length(), int(isSet)) << "who looks again because of " << request;
    }
    Cell& last = *notebook->cells.last();
    SelectContent(*notebook, last, 9, 9);
    EXPECT_TRUE(CompleteName(*notebook, CompletionChoice::CommonPart));
    EXPECT_EQ(TextOfCell(last), u"1+lambda_1");
    EvaluateSelectedCells(*notebook, {});
    ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
    EXPECT_EQ(answerBelow(last), "Cell[\"4\"");
    EXPECT_NE(WriteCellText(last).find("In[3]:="), std::string::npos);
    QuitKernel(kernel, true);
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
