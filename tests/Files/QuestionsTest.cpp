// What people are asked about their files, with each answer.
#include "Expressions/MakeExpr.h"
#include "Files/FileThread.h"
#include "Files/Opening/ChangedFiles.h"
#include "Files/Opening/Documents.h"
#include "Files/Opening/FileCommands.h"
#include "Files/Opening/StyleSheetMenu.h"
#include "Files/SaveNotebook.h"
#include "Files/Version2/ConvertVersion2.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/ProgramState.h"
#include "Foundation/System/MainLoop.h"
#include "Foundation/System/Threads.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Platform/Dialogs/UnattendedCall.h"
#include "Platform/EventUtilities.h"
#include "Platform/UserInterrupt.h"
#include "Resources/FileNameTokens.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Fixtures.h"
#include "Support/NotebookScript.h"
#include "Support/Patience.h"
#include "Support/SilentDisk.h"

#include <filesystem>
#include <functional>
#include <future>
#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QVariant>
#include <thread>

namespace {

// Clicks the button once the question is there, and somebody has thought about it.
void answerWith(
    AlertButton answer, std::function<void()> const& meanwhile = [] {})
{
    GetMainLoop()->call([=] {
        auto* const question = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
        if (!question)
            return answerWith(answer, meanwhile);
        meanwhile();
        for (QAbstractButton* const button : question->buttons())
            if (button->property("answer").toInt() == int(answer))
                return button->click();
        ADD_FAILURE() << "no such answer to " << question->text().toStdString();
        question->close();
    });
}

// Chooses a form in the open dialog, and confirms the name that stands there then, or another one.
void saveInForm(QString const& form, QString const& name = {})
{
    GetMainLoop()->call([=] {
        auto* const dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        if (!dialog)
            return saveInForm(form, name);
        auto* const forms = dialog->findChild<QComboBox*>("fileTypeCombo");
        forms->setCurrentIndex(forms->findText(form, Qt::MatchStartsWith));
        Q_EMIT forms->activated(forms->currentIndex());
        Q_EMIT forms->textActivated(forms->currentText());
        if (!name.isEmpty())
            dialog->findChild<QLineEdit*>("fileNameEdit")->setText(name);
        QMetaObject::invokeMethod(dialog, "accept");
    });
}

// As its window does when it comes to the front.
void lookAtFile(Notebook& notebook)
{
    FollowFileOfNotebook(notebook);
    EXPECT_TRUE(test::eventually([] { return RunningThread::count() == 0; }));
    QCoreApplication::processEvents();
}

CountedRef<DesktopWindow> windowWithKeyWaiting(std::string_view key)
{
    auto window = CountedRef<DesktopWindow>::make(WindowClass::Document, StandardWindowAttributes,
                                                  Rect{0, 0, 3200, 1600});
    window->setVisible(true);
    DesktopEvent press = KeyPress(key);
    press.window = window.get();
    press.post();
    return window;
}

class Questions : public testing::Test
{
protected:
    void SetUp() override
    {
        notebook = test::makeNotebook(R"(Cell["one", "Text"])");
        EXPECT_TRUE(SaveNotebookToPath(*notebook, path));
        test::runNotebookSteps(*notebook, "Right \"more\"");
        saved = test::readFile(path);
        NoDialogMode = false;
    }
    void TearDown() override { NoDialogMode = true; }

    test::TemporaryDirectory folder;
    std::string const path = folder / "a.nb";
    std::string saved;
    LiveOwner<Notebook> notebook;
};

}

TEST_F(Questions, ChangesAreKeptGivenUpOrSaved)
{
    constexpr struct
    {
        AlertButton answer;
        bool mayClose, isSaved;
    } cases[] = {
        {AlertButton::Cancel, false, false},
        {AlertButton::DiscardChanges, true, false},
        {AlertButton::Save, true, true},
    };
    for (auto const& [answer, mayClose, isSaved] : cases) {
        answerWith(answer);
        EXPECT_EQ(AskIfSaveChanges(*notebook), mayClose) << int(answer);
        EXPECT_EQ(test::readFile(path) != saved, isSaved) << int(answer);
        EXPECT_EQ(notebook->isModified(), !isSaved) << int(answer);
    }
    EXPECT_TRUE(AskIfSaveChanges(*notebook)); // nothing to ask
}

