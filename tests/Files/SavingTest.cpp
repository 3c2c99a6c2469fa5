#include "Files/SaveNotebook.h"

#include "Cells/CellOperations.h"
#include "Cells/EditCell.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/TemporaryCells.h"
#include "Editing/Undo.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/FileText.h"
#include "Files/KilledProcess.h"
#include "Files/NotebookScanner.h"
#include "Files/NotebookWriter.h"
#include "Files/Opening/FileCommands.h"
#include "Files/ReadNotebook.h"
#include "Files/TrustedPlaces.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/ProgramState.h"
#include "Foundation/TextResourceNames.h"
#include "Foundation/VersionInformation.h"
#include "Images/PixelAccess.h"
#include "Notebook/CellTags.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Fixtures.h"
#include "Support/FullDisk.h"
#include "Support/NotebookScript.h"
#include "Support/TrustedFolder.h"

#include <cerrno>
#include <filesystem>
#include <fstream>
#include <list>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace {

constexpr char Cells[] = R"(
Cell[CellGroupData[{Cell["Title", "Section", CellTags->{"a", "b"}],
  Cell[CellGroupData[{Cell[BoxData[FractionBox["x", "2"]], "Input", CellLabel->"In[1]:="],
    Cell[BoxData["y"], "Output", CellTags->"b"]}, Closed]]}, Open  ], Name->"first"],
Cell["Text with \"quotes\" and (* no comment", "Text", FontSize->20])";

LiveOwner<Notebook> openFile(std::string const& path)
{
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    EXPECT_TRUE(ReadNotebookFile(*notebook, path));
    notebook->origin = ContentOrigin::ofUser(); // though the file is a temporary one
    SelectNotebookStart(*notebook);
    return notebook;
}

void replaceAll(std::string& text, std::string_view old, std::string_view by)
{
    for (std::size_t at = 0; (at = text.find(old, at)) != text.npos; at += by.size())
        text.replace(at, old.size(), by);
}

class Saving : public testing::Test
{
protected:
    void SetUp() override
    {
        NoDialogMode = true;
        ClearErrorDialogState();
        ResetMessageCounts();
    }

    // A notebook in its file.
    LiveOwner<Notebook> saved()
    {
        LiveOwner<Notebook> notebook = test::makeNotebook(Cells);
        EXPECT_TRUE(SaveNotebookToPath(*notebook, path));
        return notebook;
    }
    void expectFailure(Notebook& notebook, TextResource message)
    {
        const std::string before = test::readFile(path), cells = test::cellsText(notebook);
        EXPECT_FALSE(SaveNotebookToPath(notebook, path));
        EXPECT_EQ(GetLastError().number, int(message));
        EXPECT_EQ(test::readFile(path), before);
        EXPECT_EQ(test::cellsText(notebook), cells);
        EXPECT_TRUE(notebook.isModified());
    }

    test::TemporaryDirectory folder;
    std::string const path = folder / "a%d.nb";
};

}

// Thousands of cells get another look without being read, and are the same cells as if they had been.
TEST_F(Saving, KeepsContentsThatNobodyHasReadWhenOptionsChange)
{
    constexpr char cells[] = R"(
Cell["Some \"words\"", "Text", CellTags->"a"],
Cell[BoxData[FractionBox["x", "2"]], "Input", CellLabel->"In[1]:="],
Cell[TextData[{"inside: ", Cell[BoxData["y"], CellTags->"b"], StyleBox["bold", FontWeight->"Bold"]}], "Text"])";
    const auto expressions = [](Notebook& notebook) {
        std::string all;
        for (Cell& cell : notebook.cells)
            all += ExprToInputText(ParseStringToExpr(WriteCellText(cell)).get())->text();
        return all;
    };
    for (char const* const steps : {R"(!SelectAll !FontSize:30)", R"(!SelectAll !Style:"Output" !Undo)",
                                    R"(!SelectAll !FontSize:30 !Copy !Paste)"}) {
        const LiveOwner<Notebook> unread = test::makeNotebook(cells), read = test::makeNotebook(cells);
        for (Cell& cell : read->cells)
            const CellScope scope(cell);
        test::runNotebookSteps(*unread, steps);
        test::runNotebookSteps(*read, steps);
        EXPECT_FALSE(unread->cells.at(1)->content) << steps;
        EXPECT_EQ(expressions(*unread), expressions(*read)) << steps;
        EXPECT_TRUE(FindTaggedCell(*unread, "b")) << steps;
        ASSERT_TRUE(SaveNotebookToPath(*unread, path));
        EXPECT_EQ(expressions(*openFile(path)), expressions(*read)) << steps;
        for (Cell& cell : unread->cells)
            const CellScope scope(cell);
        EXPECT_EQ(expressions(*unread), expressions(*read)) << steps;
    }
}

