#include "Files/Opening/ChangedFiles.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/ContentSelection.h"
#include "Files/FileText.h"
#include "Files/Opening/FileCommands.h"
#include "Foundation/System/Threads.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/HelpLookup.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/NotebookWindow.h"
#include "Platform/Dialogs/NoteDialog.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <atomic>
#include <optional>

namespace {

// Where the user was, for another version of the notebook.
class RememberedPlace
{
public:
    explicit RememberedPlace(Notebook const& notebook)
    {
        if (auto const* const window = dynamic_cast<NotebookWindow*>(notebook.window()))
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
        if (auto const* const window = dynamic_cast<NotebookWindow*>(notebook.window()))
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

void showChange(Notebook& notebook)
{
    const bool isBusy =
        GetEvaluationServices().hasRunningEvaluation(notebook) || NoteDialog::isModalRunning();
    if (!notebook.isModified() && !isBusy) {
        const RememberedPlace place(notebook);
        const LiveRef<Notebook> open = notebook;
        if (RevertNotebook(open, false) && open)
            place.select(*open);
    } else if (auto* const window = dynamic_cast<NotebookWindow*>(notebook.window())) {
        window->setStatusText(NString(GetTextResourceString(TextResource::fileChangedUnderneath)).view());
    }
}

// What was touched and holds the same text has not changed.
bool isWrittenAnew(std::string const& path, FileStamp const& known,
                   std::function<bool(std::string_view)> const& isKnown)
{
    const FileStamp stamp = StampOfFile(path);
    if (stamp == known || stamp == FileStamp())
        return false;
    FileText file = ReadFileText(path);
    TakeTextUnits(file.text);
    LineEnds::normalize(file.text);
    return !file.error && !isKnown(file.text);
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
                       number = notebook->number] {
        const bool isChanged = isWrittenAnew(path, stamp, isKnown);
        isLooking = false;
        if (!isChanged)
            return;
        CallOnMainThread([=] {
            Notebook* const open = NotebookFromNumber(number);
            NotebookFile const* const file = open ? FileOfNotebook(*open) : nullptr;
            if (file && file->facts.stamp == stamp && open->filePath == path)
                showChange(*open);
        });
    };
    StartThread(look);
}
