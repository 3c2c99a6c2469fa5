#include "Kernels/Dynamic/Trust.h"
#include "Boxes/EvaluationServices.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/ShellState.h"
#include "Notebook/Clipboard/Clipboard.h"
#include "Notebook/Clipboard/ForeignCode.h"
#include "Notebook/StyleCommands.h"
#include "Notebook/View/NotebookWindow.h"
#include "Notebook/View/WindowTitle.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Support/Evaluating.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

namespace {

class TrustInDocuments : public testing::Test
{
protected:
    TrustInDocuments()
    {
        test::connectKernels();
        std::filesystem::create_directories(downloads);
        GetStartupDirectories().downloads = downloads;
        foreign->origin = ContentOrigin::ofFile(downloads + "/foreign.nb");
    }

    static bool mayRun(Notebook& notebook)
    {
        EvaluationContext context(*notebook.cells.first());
        return MayRun(context, ParseStringToExpr("Run[1]").get());
    }

    std::string const downloads = testing::TempDir() + "downloads";
    LiveOwner<Notebook> const own = test::makeNotebook(R"(Cell["a", "Text"])");
    LiveOwner<Notebook> const foreign = test::makeNotebook(R"(Cell["a", "Text"])");
};

TEST_F(TrustInDocuments, FollowsTheCodeNotThePlaceWhereItStands)
{
    EXPECT_TRUE(mayRun(*own));
    EXPECT_FALSE(mayRun(*foreign));
    // The user's own notebook stays his own wherever he saves it.
    own->filePath = downloads + "/own.nb";
    EXPECT_TRUE(mayRun(*own));

    Clipboard clipboard;
    clipboard.setCells({foreign->cells.first()});
    EXPECT_FALSE(IsTrusted(clipboard.notebook()));
    clipboard.setCells({own->cells.first()});
    EXPECT_TRUE(IsTrusted(clipboard.notebook()));

    // A link has led to another file in the same window.
    own->origin = ContentOrigin::ofFile(downloads + "/next.nb");
    EXPECT_FALSE(mayRun(*own));
}

TEST_F(TrustInDocuments, LetsTextComeWithoutItsCode)
{
    const LiveOwner<Notebook> sent = test::makeNotebook(
        R"(Cell[BoxData[DynamicBox[Run["evil"]]], "Output"], Cell["A Function of text", "Text"], )"
        R"(Cell[BoxData[ButtonBox["press", ButtonFunction -> Run, ButtonData -> "evil"]], "Output"])");
    sent->origin = foreign->origin;
    Clipboard clipboard, harmless;
    clipboard.setCells({sent->cells.at(0), sent->cells.at(1), sent->cells.at(2)});
    TakeWithoutCode(clipboard, harmless);
    EXPECT_EQ(harmless.expression().find("evil"), std::string::npos) << harmless.expression();
    EXPECT_NE(harmless.expression().find("press"), std::string::npos) << harmless.expression();
    EXPECT_NE(harmless.expression().find("Cell[\"A Function of text\", \"Text\"]"), std::string::npos);

    NoDialogMode = true; // nobody can answer the question
    EXPECT_EQ(AskAboutPastedCode(*own, clipboard), PastedCode::Refused);
    EXPECT_EQ(AskAboutPastedCode(*sent, clipboard), PastedCode::Allowed);
    clipboard.setCells({sent->cells.at(1)});
    EXPECT_EQ(AskAboutPastedCode(*own, clipboard), PastedCode::Allowed);
    NoDialogMode = false;
}

TEST_F(TrustInDocuments, DecidesOnWindowsStyleSheetsAndQuestions)
{
    const std::string sheet = downloads + "/sheet.nb";
    std::ofstream(sheet) << R"(Notebook[{Cell[StyleData["Text"], FontSize -> 20]}])";
    for (Notebook* const notebook : {own.get(), foreign.get()}) {
        const bool isOwn = notebook == own.get();
        notebook->setStyleDefinitions(MakeStringExpr(sheet).get());
        EXPECT_EQ(notebook->styleSheet()->name() == sheet, isOwn);

        SetOptionInScope(*notebook, OptionScope::NotebookDefault, NMenuCommand::WindowFrame,
                         MakeStringExpr("Frameless").get());
        SetOptionInScope(*notebook, OptionScope::NotebookDefault, NMenuCommand::ClosingSaveDialog,
                         MakeSymbolExpr("False").get());
        const FERef<NotebookWindow> window = FERef<NotebookWindow>::make(*notebook);
        EXPECT_EQ(window->hasAttribute(NoTitleBar), isOwn);

        test::runNotebookSteps(*notebook, "Down \"typed\"");
        EXPECT_EQ(ShowsModifiedMark(*notebook), !isOwn) << "what is typed into it";
    }
}

}