TEST_F(Saving, KeepsAllOfMergedCellsThatNobodyHasRead)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell["a", "Text"], Cell["b", "Text"], Cell["c", "Text"])");
    test::runNotebookSteps(*notebook, "!SelectAll !CellMerge");
    Cell& merged = *notebook->cells.first();
    EXPECT_FALSE(merged.content);
    EXPECT_EQ(TextOfCell(merged, TextUse::Plain), u"a\nb\nc");
}

// As when a colleague has no such sheet: solutions are hidden again at home.
TEST_F(Saving, KeepsGroupsClosedThatAnotherStyleSheetDoesNotHave)
{
    constexpr char cells[] = R"(
Cell[CellGroupData[{Cell["Exercise", "Section"], Cell["Its text", "Text"], Cell["Solution", "Text"]}, {1, 2}]],
Cell[CellGroupData[{Cell["Exercise", "Section"], Cell["Solution", "Text"]}, Closed]])";
    constexpr char sheet[] = R"(Notebook[{Cell[StyleData[StyleDefinitions -> "Default.nb"]],
                                          Cell[StyleData["Section"], CellGroupingRules -> NormalGrouping]}])";
    const LiveOwner<Notebook> notebook = test::makeNotebook(cells);
    notebook->setStyleDefinitions(ParseStringToExpr(sheet).get());
    EXPECT_FALSE(notebook->cells.last()->isHidden);
    ASSERT_TRUE(SaveNotebookToPath(*notebook, path));
    const LiveOwner<Notebook> atHome = openFile(path);
    ASSERT_EQ(atHome->cells.size(), 5);
    EXPECT_FALSE(atHome->cells.last()->isHidden);
    atHome->setStyleDefinitions(nullptr);
    std::string hidden;
    for (Cell& cell : atHome->cells)
        hidden += cell.isHidden ? 'h' : '-';
    EXPECT_EQ(hidden, "--h-h");
}

// The text of such a cell may tell other options than stand beside it.
TEST_F(Saving, WritesCellsThatShowTheirExpressionAsTheNotebookHasThem)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[RawData["Cell[\"a\", \"Text\", CellTags->\"t\"]"], "Text", CellOpen->False, CellTags->"t"])");
    Cell& cell = *notebook->cells.first();
    EXPECT_EQ(FindTaggedCell(*notebook, "t"), &cell);
    EXPECT_FALSE(cell.isOn(StyleOption::CellOpen));
    EXPECT_TRUE(CellScope(cell).native());
    WritingOptions asItIs;
    asItIs.copiesStored = false;
    EXPECT_EQ(ParseStringToExpr(WriteCellText(cell)), ParseStringToExpr(WriteCellText(cell, asItIs)));
}

// People put photographs among their words and write on beside them.
TEST_F(Saving, CopiesNoPhotographWhenTheWordsAroundItChange)
{
    const LiveOwner<Notebook> made = test::makeNotebook("");
    const CountedRef<Bitmap> noise = Bitmap::create(300, 300, false);
    std::uint32_t color = 0;
    for (std::uint32_t y = 0; y < 300; ++y)
        for (std::uint32_t x = 0; x < 300; ++x)
            SetBitmapPixel(noise.get(), x, y, 0xFF000000 | (color = color * 1664525 + 1013904223) >> 8);
    const std::string picture = WriteCellText(*MakePictureCell(noise, *made));
    struct Case
    {
        char const* around; // P is the photograph
        bool isCopied;
    };
    for (auto const& [around, isCopied] :
         {Case{R"(Cell[TextData[{"a", P, "b"}], "Text"])", false},
          Case{R"(Cell[TextData[{"a", P, P, StyleBox["b", FontSlant->"Italic"], P}], "Text"])", false},
          Case{R"(Cell[TextData[{"a", Cell[TextData[{"b", P}]], P}], "Text"])", true},
          Case{R"(Cell[TextData[{"a", Cell[BoxData[RowBox[{"b", P}]]], P}], "Text"])", true},
          Case{R"(Cell[TextData[{"a", Unknown[P]}], "Text"])", true}}) {
        std::string text = around;
        replaceAll(text, "P", picture);
        std::ofstream(path) << "Notebook[{" << text << "}]";
        const LiveOwner<Notebook> notebook = openFile(path);
        test::runNotebookSteps(*notebook, R"(Down "a")");
        const ReferringText written = NotebookWriter(*notebook, {}).writeReferring();
        EXPECT_EQ(written.characters.size() > picture.size(), isCopied) << around;
        replaceAll(text, R"({"a")", R"({"aa")");
        const std::string whole = WholeText(written);
        const std::size_t start = whole.find("Cell[");
        const std::string cell = whole.substr(start, ScanCall(whole, start).end - start);
        EXPECT_TRUE(ParseStringToExpr(cell) == ParseStringToExpr(text)) << around;
    }
}

