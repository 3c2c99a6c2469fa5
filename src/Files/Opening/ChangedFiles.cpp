#include "Files/Opening/ChangedFiles.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/ContentSelection.h"
#include "Editing/Undo.h"
#include "Files/BackgroundSaves.h"
#include "Files/FileText.h"
#include "Files/NotebookWriter.h"
#include "Files/Opening/FileCommands.h"
#include "Files/Packages/WritePackage.h"
#include "Files/ReadNotebook.h"
#include "Files/TextFiles.h"
#include "Files/WholeNotebooks.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Files/Reach.h"
#include "Foundation/System/Threads.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/ChangeTime.h"
#include "Notebook/HelpLookup.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/NotebookWindow.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <optional>
#include <unordered_map>
#include <unordered_set>

namespace {

// Finds a cell in another version of the notebook: by its text, and among those that read alike by their
// order.
class RememberedCell
{
public:
    explicit RememberedCell(Cell const& cell) : text(cell.stored.text())
    {
        for (Cell const& other : cell.notebook().cells) {
            if (&other == &cell)
                break;
            ++number;
            alikeBefore += other.stored.text() == text;
        }
    }

    Cell* find(Notebook& notebook) const
    {
        Cell* found = nullptr;
        int alike = 0;
        for (Cell& cell : notebook.cells)
            if (!text.empty() && alike <= alikeBefore && cell.stored.text() == text) {
                found = &cell;
                ++alike;
            }
        return found;
    }

    int number = 0;

private:
    std::string text;
    int alikeBefore = 0;
};

// Where the user was, for another version of the notebook.
class RememberedPlace
{
public:
    explicit RememberedPlace(Notebook const& notebook)
    {
        if (NotebookWindow const* const window = WindowOf(notebook))
            rememberView(window->view());
        NotebookSelection const& selection = notebook.selection;
        if (!selection.anchorCell || selection.anchorCell->isInline())
            return;
        selected.emplace(*selection.anchorCell);
        isBehind = selection.isGap() && selection.cellPart == NotebookSelection::BelowCell;
        if (selection.content)
            range = selection.content->range();
    }

    void select(Notebook& notebook) const
    {
        Cell* const seen = find(notebook, firstInView, selected);
        if (Cell* const cell = find(notebook, selected, firstInView); cell && range && !cell->isHidden)
            SelectContent(notebook, *cell, range->start, range->end);
        else if (cell)
            SelectGapBefore(notebook, isBehind ? notebook.cells.nextShown(*cell) : cell);
        if (NotebookWindow const* const window = WindowOf(notebook); window && seen)
            showAt(window->view(), *seen);
    }

private:
    void rememberView(NotebookView const& view)
    {
        Cell const* cell = view.cellAt({});
        Cell const* const next = cell ? cell->notebook().cells.nextShown(*cell) : nullptr;
        if (next && view.placeOf(*cell).y < 0)
            cell = next;
        if (!cell)
            return;
        firstInView.emplace(*cell);
        height = view.placeOf(*cell).y;
    }

    // One that has changed stands as far from the other as it did.
    static Cell* find(Notebook& notebook, std::optional<RememberedCell> const& wanted,
                      std::optional<RememberedCell> const& other)
    {
        if (!wanted || notebook.cells.isEmpty())
            return nullptr;
        if (Cell* const same = wanted->find(notebook))
            return same;
        Cell const* const known = other ? other->find(notebook) : nullptr;
        const int moved = known ? notebook.cells.indexOf(*known) - other->number : 0;
        return notebook.cells.at(std::clamp(wanted->number + moved, 0, notebook.cells.size() - 1));
    }

    // The cells around it get their heights only when they come into view.
    void showAt(NotebookView& view, Cell& cell) const
    {
        constexpr int mostPasses = 4;
        const LiveRef<Cell> held(cell);
        for (int pass = 0; pass < mostPasses && held && held->isLinked(); ++pass)
            view.scrollBy(view.placeOf(*held).y - height);
    }

