// What is kept of changed notebooks while the program runs, and what the next one makes of it.
#include "Files/Opening/Recovery.h"
#include "Cells/CellOperations.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/Typeset/FieldEditing.h"
#include "Files/FileThread.h"
#include "Files/Opening/Documents.h"
#include "Files/Opening/FileCommands.h"
#include "Files/Opening/RecoveryFiles.h"
#include "Files/SaveNotebook.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/ProgramState.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphicsTools.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/NotebookWindows.h"
#include "Options/Font.h"
#include "Platform/DesktopWindow.h"
#include "Platform/EventTracker.h"
#include "Platform/EventUtilities.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Fixtures.h"
#include "Support/FullDisk.h"
#include "Support/NotebookScript.h"
#include "Support/Patience.h"
#include "Support/PressInCell.h"
#include "Support/SilentDisk.h"

#include <atomic>
#include <cerrno>
#include <filesystem>
#include <fstream>
#include <functional>
#include <future>
#include <gtest/gtest.h>
#include <new>
#include <optional>
#include <sys/file.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

static bool areLocksMissing = false;
static std::atomic<bool> isDiskSilent = false, isMemoryFull = false;

// As on some network drives.
extern "C" int flock(int file, int operation) noexcept
{
    if (!areLocksMissing)
        return int(syscall(SYS_flock, file, operation));
    errno = ENOLCK;
    return -1;
}

// As on a network drive that has gone. Memory ends here for whatever is being written.
extern "C" int fdatasync(int file)
{
    if (isMemoryFull)
        throw std::bad_alloc();
    test::eventually([] { return !isDiskSilent; });
    return int(syscall(SYS_fdatasync, file));
}

namespace {

namespace fs = std::filesystem;

std::vector<fs::path> keptFiles(std::string const& ending = ".kept")
{
    std::vector<fs::path> files;
    std::error_code none;
    for (fs::directory_entry const& file :
         fs::recursive_directory_iterator(GetStartupDirectories().state, none))
        if (file.path().extension() == ending)
            files.push_back(file.path());
    return files;
}

RecoveryAnswer sayYes(std::string const&)
{
    return RecoveryAnswer::Open;
}

std::vector<Notebook*> openNotebooks()
{
    std::vector<Notebook*> notebooks;
    for (DesktopWindow* const window : MatchingWindows(NotebookWindows | HiddenWindowsToo))
        notebooks.push_back(window->notebook());
    return notebooks;
}

class Recovery : public testing::Test
{
protected:
    Recovery() { RemoveRecoveryFiles(); } // of other tests
    ~Recovery() override
    {
        NoDialogMode = areLocksMissing = false;
        AbandonAllNotebooks();
        RemoveRecoveryFiles();
    }

    Notebook& openFile(std::string const& text)
    {
        return *OpenNotebookFile(folder.write("a.nb", text))->notebook();
    }
    static void type(Notebook& notebook, std::u16string const& text)
    {
        SelectContent(notebook, *notebook.cells.first(), 0, 0);
        TypeTextAtSelection(notebook, text);
    }
    // As if the program had been killed now.
    static void die()
    {
        WriteRecoveryFiles();
        const std::vector<fs::path> kept = keptFiles();
        ASSERT_FALSE(kept.empty());
        const fs::path dead = fs::path(GetStartupDirectories().state) / "Recovery" / "dead";
        fs::copy(kept.front().parent_path(), dead);
        fs::remove(dead / "running");
        AbandonAllNotebooks();
    }
    static Notebook* recovered()
    {
        EXPECT_TRUE(OfferRecovery(sayYes));
        const std::vector<Notebook*> notebooks = openNotebooks();
        EXPECT_EQ(notebooks.size(), 1u);
        return notebooks.empty() ? nullptr : notebooks.front();
    }

    test::TemporaryDirectory const folder;
};

}

