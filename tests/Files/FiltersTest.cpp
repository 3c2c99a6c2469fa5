#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/Opening/FileFilters.h"
#include "Foundation/ByteArray.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>

namespace {

std::string textOf(FileAction const& action)
{
    return action ? std::string(ExprToInputText(action.call.get())->text()) + " in " + action.evaluator : "";
}

}

TEST(FileFilters, SayWhatBecomesOfFiles)
{
    const ExprRef items = ParseStringToExpr(R"({Item["Data", old, "csv", {"*.dat", "*.csv"}],
Item["Too short", f, "x"], Item["No patterns", f, "x", 3], Item["Any", FindOpenFilter, "", "*"],
Item["Tables", new, "csv", "*.csv", "MenuEvaluator" -> "Remote"]})");
    EXPECT_FALSE(AddFileFilters("Opener", items.get()));
    EXPECT_TRUE(AddFileFilters("Open", items.get()));
    EXPECT_TRUE(AddFileFilters("ImportPictures",
                               ParseStringToExpr(R"(Item["Scans", scan, "scan", "*.scan"])").get()));
    std::vector<FileFilter> const& filters = FileFiltersOf(FileDialog::Open);
    ASSERT_EQ(filters.size(), 3u);

    constexpr struct
    {
        char const *path, *first, *any;
    } cases[] = {
        {"/a/b.dat", "old in Automatic", "old in Automatic"},
        {"/a/b.CSV", "old in Automatic", "new in Remote"},
        {"/6.csv/b", "old in Automatic", ""},
        {"b.scan", "old in Automatic", "scan in Automatic"},
        {"b.nb", "old in Automatic", ""},
    };
    for (auto const& [path, first, any] : cases) {
        EXPECT_EQ(textOf(ActionOfFilter(filters[0], path)), first) << path;
        EXPECT_EQ(textOf(ActionOfFilter(filters[1], path)), any) << path;
        EXPECT_EQ(textOf(FindFileAction(FileDialog::Open, path)), any) << path;
    }
}