// The window is the only place that holds it then, though nothing was changed there.
TEST_F(Questions, WhatTheFileHoldsNoMoreIsNotClosedWithoutAWord)
{
    ASSERT_TRUE(SaveNotebook(*notebook));
    const std::string text = test::readFile(path);
    const auto age = [this](int hours) {
        std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() -
                                                   std::chrono::hours(hours));
    };
    const std::function<void()> changes[] = {
        [&] { std::filesystem::remove(path); },
        [&] { folder.write("a.nb", saved), age(20); },
        [&] { folder.write("a.nb", saved), age(0); },
        [&] { folder.write("a.nb", text.substr(0, text.size() / 2)); },
    };
    for (std::function<void()> const& change : changes) {
        change();
        answerWith(AlertButton::No); // there are no changes to discard
        EXPECT_TRUE(AskIfSaveChanges(*notebook)) << &change - changes;
        answerWith(AlertButton::Cancel);
        EXPECT_FALSE(AskIfSaveChanges(*notebook)) << &change - changes;
        EXPECT_TRUE(notebook->isModified());
        folder.write("a.nb", text);
        lookAtFile(*notebook);
        EXPECT_FALSE(notebook->isModified()) << &change - changes << ": it holds the same again";
        EXPECT_TRUE(AskIfSaveChanges(*notebook));
    }
    std::filesystem::remove(path);
    std::filesystem::create_symlink(path, path); // an error, as of a network that has gone
    EXPECT_TRUE(AskIfSaveChanges(*notebook)) << "nobody knows";
    std::filesystem::remove(path);
    const test::SilentDisk silent;
    EXPECT_TRUE(AskIfSaveChanges(*notebook)) << "nobody knows";
}

// In a shared folder that would be a question for each window.
TEST_F(Questions, WhoHasOnlyReadIsNotAskedAboutWhatOthersWrite)
{
    const auto write = [this](std::string const& text) {
        return folder.write("b.nb", "Notebook[{Cell[\"" + text + "\", \"Text\"]}]");
    };
    Notebook& read = *OpenNotebookFile(write("one"))->notebook();
    write("another version");
    EXPECT_TRUE(AskIfSaveChanges(read));
    EXPECT_FALSE(read.isModified());

    // Nor who sees that others have gone on from his own work.
    lookAtFile(read);
    test::runNotebookSteps(read, "\"mine\"");
    EXPECT_TRUE(SaveNotebook(read));
    write("with mine");
    lookAtFile(read);
    write("a third one");
    EXPECT_TRUE(AskIfSaveChanges(read));
    AbandonAllNotebooks();
}

// Whoever takes quitting back finds everything as it was.
TEST_F(Questions, BeforeTheProgramEndsLeaveAllOpen)
{
    const std::string saving = folder.write("saving.nb", "Notebook[{}, ClosingAutoSave -> True]");
    Notebook* const open[] = {NewNotebook()->notebook(), NewNotebook()->notebook(),
                              OpenNotebookFile(saving)->notebook()};
    for (Notebook* const each : open)
        test::runNotebookSteps(*each, "\"typed\"");
    const auto isSaved = [&] { return test::readFile(saving).find("typed") != std::string::npos; };
    answerWith(AlertButton::Cancel);
    EXPECT_FALSE(SettleAllChanges());
    EXPECT_FALSE(isSaved());
    answerWith(AlertButton::DiscardChanges);
    EXPECT_TRUE(SettleAllChanges());
    EXPECT_TRUE(isSaved());
    answerWith(AlertButton::ReviewChanges);
    answerWith(AlertButton::Cancel);
    EXPECT_FALSE(SettleAllChanges());
    for (Notebook* const each : open)
        EXPECT_TRUE(each->window() && each->window()->isVisible());
}

TEST_F(Questions, WhatOthersWroteIsReplacedOnlyAfterAYes)
{
    folder.write("a.nb", "other");
    answerWith(AlertButton::No);
    EXPECT_FALSE(SaveNotebook(*notebook));
    EXPECT_EQ(test::readFile(path), "other");
    answerWith(AlertButton::Yes);
    EXPECT_TRUE(SaveNotebook(*notebook));
    EXPECT_NE(test::readFile(path).find("more"), std::string::npos);
}

TEST_F(Questions, ScriptsHearInPlaceOfTheUser)
{
    folder.write("a.nb", "other");
    const UnattendedCall call;
    EXPECT_FALSE(SaveNotebook(*notebook));
    EXPECT_NE(call.question(), "");
    EXPECT_EQ(test::readFile(path), "other");
}

