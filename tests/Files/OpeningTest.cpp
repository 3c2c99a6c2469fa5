#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/ContentSelection.h"
#include "Cells/Pictures/PictureContent.h"
#include "Drawing/BackEnds/PDFGraphics.h"
#include "Drawing/Pictures/MovieFile.h"
#include "Drawing/Pictures/PICTFile.h"
#include "Drawing/Screens.h"
#include "Editing/Undo.h"
#include "Expressions/MakeExpr.h"
#include "Files/FileText.h"
#include "Files/Opening/ChangedFiles.h"
#include "Files/Opening/Documents.h"
#include "Files/Opening/FileCommands.h"
#include "Files/Opening/ReadForUser.h"
#include "Files/Opening/RecentFiles.h"
#include "Files/ReadNotebook.h"
#include "Files/SaveNotebook.h"
#include "Files/WriteCell.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/ProgramState.h"
#include "Foundation/System/MachineMemory.h"
#include "Foundation/System/Threads.h"
#include "Foundation/TextResourceNames.h"
#include "Images/GIFWriter.h"
#include "Images/ImageFiles.h"
#include "Images/PixelAccess.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/PageHistory.h"
#include "Notebook/View/DockedCells.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Commands.h"
#include "Platform/DesktopEvent.h"
#include "Platform/DesktopWindow.h"
#include "Platform/UserInterrupt.h"
#include "PostScript/EPSHeader.h"
#include "Resources/OptionDirectories.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Fixtures.h"
#include "Support/NotebookScript.h"
#include "Support/Patience.h"
#include "Support/TrustedFolder.h"
#include "Text/Spelling/Languages.h"

#include <cstdlib>
#include <filesystem>
#include <QBuffer>
#include <QColorSpace>
#include <QCoreApplication>
#include <QImage>
#include <regex>
#include <tuple>

namespace {

class Opening : public testing::Test
{
protected:
    void SetUp() override
    {
        NoDialogMode = true;
        ResetMessageCounts();
    }
    LiveOwner<Notebook> open(std::string const& path)
    {
        LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        EXPECT_TRUE(ReadForUser(*notebook, path)) << path;
        SelectNotebookStart(*notebook);
        return notebook;
    }
    // Somebody looks at the notebook again.
    static std::u16string lookAt(Notebook& notebook)
    {
        FollowFileOfNotebook(notebook);
        EXPECT_TRUE(test::eventually([] { return RunningThread::count() == 0; }));
        QCoreApplication::processEvents();
        return std::u16string(TextOfCell(*notebook.cells.first()));
    }

    // Whoever opens it hears that there is more to it.
    bool tellsOfMissingEnd(std::string const& name, std::string_view bytes)
    {
        ClearErrorDialogState();
        ResetMessageCounts();
        open(folder.write(name, std::string(bytes)));
        return IsErrorDialogActive() &&
               GetPendingError().text.find("a part of it is missing") != std::string::npos;
    }

    test::TemporaryDirectory folder;
};

}

TEST_F(Opening, ShowsOtherTextsAsOneCellAndSavesThemAsTheyWere)
{
    struct File
    {
        char const* name;
        std::string text;
        Notebook::FileKind kind;
    };
    const File files[] = {
        {"a.txt", "one\n\n\ntwo \"three\" \\[Alpha] \xCE\xB1\n", Notebook::FileKind::Text},
        {"latin.txt", "na\xEFve\r\ncaf\xE9\r\n", Notebook::FileKind::Text},
        {"empty", "", Notebook::FileKind::Text},
        {"TOOLS.Q", "f[x_] := x (* (* nested *) *)\n", Notebook::FileKind::Package},
    };
    for (File const& file : files) {
        const std::string path = folder.write(file.name, file.text);
        const LiveOwner<Notebook> notebook = open(path);
        EXPECT_EQ(notebook->fileKind, file.kind) << file.name;
        EXPECT_EQ(notebook->cells.size(), 1) << file.name;
        EXPECT_TRUE(SaveNotebook(*notebook));
        EXPECT_EQ(test::readFile(path), file.text) << file.name;
        SelectContent(*notebook, *notebook->cells.first(), 0, 0);
        test::runNotebookSteps(*notebook, "\"new \"");
        EXPECT_TRUE(SaveNotebook(*notebook));
        EXPECT_EQ(test::readFile(path), "new " + file.text) << file.name;
    }
}

TEST_F(Opening, WritesNewCellsOfTextFilesAsText)
{
    const std::string text = "f[x]\n\xEF\xBF\xBD\n", path = folder.write("a.txt", text);
    const LiveOwner<Notebook> notebook = open(path);
    test::runNotebookSteps(*notebook, "\"y+\xCE\xB1\"");
    ASSERT_EQ(notebook->cells.size(), 2);
    EXPECT_TRUE(SaveNotebook(*notebook));
    EXPECT_EQ(test::readFile(path), "y+\xCE\xB1\n" + text);
}

TEST_F(Opening, RefusesWhatCannotBeRead)
{
    const std::string huge = folder.write("huge.nb", "Notebook[{}]");
    std::filesystem::resize_file(huge, MachineMemory() + 1);
    EXPECT_EQ(ReadFileText(huge).error, EFBIG);
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    EXPECT_FALSE(ReadForUser(*notebook, folder / "none.nb"));
    EXPECT_EQ(GetLastError().number, int(TextResource::cannotOpenFile));
    EXPECT_FALSE(std::filesystem::exists(folder / "none.nb"));
    EXPECT_FALSE(ReadForUser(*notebook, folder.path()));
    EXPECT_FALSE(ReadForUser(*notebook, folder.write("no.nb", "no notebook")));
    EXPECT_EQ(GetLastError().number, int(TextResource::syntaxErrorInFile));
    for (char const* const name : {"letter.docx", "photo.tga", "chapter.nb", "functions.q"}) {
        ResetMessageCounts();
        EXPECT_FALSE(ReadForUser(*notebook, folder.write(name, std::string("PK\3\4\0\0\0\0text", 12))));
        EXPECT_EQ(GetLastError().number, int(TextResource::cannotOpenFile));
        const bool proposesRichText = GetLastError().text.find(".rtf") != std::string::npos;
        EXPECT_EQ(proposesRichText, std::string(name).ends_with("docx"));
    }
    EXPECT_TRUE(notebook->filePath.empty());
}

