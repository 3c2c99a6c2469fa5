// What the user and the kernel see of a halt.
#include "Kernels/Debugger/Debugger.h"
#include "Boxes/BoxTree.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/EvaluationInput.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/String.h"
#include "Kernels/Dynamic/NumberedObjects.h"
#include "Kernels/Kernel.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Support/Evaluating.h"
#include "Synaptor/Handles.h"

#include <gtest/gtest.h>

namespace {

struct DebuggingScope
{
    DebuggingScope() { turn(true); }
    ~DebuggingScope() { turn(false); }
    static void turn(bool on)
    {
        ApplyGlobalOptionChanges(
            SetCellStyleBool(GetGlobalCellStyle(), StyleOption::DebuggerSettingsDebuggerEnabled, on));
    }
};

int numberOfPart(Cell& cell, int place)
{
    const CellScope scope(cell);
    Box* const shown = BoxShownContent(scope.shown().boxTree());
    return NumberedObjectAt(Place(cell).at(*shown->child(place)))->number;
}

}

TEST(Debugger, NumbersTheBoxesOfWhatIsSent)
{
    const DebuggingScope debugging;
    const LiveOwner<Notebook> notebook =
        test::makeNotebook("Cell[BoxData[FractionBox[\"a\", \"b\"]], \"Input\"], "
                           "Cell[BoxData[FractionBox[\"a\", \"b\"]], \"Input\", AllowDebugging->False]");
    const auto sent = [](Cell& cell) {
        const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
        SendCellToKernel(cell, link.get(), NumberDebuggedBoxes(cell));
        return ToUTF8(ExprToUnicode(ReadExprFromLink(link.get()).get()).view());
    };
    EXPECT_NE(sent(*notebook->cells.first()).find("DebugTag["), std::string::npos);
    EXPECT_EQ(sent(*notebook->cells.last()).find("DebugTag["), std::string::npos);
}

TEST(Debugger, HaltsAtABreakpointAndGoesOn)
{
    const DebuggingScope debugging;
    const auto notebook = test::makeNotebook(
        R"(Cell[BoxData[RowBox[{"1", "+", RowBox[{"Range", "[", RowBox[{"1", "+", "2"}], "]"}]}]], "Input"])");
    Kernel& kernel = *KernelForPlace({*notebook, nullptr}, Launch::IfNeeded);
    const int object = numberOfPart(*notebook->cells.first(), 2);
    const ExprRef name = ParseStringToExpr("NotebookInterfaceObject[" + std::to_string(object) + "]");
    kernel.debugger.breakpoints.change(*name, {.adds = true});

    const auto isHalted = [&] { return kernel.debugger.state == "Halted" && kernel.dialogDepth > 0; };
    const auto isDone = [&] { return !HasEvaluation(*notebook); };
    EvaluateSelectedCells(*notebook, {.wholeNotebook = true});
    ASSERT_TRUE(test::serveUntil(isHalted));
    EXPECT_EQ(kernel.debugger.position, object);
    EXPECT_TRUE(kernel.debugger.stackFrames.contains(object));

    ContinueDebugger(kernel, "StepIn");
    ASSERT_TRUE(test::serveUntil([&] { return isHalted() && kernel.debugger.position != object; }));
    ContinueDebugger(kernel, "Continue");
    ASSERT_TRUE(test::serveUntil(isDone));
    EXPECT_EQ(ToUTF8(TextOfCell(*notebook->cells.last())), "{2,3,4}");
    EXPECT_EQ(kernel.debugger.position, 0);
    EXPECT_EQ(kernel.debugger.state, "Idle");

    // Halted again, an abort ends the evaluation.
    EvaluateSelectedCells(*notebook, {.wholeNotebook = true});
    ASSERT_TRUE(test::serveUntil(isHalted));
    AbortEvaluation(kernel);
    ASSERT_TRUE(test::serveUntil(isDone));
    EXPECT_EQ(ToUTF8(TextOfCell(*notebook->cells.last())), "$Aborted");
}
