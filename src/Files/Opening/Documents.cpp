#include "Files/Opening/Documents.h"

#include "Files/Opening/FileCommands.h"
#include "Files/Opening/RecentFiles.h"
#include "Files/ReadNotebook.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/ShellState.h"
#include "Foundation/System/Threads.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/View/NotebookWindow.h"
#include "Platform/Commands.h"
#include "Platform/Dialogs/MacAlert.h"
#include "Platform/Dialogs/MacNavDialog.h"
#include "Resources/OptionDirectories.h"
#include "Resources/Paths.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <filesystem>
#include <vector>

namespace {

struct NotebookOwner
{
    LiveOwner<Notebook> owned;
};

class DocumentWindow final : private NotebookOwner, public NotebookWindow
{
public:
    explicit DocumentWindow(LiveOwner<Notebook> notebook)
        : NotebookOwner{std::move(notebook)}, NotebookWindow(*owned)
    {}

    void closeRequested() override { CloseNotebook(*owned); }
    Notebook* notebook() const override { return isClosed ? nullptr : owned.get(); }

    bool isClosed = false; // and goes soon
};

std::vector<FERef<DocumentWindow>>& documents = Everlasting<std::vector<FERef<DocumentWindow>>>();

// A window that would cover another one stands a step beside it.
void standApart(MacWindow& window)
{
    constexpr FixCoord step = 24 * FixCoordsPerPoint;
    const auto isCovering = [&](FERef<DocumentWindow> const& other) {
        const NRect place = window.globalContentBounds(), below = other->globalContentBounds();
        return other.get() != &window && place.left == below.left && place.top == below.top;
    };
    for (std::size_t tries = documents.size(); tries > 0 && std::ranges::any_of(documents, isCovering);
         --tries) {
        const NRect place = window.globalContentBounds();
        window.moveTo({place.left + step, place.top + step});
    }
}

void close(Notebook& notebook)
{
    const auto found = std::ranges::find_if(
        documents, [&](FERef<DocumentWindow> const& window) { return window->notebook() == &notebook; });
    if (found == documents.end())
        return;
    const FERef<DocumentWindow> window = *found;
    documents.erase(found);
    window->setVisible(false);
    window->isClosed = true;
    // It may be the window's own event that closes it.
    CallOnMainThread([window] {});
}

NoteDialogButton askToReviewChanges(bool isQuitting)
{
    const TextResource question =
        isQuitting ? TextResource::reviewChangesQuitText : TextResource::reviewChangesCloseText;
    const MacAlert alert{.message = FormatAlertText(question, {}),
                         .explanation = FormatAlertText(TextResource::reviewChangesSubText, {}),
                         .defaultButton = NoteDialogButton::ReviewChanges,
                         .cancelButton = NoteDialogButton::Cancel,
                         .otherButton = NoteDialogButton::DiscardChanges};
    return alert.run();
}

bool open(CommandCall& call)
{
    ExprObject const* const argument = call.record.argument.get();
    if (argument && argument->text())
        return OpenNotebookFile(argument->text());
    MacNavDialog dialog{.purpose = MacNavDialog::OpenSeveral,
                        .title = NString(GetTextResourceString(TextResource::openFileTitle))};
    if (!dialog.run())
        return false;
    for (std::string const& path : dialog.paths)
        OpenNotebookFile(path);
    return true;
}

}

MacWindow* ShowNotebook(LiveOwner<Notebook> notebook, bool isVisible)
{
    documents.push_back(FERef<DocumentWindow>::make(std::move(notebook)));
    DocumentWindow* const window = documents.back().get();
    standApart(*window);
    NoteSelectStart(*window->notebook());
    if (!isVisible)
        return window;
    window->setVisible(true);
    window->select();
    return window;
}

MacWindow* OpenNotebookFile(std::string const& path)
{
    if (Notebook const* const known = FindNotebookOfFile(path)) {
        known->window()->setVisible(true);
        known->window()->select();
        return known->window();
    }
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    if (!ReadNoteFile(*notebook, path))
        return nullptr;
    AddToRecentFiles(path);
    return ShowNotebook(std::move(notebook));
}

MacWindow* OpenFileByName(LiveRef<Notebook> notebook, std::string const& name)
{
    std::vector<std::string> folders = DirectoriesOfOption(CellStyleCommand::NotebookPath);
    folders.insert(folders.begin(),
                   notebook ? std::filesystem::path(notebook->filePath).parent_path().string() : "");
    for (std::string const& folder : folders) {
        const std::string path = std::filesystem::path(folder) / name; // an absolute name stays itself
        if (FileExistsAndReadable(path))
            return OpenNotebookFile(path);
    }
    ReportError(TextResource::fileNotFound, name);
    return nullptr;
}

LiveOwner<Notebook> MakeUntitledNotebook()
{
    static int count = 0;
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    notebook->name = GetTextResourceString(TextResource::untitledPrefix) + std::to_string(++count);
    return notebook;
}

MacWindow* NewNotebook()
{
    return ShowNotebook(MakeUntitledNotebook());
}

bool CloseNotebook(LiveRef<Notebook> notebook, bool isQuitting)
{
    if (!AskIfSaveChanges(notebook, isQuitting))
        return false;
    if (notebook)
        close(*notebook);
    return true;
}

bool CloseAllNotebooks(bool isQuitting)
{
    std::vector<LiveRef<Notebook>> notebooks;
    for (FERef<DocumentWindow> const& window : documents)
        notebooks.emplace_back(window->notebook());
    const auto isModified = [](LiveRef<Notebook> const& notebook) { return notebook->isModified(); };
    bool reviews = true;
    if (!NoDialogMode && std::ranges::count_if(notebooks, isModified) > 1) {
        const NoteDialogButton answer = askToReviewChanges(isQuitting);
        if (answer != NoteDialogButton::ReviewChanges && answer != NoteDialogButton::DiscardChanges)
            return false;
        reviews = answer == NoteDialogButton::ReviewChanges;
    }
    for (LiveRef<Notebook> const& notebook : notebooks) {
        if (reviews && !CloseNotebook(notebook, isQuitting))
            return false;
        if (notebook)
            close(*notebook);
    }
    return true;
}

void InitDocumentCommands()
{
    static constexpr CommandHandler Handlers[] = {
        {NMenuCommand::New, NMenuCommand::New, [](CommandCall&) { return NewNotebook() != nullptr; }},
        {NMenuCommand::Open, NMenuCommand::Open, open},
        {NMenuCommand::CloseAll, NMenuCommand::CloseAll, [](CommandCall&) { return CloseAllNotebooks(); }},
    };
    AddCommandHandlers(Handlers);
    InitFileCommands();
    InitRecentFiles();
}