// Kernels ask for the tags of files, and menus for what stands in style sheets.
TEST_F(Opening, TellsNobodyOfFilesThatAreOnlyLookedInto)
{
    const std::pair<char const*, std::string> files[] = {
        {"none.nb", "no notebook"},
        {"packed.nb", std::string("PK\3\4\0\0\0\0text", 12)},
        {"damaged.nb", "Notebook[{Cell[\"a], \"Text\"], Cell[\"b\", \"Text\"]}]"},
        {"cut.nb", "Notebook[{Cell[\"a\", \"Text\"], Cell[\"b\""}};
    for (auto const& [name, text] : files) {
        ResetMessageCounts();
        RecordError({});
        const std::string path = folder.write(name, text);
        const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        const ReadResult result = ReadNotebookFile(*notebook, path);
        EXPECT_EQ(GetLastError().number, 0) << name;
        EXPECT_EQ(ReadForUser(*notebook, path), result.isRead) << name;
        EXPECT_NE(GetLastError().number, 0) << name;
    }
}

// A bad block of a disk, and what file systems put behind a file after a power cut.
TEST_F(Opening, ReadsNotebooksWithZerosInThem)
{
    std::string damaged = "Notebook[{Cell[\"one\", \"Text\"], Cell[\"two\", \"Text\"]}]\n";
    const std::string longer = damaged + std::string(5000, '\0');
    damaged[damaged.find("one")] = '\0';
    for (std::string const& text : {damaged, longer}) {
        const std::string path = folder.write("zeros.nb", text);
        RecordError({}); // none of an earlier test
        const LiveOwner<Notebook> notebook = open(path);
        EXPECT_EQ(GetLastError().number == int(TextResource::notebookCutOff), text == damaged);
        ASSERT_EQ(notebook->cells.size(), 2);
        EXPECT_EQ(WriteCellText(*notebook->cells.last()), "Cell[\"two\", \"Text\"]");
        notebook->setModified(true);
        EXPECT_TRUE(SaveNotebook(*notebook));
        EXPECT_FALSE(test::readFile(path).ends_with('\0'));
    }
}

TEST_F(Opening, GoesBackToTheFileUnlessThatIsGone)
{
    const std::string path =
        folder.write("a.nb", R"(Notebook[{Cell["one", "Text"], Cell["two", "Text"]}, WindowTitle->"mine"])");
    const LiveOwner<Notebook> notebook = open(path);
    const std::string before = test::cellsText(*notebook);
    test::runNotebookSteps(*notebook, "Right \"more\"");
    const std::string changed = test::cellsText(*notebook);
    ASSERT_NE(changed, before);

    std::filesystem::rename(path, folder / "b.nb");
    EXPECT_FALSE(RevertNotebook(*notebook, false));
    EXPECT_EQ(test::cellsText(*notebook), changed);
    EXPECT_TRUE(notebook->isModified());

    std::filesystem::rename(folder / "b.nb", path);
    EXPECT_FALSE(RevertNotebook(*notebook)); // nobody can agree
    EXPECT_TRUE(RevertNotebook(*notebook, false));
    SelectNotebookStart(*notebook);
    EXPECT_EQ(test::cellsText(*notebook), before);
    EXPECT_FALSE(notebook->isModified());

    test::runNotebookSteps(*notebook, "!SelectAll Delete");
    ASSERT_TRUE(notebook->cells.isEmpty());
    EXPECT_TRUE(RevertNotebook(*notebook, false));
    test::runNotebookSteps(*notebook, "!Undo");
    EXPECT_EQ(test::cellsText(*notebook), before);

    test::runNotebookSteps(*notebook, "!SelectAll Delete");
    notebook->setOwnStyle(SetCellStyleBool(notebook->ownStyle(), StyleOption::Saveable, false));
    EXPECT_TRUE(RevertNotebook(*notebook, false));
    EXPECT_FALSE(CellStyleSetsOption(notebook->ownStyle(), StyleOption::Saveable));
}

TEST_F(Opening, SavesOnClosingWhenTheNotebookSaysSo)
{
    const std::string path =
        folder.write("a.nb", R"(Notebook[{Cell["one", "Text"]}, ClosingAutoSave->True])");
    const LiveOwner<Notebook> notebook = open(path);
    EXPECT_TRUE(AskIfSaveChanges(*notebook));
    EXPECT_EQ(test::readFile(path).find("FrontEndVersion"), std::string::npos);

    test::runNotebookSteps(*notebook, "Right \"more\"");
    EXPECT_TRUE(AskIfSaveChanges(*notebook));
    EXPECT_NE(test::readFile(path).find("more"), std::string::npos);

    // A save that fails keeps the notebook open.
    test::runNotebookSteps(*notebook, "\"again\"");
    std::filesystem::remove(path);
    EXPECT_FALSE(AskIfSaveChanges(*notebook));
}

TEST_F(Opening, ShowsWhatOthersWriteIntoAnOpenFile)
{
    const auto write = [&](std::string const& first) {
        return folder.write("a.nb", "Notebook[{Cell[\"" + first + "\", \"Text\"], Cell[\"two\", \"Text\"]}]");
    };
    Notebook& notebook = *OpenNotebookFile(write("one"))->notebook();
    SelectContent(notebook, *notebook.cells.last(), 1, 1);
    write("another version");
    EXPECT_EQ(lookAt(notebook), u"another version");
    EXPECT_FALSE(notebook.isModified());
    ASSERT_EQ(notebook.selection.anchorCell, notebook.cells.last());
    EXPECT_EQ(notebook.selection.content->range().start, 1) << "the user goes on where he was";
    // What he writes himself stays.
    test::runNotebookSteps(notebook, "\"mine\"");
    write("a third one");
    EXPECT_EQ(lookAt(notebook), u"another version");
    EXPECT_EQ(TextOfCell(*notebook.cells.last()), u"tminewo");
    AbandonAllNotebooks();
}

