#include "Files/Opening/Recovery.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/Typeset/FieldEditing.h"
#include "Files/FileText.h"
#include "Files/NotebookWriter.h"
#include "Files/Opening/ChangedFiles.h"
#include "Files/Opening/Documents.h"
#include "Files/Opening/FileCommands.h"
#include "Files/Opening/KnownFile.h"
#include "Files/Opening/RecoveryFiles.h"
#include "Files/ReadNotebook.h"
#include "Files/TrustedPlaces.h"
#include "Files/WriteCell.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/ProgramState.h"
#include "Foundation/System/CallbackTimer.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/ChangeTime.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/StyleDefinitions.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Platform/EventLoop.h"
#include "Platform/ModalDialogs.h"
#include "Platform/PendingTasks.h"
#include "Platform/WriterFirst.h"
#include "Resources/Paths.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>
#include <vector>

namespace {

namespace fs = std::filesystem;

using Clock = std::chrono::steady_clock;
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
        isHeld = file >= 0 && (flock(file, LOCK_EX | LOCK_NB) == 0 ||
                               (errno != EWOULDBLOCK && takeName(folder.filename().string())));
    }
    ~FolderLock()
    {
        for (const int held : {file, socket})
            if (held >= 0)
                close(held);
    }
    FolderLock(FolderLock const&) = delete;
    FolderLock& operator=(FolderLock const&) = delete;

    bool isHeld = false;

private:
    // Some network drives have no locks. Only one program at a time has a socket's name, and it goes with the
    // program, too.
    bool takeName(std::string const& folder)
    {
        sockaddr_un address = {.sun_family = AF_UNIX, .sun_path = {}};
        const std::string name = "Quorvelline-" + folder;
        name.copy(address.sun_path + 1, sizeof address.sun_path - 1); // a zero before it: it is no file
        socket = ::socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
        return bind(socket, reinterpret_cast<sockaddr const*>(&address), sizeof address) == 0;
    }

    int const file;
    int socket = -1;
};

struct Kept
{
    double changed = 0; // when the notebook was, as it is kept
    Clock::time_point time = {};
    bool isWaiting = false; // for its turn
    bool lacksMemory = false;
};

// What was being typed in a field that a Dynamic shows once it has its value.
struct AwaitedDraft
{
    LiveRef<Notebook> notebook;
    LiveRef<Cell> cell;
    FieldDraft::Field field;
    std::string boxes;
    double changed = 0; // when the notebook was: whoever has gone on there since then is left alone
};

// The folder of this program.
struct OwnFolder
{
    fs::path path;
    std::optional<FolderLock> lock;
    std::optional<RecoveryFiles> files;
    std::map<int, Kept> kept;     // by the notebooks' numbers
    std::map<int, fs::path> left; // copies of dead programs, until there are new ones
    std::set<fs::path> running;   // folders of those that were not dead yet
};

OwnFolder& own()
{
    static Everlasting<OwnFolder> only;
    return *only;
}

// To somebody who tidies up, or to another computer that shares the home folder and takes the program for
// dead.
bool isOwnFolderLost()
{
    return own().files && std::ranges::any_of(own().kept, [](auto const& entry) {
               return own().files->errorOf(entry.first) == ENOENT;
           });
}

// False where the user can write nothing.
bool makeOwnFolder()
{
    if (isOwnFolderLost()) {
        own().kept.clear();
        own().lock.reset();
    }
    if (own().lock)
        return true;
    std::string path = AppendPathComponent(folderOfAll(), "XXXXXX");
    if (!IsInReach(folderOfAll())) {
        errno = ETIMEDOUT;
        return false;
    }
    if (!MakeDirectories(folderOfAll()) || !mkdtemp(path.data()))
        return false;
    if (!own().lock.emplace(path).isHeld) {
        const int error = errno;
        own().lock.reset();
        rmdir(path.c_str());
        errno = error;
        return false;
    }
    own().path = path;
    own().files.emplace(own().path);
    return true;
}

bool isWorthKeeping(Notebook const& notebook)
{
    return (notebook.isModified() || HoldsChosenValues(notebook)) && !notebook.isTemplate &&
           !notebook.isCopy && !notebook.cells.isEmpty();
}

