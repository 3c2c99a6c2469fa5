#include "Support/NotebookScript.h"
#include "Cells/CellOperations.h"
#include "Support/Fixtures.h"

class NotebookFixture : public testing::TestWithParam<std::filesystem::path>
{};

TEST_P(NotebookFixture, GivesTheExpectedCells)
{
    test::expectDump(GetParam(), test::runNotebookScripts(test::readFile(GetParam())));
}

INSTANTIATE_TEST_SUITE_P(Notebook, NotebookFixture, testing::ValuesIn(test::fixtures("Notebook", ".steps")),
                         test::fixtureName);

// A person scrolls there first, and opens the group.
TEST(NotebookSteps, ClickWhereverTheNotebookShowsSomething)
{
    std::string cells, words = "word";
    for (int i = 1; i <= 90; ++i, words += i % 7 ? " and another" : "")
        cells += "Cell[\"" + words + "\", \"Text\"], ";
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        cells + R"(Cell[CellGroupData[{Cell["a", "Section"], Cell["b", "Text"]}, Closed]])");
    for (const int number : {90, 3, 45, 89, 46}) {
        EXPECT_EQ(test::runNotebookSteps(*notebook, "@" + std::to_string(number) + " x"), "");
        const std::u16string text(TextOfCell(*notebook->cells.at(number - 1)));
        EXPECT_NE(text.find(u'x'), text.npos) << number;
    }
    EXPECT_EQ(test::runNotebookSteps(*notebook, "@92"), "no such place in the notebook\n");
}

TEST(NotebookSteps, TellOfKeysThatOnlyTheWholeProgramHas)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["1", "Input"])");
    EXPECT_EQ(test::runNotebookSteps(*notebook, "Down a Command-/ Left*99"), "");
    for (std::string const key : {"Shift-Return", "Command-P", "Option-7", "F5"})
        EXPECT_EQ(test::runNotebookSteps(*notebook, key),
                  "only the whole program has this key: " + key + '\n');
}
