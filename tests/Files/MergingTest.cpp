// Notebooks that several people change at once, as version control brings them together.
#include "Cells/CellOperations.h"
#include "Files/MergeConflicts.h"
#include "Files/NotebookScanner.h"
#include "Files/ReadNotebook.h"
#include "Files/SaveNotebook.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/TextResourceNames.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Fixtures.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>
#include <random>

namespace {

constexpr int Cells = 12;

// Each has a word that nothing else has.
std::string newNotebook()
{
    std::string text = "Notebook[{\nCell[CellGroupData[{\nCell[\"word0\", \"Section\"]";
    for (int i = 1; i < Cells; ++i) {
        const std::string word = "word" + std::to_string(100 + i);
        text += ",\n\n";
        text += i % 3 == 0 ? "Cell[BoxData[\n RowBox[{\"" + word +
                                 "\", \"+\", \n  FractionBox[\"a\", \"b\"]}]], \"Input\"]"
                : i % 3 == 1 ? "Cell[TextData[{\n \"" + word +
                                   " \",\n StyleBox[\"bold\", FontWeight->\"Bold\"]\n}], \"Text\"]"
                             : "Cell[\"" + word + " and more\", \"Text\"]";
    }
    return text + "\n}, Open  ]]\n},\nPrivateNotebookOptions->{\"FileOutlineCache\"->False}]\n";
}

class Merging : public testing::Test
{
protected:
    // Somebody writes the word into one cell and saves.
    std::string changed(std::string const& base, int cell, std::string const& word)
    {
        const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        const std::string path = folder.write("copy.nb", base);
        EXPECT_TRUE(ReadNotebookFile(*notebook, path));
        SelectContent(*notebook, *notebook->cells.at(cell), 0, 0);
        test::runNotebookSteps(*notebook, '"' + word + '"');
        EXPECT_TRUE(SaveNotebookToPath(*notebook, path));
        return test::readFile(path);
    }
    // The status is the number of conflicts.
    int merge(std::string const& base, std::string const& ours, std::string const& theirs,
              std::string const& style = "")
    {
        const std::string files = folder.write("ours.nb", ours) + " " + folder.write("base.nb", base) + " " +
                                  folder.write("theirs.nb", theirs);
        return std::system(("git merge-file -q " + style + " " + files).c_str()) / 256;
    }

    test::TemporaryDirectory const folder;
};

}

TEST_F(Merging, OfDifferentCellsNeedsNobody)
{
    std::mt19937 random(5);
    for (int round = 0; round < 6; ++round) {
        std::string base = changed(newNotebook(), 1, "start"), ours = base, theirs = base;
        for (int step = 0; step < 3; ++step) {
            ours = changed(ours, int(random() % 5), "ours" + std::to_string(step));
            theirs = changed(theirs, 6 + int(random() % 6), "theirs" + std::to_string(step));
        }
        ASSERT_EQ(merge(base, ours, theirs), 0);
        const std::string merged = test::readFile(folder / "ours.nb");
        const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        ASSERT_TRUE(ReadNotebookFile(*notebook, folder / "ours.nb"));
        EXPECT_EQ(notebook->cells.size(), Cells);
        const std::string cells = test::cellsText(*notebook);
        for (char const* const word : {"ours0", "ours1", "ours2", "theirs0", "theirs1", "theirs2"})
            EXPECT_NE(cells.find(word), cells.npos) << word << "\n" << merged;
    }
}

TEST_F(Merging, KeepsBothVersionsOfWhatCannotBeMerged)
{
    const std::string base = changed(newNotebook(), 1, "start");
    for (int cell = 0; cell < Cells; ++cell) {
        ASSERT_GT(merge(base, changed(base, cell, "ours"), changed(base, cell, "theirs")), 0);
        const std::string path = folder / "ours.nb";
        ClearErrorDialogState();
        const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        ASSERT_TRUE(TellOfReading(ReadNotebookFile(*notebook, path)));
        EXPECT_EQ(GetLastError().number, int(TextResource::versionsNotMerged));
        EXPECT_EQ(notebook->cells.size(), Cells + 1) << test::readFile(path);
        ASSERT_EQ(SelectedCells(*notebook).size(), 1u);
        EXPECT_NE(WriteCellText(*SelectedCells(*notebook)[0]).find("theirs"), std::string::npos);
        EXPECT_FALSE(notebook->isOn(StyleOption::PrivateNotebookOptionsFileOutlineCache));
        // Nothing is lost by saving.
        test::runNotebookSteps(*notebook, "!SelectNextCell Left \"saved\"");
        ASSERT_TRUE(SaveNotebookToPath(*notebook, path));
        const std::string saved = test::readFile(path);
        EXPECT_EQ(saved.find("<<<<<<<"), saved.npos);
        EXPECT_NE(saved.find("ours"), saved.npos) << saved;
        EXPECT_NE(saved.find("theirs"), saved.npos) << saved;
        for (int i = 1; i < Cells; ++i)
            EXPECT_NE(saved.find("word" + std::to_string(100 + i)), saved.npos) << i << saved;
    }
}