    std::optional<RememberedCell> selected, firstInView;
    bool isBehind = false;
    std::optional<ContentSelection::Range> range;
    FixCoord height = 0; // of that cell's top in the view
};

// Why a notebook counts as modified, though the user has changed nothing.
enum class MarkReason
{
    Loss,      // its file holds it no more
    Choice,    // the user was asked about the other version, which waits until he takes it
    FileItself // saving writes another text
};

struct FileMark
{
    double time = 0; // of the last change when it was marked or read again: the user has made none since
    MarkReason reason = MarkReason::Loss;
    bool isOnlyRead = true; // since it was read
};

std::unordered_map<int, FileMark>& markedNotebooks()
{
    static Everlasting<std::unordered_map<int, FileMark>> only;
    return *only;
}

// Null once the user has changed something.
FileMark const* markOf(Notebook const& notebook)
{
    auto const found = markedNotebooks().find(notebook.number);
    const bool isMarked =
        found != markedNotebooks().end() && found->second.time == NotebookChangeTime(notebook);
    return isMarked ? &found->second : nullptr;
}

bool isOnlyRead(Notebook const& notebook)
{
    FileMark const* const marked = markOf(notebook);
    return marked ? marked->isOnlyRead : NotebookChangeTime(notebook) == 0;
}

void mark(Notebook& notebook, MarkReason reason)
{
    const bool wasOnlyRead = isOnlyRead(notebook);
    notebook.setModified(true);
    markedNotebooks()[notebook.number] = {NotebookChangeTime(notebook), reason, wasOnlyRead};
}

// Whose windows tell of a change at the bottom.
std::unordered_set<int>& toldNotebooks()
{
    static Everlasting<std::unordered_set<int>> only;
    return *only;
}

bool isText(Notebook const& notebook)
{
    return notebook.fileKind == Notebook::FileKind::Text || notebook.fileKind == Notebook::FileKind::Package;
}

// The other version may be an older one, and what the window showed the only copy of somebody's work.
class VersionStep final : public UndoStep
{
public:
    explicit VersionStep(Notebook& notebook) : notebook(notebook), path(notebook.filePath), other(present())
    {}

    void exchange() override
    {
        const NotebookVersion shown = present();
        ReadInPlace(notebook, [this] { return TellOfReading(ReadNotebookVersion(notebook, other)); });
        notebook.setModified(true);
        other = shown;
        FollowFileOfNotebook(notebook);
    }
    bool hasChange() const override { return true; }
    bool isPossible() const override { return notebook.filePath == path; }
    bool isOfWhole() const override { return true; }
    std::unique_ptr<UndoStep> ofPresent() const override { return std::make_unique<VersionStep>(notebook); }
    std::size_t bytes() const override { return other.file->text().size(); }

private:
    // With what kernels have written since, which no other step brings back.
    NotebookVersion present() const
    {
        const CountedRef<NotebookFile const> file(FileOfNotebook(notebook));
        if (!notebook.isModified() && !HoldsChosenValues(notebook))
            return {file, notebook.origin};
        FileFacts facts = file->facts;
        facts.digest = facts.digest.value_or(DigestOfBytes(file->text()));
        std::string text = write(*file, facts);
        return {CountedRef<NotebookFile>::make(std::move(text), facts), notebook.origin};
    }

    std::string write(NotebookFile const& file, FileFacts& facts) const
    {
        if (notebook.fileKind == Notebook::FileKind::Package)
            return PackageWriter(notebook, &file).write();
        return isText(notebook) ? TextOfNotebook(notebook, facts) : NotebookWriter(notebook, {}).write();
    }

    Notebook& notebook;
    std::string const path;
    NotebookVersion other;
};

void readAgain(LiveRef<Notebook> const& notebook)
{
    auto step = std::make_unique<VersionStep>(*notebook);
    if (!RevertNotebook(notebook, false) || !notebook)
        return;
    notebook->changes().add(std::move(step));
    FileMark& marked = markedNotebooks()[notebook->number];
    marked.time = NotebookChangeTime(*notebook);
    marked.isOnlyRead = true;
    ShowStatusForMoment(*notebook, String(GetTextResourceString(TextResource::fileReadAgain)));
}

void tell(Notebook& notebook, FileChange change)
{
    toldNotebooks().insert(notebook.number);
    const MessageArgument path[] = {notebook.filePath};
    ShowStatusText(notebook, change == FileChange::Absence
                                 ? FormatAlertText(TextResource::fileNotFound, path)
                                 : String(GetTextResourceString(TextResource::fileChangedUnderneath)));
}

void showChange(Notebook& notebook, FileChange change)
{
    if (change != FileChange::None && HoldsChosenValues(notebook))
        notebook.setModified(true); // the other version would take their place
    FileMark const* const marked = notebook.isModified() ? markOf(notebook) : nullptr;
    const MarkReason reason = marked ? marked->reason : MarkReason::Loss;
    const bool isUntouched = !notebook.isModified() || (marked && reason != MarkReason::Choice);
    const bool isBusy =
        GetEvaluationServices().hasRunningEvaluation(notebook) || ItemDialog::isModalRunning();
    if (marked && ((change == FileChange::NewVersion && reason != MarkReason::Choice) ||
                   (change == FileChange::None && reason != MarkReason::FileItself)))
        notebook.setModified(false);
    if (toldNotebooks().erase(notebook.number) > 0)
        ShowStatusText(notebook, {});
    if (change == FileChange::None)
        return;
    if (change == FileChange::NewVersion && isUntouched && !isBusy)
        return readAgain(notebook);
    if (change != FileChange::NewVersion && isUntouched)
        mark(notebook, reason);
    tell(notebook, change);
}

bool isFollowed(Notebook const& notebook)
{
    return FileOfNotebook(notebook) && !notebook.filePath.empty() && !notebook.needsNewName &&
           !IsHelpBrowser(notebook) && VersionOfBackgroundSave(notebook);
}

}