TEST_F(Saving, LeavesDeletedCellsTheirOwnTextAlone)
{
    const LiveOwner<Notebook> notebook = saved();
    const LiveRef<Cell> deleted(*notebook->cells.last());
    const std::string text = WriteCellText(*deleted);
    SelectBracket(*notebook, *deleted);
    test::runNotebookSteps(*notebook, "!Clear");
    ASSERT_TRUE(SaveNotebookToPath(*notebook, path));
    EXPECT_EQ(deleted->stored.source->text(), text) << "not the whole file";
    notebook->changes().undo();
    EXPECT_EQ(WriteCellText(*notebook->cells.last()), text);
}

TEST_F(Saving, LeavesOutWhatTellsHowFarAnEvaluationIs)
{
    constexpr char progress[] = R"(, Cell["step 1 of 3", "PrintTemporary"])";
    for (char const* const cells : {
             R"(Cell[CellGroupData[{Cell["1", "Input"]%%}, Open]], Cell["2", "Text"])",
             R"(Cell[CellGroupData[{Cell["1", "Input"]%, Cell["2", "Output"]%}, Open]])",
             R"(Cell["0", "Section"], Cell["1", "Input"], Cell["2", "Output"]%%, Cell["3", "Input"]%)",
         }) {
        std::string shown = cells, kept = cells;
        replaceAll(shown, "%", progress);
        replaceAll(kept, "%", "");
        const LiveOwner<Notebook> running = test::makeNotebook(shown), done = test::makeNotebook(kept);
        std::list<TemporaryCell> temporary;
        for (Cell& cell : running->cells)
            if (std::string_view(cell.styleName) == "PrintTemporary")
                temporary.emplace_back(cell);
        ASSERT_TRUE(SaveNotebookToPath(*done, path));
        const std::string expected = test::readFile(path);
        ASSERT_TRUE(SaveNotebookToPath(*running, folder / "running.nb"));
        EXPECT_EQ(test::readFile(folder / "running.nb"), expected);
        temporary.clear();
        ASSERT_TRUE(SaveNotebookToPath(*running, folder / "running.nb"));
        EXPECT_NE(test::readFile(folder / "running.nb"), expected);
    }
}

TEST_F(Saving, WritesTheWholeFile)
{
    saved();
    std::string text = test::readFile(path);
    EXPECT_TRUE(SaveNotebookToPath(*openFile(path), path));
    EXPECT_EQ(test::readFile(path), text);
    replaceAll(text, GetLongVersionString(), "VERSION");
    replaceAll(text, GetProductVersion(), "VERSION");
    test::expectDump(test::sourcePath("tests/Files/whole-file.nb"), text);
}

TEST_F(Saving, KeepsWhatElseBelongsToTheFile)
{
    namespace fs = std::filesystem;
    const LiveOwner<Notebook> notebook = saved();
    const bool hasAttributes = setxattr(path.c_str(), "user.tag", "mine", 4, 0) == 0;
    const auto save = [&] {
        test::runNotebookSteps(*notebook, "Right \"new\"");
        EXPECT_TRUE(SaveNotebookToPath(*notebook, path));
    };
    save();
    char tag[4];
    EXPECT_EQ(getxattr(path.c_str(), "user.tag", tag, sizeof tag) == 4, hasAttributes);
    EXPECT_EQ(std::distance(fs::directory_iterator(folder / "."), {}), 1) << "nothing else is left";
    fs::create_hard_link(path, folder / "b.nb");
    save();
    EXPECT_EQ(test::readFile(folder / "b.nb"), test::readFile(path));

    fs::create_symlink("c.nb", folder / "c.nb");
    EXPECT_EQ(ExamineSaveTarget(folder / "c.nb", {}).error, ELOOP) << "nobody can tell what stands there";
    EXPECT_EQ(ExamineSaveTarget(folder / "d.nb", {}).error, 0);

    // What belongs to somebody else stays his, also where only he may replace it.
    if (geteuid() != 0)
        return;
    const fs::path shared = folder / "shared";
    fs::create_directory(shared);
    fs::permissions(folder / ".", fs::perms(0755));
    fs::permissions(shared, fs::perms(01777));
    const std::string other = folder.write("shared/c.nb", "old");
    fs::permissions(other, fs::perms(0666));
    ASSERT_EQ(seteuid(65534), 0);
    EXPECT_FALSE(ExamineSaveTarget(other, {}).isReplaceable);
    EXPECT_EQ(ReplaceFileText(other, "new text", false).error, 0);
    ASSERT_EQ(seteuid(0), 0);
    EXPECT_EQ(test::readFile(other), "new text");
}

TEST_F(Saving, KeepsWhatStandsAroundAndWhatNobodyChanged)
{
    saved();
    const std::string hand = "Cell[ BoxData[ \"by hand\" ] ,\"Input\" ]";
    std::string text = "(* mine *)\n" + test::readFile(path) + "(* mine too *) and words";
    replaceAll(text, "Cell[BoxData[\"y\"], \"Output\",", hand.substr(0, hand.size() - 1) + ",");
    const std::string other = folder.write("b.nb", text);

    const LiveOwner<Notebook> notebook = openFile(other);
    test::runNotebookSteps(*notebook, "!SelectAll");
    CellChanged(*notebook->cells.first(), CellChange::Options);
    EXPECT_TRUE(SaveNotebookToPath(*notebook, other));
    EXPECT_FALSE(notebook->isModified());
    const std::string once = test::readFile(other);
    EXPECT_TRUE(once.starts_with("(* mine *)\n"));
    EXPECT_TRUE(once.ends_with("(* mine too *) \n")) << "other words would be a second expression";
    EXPECT_NE(once.find(hand.substr(0, hand.size() - 1)), once.npos);
    EXPECT_TRUE(SaveNotebookToPath(*notebook, other));
    EXPECT_EQ(test::readFile(other), once);
}