// Lines beside each other cannot be merged, such as the options of a notebook, and the comments that count.
TEST_F(Merging, AsksNobodyAboutOptionsAndComments)
{
    const auto with = [](std::string text, std::string const& options) {
        return text.insert(text.rfind("PrivateNotebookOptions"), options);
    };
    std::string text = newNotebook();
    text.replace(text.rfind("False"), 5, "True");
    const std::string base = changed(text, 1, "start");
    ASSERT_NE(base.find("NotebookFileOutline"), base.npos);
    const std::string ours = with(changed(base, 2, "ours"), "WindowSize->{600, 500},\n"),
                      theirs =
                          with(changed(base, 10, "theirs"),
                               "TaggingRules->{\"a\"->1,\n \"b\"->2},\nStyleDefinitions->\"Textbook.nb\",\n");
    for (bool const isSwapped : {false, true}) {
        ASSERT_GT(merge(base, isSwapped ? theirs : ours, isSwapped ? ours : theirs), 0);
        const std::string path = folder / "ours.nb";
        const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        ClearErrorDialogState();
        ASSERT_TRUE(ReadNotebookFile(*notebook, path));
        EXPECT_EQ(GetPendingError().kind, MessageKind::None) << GetPendingError().text;
        EXPECT_EQ(notebook->cells.size(), Cells);
        EXPECT_TRUE(notebook->isModified()) << "the marks are in the file until it is saved";
        ASSERT_TRUE(SaveNotebookToPath(*notebook, path));
        const std::string saved = test::readFile(path);
        for (char const* const part :
             {"ours", "theirs", "WindowSize->{600, 500}", "TaggingRules->{\"a\"->1", "\"Textbook.nb\""})
            EXPECT_NE(saved.find(part), saved.npos) << part << "\n" << saved;
        EXPECT_EQ(saved.find("\n======="), saved.npos) << saved;
    }
}

TEST(MergeConflicts, TellOfOptionsThatBothHaveChosen)
{
    const auto isTold = [](std::string const& ours, std::string const& theirs) {
        const auto merged =
            MergeVersions("Notebook[{\nCell[\"one\"]\n},\n<<<<<<< a\n" + ours + ",\n=======\n" + theirs +
                          ",\n>>>>>>> b\nFrontEndVersion->\"6.0\"\n]\n");
        EXPECT_NE(merged->text.find(ours), std::string::npos) << merged->text;
        return merged->hasBothVersions;
    };
    EXPECT_TRUE(isTold("StyleDefinitions->\"Textbook.nb\"", "StyleDefinitions->\"Slides.nb\""));
    EXPECT_FALSE(isTold("TaggingRules->{1, 2}", "TaggingRules->{1,\n 2}"));
    EXPECT_FALSE(isTold("WindowSize->{600, 500}", "WindowSize->{900, 500}"));
}

// One has changed it meanwhile, and whoever merges has to say whether it stays.
TEST(MergeConflicts, TellOfCellsThatOneHasDeleted)
{
    constexpr char cell[] = "Cell[\"changed\", \"Text\"],\n\n";
    for (auto const& [ours, theirs] : {std::pair(cell, ""), std::pair("", cell)}) {
        const auto merged = MergeVersions("Notebook[{\n\n<<<<<<< a\n" + std::string(ours) + "=======\n" +
                                          theirs + ">>>>>>> b\nCell[\"next\", \"Text\"]\n}\n]\n");
        ASSERT_TRUE(merged);
        EXPECT_TRUE(merged->hasBothVersions) << merged->text;
        EXPECT_NE(merged->text.find("changed"), std::string::npos) << merged->text;
    }
}