std::vector<LiveRef<Notebook>> openNotebooks()
{
    std::vector<LiveRef<Notebook>> notebooks;
    for (DesktopWindow* const window : MatchingWindows(NotebookWindows | PaletteWindows | HiddenWindowsToo))
        if (Notebook* const notebook = window->notebook())
            notebooks.emplace_back(*notebook);
    return notebooks;
}

RecoveryFacts factsOf(Notebook& notebook)
{
    const bool isForeign =
        notebook.origin->kind != ContentOrigin::User && !GetEvaluationServices().isTrusted(notebook);
    RecoveryFacts facts{.filePath = notebook.filePath,
                        .name = notebook.name,
                        .originFile = notebook.origin->file,
                        .kind = int(notebook.fileKind),
                        .isForeign = isForeign,
                        .needsNewName = notebook.needsNewName};
    if (NotebookFile const* const file = FileOfNotebook(notebook)) {
        facts.stamp = file->facts.stamp;
        facts.digest = file->facts.digest.value_or(0);
        facts.encodingScheme = file->facts.encodingScheme;
        facts.lineEnd = file->facts.lineEnds.first();
    }
    return facts;
}

// Only references to stored texts are gathered here, and what has no stored text yet.
void writeCopy(Notebook& notebook)
{
    NotebookFile const* const file = FileOfNotebook(notebook);
    NotebookWriter writer(notebook, {.writesFileOutlineCache = false});
    ReferringText text = writer.writeReferring();
    RecoveryFacts facts = factsOf(notebook);
    const FieldDraft draft = DraftInField(notebook);
    const auto cell = std::ranges::find(writer.places(), draft.cell, &NotebookWriter::CellPlace::cell);
    if (cell != writer.places().end()) {
        facts.draft = draft.boxes;
        facts.draftCell = int(cell - writer.places().begin());
        facts.draftVariable = draft.field.variable;
        facts.draftField = draft.field.number;
        facts.draftAlike = draft.field.alike;
    }
    own().files->write(notebook.number, std::move(facts), file ? file->shared() : SharedText(),
                       std::move(text));
}

// Without memory for it now there may be some later.
void keep(Notebook& notebook)
{
    Kept& kept = own().kept[notebook.number];
    kept = {NotebookChangeTime(notebook), Clock::now()};
    try {
        writeCopy(notebook);
    } catch (std::bad_alloc const&) {
        kept.lacksMemory = true;
    }
}

// Each changed cell is written once, until it changes again; so saving is quick as well. Programs tell by
// their stored texts what stands in the file as it did.
bool storesCells(Notebook const& notebook)
{
    return notebook.fileKind != Notebook::FileKind::Package;
}

// For a moment. False when cells are left.
bool storeCells(Notebook& notebook, int& examined)
{
    constexpr std::chrono::milliseconds moment(5);
    const Clock::time_point end = Clock::now() + moment;
    int place = 0;
    for (Cell& cell : notebook.cells) {
        // Where somebody types on, what is written now would be outdated by the next key, again and again.
        const bool isKnown = ++place <= examined;
        const bool isWritten = isKnown || cell.stored || !StoreChangedCell(cell);
        examined = std::max(examined, place);
        if (!isWritten && Clock::now() > end)
            return false;
    }
    return true;
}

// Keys that come meanwhile are answered first.
void keepInPieces(LiveRef<Notebook> const& notebook)
{
    const auto goOn = [notebook, examined = 0]() mutable {
        const auto kept = notebook ? own().kept.find(notebook->number) : own().kept.end();
        if (kept == own().kept.end())
            return true;
        // A picture that has come since then is awaited beside everything else.
        const bool isReady = isWorthKeeping(*notebook) && !FindUnwrittenPicture(*notebook);
        try {
            if (isReady && storesCells(*notebook) && !storeCells(*notebook, examined))
                return false;
            kept->second.isWaiting = false;
            if (isReady)
                keep(*notebook);
        } catch (std::bad_alloc const&) {
            kept->second = {NotebookChangeTime(*notebook), Clock::now(), false, true};
        }
        return true;
    };
    own().kept[notebook->number].isWaiting = true;
    AddPendingTask({.nextStep = goOn});
    RequestIdlePass();
}

