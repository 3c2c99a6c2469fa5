// What kernels ask of the documentation, with a small one in a folder of its own, and what they are asked.
#include "Boxes/NoKernels.h"
#include "Dialogs/DialogCommands.h"
#include "Dialogs/Help/HelpBrowser.h"
#include "Dialogs/Help/HelpIndex.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Kernels/KernelTask.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/HelpLookup.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Support/Evaluating.h"

#include <filesystem>
#include <gtest/gtest.h>

namespace {

namespace fs = std::filesystem;

std::string ask(std::string const& packet)
{
    const ExprRef answer = ServeOwnPacket({}, {}, ParseStringToExpr("FrontEnd`" + packet));
    return answer ? ExprToString(answer.get()) : "nothing";
}

class AnsweringKernel final : public NoKernels
{
public:
    explicit AnsweringKernel(char const* answer) : answer(ParseStringToExpr(answer))
    {
        SetEvaluationServices(this);
    }
    ~AnsweringKernel() override { SetEvaluationServices(&usual); }

private:
    ExprRef evaluateAndWait(EvaluationContext const&, ExprObject const*, CodeAuthor) const override
    {
        return answer;
    }

    EvaluationServices const& usual = GetEvaluationServices();
    ExprRef const answer;
};

}

TEST(HelpRequests, AreAnsweredFromTheIndex)
{
    InitDialogCommands();
    const fs::path folder = fs::path(testing::TempDir()) / "help-requests",
                   files = folder / "Documentation/English";
    fs::create_directories(files);
    fs::copy(test::sourcePath("tests/Dialogs/Documentation"), files,
             fs::copy_options::recursive | fs::copy_options::overwrite_existing);
    CellStyle* const before = GetGlobalCellStyle();
    ApplyGlobalOptionChanges(SetCellStyleValue(before, StyleOption::SystemHelpPath,
                                               MakeListExpr(MakeStringExpr(folder.string())).get()));
    GetHelpBrowserIndex(true); // a browser that was open before may hold another one

    EXPECT_EQ(ask("HelpBrowserLookupReturnResult[{\"Knots\", \"plait\"}]"), "True");
    EXPECT_EQ(ask("HelpBrowserLookupReturnResult[\"nowhere\"]"), "False");
    EXPECT_EQ(ask("HelpBrowserGetListBoxList[0]"), "{\"Knots\", \"Master Index\"}");
    EXPECT_EQ(ask("HelpBrowserGetListBoxList[2]"), "{\"Braid\", \"BraidIndex\", \"Missing\"}");
    EXPECT_EQ(ask("HelpBrowserGetListBoxList[7]"), "$Failed");
    const std::string information = ask("NotebookInformation[FrontEnd`HelpBrowserNotebook[]]");
    EXPECT_NE(information.find("\"HelpBrowserLocation\"->{\"Knots\", \"Braid\", \"\"}"), information.npos)
        << information;

    const std::string entries = ask("GetFunctionCategories[]"),
                      file = "\"" + (files / "Knots.nb").string() + "\"";
    EXPECT_TRUE(entries.starts_with("{{" + file +
                                    ", \"Introduction\", None, {\"Knots\", \"Introduction\"}}, "
                                    "{Delimiter, None, None, {\"Knots\"}}, "))
        << entries;

    HelpBrowser::closeAll();
    EXPECT_EQ(HelpBrowser::find(), nullptr);
    ApplyGlobalOptionChanges(before);
    fs::remove_all(folder);
}

TEST(HelpRequests, ShowTheProgramsOwnPagesWhereTheKernelHasNone)
{
    InitDialogCommands();
    for (char const* const answer : {"$Failed", "Documentation`InitializeSearch[\"\"]"}) {
        const AnsweringKernel kernel(answer);
        OpenHelpLink(nullptr);
        EXPECT_NE(HelpBrowser::find(), nullptr) << answer;
        HelpBrowser::closeAll();
    }
}