// Somebody has begun a group where another one has not.
TEST(MergeConflicts, LoseNoOptionsWhereGroupsDiffer)
{
    constexpr char group[] = "Cell[CellGroupData[{\nCell[\"a\", \"Section\"],\n\nCell[\"b\", \"Text\"]\n",
                   cell[] = "Cell[\"a\", \"Text\"]\n";
    for (auto const& [ours, theirs] : {std::pair(group, cell), std::pair(cell, group)})
        for (std::string const end : {"", "}, Open  ]]\n"}) {
            const auto merged = MergeVersions("Notebook[{\n\n<<<<<<< a\n" + std::string(ours) + "=======\n" +
                                              theirs + ">>>>>>> b\n" + end +
                                              "},\n<<<<<<< a\nMagnification->2,\n=======\n"
                                              "StyleDefinitions->\"Textbook.nb\",\n>>>>>>> b\n"
                                              "FrontEndVersion->\"6.0\"\n]\n");
            ASSERT_TRUE(merged);
            const ScannedRange options = FindNotebookOptions(merged->text);
            const std::string found = merged->text.substr(options.start, options.length);
            for (char const* const option : {"Magnification", "StyleDefinitions", "FrontEndVersion"})
                EXPECT_NE(found.find(option), found.npos) << option << "\n" << merged->text;
            EXPECT_EQ(found.find("Open"), found.npos) << merged->text;
        }
}

// One of them has taken the comments away, which begin with the file.
TEST_F(Merging, KeepsBothVersionsWhereTheNotebookBegins)
{
    const auto without = [](std::string text) {
        return text.replace(text.rfind("\"FileOutlineCache\"->True"), 24, "\"FileOutlineCache\"->False");
    };
    std::string text = newNotebook();
    text.replace(text.rfind("False"), 5, "True");
    const std::string base = changed(text, 1, "start"), ours = changed(without(base), 0, "ours"),
                      theirs = changed(base, 0, "theirs");
    for (bool const isSwapped : {false, true}) {
        ASSERT_GT(merge(base, isSwapped ? theirs : ours, isSwapped ? ours : theirs), 0);
        const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        ASSERT_TRUE(ReadNotebookFile(*notebook, folder / "ours.nb"));
        const std::string cells = test::cellsText(*notebook);
        EXPECT_EQ(notebook->cells.size(), Cells + 1) << cells;
        EXPECT_NE(cells.find("ours"), cells.npos) << cells;
        EXPECT_NE(cells.find("theirs"), cells.npos) << cells;
    }
}

// Scripts break lines as they like, and write no comments around the cells, which saving adds.
TEST_F(Merging, KeepsBothVersionsOfWhatAScriptHasWritten)
{
    for (std::string const between : {"", "\n", "\n\n"}) {
        const auto written = [&](std::string const& word) {
            std::string text = "Notebook[{" + between + "Cell[\"word0\", \"Section\"]";
            for (int i = 1; i < Cells; ++i)
                text += "," + between + "Cell[\"word" + std::to_string(100 + i) + (i == 4 ? word : "") +
                        "\", \"Text\"]";
            return text + between + "}]\n";
        };
        const std::string base = written("");
        for (int const cell : {0, 4, Cells - 1}) {
            merge(base, changed(base, cell, "ours"), written("theirs"));
            const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
            const ReadResult result = ReadNotebookFile(*notebook, folder / "ours.nb");
            ASSERT_TRUE(result);
            EXPECT_EQ(result.remarks.empty(), notebook->cells.size() <= Cells);
            const std::string cells = test::cellsText(*notebook);
            EXPECT_LE(notebook->cells.size(), Cells + 2) << cells;
            for (char const* const word : {"ours", "theirs", "word101", "word108", "word111"})
                EXPECT_NE(cells.find(word), cells.npos) << word << cells;
        }
    }
}

