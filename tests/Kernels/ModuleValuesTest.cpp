// What is saved of values that kernels know: those of modules and notebooks, and those that show.
#include "Kernels/Dynamic/ModuleValues.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellLayout.h"
#include "Controls/DynamicModuleBox.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadNotebook.h"
#include "Files/WriteCell.h"
#include "Kernels/Dynamic/AutoUpdates.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Kernels/Dynamic/ShownValues.h"
#include "Notebook/CopyNotebook.h"
#include "Support/Evaluating.h"

#include <gtest/gtest.h>

namespace {

LiveOwner<Notebook> openNotebook(std::string_view text)
{
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ReadNotebookText(*notebook, CountedRef<StoredText>::make(std::string(text)), ContentOrigin::ofUser());
    return notebook;
}

bool showsInTheEnd(Notebook& notebook, std::u16string_view text)
{
    Cell& cell = *notebook.cells.first();
    return test::serveUntil([&] {
        AnswerQuestions();
        ProcessAutoUpdates();
        ValidateCell(cell);
        const CellScope scope(cell);
        return TextOfCell(cell, TextUse::Spelling).find(text) != std::u16string::npos;
    });
}

}

TEST(ModuleValues, AreSavedAndHaveALastWord)
{
    LiveOwner<Notebook> notebook = openNotebook(R"(Notebook[{Cell[BoxData[
        DynamicModuleBox[{x$$ = 2, y$$}, DynamicBox[ToBoxes[Mod[x$$ + y$$, 100], StandardForm]],
        Initialization :> (y$$ = 40), Deinitialization :> (farewell = x$$)]], "Output"]}])");
    ASSERT_TRUE(showsInTheEnd(*notebook, u"42"));
    KeepModuleValues(*notebook);
    EXPECT_NE(WriteNotebookText(*notebook).find("DynamicModuleValues->{x$$ = 2, y$$ = 40}"),
              std::string::npos)
        << WriteNotebookText(*notebook);

    // The kernel does it when it has time.
    notebook = nullptr;
    EXPECT_TRUE(test::serveUntil([] {
        const auto asked = test::makeEvaluated(R"(Cell[BoxData["farewell"], "Input"])");
        return WriteNotebookText(*asked).find(R"(Cell[BoxData["2"], "Output")") != std::string::npos;
    }));
}

// They are code for the kernel, and older than what a control has set since.
TEST(ModuleValues, AreNotTakenAgainByWhoShowsTheModule)
{
    LiveOwner<Notebook> notebook = openNotebook(R"(Notebook[{Cell[BoxData[
        DynamicModuleBox[{x$$ = 35, y$$}, DynamicBox[x$$],
        DynamicModuleValues -> {x$$ = 2, y$$ = Dynamic[z]}]], "Output"]}])");
    EXPECT_TRUE(showsInTheEnd(*notebook, u"35"));
}

// The next day nobody has evaluated the inputs yet.
TEST(ModuleValues, HoldWhatTheContentUses)
{
    const auto evaluate = [](std::string const& input) {
        return WriteNotebookText(*test::makeEvaluated("Cell[BoxData[\"" + input + "\"], \"Input\"]"));
    };
    std::string text = R"(Notebook[{Cell[BoxData[
        DynamicModuleBox[{x$$ = 2}, DynamicBox[ToBoxes[Mod[twice[x$$ + measured], 1000], StandardForm]]]],
        "Output"]}])";
    evaluate("{measured = 40, twice = Function[2 # + offset], offset = 1}");
    {
        const LiveOwner<Notebook> notebook = openNotebook(text);
        ASSERT_TRUE(showsInTheEnd(*notebook, u"85"));
        KeepModuleValues(*notebook);
        evaluate("measured = 50"); // out of view
        KeepModuleValues(*notebook);
        text = WriteNotebookText(*notebook);
    }
    evaluate("{measured =., twice =., offset =.}");
    const LiveOwner<Notebook> notebook = openNotebook(text);
    EXPECT_TRUE(showsInTheEnd(*notebook, u"105")) << text;
    EXPECT_NE(evaluate("measured").find("Cell[BoxData[\"measured\"], \"Output\""), std::string::npos)
        << "it is nobody else's value";
    evaluate("measured = 60");
    EXPECT_TRUE(showsInTheEnd(*notebook, u"125")) << "what the user sets holds";
    KeepModuleValues(*notebook);
    EXPECT_NE(WriteNotebookText(*notebook).find("measured = 60"), std::string::npos);
    evaluate("measured =.");
}

TEST(ModuleValues, OfNotebooksServeAllCells)
{
    const LiveOwner<Notebook> notebook = openNotebook(R"(Notebook[{
        Cell[BoxData[DynamicModuleBox[{x$$ = 1}, DynamicBox[ToBoxes[Mod[x$$ + n$$, 100], StandardForm]]]], "Output"]},
        NotebookVariables->{n = 7}])");
    EXPECT_TRUE(showsInTheEnd(*notebook, u"8"));
    const std::string text = WriteNotebookText(*notebook);
    EXPECT_NE(text.find("NotebookVariables->{n = 7}"), std::string::npos) << text;
}