TEST_F(Recovery, OffersWhatADeadProgramHasLeft)
{
    Notebook& notebook = openFile(R"(Notebook[{Cell["one", "Text"]}])");
    WriteRecoveryFiles();
    EXPECT_TRUE(keptFiles().empty()) << "nothing has changed";
    type(notebook, u"kept ");
    WriteRecoveryFiles();
    EXPECT_EQ(keptFiles().size(), 1u);
    EXPECT_FALSE(OfferRecovery(sayYes)) << "this program still runs";
    die();
    EXPECT_FALSE(OfferRecovery([](std::string const& names) {
        EXPECT_EQ(names, "a.nb");
        return RecoveryAnswer::Later;
    }));
    // Who has opened the file again meanwhile gets the newer text in its place.
    openFile(R"(Notebook[{Cell["one", "Text"]}])");
    Notebook* const again = recovered();
    ASSERT_TRUE(again);
    EXPECT_EQ(TextOfCell(*again->cells.first()), u"kept one");
    EXPECT_TRUE(again->isModified());
    EXPECT_EQ(again->origin->file, folder / "a.nb");
    EXPECT_EQ(keptFiles().size(), 1u) << "it is kept on, until it is saved";
    EXPECT_TRUE(SaveNotebook(*again));
    WriteRecoveryFiles();
    EXPECT_TRUE(keptFiles().empty());
    EXPECT_NE(test::readFile(folder / "a.nb").find("kept one"), std::string::npos);
}

TEST_F(Recovery, KeepsWhatWasChosenWithControls)
{
    Notebook& notebook = openFile("Notebook[{Cell[BoxData[DynamicModuleBox[{on$$ = False}, "
                                  "CheckboxBox[Dynamic[on$$]]]], \"Output\"]}]");
    test::runNotebookSteps(notebook, "Down Home Tab \" \"");
    EXPECT_TRUE(notebook.isModified());
    die();
    Notebook* const again = recovered();
    ASSERT_TRUE(again && SaveNotebook(*again));
    EXPECT_NE(test::readFile(folder / "a.nb").find("on$$ = True"), std::string::npos);
}

// Nobody has finished it yet.
TEST_F(Recovery, KeepsALineThatIsBeingDrawn)
{
    Notebook& notebook = openFile("Notebook[{Cell[BoxData[GraphicsBox[{}, ImageSize -> {200, 100}, "
                                  "PlotRange -> {{0, 200}, {0, 100}}]], \"Input\"]}]");
    SetGraphicsTool(Tools2D, GraphicsTool::DrawPolyline, false);
    test::runNotebookSteps(notebook, "@1:150,40");
    EXPECT_FALSE(notebook.isModified());
    test::pressInCell(*WindowOf(notebook), *notebook.cells.first());
    die();
    EventTrackerList::shared().trackMouseDown(nullptr, nullptr, TrackerPhase::Before); // its window has gone
    Notebook* const again = recovered();
    ASSERT_TRUE(again && SaveNotebook(*again));
    EXPECT_NE(test::readFile(folder / "a.nb").find("LineBox[{{84., 68.}, {6., "), std::string::npos)
        << test::readFile(folder / "a.nb");
}

// In a formula, and in one that stands in a text.
TEST_F(Recovery, KeepsWhatIsBeingTypedInAField)
{
    const std::string form = "BoxData[DynamicModuleBox[{boat$$ = \"\"}, RowBox[{InputFieldBox[1], "
                             "InputFieldBox[Dynamic[boat$$], String]}]]]";
    const std::pair<std::string, std::string> cases[] = {
        {form, "Home Tab Tab"}, {"TextData[{\"Boat: \", Cell[" + form + "]}]", "Home Right*8 Tab"}};
    for (auto const& [content, way] : cases) {
        Notebook& notebook =
            openFile("Notebook[{Cell[\"one\", \"Text\"], Cell[" + content + ", \"Output\"]}]");
        test::runNotebookSteps(notebook, "Down*3 " + way + " \"Argo α\"");
        die();
        Notebook* const again = recovered();
        ASSERT_TRUE(again);
        test::runNotebookSteps(*again, "\" II\" Return");
        EXPECT_TRUE(SaveNotebook(*again));
        EXPECT_NE(test::readFile(folder / "a.nb").find("boat$$ = \"Argo \\[Alpha] II\""), std::string::npos)
            << test::readFile(folder / "a.nb");
        AbandonAllNotebooks();
    }
}

