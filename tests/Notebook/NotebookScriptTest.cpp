#include "Support/NotebookScript.h"
#include "Support/Fixtures.h"

class NotebookFixture : public testing::TestWithParam<std::filesystem::path>
{};

TEST_P(NotebookFixture, GivesTheExpectedCells)
{
    test::expectDump(GetParam(), test::runNotebookScripts(test::readFile(GetParam())));
}

INSTANTIATE_TEST_SUITE_P(Notebook, NotebookFixture, testing::ValuesIn(test::fixtures("Notebook", ".steps")),
                         test::fixtureName);

TEST(NotebookSteps, TellOfKeysThatOnlyTheWholeProgramHas)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["1", "Input"])");
    EXPECT_EQ(test::runNotebookSteps(*notebook, "Down a Command-/ Left*99"), "");
    for (std::string const key : {"Shift-Return", "Command-P", "Option-7", "F5"})
        EXPECT_EQ(test::runNotebookSteps(*notebook, key),
                  "only the whole program has this key: " + key + '\n');
}