TEST_F(Questions, AYesIsNoneToWhatOthersWriteMeanwhile)
{
    const auto writeAnother = [this] { folder.write("a.nb", "another"); };
    for (const bool isMissing : {true, false}) {
        if (isMissing)
            std::filesystem::remove(path);
        else
            folder.write("a.nb", "other");
        answerWith(isMissing ? AlertButton::YesByDefault : AlertButton::Yes, [=] {
            writeAnother();
            answerWith(AlertButton::No);
        });
        EXPECT_FALSE(SaveNotebook(*notebook));
        EXPECT_EQ(test::readFile(path), "another");
    }
}

// Each takes over the other. A new version of the sheet below comes as that of the sheet itself does.
TEST_F(Questions, StyleSheetsComeWithThoseBelowThem)
{
    constexpr StyleOption path = StyleOption::StyleSheetPath;
    CellStyle* const before = GetGlobalCellStyle();
    ApplyGlobalOptionChanges(
        SetCellStyleValue(before, path, MakeListExpr(MakeStringExpr((folder / "kept").c_str())).get()));
    const std::string house =
        folder.write("sent/House.nb", R"(Notebook[{Cell[StyleData[StyleDefinitions -> "Base.nb"]]}])");
    const auto sendBase = [this](std::string const& size) {
        folder.write("sent/Base.nb", R"(Notebook[{Cell[StyleData[StyleDefinitions -> "House.nb"]],
            Cell[StyleData["Section"], FontSize -> )" +
                                         size + "]}]");
    };
    const auto hasBase = [this](std::string const& size) {
        return test::readFile(folder / "kept/Base.nb").find("FontSize -> " + size) != std::string::npos;
    };
    sendBase("41");
    EXPECT_EQ(KeepStyleSheet(house, nullptr), "House.nb");
    EXPECT_NE(test::readFile(folder / "kept/House.nb").find("StyleDefinitions -> \"Base.nb\""),
              std::string::npos);
    EXPECT_TRUE(hasBase("41"));
    sendBase("42");
    for (const AlertButton answer : {AlertButton::Cancel, AlertButton::No, AlertButton::Yes}) {
        answerWith(answer);
        EXPECT_EQ(KeepStyleSheet(house, nullptr), answer == AlertButton::Cancel ? "" : "House.nb");
        EXPECT_TRUE(hasBase(answer == AlertButton::Yes ? "42" : "41"));
    }
    ApplyGlobalOptionChanges(before);
}

TEST_F(Questions, CodeOfOldNotebooksGetsAFileOnlyAfterAYes)
{
    const std::string old = folder.write("old.qa", "(*^\n:[font = code]\nf = 1\n^*)");
    for (const AlertButton answer : {AlertButton::No, AlertButton::Yes}) {
        answerWith(answer);
        EXPECT_EQ(ConvertVersion2Notebook(old, {}, {}), folder / "old.nb");
        EXPECT_EQ(test::readFile(folder / "old.q").ends_with("f = 1\n"), answer != AlertButton::No);
    }
}

// Who opens an old notebook again has worked on what was made of it.
TEST_F(Questions, OldNotebooksAreReadAgainIntoAFileOfAnotherName)
{
    const std::string old = folder.write("old.qa", "(*^\n:[font = text]\nold\n^*)");
    const std::string worked = folder.write("old.nb", "Notebook[{Cell[\"work\", \"Text\"]}]");
    saveInForm("Notebook"); // with the name that is proposed
    EXPECT_EQ(ConvertVersion2Notebook(old, {}, OldNotebookSettings::ofUser()), folder / "old-converted.nb");
    EXPECT_NE(test::readFile(worked).find("work"), std::string::npos);
}

TEST_F(Questions, TheNameFollowsTheFormInWhichANotebookIsSaved)
{
    saveInForm("Text");
    EXPECT_FALSE(SaveNotebookAs(*notebook)); // still has changes that only it holds
    EXPECT_EQ(test::readFile(folder / "a.txt"), "moreone");
    EXPECT_TRUE(notebook->isModified());
    EXPECT_EQ(notebook->filePath, path);
    saveInForm("Notebook", "b");
    EXPECT_TRUE(SaveNotebookAs(*notebook));
    EXPECT_FALSE(notebook->isModified());
    EXPECT_NE(test::readFile(folder / "b.nb").find("more"), std::string::npos);
    saveInForm("Notebook", "Dr. Smith notes"); // what stands behind that dot is no ending
    EXPECT_TRUE(SaveNotebookAs(*notebook));
    EXPECT_NE(test::readFile(folder / "Dr. Smith notes.nb").find("more"), std::string::npos);
    notebook->needsNewName = true; // as after a crash, when somebody has changed the file
    saveInForm("Text");
    EXPECT_FALSE(SaveNotebook(*notebook));
    EXPECT_EQ(test::readFile(folder / "Dr. Smith notes.txt"), "moreone");
}