TEST_F(Saving, KeepsCommentsAroundNotebooksThatOthersWrote)
{
    const std::string other =
        folder.write("b.nb", "(* mine *)\nNotebook[{Cell[\"one\", \"Text\"]}]\n(* mine too *)\n");
    const LiveOwner<Notebook> notebook = openFile(other);
    test::runNotebookSteps(*notebook, "Right \"more\"");
    EXPECT_TRUE(SaveNotebookToPath(*notebook, other));
    const std::string once = test::readFile(other);
    EXPECT_TRUE(once.starts_with("(* mine *)\n(*CacheID")) << once;
    EXPECT_TRUE(once.ends_with("(* mine too *)\n")) << once;
    EXPECT_TRUE(SaveNotebookToPath(*openFile(other), other));
    EXPECT_EQ(test::readFile(other), once);
}

TEST_F(Saving, LetsNothingAroundANotebookTakeItsPlace)
{
    const std::string other = R"(Notebook[{Cell["other", "Text"]}])", blanks(4000, ' ');
    const std::string words[] = {other,
                                 blanks + other,
                                 "(*CacheID: 234*)" + other,
                                 R"(Cell["other", "Text"])",
                                 R"({Cell["other", "Text"]})",
                                 "words",
                                 "(* words",
                                 "*) words",
                                 "(* words *)"};
    const std::string cells = test::cellsText(*test::makeNotebook(Cells));
    int files = 0;
    const auto expectSaved = [&](Notebook& notebook, bool hasCache) {
        notebook.setOwnStyle(SetCellStyleBool(notebook.ownStyle(),
                                              StyleOption::PrivateNotebookOptionsFileOutlineCache, hasCache));
        const std::string saved = folder / (std::to_string(++files) + ".nb");
        EXPECT_TRUE(SaveNotebookToPath(notebook, saved));
        const std::string text = test::readFile(saved);
        EXPECT_EQ(test::cellsText(*openFile(saved)), cells) << text;
        const ExprRef whole = ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull);
        EXPECT_TRUE(whole && whole->isCallOf("Notebook")) << text;
        return text;
    };
    for (std::string const& around : words)
        for (const bool hasCache : {true, false}) {
            SCOPED_TRACE((hasCache ? "with cache: " : "without: ") + around.substr(0, 80));
            for (const StyleOption option : {StyleOption::FileLeader, StyleOption::FileTrailer}) {
                const LiveOwner<Notebook> notebook = test::makeNotebook(Cells);
                notebook->setOwnStyle(SetCellStyleString(notebook->ownStyle(), option, InternText(around)));
                expectSaved(*notebook, hasCache);
            }
            // It stands in the file, and the notebook takes another form.
            const std::string file = expectSaved(*test::makeNotebook(Cells), true);
            const LiveOwner<Notebook> sent = openFile(folder.write("sent.nb", around + "\n" + file + around));
            if (test::cellsText(*sent) == cells)
                expectSaved(*sent, hasCache);
        }
}

TEST_F(Saving, WritesNamesInAnyScript)
{
    const std::string cell =
        R"(Cell[TextData[StyleBox["a", "\[Beta]\"\\"]], "\[Alpha]\"\\", CellTags->"\[Gamma]\"\\"])";
    const LiveOwner<Notebook> notebook = openFile(folder.write("b.nb", "Notebook[{" + cell + "}]"));
    CellChanged(*notebook->cells.first(), CellChange::Options);
    EXPECT_TRUE(SaveNotebookToPath(*notebook, path));
    const std::string text = test::readFile(path);
    for (char const* const name : {R"("\[Beta]\"\\")", R"(, "\[Alpha]\"\\")", R"(CellTags->"\[Gamma]\"\\")"})
        EXPECT_NE(text.find(name), text.npos) << name << text;
    EXPECT_EQ(text.find("\\:"), text.npos) << text;
}

TEST_F(Saving, KeepsOptionsThatFollowOthersAsTheyWereSaid)
{
    const LiveOwner<Notebook> notebook = openFile(folder.write("b.nb", R"(Notebook[{Cell["a", "Text",
CellMargins->{{Inherited, 1}, {2, 3}}, FontSize->1.5*Inherited, Background->Dynamic[GrayLevel[0.5]]]}])"));
    test::runNotebookSteps(*notebook, "Right \"Z\"");
    ASSERT_EQ(notebook->cells.size(), 1);
    EXPECT_TRUE(SaveNotebookToPath(*notebook, path));
    const std::string text = test::readFile(path);
    for (char const* const option : {"CellMargins->{{Inherited, 1}, {2, 3}}", "FontSize->1.5*Inherited",
                                     "Background->Dynamic[GrayLevel[0.5]]"})
        EXPECT_NE(text.find(option), text.npos) << text;
}