// Yesterday's copy is put back over what was saved today.
TEST_F(Opening, KeepsWhatIsNewerThanTheFile)
{
    const auto write = [&](std::string const& text, int hoursAgo) {
        const std::string path = folder.write("a.nb", "Notebook[{Cell[\"" + text + "\", \"Text\"]}]");
        std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() -
                                                   std::chrono::hours(hoursAgo));
        return path;
    };
    Notebook& notebook = *OpenNotebookFile(write("today", 1))->notebook();
    write("yesterday", 24);
    EXPECT_EQ(lookAt(notebook), u"today");
    EXPECT_TRUE(notebook.isModified());
    write("today", 0);
    EXPECT_EQ(lookAt(notebook), u"today");
    EXPECT_FALSE(notebook.isModified());
    AbandonAllNotebooks();
}

// A form in a shared folder: one saves it while others fill it in.
TEST_F(Opening, KeepsWhatWasChosenWhenOthersWriteIntoTheFile)
{
    const auto write = [&](std::string const& words) {
        return folder.write("form.nb", "Notebook[{Cell[\"" + words +
                                           "\", \"Text\"], Cell[BoxData[DynamicModuleBox[{on$$ = False}, "
                                           "CheckboxBox[Dynamic[on$$]]]], \"Output\"]}]");
    };
    Notebook& notebook = *OpenNotebookFile(write("one"))->notebook();
    test::runNotebookSteps(notebook, "Down*3 Tab \" \"");
    EXPECT_TRUE(notebook.isModified()) << "an answer that is ticked counts as one that is typed";
    write("another version");
    EXPECT_EQ(lookAt(notebook), u"one");
    EXPECT_TRUE(notebook.isModified());
    EXPECT_FALSE(SaveNotebook(notebook)) << "another version stands in the file";
    AbandonAllNotebooks();
}

// A synced folder may bring back an older version, or a copy that lacks its end.
TEST_F(Opening, BringsBackWhatOthersHaveReplaced)
{
    const auto notebookOf = [](std::string const& text) {
        return "Notebook[{Cell[\"" + text + "\", \"Text\"]}]";
    };
    struct
    {
        char const* name;
        std::string mine, half, theirs;
    } const files[] = {
        {"a.nb", notebookOf("mine"), notebookOf("mi"), notebookOf("theirs")},
        {"a.txt", "mine", "mi", "theirs"},
        {"a.q", "mine", "mi", "theirs"},
    };
    for (auto const& [name, mine, half, theirs] : files) {
        Notebook& notebook = *OpenNotebookFile(folder.write(name, mine))->notebook();
        folder.write(name, "");
        EXPECT_EQ(lookAt(notebook), u"mine") << name;
        folder.write(name, half);
        EXPECT_EQ(lookAt(notebook), u"mi") << name;
        folder.write(name, theirs);
        EXPECT_EQ(lookAt(notebook), u"theirs") << name;
        for (bool const isSaved : {true, false}) {
            SelectNotebookStart(notebook);
            test::runNotebookSteps(notebook, "Right \"new\" Left \"er\"");
            SelectNotebookStart(notebook);
            const std::string written = test::cellsText(notebook);
            EXPECT_TRUE(!isSaved || SaveNotebook(notebook));
            while (notebook.changes().undo()) {
            }
            EXPECT_EQ(lookAt(notebook), u"mine") << name;
            EXPECT_TRUE(notebook.isModified());
            EXPECT_FALSE(SaveNotebook(notebook)) << "another version stands in the file";
            while (notebook.changes().redo()) {
            }
            SelectNotebookStart(notebook);
            EXPECT_EQ(test::cellsText(notebook), written) << name;
        }
        EXPECT_TRUE(SaveNotebook(notebook));
        AbandonAllNotebooks();
    }
}

TEST_F(Opening, LeavesTheUserWhereHeWasWhenOthersWriteAboveHim)
{
    constexpr int cells = 90;
    const auto write = [&](std::string const& above, int changed = -1) {
        std::string text = "Notebook[{" + above;
        for (int i = 0; i < cells; ++i)
            text += std::string(i > 0 ? ", " : "") +
                    (i % 5 == 0 ? "Cell[\"alike\", \"Section\"]"
                                : "Cell[\"word" + std::to_string(i) + (i == changed ? " and more" : "") +
                                      "\", \"Text\"]");
        const std::string size = above.empty() ? "" : ", WindowSize->{400, 300}";
        return folder.write("a.nb", text + "}" + size + "]");
    };
    const std::string two = "Cell[\"new\", \"Text\"], Cell[\"newer\", \"Title\"], ";
    for (auto const& [place, isReverted] :
         {std::pair(50, false), std::pair(52, false), std::pair(cells, false), std::pair(52, true)}) {
        Notebook& notebook = *OpenNotebookFile(write(""))->notebook();
        NotebookView& view = WindowOf(notebook)->view();
        if (Cell* const cell = notebook.cells.at(place))
            SelectContent(notebook, *cell, 1, 1);
        else
            SelectGapBefore(notebook, nullptr);
        view.scrollSelectionToTop();
        const FixCoord height = view.placeOf(*notebook.selection.anchorCell).y;
        const Rect window = notebook.window()->globalContentBounds();
        write(two, 52);
        EXPECT_TRUE(!isReverted || RevertNotebook(notebook, false));
        EXPECT_EQ(lookAt(notebook), u"new");
        EXPECT_NEAR(view.placeOf(*notebook.selection.anchorCell).y, height, FixCoordsPerPoint) << place;
        EXPECT_EQ(notebook.window()->globalContentBounds(), window) << "their window is smaller";
        EXPECT_FALSE(notebook.isModified());
        test::runNotebookSteps(notebook, "\"typed\"");
        EXPECT_EQ(notebook.cells.indexOf(*notebook.selection.anchorCell), place + 2);
        AbandonAllNotebooks();
    }
}