TEST(ModuleValues, AreTakenOutOfWhatAKernelHolds)
{
    const auto module = DynamicModuleBox::forNotebook(ParseStringToExpr("{x = 1, y = 2}").get(), nullptr);
    module->questionFor(ParseStringToExpr("y"), 1);
    const ExprRef value = module->valueIn(ParseStringToExpr("{Hold[5], Hold[{{2, 7}}], {}}"), [](int*) {});
    EXPECT_EQ(value, ParseStringToExpr("5"));
    EXPECT_EQ(module->variablesAsNamed(), ParseStringToExpr("{x = 1, y = 7}"));
}

TEST(ModuleValues, AreInitializedOnce)
{
    for (char const* const option : {"", ", SynchronousInitialization -> False"}) {
        const LiveOwner<Notebook> notebook = openNotebook(
            R"(Notebook[{Cell[BoxData[DynamicModuleBox[{x$$ = 1}, DynamicBox[ToBoxes[Mod[x$$, 1000], StandardForm]],
            Initialization :> (x$$ = Mod[x$$ + 40, 1000]))" +
            std::string(option) + R"(]], "Output"]}])");
        EXPECT_TRUE(showsInTheEnd(*notebook, u"41"));
        EXPECT_TRUE(showsInTheEnd(*notebook, u"41"));
        KeepModuleValues(*notebook);
        const std::string text = WriteNotebookText(*notebook);
        EXPECT_NE(text.find("DynamicModuleValues->{x$$ = 41}"), std::string::npos) << text;
    }
}

TEST(ModuleValues, ComeAlongIntoACopyInWhichNothingActs)
{
    const LiveOwner<Notebook> notebook = openNotebook(R"(Notebook[{Cell[BoxData[
        DynamicModuleBox[{x$$ = 1}, DynamicBox[ToBoxes[Mod[x$$, 1000], StandardForm]],
        Initialization :> (x$$ = Mod[x$$ + 40, 1000]), Deinitialization :> (ended = 5)]], "Output"]}])");
    ASSERT_TRUE(showsInTheEnd(*notebook, u"41"));
    {
        const LiveOwner<Notebook> copy = CopyNotebook(*notebook);
        ASSERT_TRUE(copy);
        for (int i = 0; i < 3; ++i) { // what it would do takes a few layouts
            FormatCellAnew(*copy->cells.first());
            EXPECT_TRUE(showsInTheEnd(*copy, u"41"));
            test::makeEvaluated(R"(Cell[BoxData["1"], "Input"])");
        }
    }
    for (int i = 0; i < 3; ++i) { // the kernel would do it when it has time
        const auto asked = test::makeEvaluated(R"(Cell[BoxData["ended"], "Input"])");
        EXPECT_EQ(WriteNotebookText(*asked).find(R"(Cell[BoxData["5"], "Output")"), std::string::npos);
    }
}

TEST(ModuleValues, SetWhileACellIsLaidOutAreNoEdits)
{
    const LiveOwner<Notebook> notebook = openNotebook(R"(Notebook[{Cell[BoxData[
        DynamicModuleBox[{x$$ = 1}, DynamicBox[x$$ = "3"]]], "Output",
        VariableChangesAreEdits->True]}])");
    EXPECT_TRUE(showsInTheEnd(*notebook, u"3"));
    EXPECT_FALSE(notebook->isModified());
}

// Who evaluates nothing reads them in the file, whether or not the cell was in view.
TEST(ShownValues, AreSavedAsTheyHaveBecome)
{
    const auto set = [](char const* value) {
        test::makeEvaluated(R"(Cell[BoxData["length =)" + std::string(value) + R"("], "Input"])");
    };
    const auto saved = [](Notebook& notebook) {
        KeepShownValues(notebook);
        const std::string text = WriteNotebookText(notebook);
        const std::size_t start = text.find("CachedValue->");
        return start == text.npos ? "none" : text.substr(start, text.find(',', start) - start);
    };
    set("12");
    const std::string box = R"(Notebook[{Cell[BoxData[DynamicBox[ToBoxes[Mod[length, 100], StandardForm])";
    const LiveOwner<Notebook> fresh = openNotebook(box + R"(]], "Output"]}])");
    ASSERT_TRUE(showsInTheEnd(*fresh, u"12"));
    EXPECT_EQ(saved(*fresh), R"(CachedValue->"12")");
    set("34");
    EXPECT_EQ(saved(*fresh), R"(CachedValue->"34")");

    const LiveOwner<Notebook> known =
        openNotebook(box + R"(, CachedValue->"56", ImageSizeCache->{9., {1., 9.}}]], "Output"]}])");
    ASSERT_TRUE(showsInTheEnd(*known, u"34"));
    EXPECT_EQ(saved(*known), R"(CachedValue->"56")") << "nobody has changed anything since it was opened";
    set("78");
    EXPECT_EQ(saved(*known), R"(CachedValue->"78")");
    set(".");
}