// Another session's form may show other fields.
TEST_F(Recovery, TypesIntoNoOtherField)
{
    const auto form = [](std::string const& fields) {
        return "Notebook[{Cell[BoxData[DynamicModuleBox[{boat$$ = \"\", home$$ = \"\"}, RowBox[{" + fields +
               "}]]], \"Output\"]}]";
    };
    const std::string boat = "InputFieldBox[Dynamic[boat$$], String]",
                      home = "InputFieldBox[Dynamic[home$$], String]";
    Notebook& notebook = openFile(form(home + ", " + boat));
    test::runNotebookSteps(notebook, "Down Home Tab Tab \"Argo\"");
    const FieldDraft draft = DraftInField(notebook);
    EXPECT_EQ(draft.boxes, "\"Argo\"");
    const std::pair<std::string, bool> others[] = {
        {home, false}, {home + ", " + home, false}, {boat + ", " + home, true}, {boat + ", " + boat, false}};
    for (auto const& [fields, isThere] : others) {
        AbandonAllNotebooks();
        Notebook& other = openFile(form(fields));
        test::runNotebookSteps(other, "Down");
        EXPECT_EQ(TypeDraft({other.cells.first(), draft.field, draft.boxes}), isThere) << fields;
    }
}

// Also those that are opened later, as long as nobody has saved it.
TEST_F(Recovery, GivesOthersTheStylesOfAnEditedSheet)
{
    const std::string user =
        folder.write("user.nb", R"(Notebook[{Cell["one", "Text"]}, StyleDefinitions -> "a.nb"])");
    const auto fontSize = [&] {
        const LiveRef<Notebook> notebook = OpenNotebookFile(user)->notebook();
        return GetFontSize(notebook->cells.first()->style()->font) / FixCoordsPerPoint;
    };
    for (const bool isInUse : {false, true}) {
        Notebook& sheet = openFile(R"(Notebook[{Cell[StyleData["Text"], FontSize -> 20]}])");
        SelectBracket(sheet, *sheet.cells.first());
        test::runNotebookSteps(sheet, "!FontSize:30");
        die();
        if (isInUse) {
            EXPECT_EQ(fontSize(), 20);
        }
        EXPECT_TRUE(OfferRecovery(sayYes));
        EXPECT_EQ(fontSize(), 30) << isInUse;
        AbandonAllNotebooks();
        EXPECT_EQ(fontSize(), 20);
        AbandonAllNotebooks();
    }
}

TEST_F(Recovery, OpensWhatADamagedDiskHasLeft)
{
    const auto damage = [](std::function<void(std::string&)> const& change) {
        for (fs::path const& kept : keptFiles())
            if (kept.parent_path().filename() == "dead") {
                std::string text = test::readFile(kept);
                change(text);
                std::ofstream(kept, std::ios::binary) << text;
            }
    };
    const std::function<void(std::string&)> damages[] = {
        [](std::string& text) { text.resize(text.find("three")); },
        [](std::string& text) {
            text.replace(text.find("\"two"), 12, 12, '\0');
        }, // a block that was not written
    };
    for (std::function<void(std::string&)> const& change : damages) {
        AbandonAllNotebooks();
        type(openFile(R"(Notebook[{Cell["one", "Text"], Cell["two", "Text"], Cell["three", "Text"]}])"),
             u"kept ");
        die();
        damage(change);
        Notebook* const again = recovered();
        ASSERT_TRUE(again);
        EXPECT_EQ(GetLastError().number, int(TextResource::notebookCutOff));
        EXPECT_GE(again->cells.size(), 2);
        EXPECT_EQ(TextOfCell(*again->cells.first()), u"kept one");
        EXPECT_TRUE(again->needsNewName) << "the file may hold the rest";
    }
    die();
    damage([](std::string& text) { text.resize(text.find("a.nb")); });
    EXPECT_FALSE(OfferRecovery(sayYes));
    EXPECT_EQ(GetLastError().number, int(TextResource::keptNotebookDamaged));
    fs::remove_all(fs::path(GetStartupDirectories().state) / "Recovery" / "dead");
}

