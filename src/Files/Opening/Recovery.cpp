#include "Files/Opening/Recovery.h"

#include "Boxes/EvaluationServices.h"
#include "Files/FileText.h"
#include "Files/NotebookWriter.h"
#include "Files/Opening/Documents.h"
#include "Files/ReadNotebook.h"
#include "Foundation/Everlasting.h"
#include "Foundation/ShellState.h"
#include "Foundation/System/NTimer.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/ChangeTime.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Platform/Dialogs/MacAlert.h"
#include "Platform/MacWindow.h"
#include "Resources/Paths.h"

#include <algorithm>
#include <array>
#include <fcntl.h>
#include <filesystem>
#include <map>
#include <mutex>
#include <optional>
#include <sys/file.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace {

namespace fs = std::filesystem;

constexpr double SecondsBetween = 60;
constexpr std::string_view LockName = "running";

std::string folderOfAll()
{
    return AppendPathComponent(GetStartupDirectories().state, "Recovery");
}

// As long as a program runs it holds its folder's lock; the system takes it away whatever ends the program.
class FolderLock
{
public:
    explicit FolderLock(fs::path const& folder)
        : file(open((folder / LockName).c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600))
    {
        isHeld = file >= 0 && flock(file, LOCK_EX | LOCK_NB) == 0;
    }
    ~FolderLock()
    {
        if (file >= 0)
            close(file);
    }
    FolderLock(FolderLock const&) = delete;
    FolderLock& operator=(FolderLock const&) = delete;

    bool isHeld = false;

private:
    int const file;
};

// The folder of this program. Threads write there what the main thread may forget meanwhile.
struct OwnFolder
{
    fs::path path;
    std::optional<FolderLock> lock;
    std::mutex access;
    std::map<int, double> kept; // when each notebook was changed last, as far as it is kept
};

OwnFolder& own()
{
    static Everlasting<OwnFolder> only;
    return *only;
}

// False where the user can write nothing.
bool makeOwnFolder()
{
    if (own().lock)
        return own().lock->isHeld;
    std::string path = AppendPathComponent(folderOfAll(), "XXXXXX");
    if (!MakeDirectories(folderOfAll()) || !mkdtemp(path.data()))
        return false;
    own().path = path;
    own().lock.emplace(own().path);
    return own().lock->isHeld;
}

fs::path pathOf(int notebook)
{
    return own().path / (std::to_string(notebook) + ".kept");
}

// What the text of a notebook does not say, each ended by a zero, before the text itself.
struct KeptNotebook
{
    std::string filePath, name, kind, origin, isForeign;
    std::string text;

    std::array<std::string KeptNotebook::*, 5> static constexpr head()
    {
        return {&KeptNotebook::filePath, &KeptNotebook::name, &KeptNotebook::kind, &KeptNotebook::origin,
                &KeptNotebook::isForeign};
    }
    std::string written() const
    {
        std::string all;
        for (auto const field : head())
            (all += this->*field) += '\0';
        return all + text;
    }
};

std::optional<KeptNotebook> readKept(fs::path const& path)
{
    FileText const file = ReadFileText(path.string());
    KeptNotebook kept;
    std::size_t start = 0;
    for (auto const field : KeptNotebook::head()) {
        const std::size_t end = file.text.find('\0', start);
        if (end == file.text.npos)
            return std::nullopt;
        kept.*field = file.text.substr(start, end - start);
        start = end + 1;
    }
    kept.text = file.text.substr(start);
    return kept;
}

bool isWorthKeeping(Notebook const& notebook)
{
    return notebook.isModified() && !notebook.isTemplate && !notebook.isCopy && !notebook.cells.isEmpty();
}

