#include "Dialogs/Help/HelpIndexReader.h"
#include "Expressions/ParseExpr.h"
#include "Platform/Dialogs/DialogTable.h"
#include "Platform/Exchange/WebBrowser.h"
#include "Support/Documents.h"
#include "Support/Fixtures.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <regex>
#include <unistd.h>

namespace {

// A line for each place of the tree, further in for those below others.
std::string treeText(HelpIndex const& index, int category = HelpIndex::Top, std::string const& indent = {})
{
    std::string text;
    for (const int node : index.below(category)) {
        text += indent + std::string(index.name(node)) + (index[node].isCategory() ? ":\n" : "\n");
        if (index[node].isCategory())
            text += treeText(index, node, indent + " ");
    }
    return text;
}

std::unique_ptr<HelpIndex> indexOf(std::string const& setup)
{
    test::loadDocuments();
    return HelpIndexReader("English").read(ParseStringToExpr(setup).get(), "test");
}

std::filesystem::path documentationFolder()
{
    return test::sourcePath("resources/Documentation");
}

std::unique_ptr<HelpIndex> indexOfDocumentation()
{
    return indexOf("BrowserCategory[\"Help\", None, {HelpDirectoryListing[{\"" +
                   documentationFolder().string() + "\"}, False]}]");
}

class HelpFiles : public testing::Test
{
protected:
    HelpFiles()
    {
        test::loadDocuments();
        std::filesystem::create_directories(folder);
    }
    ~HelpFiles() override { std::filesystem::remove_all(folder); }

    void write(char const* name, std::string const& text) const { std::ofstream(folder / name) << text; }
    std::string listing() const { return "HelpDirectoryListing[{\"" + folder.string() + "\"}, False]"; }

    std::filesystem::path const folder =
        std::filesystem::path(testing::TempDir()) / ("help-index-test-" + std::to_string(getpid()));
};

}

// What is damaged is left out, and nothing else.
TEST(HelpIndexReader, KeepsWhatIsGoodOfASetup)
{
    struct
    {
        char const* elements;
        char const* tree;
    } const cases[] = {
        {R"(Item["a"], Item["b", "b.nb"])", "a\nb\n"},
        {R"(BrowserCategory["c", None, {Item["a"]}], {Item["b"]}, Item[Delimiter], Null)", "c:\n a\nb\n(-\n"},
        {R"(Unknown[Item["x"], {1}], Item["a"], 7, Item[], Item[f[x]])", "a\n"},
        {R"(BrowserCategory["one"], BrowserCategory["two", "dir"], Item["a"])", "one:\ntwo:\na\n"},
        {R"(BrowserCategory[1, None, {Item["x"]}], BrowserCategory["c", None, 5], Item["a"])", "a\n"},
        {R"(Item["a", "IndexTag" -> {"t", 1}, 5, "Odd" -> 1, x -> 2], Item["b"])", "a\nb\n"},
        {R"(BrowserCategory["Master Index", None, {HelpMasterIndex[]}], Item["a"])", "a\n"},
    };
    for (auto const& [elements, tree] : cases)
        EXPECT_EQ(treeText(*indexOf("BrowserCategory[\"Help\", None, {" + std::string(elements) + "}]")),
                  tree)
            << elements;
}

TEST(HelpIndexReader, EndsWhatNestsWithoutEnd)
{
    std::string setup = "Item[\"deep\"]";
    for (int i = 0; i < 3000; ++i)
        setup = "{" + setup + "}";
    EXPECT_EQ(treeText(*indexOf("BrowserCategory[\"Help\", None, {Item[\"a\"], " + setup + "}]")), "a\n");
}