int errorOf(Notebook const& notebook, Kept const& kept)
{
    return kept.lacksMemory ? ENOMEM : own().files->errorOf(notebook.number);
}

bool isKept(Notebook const& notebook, Kept const& kept)
{
    return kept.changed == NotebookChangeTime(notebook) && errorOf(notebook, kept) == 0;
}

void keepChanges(Notebook& notebook)
{
    if (isWorthKeeping(notebook) && makeOwnFolder() && !isKept(notebook, own().kept[notebook.number]))
        keep(notebook);
}

bool isBeingChanged(Notebook const& notebook)
{
    constexpr double pause = 1.5;
    return SecondsSinceChange(notebook) < pause;
}

// A pause in typing is the time for it, but nobody types for ever. What failed is tried again. A new picture
// is written when a thread has compressed it.
bool isDue(Notebook const& notebook, Kept const& kept)
{
    constexpr std::chrono::seconds longestWait(5);
    const bool isPause = kept.changed != NotebookChangeTime(notebook) && !isBeingChanged(notebook);
    return !kept.isWaiting && !isKept(notebook, kept) &&
           (isPause || Clock::now() - kept.time >= longestWait) && !FindUnwrittenPicture(notebook);
}

// From a silent disk it may not go; the next start asks after it again.
void removeCopy(fs::path const& path)
{
    EndsSoon(path, [path] {
        std::error_code gone;
        fs::remove(path, gone);
    });
}

void removeLeft(int notebook)
{
    if (const auto left = own().left.extract(notebook))
        removeCopy(left.mapped());
}

// Once, until it works again.
void reportWhatHinders(int error)
{
    static bool isKnown = false;
    if (error && !isKnown)
        ReportError(TextResource::changesNotKept, folderOfAll(), std::strerror(error));
    isKnown = error != 0;
}

void keepWhatIsDue()
{
    int error = 0;
    for (LiveRef<Notebook> const& notebook : openNotebooks()) {
        const bool isEmptied = notebook->isModified() && notebook->cells.isEmpty(); // Undo may fill it again
        if (isEmptied)
            continue;
        if (!isWorthKeeping(*notebook))
            RemoveRecoveryFile(*notebook);
        else if (!makeOwnFolder())
            error = errno;
        else {
            const Kept& kept =
                own().kept.try_emplace(notebook->number, Kept{.time = Clock::now()}).first->second;
            error = std::max(error, errorOf(*notebook, kept));
            if (isKept(*notebook, kept) && own().files->finish(0))
                removeLeft(notebook->number);
            if (isDue(*notebook, kept)) {
                keepInPieces(notebook);
                FollowFileOfNotebook(notebook); // its window may stay in front for hours
            }
        }
    }
    reportWhatHinders(error);
}

std::vector<AwaitedDraft>& awaitedDrafts()
{
    static Everlasting<std::vector<AwaitedDraft>> all;
    return *all;
}

void typeAwaitedDrafts()
{
    std::erase_if(awaitedDrafts(), [](AwaitedDraft const& draft) {
        return !draft.notebook || !draft.cell || draft.changed != NotebookChangeTime(*draft.notebook) ||
               TypeDraft({&*draft.cell, draft.field, draft.boxes});
    });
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
        if (!lock->isHeld) {
            own().running.insert(folder.path());
            continue;
        }
        LeftFolder& left = folders.emplace_back(LeftFolder{std::move(lock), folder.path(), {}});
        for (fs::directory_entry const& file : fs::directory_iterator(folder.path(), none))
            if (file.path().extension() == RecoveryFiles::Ending)
                left.notebooks.push_back(file.path());
        if (left.notebooks.empty()) {
            fs::remove_all(left.path, none);
            folders.pop_back();
        }
    }
    return folders;
}