// A synced folder writes a file piece by piece, and deletes what somebody has deleted elsewhere.
TEST_F(Opening, KeepsWhatAnOpenFileHasLost)
{
    const std::string whole = R"(Notebook[{Cell["one", "Text"], Cell["two", "Text"]}, WindowTitle->"mine"])";
    const std::string path = folder.write("a.nb", whole);
    Notebook& notebook = *OpenNotebookFile(path)->notebook();
    for (std::size_t length = 0; length < whole.size(); length += 3) {
        folder.write("a.nb", whole.substr(0, length));
        EXPECT_EQ(lookAt(notebook), u"one") << length;
        EXPECT_EQ(notebook.cells.size(), 2) << length;
        EXPECT_TRUE(notebook.isModified()) << "closing it would lose the rest";
    }
    folder.write("a.nb", whole);
    lookAt(notebook);
    EXPECT_FALSE(notebook.isModified());
    std::filesystem::remove(path);
    lookAt(notebook);
    EXPECT_TRUE(notebook.isModified());
    folder.write("a.nb", R"(Notebook[{Cell["another version", "Text"]}])");
    EXPECT_EQ(lookAt(notebook), u"another version");
    EXPECT_FALSE(notebook.isModified());
    // Nobody has changed anything in a merge that is given up again.
    folder.write("a.nb", "Notebook[{\n<<<<<<< a\nCell[\"ours\", \"Text\"]\n=======\nCell[\"theirs\", "
                         "\"Text\"]\n>>>>>>> b\n}]");
    for (int look = 0; look < 2; ++look) {
        EXPECT_EQ(lookAt(notebook), u"ours");
        EXPECT_TRUE(notebook.isModified()) << "the file holds the marks";
        EXPECT_EQ(SelectedCells(notebook), std::vector{notebook.cells.last()}) << "one has to choose";
    }
    folder.write("a.nb", R"(Notebook[{Cell["another version", "Text"]}])");
    EXPECT_EQ(lookAt(notebook), u"another version");
    EXPECT_FALSE(notebook.isModified());
    // What was typed meanwhile is not for others to replace.
    std::filesystem::remove(path);
    lookAt(notebook);
    test::runNotebookSteps(notebook, "Down \"mine \"");
    folder.write("a.nb", whole);
    EXPECT_EQ(lookAt(notebook), u"mine another version");
    AbandonAllNotebooks();
}

// Cut off anywhere: whoever opens it hears that cells are missing, and only then.
TEST_F(Opening, TellsOfAMissingEnd)
{
    const LiveOwner<Notebook> notebook =
        open(folder.write("a.nb", R"(Notebook[{Cell["one", "Section"], Cell["two", "Text"]}])"));
    ASSERT_TRUE(SaveNotebookToPath(*notebook, folder / "b.nb"));
    const std::string whole = test::readFile(folder / "b.nb");
    const std::size_t end = whole.find("\n]\n") + 2;
    for (std::size_t length = whole.find("Notebook[{") + 10; length < whole.size(); ++length)
        EXPECT_EQ(tellsOfMissingEnd("c.nb", whole.substr(0, length)), length < end)
            << whole.substr(0, length);
}

TEST_F(Opening, TellsOfTheMissingEndOfForeignFiles)
{
    const CountedRef<Bitmap> bitmap = Bitmap::create(64, 64, false);
    const auto picture = [&](FileFormat format) {
        return std::string(ExportBitmapToData(bitmap.get(), format)->text());
    };
    const std::pair<char const*, std::string> files[] = {
        {"a.jpg", picture(FileFormat::JPEG)},
        {"a.gif", WriteGIF(*bitmap, {})},
        {"a.bmp", picture(FileFormat::WindowsBitmap)},
        {"a.wav", WaveOfSound(Sound(8000, {Sound::Channel(100, 0.5F)}))},
        {"a.pict", std::string(512, '\0') + WritePICT(*bitmap, 1, {})},
        {"a.eps", "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 9 9\n0 0 9 9 rectfill\n"},
        {"b.eps", WriteEPSFile("%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 9 9\n0 0 9 9 rectfill\n",
                               picture(FileFormat::TIFF))},
        {"a.xbm", "#define a_width 8\n#define a_height 2\nstatic char a_bits[] = {\n0x01, 0x02};\n"},
        {"a.rtf", "{\\rtf1 one \\{ {\\b two}\\par three}\n"},
        {"a.qa", "(*^\n:[font = text]\none\ntwo\n^*)\n"}};
    for (auto const& [name, whole] : files) {
        EXPECT_FALSE(tellsOfMissingEnd(name, whole)) << name;
        EXPECT_TRUE(tellsOfMissingEnd(std::string("cut-") + name, whole.substr(0, whole.size() - 6))) << name;
    }
}

TEST_F(Opening, ShowsEachFileInOneWindow)
{
    folder.write("b.nb", R"(Notebook[{Cell["two", "Text"]}])");
    DesktopWindow* const first = OpenNotebookFile(folder.write("a.nb", R"(Notebook[{Cell["one", "Text"]}])"));
    ASSERT_TRUE(first);
    DesktopWindow* const second = OpenFileByName(*first->notebook(), "b.nb");
    ASSERT_TRUE(second);
    EXPECT_EQ(OpenFileByName(nullptr, folder / "./a.nb"), first);
    EXPECT_EQ(OpenFileByName(*second->notebook(), "c.nb"), nullptr);
    EXPECT_EQ(GetLastError().number, int(TextResource::fileNotFound));

    EXPECT_FALSE(SaveNotebookToPath(*second->notebook(), folder / "a.nb"));
    EXPECT_EQ(GetLastError().number, int(TextResource::saveTargetIsOpen));

    first->closeRequested();
    EXPECT_EQ(FindNotebookOfFile(folder / "a.nb"), nullptr);
    ASSERT_TRUE(NewNotebook());
    EXPECT_TRUE(CloseAllNotebooks());
    EXPECT_EQ(FindNotebookOfFile(folder / "b.nb"), nullptr);
}