TEST(MergeConflicts, MayStandInWhatBothHaveChanged)
{
    const auto merged = MergeVersions("Notebook[{\n<<<<<<< a\nCell[\"ours\"]\n||||||| base\n"
                                      "<<<<<<< a\nCell[\"old\"]\n=======\nCell[\"older\"]\n>>>>>>> b\n"
                                      "=======\nCell[\"theirs\"]\n>>>>>>> b\n}]\n");
    ASSERT_TRUE(merged);
    EXPECT_EQ(merged->text.find("old"), std::string::npos) << merged->text;
    EXPECT_EQ(merged->text.find("==="), std::string::npos) << merged->text;
    EXPECT_LT(merged->text.find("ours"), merged->text.find("theirs")) << merged->text;
}

// Somebody has committed them, and others have changed what stands between the marks, or taken some away.
TEST(MergeConflicts, MayStandInEachOther)
{
    const std::string inner = "<<<<<<< a\nCell[\"one\"],\n=======\nCell[\"two\"],\n",
                      other = "Cell[\"three\"],\n", end = ">>>>>>> b\n";
    for (std::string const& conflict : {"<<<<<<< c\n" + inner + end + "=======\n" + other + end,
                                        "<<<<<<< c\n" + other + "=======\n" + inner + end + end,
                                        "<<<<<<< c\n" + other + "=======\n" + inner + end}) {
        const auto merged = MergeVersions("Notebook[{\n" + conflict + "Cell[\"last\"]\n}]\n");
        ASSERT_TRUE(merged) << conflict;
        EXPECT_TRUE(merged->hasBothVersions) << conflict;
        for (std::string const word : {"\"one\"", "\"two\"", "\"three\"", "\"last\""}) {
            const std::size_t place = merged->text.find(word);
            EXPECT_NE(place, std::string::npos) << word << conflict << merged->text;
            EXPECT_EQ(place, merged->text.rfind(word)) << word << conflict << merged->text;
        }
        for (char const* const mark : {"<<<", "===", ">>>"})
            EXPECT_EQ(merged->text.find(mark), std::string::npos) << conflict << merged->text;
    }
}

// Whoever has not looked at the notebook commits it as it is, and others go on with that.
TEST_F(Merging, KeepsAllVersionsWhereMarksWereCommitted)
{
    const std::string base = changed(newNotebook(), 1, "start");
    const auto replaced = [](std::string text, std::string const& word, std::string const& other) {
        return text.replace(text.find(word), word.size(), other);
    };
    int cell = 3; // each is written in another way
    for (std::string const style : {"", "--diff3", "--zdiff3"}) {
        ASSERT_GT(merge(base, changed(base, cell, "ours"), changed(base, cell, "theirs"), style), 0);
        const std::string marked = test::readFile(folder / "ours.nb"), third = changed(base, cell, "third"),
                          edited = replaced(replaced(marked, "oursword", "1oursword"), "theirsword",
                                            "1theirsword"),
                          other = replaced(replaced(marked, "oursword", "2oursword"), "theirsword",
                                           "2theirsword");
        struct Meeting
        {
            std::string base, ours, theirs;
            std::vector<std::string> words;
        };
        for (Meeting const& meeting :
             {Meeting{base, marked, third, {"ours", "theirs", "third"}},
              Meeting{base, third, marked, {"ours", "theirs", "third"}},
              Meeting{marked, edited, other, {"1ours", "1theirs", "2ours", "2theirs"}},
              Meeting{marked, edited, changed(marked, cell, "third"), {"1ours", "1theirs", "third"}}}) {
            ASSERT_GT(merge(meeting.base, meeting.ours, meeting.theirs, style), 0);
            const std::string merged = test::readFile(folder / "ours.nb");
            const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
            ASSERT_TRUE(ReadNotebookFile(*notebook, folder / "ours.nb")) << merged;
            const std::string cells = test::cellsText(*notebook);
            for (std::string const& word : meeting.words)
                EXPECT_NE(cells.find(word), cells.npos) << word << "\n" << merged << cells;
            for (char const* const mark : {"<<<", "===", "|||", ">>>"})
                EXPECT_EQ(cells.find(mark), cells.npos) << merged << cells;
        }
        ++cell;
    }
}