TEST_F(Saving, KeepsWhatNoStyleHasButNoPictureOfChangedContent)
{
    const std::string mine = R"(RelatedFilesMenu->{"b"->{"/b.nb", True, False, False}})";
    const LiveOwner<Notebook> notebook = openFile(folder.write(
        "b.nb",
        "Notebook[{Cell[\"a\", \"Text\", Name->\"mine\", ImageCache->GraphicsData[\"Bitmap\", \"x\"]]}, " +
            mine + "]"));
    CellChanged(*notebook->cells.first(), CellChange::Options);
    EXPECT_TRUE(SaveNotebookToPath(*notebook, path));
    EXPECT_NE(test::readFile(path).find("ImageCache"), std::string::npos);
    test::runNotebookSteps(*notebook, "Right \"Z\"");
    EXPECT_TRUE(SaveNotebookToPath(*notebook, path));
    const std::string text = test::readFile(path);
    EXPECT_NE(text.find("Name->\"mine\""), text.npos) << text;
    EXPECT_NE(text.find(mine), text.npos) << text;
    EXPECT_EQ(text.find("ImageCache"), text.npos) << text;
}

TEST_F(Saving, LetsNoNameEndAComment)
{
    const LiveOwner<Notebook> notebook = openFile(folder.write("b.nb", R"nb(Notebook[{
Cell[CellGroupData[{Cell["a", "Section", CellTags->"a*)"], Cell["b", "(*b"]}, Open  ], Name->"c*)"]
}])nb"));
    notebook->cells.last()->measures.height = 123 * FixCoordsPerPoint;
    EXPECT_TRUE(SaveNotebookToPath(*notebook, path));
    std::string comments = test::readFile(path);
    comments.erase(0, comments.find("(*CellTagsOutline"));
    std::size_t begun = 0, ended = 0;
    for (std::size_t at = 0; at < comments.size(); ++at) {
        begun += comments.compare(at, 2, "(*") == 0;
        ended += comments.compare(at, 2, "*)") == 0;
    }
    EXPECT_EQ(begun, 4u) << comments;
    EXPECT_EQ(ended, 4u) << comments;
    EXPECT_EQ(openFile(path)->cells.last()->measures.height, 123 * FixCoordsPerPoint);
}

TEST_F(Saving, TellsHeightsAlsoWhenTextsWereShiftedOrLineEndsChanged)
{
    const LiveOwner<Notebook> notebook = saved();
    int points = 100;
    for (Cell& cell : notebook->cells)
        cell.measures.height = ++points * FixCoordsPerPoint;
    ASSERT_TRUE(SaveNotebookToPath(*notebook, path));
    const std::string text = test::readFile(path);
    std::string twoBytes = text, rewritten = text;
    replaceAll(twoBytes, "\n", "\r\n");
    replaceAll(rewritten, "\n", "\r\r\n");

    const std::string cells = test::cellsText(*notebook);
    for (std::string const& variant : {text, "From: somebody\n\n" + text, twoBytes, rewritten}) {
        const LiveOwner<Notebook> read = openFile(folder.write("variant.nb", variant));
        EXPECT_EQ(test::cellsText(*read), cells);
        points = 100;
        for (Cell const& cell : read->cells)
            EXPECT_EQ(cell.measures.height, ++points * FixCoordsPerPoint);
    }
    const LiveOwner<Notebook> letter = openFile(folder.write("letter.nb", "From: somebody\n\n" + text));
    letter->setOwnStyle(
        SetCellStyleBool(letter->ownStyle(), StyleOption::PrivateNotebookOptionsFileOutlineCache, false));
    EXPECT_TRUE(SaveNotebookToPath(*letter, letter->filePath));
    EXPECT_EQ(test::cellsText(*openFile(letter->filePath)), cells);

    const LiveOwner<Notebook> read = openFile(folder.write("variant.nb", twoBytes));
    EXPECT_TRUE(SaveNotebookToPath(*read, read->filePath));
    EXPECT_EQ(test::readFile(read->filePath), twoBytes);
}

TEST_F(Saving, BelievesTheTextWhereTheOutlineIsWrong)
{
    saved();
    const std::string good = test::readFile(path);
    const std::string cells = test::cellsText(*openFile(path));
    const std::size_t outline = good.find("(*NotebookFileOutline");
    for (const std::string_view number : {"0", "-5", "99999999999", "7"}) {
        std::string text = good;
        const std::size_t at = text.find("Cell[", text.find("Cell[CellGroupData", outline) + 20) + 5;
        text.replace(at, text.find(',', at) - at, number);
        ClearErrorDialogState();
        EXPECT_EQ(test::cellsText(*openFile(folder.write("b.nb", text))), cells);
        EXPECT_FALSE(IsErrorDialogActive())
            << "merging leaves such numbers, and nobody can do anything about it";
    }
}