// What it was read from is known, so saving asks the same questions as before.
CountedRef<StoredText> textOf(RecoveredNotebook& kept)
{
    RecoveryFacts const& facts = kept.facts;
    if (facts.stamp == FileStamp())
        return CountedRef<StoredText>::make(std::move(kept.text));
    return CountedRef<NotebookFile>::make(std::move(kept.text),
                                          FileFacts{.lineEnds = LineEnds(facts.lineEnd),
                                                    .stamp = facts.stamp,
                                                    .encodingScheme = facts.encodingScheme,
                                                    .digest = facts.digest});
}

// In the place of the window that shows the file as it was saved, unless somebody has gone on there.
void showInPlace(LiveOwner<Notebook> made)
{
    const LiveRef<Notebook> notebook = *made;
    const LiveRef<Notebook> older =
        notebook->filePath.empty() ? nullptr : FindNotebookOfFile(notebook->filePath);
    notebook->needsNewName |= older && older->isModified();
    const Rect place = older ? older->window()->globalContentBounds() : Rect();
    DesktopWindow* const window = ShowDocument(std::move(made));
    if (!window || !older || older->isModified() || !CloseNotebook(older) || !notebook)
        return;
    window->sizeTo(place.width(), place.height());
    window->moveTo({place.left, place.top});
}

std::string nameOf(RecoveryFacts const& facts)
{
    const std::string file = fs::path(facts.filePath).filename().string();
    return file.empty() ? facts.name : file;
}

std::string namesOf(std::span<RecoveredNotebook const> notebooks)
{
    std::string names;
    for (RecoveredNotebook const& kept : notebooks)
        names += (names.empty() ? "" : ", ") + nameOf(kept.facts);
    return names;
}

// It counts as changed, and this program keeps it from then on. False when it could not be read.
bool openKept(RecoveredNotebook kept, fs::path const& path)
{
    const RecoveryFacts facts = kept.facts;
    LiveOwner<Notebook> made = LiveOwner<Notebook>::make();
    // The program may have ended because a network drive did not answer. What lies there cannot show that it
    // is trusted.
    const bool isForeign = facts.isForeign || !(facts.originFile.empty() || IsInReach(facts.originFile));
    ContentOriginRef origin = isForeign                  ? ContentOrigin::ofOthers(facts.originFile)
                              : facts.originFile.empty() ? ContentOrigin::ofUser()
                                                         : ContentOrigin::ofFile(facts.originFile);
    if (!TellOfReading(ReadNotebookText(*made, textOf(kept), std::move(origin))))
        return false;
    const LiveRef<Notebook> notebook = *made;
    notebook->filePath = facts.filePath;
    notebook->name = facts.name;
    notebook->fileKind = Notebook::FileKind(facts.kind);
    notebook->needsNewName = facts.needsNewName || !kept.isWhole; // the file may hold the rest
    ReadFileFacts(*notebook);
    notebook->setModified(true);
    own().left[notebook->number] = path;
    if (kept.isWhole)
        showInPlace(std::move(made));
    else
        ShowDocument(std::move(made));
    if (notebook)
        RefreshStyleSheetOf(*notebook);
    if (!kept.isWhole)
        ReportError(TextResource::notebookCutOff, nameOf(facts));
    if (Cell* const cell = notebook && !facts.draft.empty() ? notebook->cells.at(facts.draftCell) : nullptr)
        if (const FieldDraft::Field field{facts.draftVariable, facts.draftField, facts.draftAlike};
            !TypeDraft({cell, field, facts.draft}))
            awaitedDrafts().push_back({notebook, *cell, field, facts.draft, NotebookChangeTime(*notebook)});
    if (notebook && WriteRecoveryFile(*notebook))
        removeLeft(notebook->number);
    return true;
}

}

void InitRecovery()
{
    constexpr double secondsBetween = 2;
    static Everlasting<std::optional<CallbackTimer>> timer;
    (*timer).emplace(secondsBetween, true, [](CallbackTimer&) {
        typeAwaitedDrafts();
        keepWhatIsDue();
        if (!IsModalLoopRunning() && IsRecoveryDue())
            AddPendingTask({.nextStep = [] { return OfferRecovery(AskToRecover), true; }});
    });
}

void StartWritingRecoveryFiles()
{
    for (LiveRef<Notebook> const& notebook : openNotebooks())
        if (!FindUnwrittenPicture(*notebook))
            keepChanges(*notebook);
}

