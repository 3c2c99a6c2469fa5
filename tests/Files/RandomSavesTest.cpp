// Two notebooks are edited, exchange cells, are saved and read again at random, while others touch or replace
// their files. What stands in a file after each save reads back as the notebook.
#include "Editing/Undo.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/CellHeights.h"
#include "Files/Opening/ChangedFiles.h"
#include "Files/Opening/FileCommands.h"
#include "Files/ReadNotebook.h"
#include "Files/SaveNotebook.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/ProgramState.h"
#include "Foundation/System/Threads.h"
#include "Options/GlobalStyles.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Fixtures.h"
#include "Support/NotebookScript.h"
#include "Support/Patience.h"

#include <fstream>
#include <QCoreApplication>
#include <random>

namespace {

constexpr std::string_view Cells = R"nb(Notebook[{
Cell["Title", "Title", CellTags->"top"],
Cell[CellGroupData[{Cell["One", "Section"], Cell[TextData[{"a ", StyleBox["b", FontWeight->"Bold"],
 Cell[BoxData["x"]]}], "Text"], Cell[BoxData[FractionBox["x", "2"]], "Input", CellLabel->"In[1]:="]}, Closed]],
Cell["last (* \"one\" *)", "Text"]}, WindowSize->{600, 500}, Magnification->1.5]
)nb";

class Saves
{
public:
    explicit Saves(unsigned seed) : random(seed)
    {
        for (int i : {0, 1}) {
            paths[i] = folder.write(i ? "b.nb" : "a.nb", std::string(Cells));
            notebooks[i] = open(paths[i]);
        }
    }

    std::string step()
    {
        static constexpr std::string_view edits[] = {"Down",
                                                     "Up",
                                                     "Right*3",
                                                     "Left",
                                                     "\"word \"",
                                                     "\"x+1\"",
                                                     "Return",
                                                     "Backspace",
                                                     "Delete",
                                                     "Shift-Down",
                                                     "Shift-Right",
                                                     "!SelectAll",
                                                     "!ExpandSelection",
                                                     "!SelectNextCell",
                                                     "!Cut",
                                                     "!Copy",
                                                     "!Paste",
                                                     "!Paste",
                                                     "!Undo",
                                                     "!Undo",
                                                     "!Clear",
                                                     "!OpenCloseGroup",
                                                     "!CellMerge",
                                                     "!CellSplit",
                                                     "!SelectionDuplicateCell",
                                                     "!Style:\"Section\"",
                                                     "!Style:\"Text\"",
                                                     "!Style:\"Input\"",
                                                     "!FontWeight:\"Bold\"",
                                                     "!ToggleCellFormat",
                                                     "!CellOpen"};
        const std::size_t which = random() % 2;
        Notebook& notebook = *notebooks[which];
        std::string const& path = paths[which];
        const std::string name = which ? "b: " : "a: ";
        switch (random() % 16) {
        case 0:
        case 1:
            expectSaved(which);
            return name + "save";
        case 2:
            std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now());
            expectSaved(which);
            return name + "touched and saved";
        case 3: {
            const std::string text = test::cellsText(notebook);
            std::ofstream(path) << "replaced by others";
            EXPECT_FALSE(SaveNotebook(notebook));
            EXPECT_EQ(test::readFile(path), "replaced by others");
            EXPECT_EQ(test::cellsText(notebook), text);
            paths[which] = folder / (name.substr(0, 1) + std::to_string(++newNames) + ".nb");
            expectSaved(which);
            return name + "replaced, saved under another name";
        }
        case 4:
            expectSaved(which);
            EXPECT_TRUE(RevertNotebook(notebook, false));
            SelectNotebookStart(notebook);
            return name + "saved and reverted";
        case 5: {
            expectSaved(which);
            const std::string text = cellsOf(notebook);
            std::ofstream(path) << Cells;
            FollowFileOfNotebook(notebook);
            EXPECT_TRUE(test::eventually([] { return RunningThread::count() == 0; }));
            QCoreApplication::processEvents();
            const std::string theirs = cellsOf(notebook);
            if (notebook.changes().undo()) {
                EXPECT_EQ(cellsOf(notebook), text);
                EXPECT_TRUE(notebook.changes().redo());
            }
            EXPECT_EQ(cellsOf(notebook), theirs);
            notebook.changes().clear(); // an older version is not saved without a question
            return name + "replaced by others and read again";
        }
        default:
            const std::string edit(edits[random() % std::size(edits)]);
            test::runNotebookSteps(notebook, edit);
            return name + edit;
        }
    }

private:
    static LiveOwner<Notebook> open(std::string const& path)
    {
        LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        EXPECT_TRUE(ReadNotebookFile(*notebook, path));
        SelectNotebookStart(*notebook);
        return notebook;
    }
    // As they are, not as they stand in the file.
    static std::string cellsOf(Notebook& notebook)
    {
        WritingOptions options;
        options.copiesStored = false;
        std::string text;
        for (Cell& cell : notebook.cells)
            text += std::to_string(CellGroupDepth(cell)) +
                    ExprToString(ParseStringToExpr(WriteCellText(cell, options)).get()) + '\n';
        return text;
    }
    // It tells where each cell stands.
    static void expectOutline(std::string const& text, FileOutlineCache const& cache)
    {
        class Comparison final : public ScannedNotebook
        {
        public:
            explicit Comparison(CellHeights heights) : heights(std::move(heights)) {}
            void cell(ScannedCell const& cell) override { EXPECT_TRUE(heights.next(cell.whole)); }
            void beginGroup() override {}
            void endGroup(ScannedRange, ScannedRange) override {}
            void options(ScannedRange) override {}

            CellHeights heights;
        } comparison(CellHeights(text, cache));
        ScanNotebook(text, comparison, cache.start);
    }
    void expectSaved(std::size_t which)
    {
        Notebook& notebook = *notebooks[which];
        ClearErrorDialogState();
        ASSERT_TRUE(SaveNotebookToPath(notebook, paths[which]));
        EXPECT_FALSE(notebook.isModified());
        const std::string text = test::readFile(paths[which]);
        const LiveOwner<Notebook> again = open(paths[which]);
        ASSERT_EQ(cellsOf(*again), cellsOf(notebook)) << text;
        if (const std::optional<FileOutlineCache> cache = ReadFileOutlineCache(text))
            expectOutline(text, *cache);
        ASSERT_TRUE(SaveNotebookToPath(notebook, paths[which]));
        ASSERT_EQ(test::readFile(paths[which]), text);
        SelectNotebookStart(notebook);
    }

    test::TemporaryDirectory folder;
    std::mt19937 random;
    std::string paths[2];
    LiveOwner<Notebook> notebooks[2];
    int newNames = 0;
};

unsigned numberOr(char const* variable, unsigned otherwise)
{
    char const* const text = std::getenv(variable);
    return text ? unsigned(std::atoi(text)) : otherwise;
}
}

TEST(RandomSaves, ReadBackAsTheNotebook)
{
    NoDialogMode = true;
    const unsigned start = numberOr("SEED", 1), end = start + numberOr("ROUNDS", 4);
    for (unsigned seed = start; seed < end; ++seed) {
        Saves run(seed);
        std::string trace = "SEED=" + std::to_string(seed);
        for (int count = 0; count < 40; ++count) {
            SCOPED_TRACE(trace);
            trace += "\n" + run.step();
            if (testing::Test::HasFailure())
                FAIL() << trace;
        }
    }
}