TEST_F(HelpFiles, ListDirectoriesWithTheirTermsOnce)
{
    write("BrowserCategories.m", "BrowserCategory[\"Add-on\", None, {Item[\"f\", \"Pages/f.nb\"], "
                                 "Item[\"w\", \"http://host/w.nb\"], " +
                                     listing() + "}]");
    write("BrowserIndex.nb", R"(Notebook[{Cell["x", "Text", CellTags->{"zeta", "$Path"}],)"
                             R"(Cell["y", "Text", CellTags->{"MasterIndexHeading", "zeta", "1st"}]}])");
    const auto index = indexOf("BrowserCategory[\"Help\", None, {" + listing() +
                               ", BrowserCategory[\"Master Index\", None, {HelpMasterIndex[]}]}]");
    EXPECT_EQ(treeText(*index),
              "Add-on:\n f\n w\nMaster Index:\n   P:\n  $Path\n   $:\n  $Path\n   Z:\n  zeta\n"
              "   123...:\n  1st\n");
    EXPECT_EQ(index->fullPath(index->find("f")), (folder / "Pages/f.nb").string());
    EXPECT_EQ(index->fullPath(index->find("w")), "http://host/w.nb");

    write("BrowserCategories.m", "BrowserCategory[\"Add-on\", None, {Item[");
    EXPECT_EQ(indexOf("BrowserCategory[\"Help\", None, {" + listing() + "}]")->size(), 1);
}

TEST_F(HelpFiles, MayListEachOther)
{
    constexpr int count = 12;
    std::string all;
    for (int i = 0; i < count; ++i)
        all += (i ? ", \"" : "\"") + (folder / std::to_string(i)).string() + '"';
    const std::string listingOfAll = "HelpDirectoryListing[{" + all + "}, False]";
    for (int i = 0; i < count; ++i) {
        std::filesystem::create_directories(folder / std::to_string(i));
        write((std::to_string(i) + "/BrowserCategories.m").c_str(),
              "{Item[\"entry " + std::to_string(i) + "\"], " + listingOfAll + "}");
    }
    const auto index = indexOf("BrowserCategory[\"Help\", None, {" + listingOfAll + "}]");
    for (int i = 0; i < count; ++i)
        EXPECT_NE(index->find("entry " + std::to_string(i)), HelpIndex::None) << i;
    EXPECT_LT(index->size(), 1000);
}

TEST_F(HelpFiles, KeepTheIndexForTheNextStart)
{
    const auto index =
        indexOf(R"(BrowserCategory["Help", None, {BrowserCategory["c", "dir", {)"
                R"(Item["Solve", "s.nb", "IndexTag" -> {"solve it", "é"}, "MainEntry" -> True]}]},)"
                R"(GlobalDynamicLookup -> True])");
    const std::string file = (folder / "index.pbf").string();
    ASSERT_TRUE(index->write(file, "stamp"));
    const auto read = HelpIndex::read(file, "stamp");
    ASSERT_TRUE(read);
    EXPECT_EQ(treeText(*read), treeText(*index));
    EXPECT_TRUE(read->looksEverywhere);
    EXPECT_EQ(read->find("SOLVE IT"), 2);
    EXPECT_EQ(read->tag(2, HelpTag::Index, 1), "é");
    EXPECT_FALSE(HelpIndex::read(file, "another"));
    std::filesystem::resize_file(file, std::filesystem::file_size(file) - 9);
    EXPECT_FALSE(HelpIndex::read(file, "stamp"));
}

TEST(HelpIndex, FindsTheBestEntryFirst)
{
    const auto index = indexOf(
        R"(BrowserCategory["Help", None, {)"
        R"(BrowserCategory["Guide", None, {Item["Resolve"], Item["Solver"], Item["solve"]}],)"
        R"(BrowserCategory["Functions", None, {Item["Solve", "MainEntry" -> True], Item["x", "IndexTag" -> "y"]}]}])");
    const auto found = [&](char const* text, int category = HelpIndex::Top) {
        const int node = index->find(text, category);
        return node == HelpIndex::None ? std::string() : std::string(index->name(node));
    };
    EXPECT_EQ(found("solve"), "Solve") << "a main entry";
    EXPECT_EQ(found("solve", index->findTopCategory("Guide")), "solve") << "in one category";
    EXPECT_EQ(found("sol"), "Solve") << "a beginning";
    EXPECT_EQ(found("olver"), "Solver") << "a part";
    EXPECT_EQ(found("y"), "x") << "by its tag";
    EXPECT_EQ(found("x"), "") << "and not by its name";
    EXPECT_EQ(found(""), "");
}