// As recovered ones have theirs from an earlier run, and with a kernel of its own behind it in the title.
TEST_F(Opening, GivesNewNotebooksNamesThatNoOtherHas)
{
    DesktopWindow* const first = NewNotebook();
    ASSERT_TRUE(first);
    Notebook& open = *first->notebook();
    const std::string prefix = open.name.substr(0, open.name.find_last_not_of("0123456789") + 1);
    open.name = prefix + std::to_string(std::stoi(open.name.substr(prefix.size())) + 1);
    const std::string taken = open.name;
    open.setOwnStyle(SetCellStyleString(open.ownStyle(), StyleOption::Evaluator, "Local"));
    DesktopWindow* const second = NewNotebook();
    ASSERT_TRUE(second);
    EXPECT_NE(second->notebook()->name, taken);
    EXPECT_TRUE(CloseAllNotebooks());
}

TEST_F(Opening, ReadsOpenNotebooksAgainForOthersThatShowSomethingOfThem)
{
    const auto sheetWith = [](std::string const& color) {
        return "Notebook[{Cell[StyleData[\"Text\"], FontColor -> " + color + "]}]";
    };
    constexpr char Tagged[] = R"(Cell["a", "Section", CellTags -> "there"])";
    DesktopWindow* const sheet = OpenFile(folder.write("House.nb", sheetWith("RGBColor[1, 0, 0]")));
    DesktopWindow* const chapter =
        OpenFile(folder.write("one.nb", "Notebook[{" + std::string(Tagged) + "}]"));
    DesktopWindow* const window = OpenFile(folder.write("a.nb", R"(Notebook[{
        Cell[TextData[CounterBox["Section", {"one.nb", "there"}]], "Text"]}])"));
    ASSERT_TRUE(sheet && chapter && window);
    folder.write("House.nb", sheetWith("RGBColor[0, 1, 0]"));
    folder.write("one.nb", "Notebook[{Cell[\"new\", \"Section\"], " + std::string(Tagged) + "}]");
    DesktopEvent event(EventKind::WindowActivated);
    window->handleEvent(event);
    EXPECT_TRUE(test::eventually([&] {
        QCoreApplication::processEvents();
        return WriteCellText(*sheet->notebook()->cells.first()).find("RGBColor[0, 1, 0]") !=
                   std::string::npos &&
               chapter->notebook()->cells.size() == 2;
    }));
    for (DesktopWindow* const open : {sheet, chapter, window})
        CloseNotebook(*open->notebook());
}

// Where a text goes, its words are divided and checked as its author's.
TEST_F(Opening, GivesNewNotebooksTheLanguageOfTheirAuthor)
{
    struct Case
    {
        char const *locale, *language;
    };
    constexpr Case cases[] = {{"de_DE.UTF-8", "German"}, {"de_AT.UTF-8", "German"}, {"pt_BR", "Brazilian"},
                              {"en_US.UTF-8", ""},       {"C.UTF-8", ""},           {"tlh_XX", ""},
                              {"fi_FI.UTF-8", "Finnish"}}; // which has no dictionary here
    for (char const* const language : {"German", "Brazilian"}) {
        std::filesystem::create_directory(folder / language);
        folder.write(std::string(language) + "/hyph_own.dic", "UTF-8\n");
    }
    CellStyle* const before = GetGlobalCellStyle();
    SetFileNameOption(StyleOption::SpellingDictionariesPath, folder.path());
    const std::string localeBefore = std::getenv("LC_ALL") ? std::getenv("LC_ALL") : "C.UTF-8";
    for (auto const& [locale, language] : cases) {
        setenv("LC_ALL", locale, 1);
        DesktopWindow* const window = NewNotebook();
        ASSERT_TRUE(window);
        const TextLanguage given = GetTextLanguage(window->notebook()->ownStyle());
        EXPECT_EQ(given.isNamed ? given.name : "", language) << locale;
        EXPECT_TRUE(CloseAllNotebooks());
    }
    // The house's sheet knows better.
    SetFileNameOption(StyleOption::StyleSheetPath, folder.path());
    folder.write("House.nb",
                 R"(Notebook[{Cell[StyleData["Notebook"], DefaultNaturalLanguage -> "German"]}])");
    setenv("LC_ALL", "fi_FI.UTF-8", 1);
    for (const bool isDefault : {false, true}) {
        if (isDefault)
            ApplyGlobalOptionChanges(SetCellStyleExpr(GetGlobalCellStyle(),
                                                      StyleOption::DefaultStyleDefinitions,
                                                      MakeStringExpr("House.nb").get()));
        DesktopWindow* const window = NewNotebook();
        ASSERT_TRUE(window);
        if (!isDefault)
            test::runNotebookSteps(*window->notebook(), "!StyleDefinitions:\"House.nb\"");
        EXPECT_EQ(GetTextLanguage(window->notebook()->style()).name, "German") << isDefault;
        EXPECT_TRUE(CloseAllNotebooks());
    }
    setenv("LC_ALL", localeBefore.c_str(), 1);
    ApplyGlobalOptionChanges(before);
}