TEST_F(Recovery, OffersWhatAProgramLeavesThatTakesAWhileToEnd)
{
    type(openFile(R"(Notebook[{Cell["one", "Text"]}])"), u"kept ");
    die();
    const fs::path lock = fs::path(GetStartupDirectories().state) / "Recovery" / "dead" / "running";
    const int dying = open(lock.c_str(), O_RDWR | O_CREAT, 0600);
    ASSERT_EQ(flock(dying, LOCK_EX | LOCK_NB), 0);
    EXPECT_FALSE(OfferRecovery(sayYes));
    EXPECT_FALSE(IsRecoveryDue());
    close(dying);
    type(openFile(R"(Notebook[{Cell["two", "Text"]}])"), u"more ");
    EXPECT_FALSE(IsRecoveryDue()) << "somebody writes";
    AbandonAllNotebooks();
    {
        const test::SilentDisk silent;
        EXPECT_FALSE(IsRecoveryDue()) << "nobody waits for a disk";
    }
    EXPECT_TRUE(test::eventually(IsRecoveryDue));
    EXPECT_TRUE(recovered());
    EXPECT_FALSE(IsRecoveryDue()) << "they are asked after once";
}

TEST_F(Recovery, KeepsNotebooksWhereNoFileCanBeLocked)
{
    areLocksMissing = true;
    type(openFile(R"(Notebook[{Cell["one", "Text"]}])"), u"kept ");
    WriteRecoveryFiles();
    EXPECT_FALSE(OfferRecovery(sayYes)) << "this program still runs";
    EXPECT_EQ(keptFiles().size(), 1u);
    die();
    EXPECT_FALSE(OfferRecovery([](std::string const&) {
        EXPECT_FALSE(OfferRecovery(sayYes)) << "somebody is asked already";
        return RecoveryAnswer::Later;
    }));
    Notebook* const again = recovered();
    ASSERT_TRUE(again);
    EXPECT_EQ(TextOfCell(*again->cells.first()), u"kept one");
}

TEST_F(Recovery, GoesOnWhereItsFolderIsTakenAway)
{
    Notebook& notebook = openFile(R"(Notebook[{Cell["one", "Text"]}])");
    type(notebook, u"kept ");
    WriteRecoveryFiles();
    ASSERT_EQ(keptFiles().size(), 1u);
    fs::remove_all(keptFiles().front().parent_path());
    type(notebook, u"and ");
    WriteRecoveryFiles();
    ASSERT_EQ(keptFiles().size(), 1u);
    die();
    Notebook* const again = recovered();
    ASSERT_TRUE(again);
    EXPECT_EQ(TextOfCell(*again->cells.first()), u"and kept one");
}

