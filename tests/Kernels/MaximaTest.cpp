// Notebooks in maxima's own language, which nobody has to set up.
#include "Support/Evaluating.h"
#include "Support/NotebookScript.h"

#include "Cells/CellOperations.h"
#include "Cells/CellStyles.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/String.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Kernels/Kernel.h"
#include "Notebook/CellCommands.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/Input/CompleteName.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <regex>

namespace {

class MaximaNotebook : public testing::Test
{
protected:
    MaximaNotebook()
    {
        ::setenv("QUORKERNEL_ALGEBRA", "maxima", true);
        test::connectKernels();
    }
    ~MaximaNotebook() override
    {
        if (Kernel* const kernel = FindKernel(InternText("Maxima"), Launch::Never))
            QuitKernel(*kernel, true);
        ::setenv("QUORKERNEL_ALGEBRA", "", true);
    }

    static LiveOwner<Notebook> make(std::string_view cells)
    {
        LiveOwner<Notebook> notebook = test::makeNotebook(cells);
        notebook->setOwnStyle(SetCellStyleString(notebook->ownStyle(), StyleOption::Evaluator, "Maxima"));
        return notebook;
    }
    static std::string textBelow(Cell const& cell)
    {
        Cell* const answer = cell.node().next;
        return answer ? String(TextOfCell(*answer)).toUTF8() : "";
    }
};

}