TEST(MergeConflicts, AreNoneWhereOnlyShownValuesDiffer)
{
    const auto merge = [](std::string const& content, char const* ours, char const* theirs) {
        return MergeVersions("Notebook[{\n\nCell[" + content + "\n<<<<<<< a\n" + ours + "\n=======\n" +
                             theirs + "\n>>>>>>> b\n}\n]\n");
    };
    const auto dynamic =
        merge("BoxData[\n DynamicBox[ToBoxes[q, StandardForm],",
              "  CachedValue->\"7\",\n  ImageSizeCache->{7., {1., 9.}}]], \"Output\"]",
              "  CachedValue->RowBox[{\"q\", \"]\"}],\n  ImageSizeCache->{5., {1., 9.}}]], \"Output\"]");
    ASSERT_TRUE(dynamic);
    EXPECT_FALSE(dynamic->hasBothVersions) << dynamic->text;
    EXPECT_EQ(dynamic->text.find("\"q\", \"]\""), std::string::npos) << dynamic->text;
    const auto words = merge("\"It says\\", "CachedValue->1\", \"Text\"]", "CachedValue->2\", \"Text\"]");
    ASSERT_TRUE(words);
    EXPECT_TRUE(words->hasBothVersions) << words->text;
}

// Where one has broken the lines of a cell that the other left alone, its beginning counts as merged.
TEST(MergeConflicts, MayBeginInACell)
{
    const std::string beginning = "Cell[\"\\<\\\nchanged f := x\n\n",
                      added = "Cell[\"added\", \"Text\"],\n\n", rest = "g := y\\\n\\>\", \"Program\"],\n\n";
    for (auto const& [ours, theirs] : {std::pair(added, rest), std::pair(rest, added)}) {
        const auto merged = MergeVersions("Notebook[{\n" + beginning + "<<<<<<< a\n" + ours + "=======\n" +
                                          theirs + ">>>>>>> b\nCell[\"last\", \"Text\"]\n}]\n");
        ASSERT_TRUE(merged);
        EXPECT_NE(merged->text.find(beginning + rest), std::string::npos) << merged->text;
        EXPECT_EQ(merged->text.find("changed"), merged->text.rfind("changed")) << merged->text;
        EXPECT_NE(merged->text.find("added"), std::string::npos) << merged->text;
    }
}

// Saving breaks the lines of what was evaluated.
TEST(MergeConflicts, AreNoneWhereOnlyLinesAreBroken)
{
    const auto merged = MergeVersions(
        "Notebook[{\n<<<<<<< a\nCell[BoxData[RowBox[{\"a b\",\"+\",\"long\"}]],\"Input\"]\n=======\n"
        "Cell[BoxData[\n RowBox[{\"a b\", \"+\", \n  \"\\<\\\nlo\\\nng\\>\"}]], \"Input\",\n"
        "CellLabel->\"In[1]:=\"]\n>>>>>>> b\n}]\n");
    ASSERT_TRUE(merged);
    EXPECT_FALSE(merged->hasBothVersions) << merged->text;
}

// Both have evaluated the same inputs.
TEST(MergeConflicts, AreNoneWhereOnlyLabelsDiffer)
{
    const auto merged =
        MergeVersions("Notebook[{\n\nCell[\"1+1\", \"Input\",\n<<<<<<< a\n"
                      "CellLabel->\"In[1]:=\"],\n\nCell[\"2\", \"Output\",\nCellLabel->\"Out[1]=\"]\n"
                      "=======\nCellLabel->\"In[7]:=\"],\n\nCell[\"2.\", \"Output\",\n"
                      "CellLabel->\"Out[7]=\"]\n>>>>>>> b\n}\n]\n");
    ASSERT_TRUE(merged);
    EXPECT_EQ(merged->text.find("In[7]"), std::string::npos) << merged->text;
    EXPECT_NE(merged->text.find("\"2.\""), std::string::npos) << "another result\n" << merged->text;
}

// Both have changed an input and evaluated it.
TEST(MergeConflicts, LeaveResultsBelowTheirInputs)
{
    const auto merged = MergeVersions("Notebook[{\n\nCell[CellGroupData[{\n\nCell[BoxData[{\n"
                                      "<<<<<<< a\n \"ourInput\",\n=======\n \"theirInput\",\n>>>>>>> b\n"
                                      " \"more\"}], \"Input\"],\n\nCell[BoxData[\n"
                                      "<<<<<<< a\n \"ourResult\"\n=======\n \"theirResult\"\n>>>>>>> b\n"
                                      " ], \"Output\"]\n}, Open  ]]\n}\n]\n");
    ASSERT_TRUE(merged);
    std::size_t place = 0;
    for (char const* const word : {"ourInput", "ourResult", "theirInput", "theirResult"}) {
        place = merged->text.find(word, place);
        ASSERT_NE(place, std::string::npos) << word << merged->text;
    }
}