// What writes it.
std::function<void()> keeping(Notebook& notebook)
{
    const bool isForeign =
        notebook.origin->kind != ContentOrigin::User && !GetEvaluationServices().isTrusted(notebook);
    KeptNotebook kept{notebook.filePath,     notebook.name,        std::to_string(int(notebook.fileKind)),
                      notebook.origin->file, isForeign ? "1" : "", NotebookWriter(notebook, {}).write()};
    return [number = notebook.number, path = pathOf(notebook.number), changed = NotebookChangeTime(notebook),
            kept = std::move(kept)] {
        const std::lock_guard lock(own().access);
        // A later text may have come before this one.
        if (const auto wanted = own().kept.find(number);
            wanted != own().kept.end() && wanted->second == changed)
            ReplaceFileText(path.string(), kept.written(), false);
    };
}

void forget(std::map<int, double>::iterator kept)
{
    std::error_code gone;
    fs::remove(pathOf(kept->first), gone);
    own().kept.erase(kept);
}

struct LeftFolder
{
    std::unique_ptr<FolderLock> lock;
    fs::path path;
    std::vector<fs::path> notebooks;
};

// Those of programs that have ended. Their locks are held until the user has answered, so that no other start
// asks the same.
std::vector<LeftFolder> leftFolders()
{
    std::vector<LeftFolder> folders;
    std::error_code none;
    for (fs::directory_entry const& folder : fs::directory_iterator(folderOfAll(), none)) {
        if (folder.path() == own().path || !folder.is_directory(none))
            continue;
        auto lock = std::make_unique<FolderLock>(folder.path());
        if (!lock->isHeld)
            continue;
        LeftFolder& left = folders.emplace_back(LeftFolder{std::move(lock), folder.path(), {}});
        for (fs::directory_entry const& file : fs::directory_iterator(folder.path(), none))
            if (file.path().extension() == ".kept")
                left.notebooks.push_back(file.path());
        if (left.notebooks.empty()) {
            fs::remove_all(left.path, none);
            folders.pop_back();
        }
    }
    return folders;
}

// What others do to the file from now on is noticed when the notebook is saved.
FileFacts factsOfFile(std::string const& path)
{
    FileText file = ReadFileText(path);
    const TextUnits units = TakeTextUnits(file.text);
    return {.lineEnds = LineEnds::normalize(file.text), .stamp = file.stamp, .units = units};
}

// It counts as changed, and what was kept of it belongs to this program from then on.
void openKept(fs::path const& path, KeptNotebook const& kept)
{
    LiveOwner<Notebook> made = LiveOwner<Notebook>::make();
    ContentOriginRef origin = !kept.isForeign.empty() ? ContentOrigin::ofOthers(kept.origin)
                              : kept.origin.empty()   ? ContentOrigin::ofUser()
                                                      : ContentOrigin::ofFile(kept.origin);
    if (!ReadNotebookText(*made, FERef<NotebookFile>::make(kept.text, factsOfFile(kept.filePath)),
                          std::move(origin)))
        return;
    const LiveRef<Notebook> notebook = *made;
    notebook->filePath = kept.filePath;
    notebook->name = kept.name;
    notebook->fileKind = Notebook::FileKind(std::atoi(kept.kind.c_str()));
    RememberFile(*notebook);
    // Somebody may have gone on with the file.
    std::error_code missing;
    const fs::file_time_type changed = fs::last_write_time(kept.filePath, missing);
    notebook->needsNewName = !missing && changed > fs::last_write_time(path, missing);
    notebook->setModified(true);
    if (makeOwnFolder()) {
        const std::lock_guard lock(own().access);
        fs::rename(path, pathOf(notebook->number), missing);
        own().kept[notebook->number] = NotebookChangeTime(*notebook);
    }
    ShowDocument(std::move(made));
}

std::string namesOf(std::vector<KeptNotebook> const& notebooks)
{
    std::string names;
    for (KeptNotebook const& kept : notebooks) {
        const std::string file = fs::path(kept.filePath).filename().string();
        names += (names.empty() ? "" : ", ") + (file.empty() ? kept.name : file);
    }
    return names;
}

}

