#include "Files/Opening/ChangedFiles.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/ContentSelection.h"
#include "Files/FileText.h"
#include "Files/Opening/FileCommands.h"
#include "Files/ReadNotebook.h"
#include "Foundation/Everlasting.h"
#include "Foundation/System/Threads.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/ChangeTime.h"
#include "Notebook/HelpLookup.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/NotebookWindow.h"
#include "Platform/Dialogs/MacAlert.h"
#include "Platform/Dialogs/NoteDialog.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <atomic>
#include <optional>
#include <unordered_map>
#include <unordered_set>

namespace {

// Where the user was, for another version of the notebook.
class RememberedPlace
{
public:
    explicit RememberedPlace(Notebook const& notebook)
    {
        if (NotebookWindow const* const window = WindowOf(notebook))
            top = window->view().scrollTop();
        NoteSelection const& selection = notebook.selection;
        if (!selection.theCell || selection.theCell->isInline())
            return;
        number = notebook.cells.indexOf(*selection.theCell);
        text = selection.theCell->stored.text();
        if (selection.content)
            range = selection.content->range();
    }

    void select(Notebook& notebook) const
    {
        cellRecord* const cell = find(notebook);
        if (!cell)
            return;
        if (range)
            NoteSelectContent(notebook, *cell, range->start, range->end);
        else
            NoteSelectGapBefore(notebook, cell);
        if (NotebookWindow const* const window = WindowOf(notebook))
            window->view().scrollTo(top);
    }

private:
    cellRecord* find(Notebook& notebook) const
    {
        const auto same = std::ranges::find_if(notebook.cells, [this](cellRecord const& cell) {
            return !text.empty() && cell.stored.text() == text;
        });
        return same != notebook.cells.end() ? &*same
               : number < 0                 ? nullptr
                                            : notebook.cells.at(std::min(number, notebook.cells.size() - 1));
    }

    std::int64_t top = 0;
    int number = -1;
    std::string text;
    std::optional<ContentSelection::Range> range;
};

enum class FileChange
{
    None,
    NewVersion,
    Damage, // or a copy on its way
    Absence
};

// What was touched and holds the same text has not changed.
FileChange changeOf(std::string const& path, FileStamp const& known,
                    std::function<bool(std::string_view)> const& isKnown, bool isNotebook)
{
    const FileStamp stamp = StampOfFile(path);
    if (stamp == known || stamp == FileStamp())
        return stamp == known ? FileChange::None : FileChange::Absence;
    FileText file = ReadFileText(path);
    TakeTextUnits(file.text);
    LineEnds::normalize(file.text);
    if (file.error || isKnown(file.text))
        return FileChange::None;
    const bool isWhole = isNotebook ? HoldsWholeNotebook(file.text) : !file.text.empty();
    return isWhole ? FileChange::NewVersion : FileChange::Damage;
}

// Notebooks that count as modified for what has become of their files alone, and when they were marked.
std::unordered_map<int, double>& markedNotebooks()
{
    static Everlasting<std::unordered_map<int, double>> only;
    return *only;
}

bool isOnlyMarked(Notebook const& notebook)
{
    auto const found = markedNotebooks().find(notebook.number);
    return found != markedNotebooks().end() && notebook.isModified() &&
           found->second == NotebookChangeTime(notebook);
}

// Whose windows tell of a change at the bottom.
std::unordered_set<int>& toldNotebooks()
{
    static Everlasting<std::unordered_set<int>> only;
    return *only;
}

void readAgain(LiveRef<Notebook> const& notebook)
{
    const RememberedPlace place(*notebook);
    if (RevertNotebook(notebook, false) && notebook)
        place.select(*notebook);
}

void showChange(Notebook& notebook, FileChange change)
{
    const bool isMarked = isOnlyMarked(notebook), isUntouched = isMarked || !notebook.isModified();
    const bool isBusy =
        GetEvaluationServices().hasRunningEvaluation(notebook) || NoteDialog::isModalRunning();
    if (isMarked && (change == FileChange::None || change == FileChange::NewVersion))
        notebook.setModified(false);
    if (toldNotebooks().erase(notebook.number) > 0)
        ShowStatusText(notebook, {});
    if (change == FileChange::None)
        return;
    if (change == FileChange::NewVersion && isUntouched && !isBusy)
        return readAgain(notebook);
    if (change != FileChange::NewVersion && isUntouched) {
        notebook.setModified(true);
        markedNotebooks()[notebook.number] = NotebookChangeTime(notebook);
    }
    toldNotebooks().insert(notebook.number);
    const MessageArgument path[] = {notebook.filePath};
    ShowStatusText(notebook, change == FileChange::Absence
                                 ? FormatAlertText(TextResource::fileMissingText, path)
                                 : NString(GetTextResourceString(TextResource::fileChangedUnderneath)));
}

}

void FollowFileOfNotebook(LiveRef<Notebook> notebook)
{
    NotebookFile const* const known = notebook ? FileOfNotebook(*notebook) : nullptr;
    static std::atomic<bool> isLooking = false; // a folder that never answers is asked once
    if (!known || notebook->filePath.empty() || notebook->needsNewName || IsHelpBrowser(*notebook) ||
        isLooking.exchange(true))
        return;
    const auto look = [path = notebook->filePath, stamp = known->facts.stamp, isKnown = known->comparison(),
                       number = notebook->number,
                       isNotebook = notebook->fileKind != Notebook::FileKind::Text &&
                                    notebook->fileKind != Notebook::FileKind::Package] {
        const FileChange change = changeOf(path, stamp, isKnown, isNotebook);
        isLooking = false;
        CallOnMainThread([=] {
            Notebook* const open = NotebookFromNumber(number);
            NotebookFile const* const file = open ? FileOfNotebook(*open) : nullptr;
            if (file && file->facts.stamp == stamp && open->filePath == path)
                showChange(*open, change);
        });
    };
    StartThread(look);
}