TEST_F(Saving, LeavesFileAndNotebookAsTheyWereWhenTheDiskIsFull)
{
    const LiveOwner<Notebook> notebook = saved();
    const std::size_t size = test::readFile(path).size();
    test::runNotebookSteps(*notebook, "Right \"more\"");
    for (std::size_t room = 0; room < size; room += size / 7) {
        const test::FullDisk limit(room);
        expectFailure(*notebook, TextResource::saveFailed);
    }
    EXPECT_TRUE(SaveNotebookToPath(*notebook, path));
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 1);

    const std::string old(300, 'o'), text(500, 'n');
    const std::atomic<bool> isGivenUp = false;
    for (std::size_t room = 0; room < text.size(); ++room) {
        const std::string small = folder.write("small", old);
        const test::FullDisk limit(room);
        EXPECT_NE(ReplaceFileText(small, text, isGivenUp).error, 0);
        EXPECT_NE(OverwriteFileText(small, text, isGivenUp).error, 0);
        EXPECT_EQ(test::readFile(small), old);
    }
}

// A network can go while a file is written over that nobody may replace.
TEST_F(Saving, TakesWhatItLeftItselfForNobodyElsesVersion)
{
    const LiveOwner<Notebook> notebook = saved();
    std::filesystem::create_hard_link(path, folder / "other.nb");
    test::runNotebookSteps(*notebook, "Right \"more\"");
    ASSERT_TRUE(SaveNotebookToPath(*notebook, path));
    const std::string old = test::readFile(path);
    test::runNotebookSteps(*notebook, "Backspace");
    {
        const test::FullDisk limit(old.size() / 2);
        EXPECT_FALSE(SaveNotebookToPath(*notebook, path));
    }
    EXPECT_NE(test::readFile(path), old);
    EXPECT_TRUE(notebook->isModified());
    EXPECT_TRUE(SaveNotebookToPath(*notebook, path)) << "the user is asked about another program";
}

TEST_F(Saving, LeavesTheOldFileOrTheNewOneWhenItIsKilled)
{
    const std::string old(20'000, 'o'), text(30'000, 'n');
    const std::atomic<bool> isGivenUp = false;
    int replaced = 0, kept = 0;
    for (int call = 1;; ++call) {
        const std::string file = folder.write("file", old);
        const test::Killing killing =
            test::killAtSystemCall(call, [&] { ReplaceFileText(file, text, isGivenUp); });
        if (killing == test::Killing::Refused)
            GTEST_SKIP() << "processes cannot be watched here";
        const std::string now = test::readFile(file);
        ASSERT_TRUE(now == old || now == text) << "killed at call " << call;
        ++(now == old ? kept : replaced);
        if (killing == test::Killing::Ended)
            break;
    }
    EXPECT_GT(kept, 3);
    EXPECT_GT(replaced, 0);
    RecordProperty("kills", kept + replaced);
}

// Else a power failure brings the old one back, many seconds later.
TEST_F(Saving, WaitsForTheDiskToKnowTheNewFile)
{
    const std::atomic<bool> isGivenUp = false;
    bool isAwaited = false;
    for (int call = 1; !isAwaited; ++call) {
        const std::string file = folder.write("file", "old");
        const test::Killing killing = test::actAtSystemCall(
            call, [&] { ReplaceFileText(file, "text", isGivenUp); },
            [&](pid_t child) {
                const std::string process = "/proc/" + std::to_string(child);
                long number = 0, descriptor = 0;
                std::ifstream(process + "/syscall") >> number >> std::hex >> descriptor;
                std::error_code none;
                isAwaited = number == SYS_fsync && test::readFile(file) == "text" &&
                            std::filesystem::equivalent(process + "/fd/" + std::to_string(descriptor),
                                                        folder.path(), none);
                ptrace(PTRACE_DETACH, child, nullptr, nullptr);
            });
        if (killing == test::Killing::Refused)
            GTEST_SKIP() << "processes cannot be watched here";
        ASSERT_NE(killing, test::Killing::Ended);
    }
}

