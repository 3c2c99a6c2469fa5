#include "Kernels/Dynamic/Trust.h"
#include "Boxes/EvaluationServices.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/ShellState.h"
#include "Notebook/Clipboard/Clipboard.h"
#include "Options/EvaluationContext.h"
#include "Support/NotebookScript.h"

#include <filesystem>
#include <gtest/gtest.h>

namespace {

class TrustInDocuments : public testing::Test
{
protected:
    TrustInDocuments()
    {
        std::filesystem::create_directories(downloads);
        GetStartupDirectories().downloads = downloads;
        foreign->origin = {.file = downloads + "/foreign.nb"};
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
    own->origin = {.file = downloads + "/next.nb"};
    EXPECT_FALSE(mayRun(*own));
}

}