TEST_F(Opening, ClosesWhatANotebookHasOpenedTogetherWithIt)
{
    for (char const* const name : {"marked", "open", "other"})
        folder.write(std::string(name) + ".nb", "Notebook[{}]");
    const std::string path = folder.write("a.nb", R"(Notebook[{}, RelatedFilesMenu->{
        "m"->{"marked.nb", True, True, False}, "o"->{"open.nb", False, True, False},
        "n"->{"other.nb", True, False, False}}])");
    DesktopWindow* const foreign = OpenNotebookFile(path);
    EXPECT_FALSE(FindNotebookOfFile(folder / "marked.nb"));
    EXPECT_TRUE(CloseNotebook(*foreign->notebook()));

    const test::TrustedFolder trusted(folder.path());
    ASSERT_TRUE(OpenNotebookFile(folder / "open.nb"));
    DesktopWindow* const first = OpenNotebookFile(path);
    ASSERT_TRUE(first);
    EXPECT_TRUE(FindNotebookOfFile(folder / "marked.nb"));
    EXPECT_FALSE(FindNotebookOfFile(folder / "other.nb"));
    const std::vector<MenuListItem> items =
        GetMenuListItems(CommandOrOption::OpenFromRelatedFilesMenu, first);
    ASSERT_EQ(items.size(), 2u);
    EXPECT_TRUE(RunCommand(first, items.front().record));
    EXPECT_TRUE(FindNotebookOfFile(folder / "other.nb"));

    EXPECT_TRUE(CloseNotebook(*first->notebook()));
    EXPECT_FALSE(FindNotebookOfFile(folder / "marked.nb"));
    EXPECT_TRUE(FindNotebookOfFile(folder / "open.nb")); // was open before
    EXPECT_TRUE(FindNotebookOfFile(folder / "other.nb"));
    EXPECT_TRUE(CloseAllNotebooks());
}

TEST_F(Opening, GivesTheFirstDocumentThePlaceOfTheEmptyOne)
{
    OpenStartDocuments({});
    std::vector<DesktopWindow*> windows = MatchingWindows(NotebookWindows);
    ASSERT_EQ(windows.size(), 1u);
    ASSERT_TRUE(OpenNotebookFile(folder.write("p.nb", "Notebook[{}, WindowFrame->\"Palette\"]")));
    EXPECT_TRUE(windows.front()->notebook());
    DesktopWindow* const opened = OpenNotebookFile(folder.write("a.nb", "Notebook[{}]"));
    ASSERT_TRUE(opened);
    windows = MatchingWindows(NotebookWindows);
    EXPECT_EQ(windows.size(), 2u);
    EXPECT_EQ(std::ranges::count(windows, opened), 1);
    EXPECT_TRUE(CloseAllNotebooks());
}

TEST_F(Opening, BringsWindowsOfLargerScreensBack)
{
    DesktopWindow* const window = OpenNotebookFile(folder.write("a.nb", R"(Notebook[{},
WindowMargins->{{9000, Automatic}, {Automatic, 7000}}, WindowSize->{500, 9000}])"));
    ASSERT_TRUE(window);
    const Rect place = window->globalContentBounds(), screen = GetMainScreenBounds();
    EXPECT_TRUE(place.left >= screen.left && place.right <= screen.right);
    EXPECT_TRUE(place.top >= screen.top && place.bottom <= screen.bottom);
    EXPECT_FALSE(window->notebook()->isModified());
    EXPECT_TRUE(CloseAllNotebooks());
}

TEST_F(Opening, MakesDocumentsOfEachKind)
{
    constexpr struct
    {
        CommandOrOption command;
        Notebook::FileKind kind;
        char const *name, *written;
    } cases[] = {
        {CommandOrOption::NewPackage, Notebook::FileKind::Package, "a.q", "(* ::Package:: *)\n\nf\n"},
        {CommandOrOption::NewText, Notebook::FileKind::Text, "a.txt", "f"},
        {CommandOrOption::New, Notebook::FileKind::Notebook, "a.nb", "(*******"}};
    for (auto const& [command, kind, name, written] : cases) {
        EXPECT_TRUE(RunCommand(nullptr, {.command = command}));
        Notebook& notebook = *GetFrontWindow()->notebook();
        EXPECT_EQ(notebook.fileKind, kind);
        EXPECT_FALSE(notebook.isModified());
        test::runNotebookSteps(notebook, "\"f\"");
        EXPECT_TRUE(SaveNotebookToPath(notebook, folder / name));
        EXPECT_TRUE(test::readFile(folder / name).starts_with(written)) << test::readFile(folder / name);
    }
    EXPECT_TRUE(CloseAllNotebooks());
}

TEST_F(Opening, TellsOfOldVersionsWhereThatIsWanted)
{
    CellStyle* const before = GetGlobalCellStyle();
    for (const bool isWanted : {true, false})
        for (char const* const version : {"5.2 for Linux", "6.0 for Linux"}) {
            ApplyGlobalOptionChanges(
                SetCellStyleBool(before, StyleOption::MessageOptionsCompatibilityToolWarning, isWanted));
            const LiveOwner<Notebook> notebook = open(folder.write(
                "a.nb", "Notebook[{Cell[\"a\"]}, FrontEndVersion->\"" + std::string(version) + "\"]"));
            UpdateDockedCells(*notebook);
            EXPECT_EQ(notebook->dockedCells.size(), isWanted && *version == '5') << version;
        }
    ApplyGlobalOptionChanges(before);
}

TEST_F(Opening, KeepsInOneWindowWhatTheUserWantsToKeep)
{
    const LiveOwner<Notebook> notebook = open(folder.write(
        "a.nb", R"(Notebook[{Cell["a"]}, Magnification->2., Saveable->False, StyleDefinitions->"Notepad.nb",
WindowPersistentStyles->{Magnification, "no option"}])"));
    EXPECT_TRUE(ReadNextFile(*notebook, folder.write("b.nb", R"(Notebook[{Cell["b"]}, Magnification->1.])")));
    EXPECT_NE(WriteNotebookText(*notebook).find("Magnification->2."), std::string::npos);
    EXPECT_FALSE(CellStyleSetsOption(notebook->ownStyle(), StyleOption::Saveable));
    EXPECT_STREQ(notebook->getStyleDefinitions()->text(), "Notepad.nb");
    EXPECT_FALSE(notebook->isModified());
    EXPECT_EQ(notebook->filePath, folder / "b.nb");
}

