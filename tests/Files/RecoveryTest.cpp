// What is kept of changed notebooks while the program runs, and what the next one makes of it.
#include "Files/Opening/Recovery.h"
#include "Cells/CellOperations.h"
#include "Files/Opening/Documents.h"
#include "Files/Opening/FileCommands.h"
#include "Foundation/ShellState.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/NoteCommands.h"
#include "Platform/MacWindow.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Fixtures.h"
#include "Support/NotebookScript.h"

#include <chrono>
#include <filesystem>
#include <gtest/gtest.h>
#include <thread>

namespace {

namespace fs = std::filesystem;

// Threads write them.
std::vector<fs::path> keptFiles(std::size_t expected)
{
    std::vector<fs::path> files;
    for (int tries = 0; tries < 200; ++tries) {
        files.clear();
        std::error_code none;
        for (fs::directory_entry const& file :
             fs::recursive_directory_iterator(GetStartupDirectories().state, none))
            if (file.path().extension() == ".kept")
                files.push_back(file.path());
        if (files.size() == expected)
            break;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    return files;
}

TEST(Recovery, KeepsChangesUntilTheyAreGivenUpAndOffersThoseOfADeadProgram)
{
    const LiveRef<Notebook> notebook =
        *ShowNotebook(test::makeNotebook(R"(Cell["one", "Text"])"))->notebook();
    notebook->origin = ContentOrigin::ofFile("/elsewhere/notes.nb");
    const test::TemporaryDirectory folder;
    notebook->filePath = folder.write("a.nb", "Notebook[{}]\r\n");
    KeepChangedNotebooks();
    NoteSelectContent(*notebook, *notebook->cells.first(), 0, 0);
    NoteTypeText(*notebook, u"kept ");
    KeepChangedNotebooks();
    const std::vector<fs::path> kept = keptFiles(1);
    ASSERT_EQ(kept.size(), 1u);
    const auto answer = [](RecoveryAnswer given) { return [given](std::string const&) { return given; }; };
    EXPECT_FALSE(OfferKeptNotebooks(answer(RecoveryAnswer::Open))) << "this program still runs";

    const fs::path dead = fs::path(GetStartupDirectories().state) / "Recovery" / "dead";
    fs::create_directories(dead);
    fs::copy(kept.front(), dead);
    ForgetKeptNotebook(*notebook);
    EXPECT_EQ(keptFiles(1), std::vector{dead / kept.front().filename()});
    OfferKeptNotebooks(answer(RecoveryAnswer::Later));
    EXPECT_TRUE(OfferKeptNotebooks(answer(RecoveryAnswer::Open)));
    EXPECT_FALSE(fs::exists(dead));
    EXPECT_EQ(keptFiles(1).size(), 1u) << "it is kept on, until it is saved";
    Notebook* again = nullptr;
    for (MacWindow* const window : MatchingWindows(NotebookWindows | HiddenWindowsToo))
        if (window->notebook() != notebook.get())
            again = window->notebook();
    ASSERT_TRUE(again);
    EXPECT_EQ(TextOfCell(*again->cells.first()), u"kept one");
    EXPECT_TRUE(again->isModified());
    EXPECT_EQ(again->origin->file, "/elsewhere/notes.nb");
    notebook->filePath.clear();
    NoDialogMode = true;
    folder.write("a.nb", "other");
    EXPECT_FALSE(SaveNotebook(*again)) << "nobody can agree to replace it";
    EXPECT_EQ(test::readFile(folder / "a.nb"), "other");
    AbandonAllNotebooks();
    EXPECT_EQ(keptFiles(0).size(), 0u);
    ForgetKeptNotebooks();
}

}