TEST_F(Questions, PalettesAreSavedWhereTheirMenuFindsThem)
{
    const LiveOwner<Notebook> palette = test::makeNotebook(R"(Cell[BoxData[ButtonBox["x"]], "Input"])");
    palette->setOwnStyle(SetCellStyleBool(palette->ownStyle(), StyleOption::WindowClickSelect, false));
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*palette);
    saveInForm("Notebook", "Mine");
    EXPECT_TRUE(SaveNotebookAs(*palette));
    EXPECT_EQ(palette->filePath, ExpandDirectoryToken("~~userbase/SystemFiles/FrontEnd/Palettes/Mine.nb"));
}

TEST_F(Questions, NobodyIsAskedForThePublishedNotebooksBesideOneAnother)
{
    const std::string beside = folder.write("web/chapter.nbl", "Notebook[{}]");
    notebook->filePath = folder.write("web/contents.nbl", "Notebook[{}]");
    EXPECT_EQ(FindFileByName(notebook.get(), "../book/chapter.nb"), "");
    notebook->fileKind = Notebook::FileKind::ViewerNotebook;
    EXPECT_EQ(FindFileByName(notebook.get(), "../book/chapter.nb"), beside);
    const std::string there = folder.write("book/chapter.nb", "Notebook[{}]");
    EXPECT_TRUE(std::filesystem::equivalent(FindFileByName(notebook.get(), "../book/chapter.nb"), there));
}

TEST_F(Questions, FilesOutOfReachAreAwaitedWhereTheUserCanGiveUp)
{
    const std::string name = folder / "on the network.nb";
    EXPECT_EQ(FindFileByName(nullptr, name), "");
    notebook->filePath = path;
    const test::SilentDisk silent;
    EXPECT_EQ(FindFileByName(nullptr, name), name);
    EXPECT_EQ(FindFileByName(notebook.get(), "on the network.nb"), name);
}

TEST_F(Questions, WhoTypesOnGetsHisKeysBackFromASaveThatStalls)
{
    const auto window = windowWithKeyWaiting("a");
    std::promise<void> disk;
    const auto write = [answer = disk.get_future().share()] { return answer.wait(), true; };
    const test::SilentDisk silent;
    EXPECT_EQ(CallOnFileThread(TextResource::writingFileProgress, write, path), std::nullopt);
    EXPECT_TRUE(FindQueuedEvent([](DesktopEvent const& event) { return event.kind == EventKind::KeyDown; }));
    EXPECT_EQ(GetLastError().number, int(TextResource::saveFailed));
    DiscardQueuedKeys();
    disk.set_value();
}

TEST_F(Questions, AKeyForTheCalculationStopsNoSave)
{
    const auto window = windowWithKeyWaiting("Command-.");
    const auto write = [] { return std::this_thread::sleep_for(std::chrono::milliseconds(300)), true; };
    EXPECT_EQ(CallOnFileThread(TextResource::writingFileProgress, write, path), true);
    EXPECT_TRUE(IsInterruptPending());
    DiscardQueuedKeys();
}

TEST_F(Questions, CallsThatNeverReturnCanBeGivenUp)
{
    std::promise<void> disk;
    const auto stalledCall = [answer = disk.get_future().share()] {
        return answer.wait_for(test::Patience) == std::future_status::ready;
    };
    const auto window = windowWithKeyWaiting("Command-.");
    const int interrupts = UserInterruptCount();
    EXPECT_EQ(CallOnFileThread(TextResource::writingFileProgress, stalledCall), std::nullopt);
    EXPECT_NE(UserInterruptCount(), interrupts) << "or his own choice is told to him as a failure";
    DiscardQueuedKeys();
    disk.set_value();
    EXPECT_TRUE(CallOnFileThread(TextResource::writingFileProgress, stalledCall));
}