void StartKeepingNotebooks()
{
    static Everlasting<std::optional<NCallbackTimer>> timer;
    (*timer).emplace(SecondsBetween, true, [](NCallbackTimer&) { KeepChangedNotebooks(); });
}

void KeepChangedNotebooks()
{
    for (MacWindow* const window : MatchingWindows(NotebookWindows | PaletteWindows | HiddenWindowsToo)) {
        Notebook* const notebook = window->notebook();
        if (notebook && !isWorthKeeping(*notebook))
            ForgetKeptNotebook(*notebook);
        if (!notebook || !isWorthKeeping(*notebook) || !makeOwnFolder())
            continue;
        const double changed = NotebookChangeTime(*notebook);
        std::unique_lock lock(own().access);
        const auto [kept, isNew] = own().kept.try_emplace(notebook->number, changed);
        const bool isKept = !isNew && std::exchange(kept->second, changed) == changed;
        lock.unlock();
        if (!isKept)
            std::thread(keeping(*notebook)).detach();
    }
}

void KeepNotebook(Notebook& notebook)
{
    if (!makeOwnFolder())
        return;
    {
        const std::lock_guard lock(own().access);
        own().kept[notebook.number] = NotebookChangeTime(notebook);
    }
    keeping(notebook)();
}

void ForgetKeptNotebook(Notebook const& notebook)
{
    const std::lock_guard lock(own().access);
    if (const auto kept = own().kept.find(notebook.number); kept != own().kept.end())
        forget(kept);
}

void ForgetKeptNotebooks()
{
    const std::lock_guard lock(own().access);
    own().kept.clear();
    std::error_code gone;
    if (own().lock && own().lock->isHeld)
        fs::remove_all(own().path, gone);
}

bool OfferKeptNotebooks(std::function<RecoveryAnswer(std::string const& names)> const& ask)
{
    const std::vector<LeftFolder> folders = leftFolders();
    std::vector<KeptNotebook> notebooks;
    std::vector<fs::path> paths;
    for (LeftFolder const& folder : folders)
        for (fs::path const& path : folder.notebooks)
            if (std::optional<KeptNotebook> kept = readKept(path)) {
                notebooks.push_back(std::move(*kept));
                paths.push_back(path);
            }
    const RecoveryAnswer answer = notebooks.empty() ? RecoveryAnswer::Later : ask(namesOf(notebooks));
    if (answer == RecoveryAnswer::Later)
        return false;
    for (std::size_t i = 0; answer == RecoveryAnswer::Open && i < notebooks.size(); ++i)
        openKept(paths[i], notebooks[i]);
    // What could not be read stays.
    std::error_code gone;
    for (LeftFolder const& folder : folders)
        if (answer == RecoveryAnswer::Discard ||
            std::ranges::none_of(folder.notebooks, [](fs::path const& path) {
                std::error_code missing;
                return fs::exists(path, missing);
            }))
            fs::remove_all(folder.path, gone);
    return answer == RecoveryAnswer::Open;
}

RecoveryAnswer AskToRecover(std::string const& names)
{
    if (NoDialogMode)
        return RecoveryAnswer::Later;
    const MessageArgument arguments[] = {names};
    const NoteDialogButton answer =
        MacAlert{.message = FormatAlertText(TextResource::recoverNotebooksText, arguments),
                 .explanation = FormatAlertText(TextResource::recoverNotebooksSubText, {}),
                 .defaultButton = NoteDialogButton::YesByDefault,
                 .cancelButton = NoteDialogButton::Cancel,
                 .otherButton = NoteDialogButton::DiscardChanges}
            .run();
    return answer == NoteDialogButton::YesByDefault     ? RecoveryAnswer::Open
           : answer == NoteDialogButton::DiscardChanges ? RecoveryAnswer::Discard
                                                        : RecoveryAnswer::Later;
}
