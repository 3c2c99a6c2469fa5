#include "Support/Fixtures.h"
#include "Support/NotebookScript.h"

class CellFixture : public testing::TestWithParam<std::filesystem::path>
{};

TEST_P(CellFixture, GivesTheExpectedCells)
{
    test::expectDump(GetParam(), test::runNotebookScripts(test::readFile(GetParam())));
}

INSTANTIATE_TEST_SUITE_P(Cells, CellFixture, testing::ValuesIn(test::fixtures("Cells", ".steps")),
                         test::fixtureName);