bool ReadInPlace(LiveRef<Notebook> const& notebook, std::function<bool()> const& read)
{
    const RememberedPlace place(*notebook);
    if (!read() || !notebook)
        return false;
    if (NotebookWindow* const window = WindowOf(*notebook))
        window->recordPlace({});
    if (!SelectionIsCellRange(*notebook)) {
        SelectNotebookStart(*notebook);
        place.select(*notebook);
    } else if (notebook->display) {
        notebook->display->scrollToSelection();
    }
    return true;
}

KnownVersion::KnownVersion(Notebook const& notebook) : isNotebook(!isText(notebook))
{
    NotebookFile const* const file = FileOfNotebook(notebook);
    if (!file)
        return;
    stamp = file->facts.stamp;
    late = VersionOfBackgroundSave(notebook).value_or(FileStamp());
    holdsIt = file->comparison();
}

// What was touched and holds the same text has not changed.
FileChange KnownVersion::changeIn(std::string const& path) const
{
    const FileStamp now = StampOfFile(path);
    if (!holdsIt || now == stamp)
        return FileChange::None;
    if (now == FileStamp()) // any other error tells of the disk or the network alone
        return errno == ENOENT || errno == ENOTDIR ? FileChange::Absence : FileChange::None;
    if (now == late)
        return FileChange::None;
    FileText file = ReadFileText(path);
    ConvertToUTF8(file.text);
    LineEnds::normalize(file.text);
    if (!file.error && holdsIt(file.text))
        return FileChange::None;
    const bool isWhole = !file.error && (isNotebook ? HoldsWholeNotebook(file.text) : !file.text.empty());
    return !isWhole                        ? FileChange::Damage
           : now.modified < stamp.modified ? FileChange::OldVersion
                                           : FileChange::NewVersion;
}

void MarkAsModifiedByFile(Notebook& notebook)
{
    mark(notebook, MarkReason::FileItself);
}

bool IsModifiedByFileAlone(Notebook const& notebook)
{
    return notebook.isModified() && markOf(notebook) && !HoldsChosenValues(notebook);
}

void MarkAsModifiedByOthers(Notebook& notebook, FileChange change)
{
    FileMark const* const marked = markOf(notebook);
    if (!notebook.isModified() || (marked && marked->reason == MarkReason::Loss))
        mark(notebook, change == FileChange::NewVersion ? MarkReason::Choice : MarkReason::Loss);
    tell(notebook, change);
}

void FollowFileOfNotebook(LiveRef<Notebook> notebook)
{
    if (!notebook || !isFollowed(*notebook))
        return;
    static Everlasting<std::unordered_map<int, std::atomic<bool>>> looks;
    std::atomic<bool>& isLooking = (*looks)[notebook->number]; // a folder that never answers is asked once
    if (isLooking.exchange(true))
        return;
    const auto look = [path = notebook->filePath, known = KnownVersion(*notebook), number = notebook->number,
                       &isLooking] {
        const FileChange change = known.changeIn(path);
        isLooking = false;
        CallOnMainThread([=, stamp = known.stamp] {
            Notebook* const open = NotebookFromNumber(number);
            NotebookFile const* const file = open ? FileOfNotebook(*open) : nullptr;
            if (file && file->facts.stamp == stamp && open->filePath == path)
                showChange(*open, change);
        });
    };
    StartThread(look);
}

static FileChange changeInFile(Notebook const& notebook)
{
    const auto look = [path = notebook.filePath, known = KnownVersion(notebook)] {
        return known.changeIn(path);
    };
    return isFollowed(notebook) ? AskDisk(notebook.filePath, look) : FileChange::None;
}

bool IsInItsFile(Notebook const& notebook)
{
    return changeInFile(notebook) == FileChange::None;
}

void MarkIfLostByClosing(Notebook& notebook)
{
    if (notebook.isModified())
        return;
    const FileChange change = changeInFile(notebook);
    const bool isLost = change == FileChange::NewVersion ? !isOnlyRead(notebook) : change != FileChange::None;
    if (isLost)
        MarkAsModifiedByOthers(notebook, change);
}
