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