TEST(MergeConflicts, AreFoundOnlyWhereAllMarksAre)
{
    for (std::string const text :
         {"Notebook[{Cell[\"<<<<<<< a\"]}]", "Notebook[{\n<<<<<<< a\nCell[\"a\"]\n=======\nCell[\"b\"]\n}]",
          "Notebook[{Cell[\"a\\\n<<<<<<< a\\\n=======\\\n>>>>>>> b\\\n\"]}]"})
        EXPECT_FALSE(MergeVersions(text)) << text;
}

// What one has kept of a committed conflict ends in what both have changed.
TEST(MergeConflicts, MayHaveLostTheirBeginning)
{
    const auto merged = MergeVersions("Notebook[{\n<<<<<<< a\nCell[\"one\"],\n||||||| base\n>>>>>>> c\n"
                                      "=======\n>>>>>>> b\nCell[\"last\"]\n}]\n");
    ASSERT_TRUE(merged);
    EXPECT_NE(merged->text.find("one"), std::string::npos) << merged->text;
    EXPECT_EQ(merged->text.find(">>>"), std::string::npos) << merged->text;
}

TEST(MergeConflicts, LeaveWhatIsQuotedBesideThem)
{
    for (std::string const quoted : {">>>>>>> was said\n", "=======\n"}) {
        const std::string cell = "Cell[\"it\n" + quoted + "before\", \"Text\"]";
        const auto merged = MergeVersions(
            "Notebook[{\n" + cell + ",\n<<<<<<< a\nCell[\"one\"]\n=======\nCell[\"two\"]\n>>>>>>> b\n}]\n");
        ASSERT_TRUE(merged) << quoted;
        EXPECT_NE(merged->text.find(cell), std::string::npos) << merged->text;
    }
}

// Somebody explains them.
TEST_F(Merging, LeavesTextsAboutConflictsAlone)
{
    const std::string text = "<<<<<<< HEAD\na\n||||||| base\n=======\nb\n>>>>>>> other\nmore\n";
    for (char const* const style : {"Text", "Input", "Program"}) {
        const std::string path =
            folder.write("about.nb", "Notebook[{Cell[\"\", \"" + std::string(style) + "\"]}]");
        const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make(), again = LiveOwner<Notebook>::make();
        ASSERT_TRUE(ReadNotebookFile(*notebook, path));
        SelectContent(*notebook, *notebook->cells.first(), 0, 0);
        for (std::size_t start = 0, end; (end = text.find('\n', start)) != text.npos; start = end + 1)
            test::runNotebookSteps(*notebook, '"' + text.substr(start, end - start) + "\" Return");
        const std::u16string typed = TextOfCell(*notebook->cells.first(), TextUse::Input);
        ASSERT_TRUE(SaveNotebookToPath(*notebook, path));
        ASSERT_TRUE(ReadNotebookFile(*again, path));
        ASSERT_EQ(again->cells.size(), 1) << test::readFile(path);
        EXPECT_EQ(TextOfCell(*again->cells.first(), TextUse::Input), typed) << test::readFile(path);
    }
}

// Either of them may hold somebody else's code.
TEST_F(Merging, TrustsNothingThatOneVersionDoesNot)
{
    const std::string path = folder.write(
        "merged.nb", "Notebook[{\nCell[\"a\", \"Text\"]\n},\n<<<<<<< ours\n"
                     "NotebookSecurityOptions->{\"TrustByDefault\"->True}\n=======\n"
                     "NotebookSecurityOptions->{\"TrustByDefault\"->False}\n>>>>>>> theirs\n]\n");
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*notebook, path));
    EXPECT_EQ(notebook->origin->kind, ContentOrigin::Others);
}

// Whoever reads all lines so far for each of them does not end.
TEST(MergeConflicts, MayBeManyInOneCell)
{
    constexpr int conflicts = 60'000;
    std::string text = "Notebook[{\n";
    for (int i = 0; i < conflicts; ++i)
        text += "<<<<<<< a\nx\n=======\ny\n>>>>>>> b\nz\n";
    EXPECT_TRUE(MergeVersions(text + "}]\n"));
}