// However long the disk takes: by then a later text may stand in the file.
// Photographs make notebooks that long. No memory is taken for what nobody reads.
TEST_F(Saving, FindsCellsAlsoBehindFourGigabytes)
{
    constexpr std::size_t length = std::size_t(5) << 30, start = length - 100;
    constexpr std::string_view written = "Cell[\"a\", \"Text\"]";
    void* const text =
        mmap(nullptr, length, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    ASSERT_NE(text, MAP_FAILED);
    std::ranges::copy(written, static_cast<char*>(text) + start);
    const ScannedCall cell = ScanCall({static_cast<char const*>(text), length}, start);
    munmap(text, length);
    EXPECT_EQ(cell.end, start + written.size());
    ASSERT_EQ(cell.arguments.size(), 2u);
    EXPECT_EQ(cell.arguments[0].start, start + written.find('"'));
}

TEST_F(Saving, ReplacesNothingOnceItWasGivenUp)
{
    void* const shared =
        mmap(nullptr, sizeof(std::atomic<bool>), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    auto& isGivenUp = *new (shared) std::atomic<bool>;
    int late = 0;
    for (int call = 1;; ++call) {
        const std::string file = folder.write("file", "old");
        isGivenUp = false;
        bool wasOld = false;
        const test::Killing killing = test::actAtSystemCall(
            call, [&] { ReplaceFileText(file, "text", isGivenUp); },
            [&](pid_t child) {
                wasOld = test::readFile(file) == "old";
                isGivenUp = true;
                ptrace(PTRACE_DETACH, child, nullptr, nullptr);
            });
        if (killing == test::Killing::Refused)
            GTEST_SKIP() << "processes cannot be watched here";
        if (killing == test::Killing::Ended)
            break;
        late += wasOld && test::readFile(file) != "old";
    }
    EXPECT_LE(late, 1) << "only the call that replaces it comes too late";
    munmap(shared, sizeof(std::atomic<bool>));
}

// Two people save at the same time, on a slow disk.
TEST_F(Saving, ReplacesNothingThatAnotherProgramWritesMeanwhile)
{
    const std::atomic<bool> isGivenUp = false;
    int lost = 0;
    for (int call = 1;; ++call) {
        const std::string file = folder.write("file", "old");
        const FileStamp examined = StampOfFile(file);
        bool isMeanwhile = false;
        const test::Killing killing = test::actAtSystemCall(
            call, [&] { ReplaceFileText(file, "text", isGivenUp, examined); },
            [&](pid_t child) {
                isMeanwhile = test::readFile(file) == "old";
                if (isMeanwhile)
                    folder.write("file", "of another");
                ptrace(PTRACE_DETACH, child, nullptr, nullptr);
            });
        if (killing == test::Killing::Refused)
            GTEST_SKIP() << "processes cannot be watched here";
        if (killing == test::Killing::Ended)
            break;
        lost += isMeanwhile && test::readFile(file) != "of another";
    }
    // A signal on the way may hit the same moment twice.
    EXPECT_LE(lost, 2) << "only the call that replaces it comes too late";

    const std::string file = folder.write("file", "old");
    const FileStamp examined = StampOfFile(file);
    folder.write("file", "of another");
    EXPECT_TRUE(OverwriteFileText(file, "text", isGivenUp, examined).isOvertaken);
    EXPECT_EQ(test::readFile(file), "of another");
}

TEST_F(Saving, WritesThePackageOfInitializationCellsButOverNoOther)
{
    const LiveOwner<Notebook> notebook = openFile(folder.write("b.nb", R"(Notebook[{
Cell["Text", "Text"], Cell[BoxData[RowBox[{RowBox[{"f", "[", "x_", "]"}], ":=", FractionBox["x", "2"]}]], "Input",
InitializationCell->True]}, AutoGeneratedPackage->Automatic])"));
    notebook->origin = ContentOrigin::ofFile(folder / "b.nb");
    notebook->setModified(true);
    EXPECT_TRUE(SaveNotebook(*notebook));
    EXPECT_FALSE(std::filesystem::exists(folder / "b.q")) << "a foreign notebook writes a second file";

    const test::TrustedFolder trusted(folder.path());
    notebook->setOwnStyle(SetCellStyleKeyword(notebook->ownStyle(), StyleOption::AutoGeneratedPackage,
                                              AutomaticOrNone::Automatic));
    EXPECT_TRUE(SaveNotebook(*notebook));
    const std::string text = test::readFile(folder / "b.q");
    EXPECT_TRUE(text.starts_with("(* ::Package:: *)\n\n(* ")) << text;
    EXPECT_TRUE(text.ends_with(" *)\n\nf[x_]:=x/2\n")) << text;
    folder.write("b.q", text + "more");
    EXPECT_TRUE(SaveNotebook(*notebook));
    EXPECT_EQ(test::readFile(folder / "b.q"), text);
    notebook->origin = ContentOrigin::ofOthers();
    EXPECT_TRUE(SaveNotebook(*notebook));
    EXPECT_TRUE(IsMarkedAsForeign(test::readFile(folder / "b.q"))) << "as the notebook is";
    folder.write("b.q", "mine"); // nobody can agree
    EXPECT_TRUE(SaveNotebook(*notebook));
    EXPECT_EQ(test::readFile(folder / "b.q"), "mine");
}

TEST_F(Saving, AsksBeforeItReplacesWhatOthersWrote)
{
    const LiveOwner<Notebook> notebook = saved();
    const std::string own = test::readFile(path);
    std::filesystem::last_write_time(path,
                                     std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
    EXPECT_TRUE(SaveNotebookToPath(*notebook, path)); // touched, but the same text

    // Nobody can answer, so it stays.
    folder.write("a%d.nb", "other");
    EXPECT_FALSE(notebook->isModified());
    EXPECT_FALSE(SaveNotebookToPath(*notebook, path));
    EXPECT_EQ(test::readFile(path), "other");
    EXPECT_TRUE(notebook->isModified()) << "no file holds it, and it can be closed without a question";
    std::filesystem::remove(path);
    EXPECT_FALSE(SaveNotebookToPath(*notebook, path));
    EXPECT_TRUE(SaveNotebookToPath(*notebook, folder / "new.nb"));
    EXPECT_EQ(notebook->filePath, folder / "new.nb");
}

TEST_F(Saving, ReportsWhatForbidsIt)
{
    const LiveOwner<Notebook> notebook = saved();
    notebook->setModified(true);
    EXPECT_FALSE(SaveNotebookToPath(*notebook, folder / "none/b.nb"));
    EXPECT_EQ(GetLastError().number, int(TextResource::folderIsMissing));
    EXPECT_FALSE(SaveNotebookToPath(*notebook, path + "/b.nb"));
    EXPECT_EQ(GetLastError().number, int(TextResource::directoryIsFile));
    const std::string taken = folder / "taken.nb";
    ASSERT_TRUE(SaveNotebookToPath(*notebook, taken));
    notebook->setModified(true);
    for (const auto& [kind, error] :
         {std::pair(S_IFDIR, EISDIR), std::pair(S_IFIFO, EOPNOTSUPP), std::pair(S_IFSOCK, EOPNOTSUPP)}) {
        std::filesystem::remove(taken);
        ASSERT_EQ(kind == S_IFDIR ? mkdir(taken.c_str(), 0777) : mknod(taken.c_str(), kind | 0666, 0), 0);
        EXPECT_EQ(ExamineSaveTarget(taken, {}).error, error);
        EXPECT_FALSE(SaveNotebookToPath(*notebook, taken));
        EXPECT_EQ(GetLastError().number, int(TextResource::saveFailed)) << "it asks about changes, or rights";
    }
    std::filesystem::remove(taken);
    ASSERT_TRUE(SaveNotebookToPath(*notebook, path));
    notebook->setModified(true);
    if (geteuid() != 0)
        return;

    // As somebody who owns nothing here.
    std::filesystem::permissions(folder.path(), std::filesystem::perms(0755));
    ASSERT_EQ(seteuid(65534), 0);
    expectFailure(*notebook, TextResource::fileNotWritable);
    ASSERT_EQ(seteuid(0), 0);
    std::filesystem::permissions(path, std::filesystem::perms(0666));
    ASSERT_EQ(seteuid(65534), 0);
    EXPECT_FALSE(SaveNotebookToPath(*notebook, path)); // it would have to ask
    notebook->setOwnStyle(
        SetCellStyleBool(notebook->ownStyle(), StyleOption::PrivateNotebookOptionsSafeFileSave, false));
    EXPECT_TRUE(SaveNotebookToPath(*notebook, path));
    ASSERT_EQ(seteuid(0), 0);
    EXPECT_EQ(test::cellsText(*openFile(path)), test::cellsText(*notebook));
}

TEST_F(Saving, KeepsLinksAndPermissions)
{
    const LiveOwner<Notebook> notebook = saved();
    std::filesystem::permissions(path, std::filesystem::perms(0600));
    std::filesystem::create_symlink("a%d.nb", folder / "link.nb");
    const LiveOwner<Notebook> linked = openFile(folder / "link.nb");
    test::runNotebookSteps(*linked, "Right \"new\"");
    EXPECT_TRUE(SaveNotebookToPath(*linked, folder / "link.nb"));
    EXPECT_TRUE(std::filesystem::is_symlink(folder / "link.nb"));
    EXPECT_NE(test::readFile(path).find("new"), std::string::npos);
    EXPECT_EQ(std::filesystem::status(path).permissions(), std::filesystem::perms(0600));
    if (geteuid() != 0)
        return;

    // The owner belongs to none of the groups that may read it.
    constexpr uid_t owner = 65534;
    constexpr gid_t group = 54321;
    ASSERT_EQ(chown(folder.path().c_str(), owner, gid_t(-1)), 0);
    ASSERT_EQ(chown(path.c_str(), owner, group), 0);
    std::filesystem::permissions(path, std::filesystem::perms(0640));
    ASSERT_EQ(seteuid(owner), 0);
    const LiveOwner<Notebook> shared = openFile(path);
    test::runNotebookSteps(*shared, "Right \"more\"");
    EXPECT_TRUE(SaveNotebookToPath(*shared, path));
    ASSERT_EQ(seteuid(0), 0);
    struct stat status;
    ASSERT_EQ(stat(path.c_str(), &status), 0);
    EXPECT_EQ(status.st_gid, group);
    EXPECT_EQ(status.st_mode & 07777, 0640U);
    EXPECT_NE(test::readFile(path).find("more"), std::string::npos);
}