TEST_F(Opening, RemembersTheLastFiles)
{
    CellStyle* const before = GetGlobalCellStyle();
    CellStyle* const none = SetCellStyleExpr(before, StyleOption::NotebooksMenu, MakeListExpr().get());
    ApplyGlobalOptionChanges(
        SetCellStyleInt(none, StyleOption::NotebooksMenuHistoryLength, 3 * FixCoordsPerPoint));
    AddToRecentFiles("/a/opened by a script.nb");
    EXPECT_EQ(GetMenuListItems(CommandOrOption::OpenFromNotebooksMenuEmpty, nullptr).size(), 1u);
    NoDialogMode = false;
    const std::string four = folder.write("four.nb", "");
    for (std::string const& name :
         {std::string("/a/one.nb"), std::string("/b/two.nb"), std::string("/c/one.nb"),
          std::string("/b/two.nb"), std::string("/b/two.nb"), four, folder / "./four.nb"})
        AddToRecentFiles(name);
    NoDialogMode = true;

    std::string titles;
    const std::vector<MenuListItem> items = GetMenuListItems(CommandOrOption::OpenFromNotebooksMenu, nullptr);
    EXPECT_TRUE(std::ranges::all_of(items, &MenuListItem::isDocument)); // commands keep their letters
    for (MenuListItem const& item : items)
        titles += ToUTF8(item.title.view()) + " ";
    EXPECT_EQ(titles, "four.nb two.nb /c/one.nb ");
    RunCommand(nullptr, items.back().record);
    EXPECT_EQ(GetLastError().text.find("/c/one.nb") == std::string::npos, false);
    ApplyGlobalOptionChanges(before);
}

TEST_F(Opening, MakesACellOfEachPage)
{
    PDFGraphics document(nullptr);
    document.startDocument();
    for (int page = 1; page <= 3; ++page) {
        document.startPage({0, 0, page * 100 * FixCoordsPerPoint, 50 * FixCoordsPerPoint}, page);
        document.endPage(page);
    }
    document.endDocument(3);
    const std::string path = folder.write("pages.pdf", std::string(document.getStreamData()->text()));
    const auto widths = [&] {
        const LiveOwner<Notebook> notebook = open(path);
        std::vector<int> widths;
        for (Cell& cell : notebook->cells) {
            // As it will be read again.
            const LiveOwner<Notebook> saved = test::makeNotebook(WriteCellText(cell));
            const CellScope scope(*saved->cells.first());
            widths.push_back(int(dynamic_cast<PictureContent&>(*scope.native()).getPicture()->size().x));
        }
        return widths;
    };
    EXPECT_EQ(widths(), (std::vector{100, 200, 300}));
    CellStyle* const before = GetGlobalCellStyle();
    const ExprRef settings = ParseStringToExpr(R"({"PDF" -> {"Pages" -> {2, 9, 2}}})");
    ApplyGlobalOptionChanges(
        SetCellStyleExpr(before, StyleOption::ConversionOptionsImportOptions, settings.get()));
    EXPECT_EQ(widths(), (std::vector{200, 300, 200}));
    ApplyGlobalOptionChanges(before);
}

TEST_F(Opening, LosesNoPagesToADamagedOne)
{
    std::string document = "%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n"
                           "2 0 obj <</Type/Pages/Kids[3 0 R 4 0 R 5 0 R]/Count 3>> endobj\n";
    for (char const* const page :
         {"3 0 obj <</MediaBox[0 0 9 9]", "4 0 obj <</MediaBox[0 0 1e30 9]", "5 0 obj <</MediaBox[0 0 9 9]"})
        document += std::string(page) + "/Type/Page/Parent 2 0 R/Resources<<>>>> endobj\n";
    const LiveOwner<Notebook> notebook =
        open(folder.write("damaged.pdf", document + "trailer <</Root 1 0 R>>\n%%EOF\n"));
    EXPECT_EQ(notebook->cells.size(), 2);
    EXPECT_EQ(GetLastError().number, int(TextResource::pictureLeftOut));
}

TEST_F(Opening, TakesPicturesThatADrawingNamesFromItsFolderAlone)
{
    const CountedRef<Bitmap> bitmap = Bitmap::create(32, 16, false);
    const std::string picture(ExportBitmapToData(bitmap.get(), FileFormat::PNG)->text());
    folder.write("outside.png", picture);
    std::filesystem::create_directories(folder / "drawings/with blanks");
    folder.write("drawings/with blanks/a.png", picture);
    std::filesystem::create_symlink(folder / "outside.png", folder / "drawings/link.png");
    const std::string beside = folder / "drawings/with blanks/a.png";
    const std::tuple<std::string, bool, bool> links[] = {{"with%20blanks/a.png", true, true},
                                                         {"#shape", false, true},
                                                         {"../outside.png", false, false},
                                                         {"link.png", false, false},
                                                         {beside, false, false},
                                                         {"file://" + beside, false, false},
                                                         {"https://127.0.0.1/a.png", false, false}};
    for (auto const& [link, isShown, isWhole] : links) {
        const LiveOwner<Notebook> notebook = open(
            folder.write("drawings/a.svg",
                         "<svg xmlns='http://www.w3.org/2000/svg' xmlns:x='http://www.w3.org/1999/xlink' "
                         "width='9' height='9'><image width='9' height='9' x:href='" +
                             link + "'/></svg>"));
        ASSERT_EQ(notebook->cells.size(), 1) << link;
        const std::string text =
            std::regex_replace(WriteCellText(*notebook->cells.first()), std::regex(R"(\\\n)"), "");
        EXPECT_EQ(text.find("/Subtype /Image") != std::string::npos, isShown) << link;
        EXPECT_EQ(GetLastError().number != int(TextResource::linkedPicturesMissing), isWhole) << link;
    }
}