TEST(HelpIndex, StepsThroughTheEntriesOfATopCategory)
{
    const auto index = indexOf(
        R"(BrowserCategory["Help", None, {)"
        R"(BrowserCategory["A", None, {Item["1"], BrowserCategory["empty", None, {Item[Delimiter]}],)"
        R"(BrowserCategory["B", None, {Item["2"]}], Item["3"]}], BrowserCategory["C", None, {Item["4"]}]}])");
    std::string way;
    int node = index->findTopCategory("A");
    while ((node = index->entryBeside(node, true)) != HelpIndex::None)
        way += index->name(node);
    EXPECT_EQ(way, "123");
    node = index->findTopCategory("A");
    while ((node = index->entryBeside(node, false)) != HelpIndex::None)
        way += index->name(node);
    EXPECT_EQ(way, "123321");
}

TEST(MasterIndex, FilesTermsUnderTheirLetter)
{
    constexpr std::pair<char const*, char const*> cases[] = {{"solve", "  S"},
                                                             {"Solve", "  S"},
                                                             {"$Path", "  P"},
                                                             {"`x", "  X"},
                                                             {"  2D", "  123..."},
                                                             {"?", "  !@#..."},
                                                             {"", ""},
                                                             {"\xe9t\xe9", "  É"},
                                                             {"\\:03b1", "  Α"},
                                                             {"+++\\:30ac x", "  カ"},
                                                             {"+++\\:30c9+++Text", "  ト"}};
    for (auto const& [term, group] : cases)
        EXPECT_EQ(MasterIndexGroupName(term), group) << term;
}

TEST(Documentation, AnswersEverydayQuestions)
{
    const std::unique_ptr<HelpIndex> index = indexOfDocumentation();
    constexpr std::pair<char const*, char const*> questions[] = {
        {"How do I solve an equation?", "Calculating"},
        {"insert a photo", "Files"},
        {"pictures from my phone", "Files"},
        {"how to delete cells", "Cells and Groups"},
        {"sin of 30 degrees", "Calculating"},
        {"greek letter", "Writing Formulas"},
        {"inverse of a matrix", "Calculating"},
        {"make a heading", "Texts and Styles"},
        {"save my homework as a pdf", "Printing"},
        {"undo a mistake", "First Steps"},
        {"plot two functions", "Plots"},
        {"draw an orbit", "Plots"},
        {"values from a spreadsheet", "Plots"},
        {"write a fraction in text", "Writing Formulas"},
    };
    for (auto const& [question, page] : questions) {
        const int found = index->findByWords(question);
        EXPECT_EQ(found == HelpIndex::None ? "" : index->name(found), page) << question;
    }
    for (char const* const unanswered : {"", "the", "how do you", "xyzzy"})
        EXPECT_EQ(index->findByWords(unanswered), HelpIndex::None) << unanswered;
}

TEST(Documentation, HasAPageForEachDialogAndLink)
{
    const std::unique_ptr<HelpIndex> index = indexOfDocumentation();
    const auto expectPage = [&](std::string const& topic, std::string const& from) {
        const int found = index->find(topic);
        ASSERT_NE(found, HelpIndex::None) << topic << " in " << from;
        EXPECT_TRUE(std::filesystem::exists(index->fullPath(found))) << topic << " in " << from;
    };
    for (DialogRow const& row : DialogRows)
        if (*row.helpTopic && !IsWebAddress(row.helpTopic))
            expectPage(row.helpTopic, row.title);
    const std::regex link("BaseStyle->\"Link\",\\s*ButtonData->\"([^\"]*)\"");
    for (auto const& file : std::filesystem::directory_iterator(documentationFolder())) {
        const std::string page = test::readFile(file.path());
        for (std::sregex_iterator found(page.begin(), page.end(), link), end; found != end; ++found)
            expectPage((*found)[1], file.path());
    }
}