TEST_F(Recovery, AsksAsBeforeWhenTheFileHasChanged)
{
    for (const bool isChanged : {false, true}) {
        type(openFile(R"(Notebook[{Cell["one", "Text"]}])"), u"mine ");
        if (isChanged)
            folder.write("a.nb", R"(Notebook[{Cell["a colleague's", "Text"]}])");
        type(*openNotebooks().front(), u"later "); // what is kept is newer than the file
        die();
        Notebook* const again = recovered();
        ASSERT_TRUE(again);
        NoDialogMode = true; // nobody agrees to replace anything
        EXPECT_EQ(SaveNotebook(*again), !isChanged);
        EXPECT_EQ(test::readFile(folder / "a.nb").find("later") == std::string::npos, isChanged);
        NoDialogMode = false;
        AbandonAllNotebooks();
    }
}

TEST_F(Recovery, KeepsWhatIsLeftWhenTheDiskIsFull)
{
    Notebook& notebook = openFile(R"(Notebook[{Cell["one", "Text"]}])");
    type(notebook, u"kept ");
    die();
    {
        const test::FullDisk full(10);
        ASSERT_TRUE(recovered());
        EXPECT_EQ(keptFiles().size(), 1u) << "there is no other copy";
    }
    // Nobody types, and there is room again.
    WriteRecoveryFiles();
    EXPECT_EQ(keptFiles().size(), 2u);
    EXPECT_TRUE(SaveNotebook(*openNotebooks().front()));
    WriteRecoveryFiles();
    EXPECT_TRUE(keptFiles().empty());
    EXPECT_FALSE(OfferRecovery(sayYes));
}

TEST_F(Recovery, GoesOnWhereMemoryEndsMeanwhile)
{
    type(openFile(R"(Notebook[{Cell["one", "Text"]}])"), u"kept ");
    isMemoryFull = true;
    WriteRecoveryFiles();
    isMemoryFull = false;
    EXPECT_TRUE(keptFiles().empty());
    WriteRecoveryFiles();
    EXPECT_EQ(keptFiles().size(), 1u);
}

TEST_F(Recovery, OpensWithoutTheDiskWhoseFileItWas)
{
    type(openFile(R"(Notebook[{Cell["one", "Text"]}])"), u"kept ");
    die();
    std::optional<test::SilentDisk> silent;
    EXPECT_TRUE(OfferRecovery([&](std::string const&) {
        silent.emplace();
        return RecoveryAnswer::Open;
    }));
    silent.reset();
    ASSERT_EQ(openNotebooks().size(), 1u);
    Notebook const& again = *openNotebooks().front();
    EXPECT_EQ(TextOfCell(*again.cells.first()), u"kept one");
    EXPECT_EQ(again.origin->kind, ContentOrigin::Others) << "nobody can tell whether it is trusted";
    fs::remove_all(fs::path(GetStartupDirectories().state) / "Recovery" / "dead");
}

TEST_F(Recovery, KnowsWhatASilentDiskHasNotKept)
{
    RecoveryFiles files(folder.path(), std::chrono::milliseconds(10));
    const auto write = [&](std::string const& text) { files.write(1, {}, {}, {text, {}}); };
    write("one");
    EXPECT_TRUE(files.finish(test::Patience.count()));
    EXPECT_EQ(files.errorOf(1), 0);
    isDiskSilent = true;
    write("two");
    EXPECT_TRUE(test::eventually([&] { return files.errorOf(1) == ETIMEDOUT; }));
    isDiskSilent = false;
    EXPECT_TRUE(files.finish(test::Patience.count()));
    EXPECT_EQ(files.errorOf(1), 0);
}

TEST_F(Recovery, KeepsWhatWasTypedBeforeAFileCallThatLasts)
{
    type(openFile(R"(Notebook[{Cell["one", "Text"]}])"), u"kept ");
    const auto waitForCopy = [] { return test::eventually([] { return !keptFiles().empty(); }); };
    EXPECT_EQ(CallOnFileThread(TextResource::writingFileProgress, waitForCopy), true);
}

// The disk answers, but takes its time.
TEST_F(Recovery, LeavesASlowSaveAloneForWhoeverTypesOn)
{
    Notebook& notebook = openFile(R"(Notebook[{Cell["one", "Text"]}])");
    const auto isInFile = [this](std::string const& text) {
        return test::readFile(folder / "a.nb").find(text) != std::string::npos;
    };
    NoDialogMode = true; // nobody agrees to replace anything
    for (const bool isWaitedFor : {false, true}) {
        type(notebook, u"saved ");
        isDiskSilent = true;
        DesktopEvent press = KeyPress("a");
        press.window = notebook.window();
        press.post();
        EXPECT_FALSE(SaveNotebook(notebook));
        DiscardQueuedKeys();
        type(notebook, isWaitedFor ? u"and " : u"later ");
        EXPECT_TRUE(notebook.isModified());
        std::thread disk([=] {
            std::this_thread::sleep_for(std::chrono::milliseconds(isWaitedFor ? 300 : 0));
            isDiskSilent = false;
        });
        EXPECT_TRUE(isWaitedFor || test::eventually([&] { return isInFile("\"saved one"); }));
        EXPECT_TRUE(SaveNotebook(notebook));
        disk.join();
    }
    EXPECT_TRUE(isInFile("and saved later saved one"));
}

// Photographs were put in, and the notebook is saved at once.
TEST_F(Recovery, WaitsForNoPictureWhenAFileCallLasts)
{
    Notebook& notebook = openFile(R"(Notebook[{Cell["one", "Text"]}])");
    std::promise<std::shared_ptr<std::string const>> compressed;
    CellOwner cell = NewPictureCell(CellType::Bitmap, notebook);
    cell->content =
        std::make_unique<PictureContent>(*cell, "CompressedBitmap", compressed.get_future().share());
    notebook.cells.insertBehind(std::move(cell));
    type(notebook, u"kept ");
    std::atomic<bool> hasReturned = false;
    std::thread late([&] {
        test::eventually([&] { return hasReturned.load(); });
        compressed.set_value(std::make_shared<std::string const>("1:"));
    });
    StartWritingRecoveryFiles();
    EXPECT_TRUE(FindUnwrittenPicture(notebook));
    hasReturned = true;
    late.join();
    WriteRecoveryFiles();
    EXPECT_EQ(keptFiles().size(), 1u);
}

TEST_F(Recovery, LeavesProgramsWhatTheyAre)
{
    // A new one, one with a file, and one whose file has gone.
    for (const int kind : {0, 1, 2}) {
        const std::string path = folder.write("b.q", "(* old *)\n\nf[x_] := x\n");
        Notebook& program = *(kind == 0 ? NewPackage() : OpenNotebookFile(path))->notebook();
        SelectNotebookStart(program);
        TypeTextAtSelection(program, u"g[y_] := y");
        die();
        if (kind == 2)
            fs::remove(path);
        Notebook* const again = recovered();
        ASSERT_TRUE(again);
        EXPECT_TRUE(SaveNotebookToPath(*again, path));
        const std::string text = test::readFile(path);
        EXPECT_EQ(text.find("Notebook["), text.npos) << text;
        EXPECT_NE(text.find("g[y_] := y"), text.npos) << text;
        EXPECT_EQ(text.find("f[x_] := x") != text.npos, kind != 0) << text;
        AbandonAllNotebooks();
    }
}

TEST_F(Recovery, WritesOnlyWhatHasChanged)
{
    std::string text = "Notebook[{\n";
    for (int i = 0; i < 300; ++i)
        text += "Cell[\"" + std::string(1000, char('a' + i % 26)) + std::to_string(i) + "\", \"Text\"],\n\n";
    Notebook& notebook = openFile(text + "Cell[\"last\", \"Text\"]\n}]");
    notebook.needsNewName = true; // as for a page of the web
    type(notebook, u"first ");
    WriteRecoveryFiles();
    ASSERT_EQ(keptFiles().size(), 1u);
    EXPECT_LT(fs::file_size(keptFiles().front()), 5000u);
    ASSERT_EQ(keptFiles(".text").size(), 1u);
    type(notebook, u"again ");
    const std::u16string first = TextOfCell(*notebook.cells.first());
    die();
    Notebook* const again = recovered();
    ASSERT_TRUE(again);
    EXPECT_EQ(again->cells.size(), 301);
    EXPECT_EQ(TextOfCell(*again->cells.first()), first);
    EXPECT_EQ(TextOfCell(*again->cells.last()), u"last");
    EXPECT_TRUE(again->needsNewName);
    EXPECT_FALSE(keptFiles(".text").empty());
}