TEST_F(Opening, OpensNothingOnceTheUserHasGivenUp)
{
    ClearErrorDialogState();
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    const std::string endless = folder.write("endless.ps", "%!PS\n{ 1 pop } loop\n");
    const TimeLimitScope patience(std::chrono::milliseconds(300));
    EXPECT_FALSE(ReadForUser(*notebook, endless));
    EXPECT_TRUE(notebook->cells.isEmpty());
    EXPECT_FALSE(IsErrorDialogActive());
}

namespace {

// A grey picture of one row for each width. Below 0 it is a smaller copy of the one before.
std::string scanOf(std::vector<int> const& widths)
{
    std::string file("II*\0", 4);
    const auto add = [&](std::uint32_t number, int size) {
        for (int i = 0; i < size; ++i)
            file += char(number >> 8 * i & 255);
    };
    constexpr std::uint32_t entryCount = 10, firstDirectory = 8;
    add(firstDirectory, 4);
    for (std::size_t i = 0; i < widths.size(); ++i) {
        const auto width = std::uint32_t(std::abs(widths[i]));
        add(entryCount, 2);
        const std::pair<std::uint32_t, std::uint32_t> entries[entryCount] = {{254, widths[i] < 0},
                                                                             {256, width},
                                                                             {257, 1},
                                                                             {258, 8},
                                                                             {259, 1},
                                                                             {262, 1},
                                                                             {273, 0},
                                                                             {277, 1},
                                                                             {278, 1},
                                                                             {279, width}};
        for (auto const& [tag, value] : entries) {
            constexpr std::uint32_t longNumber = 4;
            add(tag, 2);
            add(longNumber, 2);
            add(1, 4);
            add(value, 4);
        }
        add(i + 1 < widths.size() ? std::uint32_t(file.size()) + 4 : 0, 4);
    }
    return file;
}

}

TEST_F(Opening, MakesACellOfEachPageOfScansAndPrograms)
{
    const std::pair<char const*, std::string> files[] = {
        {"scan.tif", scanOf({10, -5, 20, 30})}, {"old.ps", "%!PS\r3 { 0 0 9 9 rectfill showpage } repeat\r"}};
    for (auto const& [name, bytes] : files) {
        const LiveOwner<Notebook> notebook = open(folder.write(name, bytes));
        EXPECT_EQ(notebook->cells.size(), 3) << name;
    }
}

TEST_F(Opening, ShowsPicturesAsTheirProfilesSay)
{
    const auto read = [](QColorSpace const& colors) {
        QImage image(1, 1, QImage::Format_RGB32);
        image.fill(qRgb(100, 200, 100));
        image.setColorSpace(colors);
        QByteArray bytes;
        QBuffer buffer(&bytes);
        buffer.open(QIODevice::WriteOnly);
        image.save(&buffer, "png");
        const ByteArray data(std::string_view(bytes.constData(), std::size_t(bytes.size())));
        return QColor(GetBitmapPixel(ImportBitmapFromData(&data).get(), 0, 0));
    };
    EXPECT_EQ(read(QColorSpace()), QColor(100, 200, 100));
    EXPECT_EQ(read(QColorSpace(QColorSpace::Primaries::SRgb, 2.2F)), QColor(100, 200, 100));
    const QColor ofCamera = read(QColorSpace::DisplayP3);
    EXPECT_LT(ofCamera.red(), 80);
    EXPECT_GT(ofCamera.green(), 200);
}

TEST_F(Opening, MakesCellsOfFilmsSoundsAndPictures)
{
    const CountedRef<Bitmap> frame = Bitmap::create(32, 16, false);
    const CountedRef<Bitmap> frames[] = {frame, frame};
    const std::tuple<char const*, std::string, CellType> files[] = {
        {"a.mov", WriteMovie(frames, 10), CellType::Movie},
        {"a.wav", WaveOfSound(Sound(8000, {{0, 0.5F}})), CellType::PICT},
        {"a.svg", "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'><path d='M0 0L9 9'/></svg>",
         CellType::PDF},
        {"a.bmp", std::string(ExportBitmapToData(frame.get(), FileFormat::WindowsBitmap)->text()),
         CellType::Bitmap}};
    for (auto const& [name, bytes, type] : files) {
        const LiveOwner<Notebook> notebook = open(folder.write(name, bytes));
        ASSERT_EQ(notebook->cells.size(), 1) << name;
        EXPECT_EQ(notebook->cells.first()->type, type) << name;
    }
}

TEST_F(Opening, TellsOnceOfAnotherStyleSheetBesideTheNotebook)
{
    CellStyle* const before = GetGlobalCellStyle();
    ApplyGlobalOptionChanges(SetCellStyleValue(
        before, StyleOption::StyleSheetPath, MakeListExpr(MakeStringExpr((folder / "kept").c_str())).get()));
    const std::string own = R"(Notebook[{Cell[StyleData["Text"], FontSize -> 11]}])";
    folder.write("kept/House.nb", own);
    const std::pair<std::string, bool> cases[] = {
        {own, false},
        {R"(Notebook[{Cell["The house", "Title"]}])", false},
        {R"(Notebook[{Cell[StyleData["Text"], FontSize -> 12]}])", true},
        {R"(Notebook[{Cell[StyleData["Text"], FontSize -> 13]}])", false}};
    for (auto const& [beside, isTold] : cases) {
        folder.write("sent/House.nb", beside);
        ResetMessageCounts();
        ReportError(TextResource::fileNotFound, "a file");
        DesktopWindow* const window = OpenNotebookFile(
            folder.write("sent/a.nb", R"(Notebook[{Cell["a", "Text"]}, StyleDefinitions -> "House.nb"])"));
        EXPECT_EQ(GetLastError().number == int(TextResource::otherStyleSheetBeside), isTold) << beside;
        CloseNotebook(*window->notebook());
    }
    ApplyGlobalOptionChanges(before);
}