// Whatever maxima makes of an input, the next one gets its own answer.
TEST_F(MaximaNotebook, EachInputHasItsAnswerBelowIt)
{
    constexpr std::pair<char const*, char const*> cases[] = {
        {R"nb("m: 3,1\n2,2\n1,3")nb", "incorrect syntax"},
        {R"nb("f(x;\ny);\n8")nb", "incorrect syntax"},
        {R"nb("\"a\nb\"")nb", R"(a\nb)"},
        {R"nb("5;\n\"a\n6")nb", "5"},
        {R"nb("5;\n/* a\n6")nb", "5"},
        {R"nb("error(\"one\ntwo\");\n1/0;\n2")nb", "one\ntwo"},
        {R"nb("f(?;\n9)")nb", "incorrect syntax"},
        {R"nb("if true\nthen 11\nelse 12")nb", "11"},
        {R"nb("(lambda([x],x^2))(3)")nb", "9"},
        // Formulas among the text, of which nobody sees where they begin.
        {R"nb(TextData[{"float(2*", Cell[BoxData[RowBox[{SqrtBox["2"], " ", "x"}]]], ")"}])nb", "2.8284"},
        {R"nb(TextData[{"12/", Cell[BoxData[RowBox[{SuperscriptBox["2", "2"], "+", "1"}]]]}])nb", "4"},
        {R"nb(TextData[{"factor(", Cell[BoxData[FractionBox["x", "2"]]], "+x)"}])nb", "3 x"},
        {R"nb(TextData[{"integrate(", Cell[BoxData[RowBox[{
            RowBox[{SuperscriptBox["sin", "2"], RowBox[{"(", "x", ")"}]}], ",", "x", ",", "0", ",", "\[Pi]", ")"}]]]}])nb",
         "π"},
        {R"nb(TextData[{"A: matrix([1,2],[3,4])$ A ", Cell[BoxData[SuperscriptBox["A", "-1"]]]}])nb",
         "(1\t0"},
        {R"nb(TextData[{"(1+", Cell[BoxData[RowBox[{SuperscriptBox["3", "2"], ")", "/", "5"}]]]}])nb", "2"},
        {R"nb(BoxData[SuperscriptBox["x", "\[Placeholder]"]])nb", "still empty"},
        {R"nb(BoxData[RowBox[{"if", " ", RowBox[{"2", ">", "1"}], " ", "then", " ", FractionBox["6", "2"], " ", "else", " ", "5"}]])nb",
         "3"},
        {R"nb(BoxData[RowBox[{"sum", "(", "k", ",", "k", ",", "1", ",", SuperscriptBox["2", "2"], ")"}]])nb",
         "10"},
    };
    std::string cells;
    int control = 1000;
    for (auto const& [input, answer] : cases)
        cells += (cells.empty() ? "Cell[" : ", Cell[") + std::string(input) + ", \"Input\"], Cell[\"" +
                 std::to_string(++control) + "+0\", \"Input\"]";
    const auto notebook = make(cells);
    std::vector<Cell*> inputs;
    for (Cell& cell : notebook->cells)
        inputs.push_back(&cell);
    ASSERT_TRUE(test::evaluateAll(*notebook));
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        EXPECT_NE(textBelow(*inputs[2 * i]).find(cases[i].second), std::string::npos)
            << cases[i].first << ": " << textBelow(*inputs[2 * i]);
        EXPECT_EQ(textBelow(*inputs[2 * i + 1]), std::to_string(1001 + i)) << "behind " << cases[i].first;
    }
}

TEST_F(MaximaNotebook, ResultsCanBeConvertedAndStayWhatTheyAre)
{
    for (std::string const result : {"f(n + 1) + 3.5e-20*%i*sqrt(3)", "'diff(y, x, 1) + g[1](x)", "[a, b]"}) {
        const auto notebook = make("Cell[\"" + result + "\", \"Output\"]");
        for (char const* const form : {"StandardForm", "StandardForm", "TextForm"}) {
            SelectCells(*notebook, std::vector<LiveRef<Cell>>{*notebook->cells.first()});
            ConvertSelectedCells(*notebook, form);
            ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
            const bool isText = form == std::string_view("TextForm");
            EXPECT_EQ(notebook->cells.first()->type, isText ? CellType::Text : CellType::Typeset);
        }
        EXPECT_EQ(String(TextOfCell(*notebook->cells.first())).toUTF8(), result);
    }
}

// As they are pasted into the next input.
TEST_F(MaximaNotebook, ResultsStayWhatTheyAre)
{
    for (std::string const result : {"{{}, {1/2, a}}", "[{b}, -3.141592653589793238462643383279502884197b2]",
                                     R"([a\+b1, \(s\;x\), \]b, \3d2])"}) {
        const std::string typed = std::regex_replace(result, std::regex(R"(\\)"), "$&$&");
        const auto notebook = make("Cell[\"fpprec: 40$ " + typed + "\", \"Input\"], Cell[\"\", \"Input\"]");
        ASSERT_TRUE(test::evaluateAll(*notebook));
        EXPECT_EQ(test::runNotebookSteps(*notebook, "@2 Home Shift-End !Copy @3 !Paste"), "");
        EXPECT_EQ(String(TextOfCell(*notebook->cells.at(2))).toUTF8(), result);
        ASSERT_TRUE(test::evaluateAll(*notebook));
        EXPECT_EQ(textBelow(*notebook->cells.at(2)), textBelow(*notebook->cells.at(0)));
    }
}

// Between two inputs, whose numbers go on as if nobody had asked.
TEST_F(MaximaNotebook, NamesAreCompletedAndControlsSetVariables)
{
    const auto notebook = make(R"(Cell["lambda_1: 3$ q: 1/4$", "Input"], Cell["1+lambda_", "Input"])");
    SelectCells(*notebook, std::vector<LiveRef<Cell>>{*notebook->cells.first()});
    EvaluateSelectedCells(*notebook, {});
    ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
    Kernel& kernel = *FindKernel(InternText("Maxima"), Launch::Never);
    constexpr std::pair<char const*, char const*> cases[] = {
        {"Set[lam, 0.5]", "0.5"},
        {"lam", "0.5"},
        {"Set[text, \"a\\nb\"]", "\"a\nb\""},
        {"text", "\"a\nb\""},
        {"Set[isOn, True]", "True"},
        {"q", "0.25"},
        {"Set[some, {1, 2}]", "List[1, 2]"},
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
    }
    Cell& last = *notebook->cells.last();
    SelectContent(*notebook, last, 9, 9);
    EXPECT_TRUE(CompleteName(*notebook, CompletionChoice::CommonPart));
    EXPECT_EQ(TextOfCell(last), u"1+lambda_1");
    TypeTextAtSelection(*notebook, u"+lam+some[2]");
    EvaluateSelectedCells(*notebook, {});
    ASSERT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
    EXPECT_EQ(textBelow(last), "6.5`");
    EXPECT_NE(WriteCellText(last).find("In[3]:="), std::string::npos);
}

// Out[1] of one kernel is not that of the other.
TEST_F(MaximaNotebook, TellsWhoseLastResultIsMeant)
{
    const auto notebook = make(
        R"nb(Cell[BoxData["10"], "Input", Evaluator -> "Local"], Cell["2", "Input"], Cell["So:", "Text"],
           Cell[BoxData[RowBox[{"%", "+", "1"}]], "Input", Evaluator -> "Local"], Cell["%pi", "Input"],
           Cell[BoxData["1"], "Input", Evaluator -> "Local"], Cell["1 + %", "Input"])nb");
    for (int time = 0; time < 2; ++time) {
        ASSERT_TRUE(test::evaluateAll(*notebook));
        std::string styles;
        for (Cell const& cell : notebook->cells)
            styles += std::string(cell.styleName) + ' ';
        EXPECT_EQ(styles,
                  "Input Output Input Output Text Input Message Output Input Output Input Output Input "
                  "Message Output ");
    }
}