void WriteRecoveryFiles()
{
    constexpr double longestWait = 3;
    const auto keepAll = [] {
        for (LiveRef<Notebook> const& notebook : openNotebooks())
            keepChanges(*notebook);
        return own().files && own().files->finish(longestWait);
    };
    if (keepAll() && isOwnFolderLost())
        keepAll();
}

bool WriteRecoveryFile(Notebook& notebook)
{
    constexpr double longestWait = 30;
    if (!makeOwnFolder())
        return false;
    keep(notebook);
    return own().files->finish(longestWait) && errorOf(notebook, own().kept[notebook.number]) == 0;
}

void RemoveRecoveryFile(Notebook const& notebook)
{
    if (own().kept.erase(notebook.number))
        own().files->remove(notebook.number);
    removeLeft(notebook.number);
}

void RemoveRecoveryFiles()
{
    constexpr double longestWait = 3;
    for (auto const& [number, kept] : std::exchange(own().kept, {}))
        own().files->remove(number);
    while (!own().left.empty())
        removeLeft(own().left.begin()->first);
    std::error_code gone;
    if (own().lock && own().files->finish(longestWait) && IsInReach(own().path))
        fs::remove_all(own().path, gone);
    own().files.reset();
    own().lock.reset();
}

bool OfferRecovery(std::function<RecoveryAnswer(std::string const& names)> const& ask)
{
    const std::vector<LeftFolder> folders = leftFolders();
    std::vector<RecoveredNotebook> notebooks;
    std::vector<fs::path> paths;
    for (LeftFolder const& folder : folders)
        for (fs::path const& path : folder.notebooks)
            if (std::optional<RecoveredNotebook> kept = ReadRecoveryFile(path)) {
                notebooks.push_back(std::move(*kept));
                paths.push_back(path);
            } else
                ReportError(TextResource::keptNotebookDamaged, path.string());
    const RecoveryAnswer answer = notebooks.empty() ? RecoveryAnswer::Later : ask(namesOf(notebooks));
    if (answer == RecoveryAnswer::Later)
        return false;
    std::error_code gone;
    for (std::size_t i = 0; i < notebooks.size(); ++i)
        if (answer == RecoveryAnswer::Discard)
            removeCopy(paths[i]);
        else
            openKept(std::move(notebooks[i]), paths[i]);
    // What could not be read stays, and what this program cannot keep yet.
    for (LeftFolder const& folder : folders)
        if (IsInReach(folder.path) && std::ranges::none_of(folder.notebooks, [&](fs::path const& path) {
                return fs::exists(path, gone);
            }))
            fs::remove_all(folder.path, gone);
    return answer == RecoveryAnswer::Open;
}

bool IsRecoveryDue()
{
    if (std::ranges::any_of(openNotebooks(), [](auto const& notebook) { return isBeingChanged(*notebook); }))
        return false;
    const auto look = [folders = own().running] {
        std::error_code none;
        std::set<fs::path> running;
        for (fs::path const& folder : folders)
            if (fs::exists(folder, none) && !FolderLock(folder).isHeld)
                running.insert(folder);
        return std::optional(running);
    };
    const auto running = own().running.empty() ? std::nullopt : AskDisk(folderOfAll(), look);
    return running && std::exchange(own().running, *running).size() > running->size();
}

RecoveryAnswer AskToRecover(std::string const& names)
{
    if (NoDialogMode)
        return RecoveryAnswer::Later;
    const WriterFirst writerFirst;
    const MessageArgument arguments[] = {names};
    const AlertButton answer =
        DesktopAlert{.message = FormatAlertText(TextResource::recoverNotebooksText, arguments),
                     .explanation = FormatAlertText(TextResource::recoverNotebooksSubText, {}),
                     .defaultButton = AlertButton::YesByDefault,
                     .cancelButton = AlertButton::Cancel,
                     .otherButton = AlertButton::DiscardChanges}
            .run();
    return answer == AlertButton::YesByDefault     ? RecoveryAnswer::Open
           : answer == AlertButton::DiscardChanges ? RecoveryAnswer::Discard
                                                   : RecoveryAnswer::Later;
}
