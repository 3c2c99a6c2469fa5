#include "Files/Opening/FileCommands.h"
#include "Files/BackgroundSaves.h"

#include "Cells/CellOperations.h"
#include "Files/FileKinds.h"
#include "Files/FileText.h"
#include "Files/FileThread.h"
#include "Files/Opening/ChangedFiles.h"
#include "Files/Opening/Documents.h"
#include "Files/Opening/FileDialogs.h"
#include "Files/Opening/ReadForUser.h"
#include "Files/Opening/RecentFiles.h"
#include "Files/ReadNotebook.h"
#include "Files/SaveNotebook.h"
#include "Foundation/ProgramState.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellCommands.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/Clipboard/FileCells.h"
#include "Notebook/Clipboard/SaveSelection.h"
#include "Notebook/HelpLookup.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/PageHistory.h"
#include "Notebook/StyleDefinitions.h"
#include "Notebook/View/NotebookWindow.h"
#include "Notebook/View/WindowTitle.h"
#include "Options/CommandNumbers.h"
#include "Platform/Commands.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/FileNameTokens.h"

#include <algorithm>
#include <filesystem>
#include <optional>
#include <vector>

namespace {

bool isSet(Notebook& notebook, StyleOption option)
{
    return notebook.isOn(option);
}

AlertButton askAboutChanges(Notebook& notebook, bool isQuitting)
{
    const std::string name = NameOfNotebook(notebook);
    const MessageArgument arguments[] = {name};
    const bool hasNoChanges = IsModifiedByFileAlone(notebook);
    const TextResource question = hasNoChanges ? TextResource::notInFileText
                                  : isQuitting ? TextResource::saveChangesQuitText
                                               : TextResource::saveChangesText;
    const DesktopAlert alert{.message = FormatAlertText(question, arguments),
                             .defaultButton = AlertButton::Save,
                             .cancelButton = AlertButton::Cancel,
                             .otherButton = hasNoChanges ? AlertButton::No : AlertButton::DiscardChanges,
                             .parent = notebook.window(),
                             .blocksAll = isQuitting};
    return alert.run();
}

bool agreesToRevert(Notebook& notebook)
{
    const std::string name = NameOfNotebook(notebook);
    const MessageArgument arguments[] = {name};
    const DesktopAlert alert{.message = FormatAlertText(TextResource::revertText, arguments),
                             .defaultButton = AlertButton::Cancel,
                             .otherButton = AlertButton::DiscardChanges,
                             .parent = notebook.window()};
    return alert.run() == AlertButton::DiscardChanges;
}

bool saveAndRemember(LiveRef<Notebook> const& notebook, std::string const& path)
{
    if (!SaveNotebookToPath(notebook, path))
        return false;
    if (!notebook)
        return true;
    if (!notebook->filePath.empty())
        AddToRecentFiles(notebook->filePath);
    ShowStatusText(*notebook, {}); // which may tell of the file that was there before
    return true;
}

// [file name, type, options]: a file name alone, or a list of them.
struct NamedFile
{
    std::string path, type;
};
std::optional<NamedFile> fileOfArgument(ExprObject const* argument)
{
    if (!argument)
        return std::nullopt;
    const bool isList = argument->isList() && argument->length() > 0;
    NamedFile file = {ExpandDirectoryToken(FileNameExprToPath(isList ? argument->part(1) : argument)), {}};
    if (isList && argument->length() > 1 && argument->text(2))
        file.type = argument->text(2);
    return file.path.empty() ? std::nullopt : std::optional(std::move(file));
}

std::vector<ChosenFile> filesFor(CommandCall& call, FileUse use)
{
    if (const std::optional<NamedFile> file = fileOfArgument(call.record.argument.get()))
        return {{file->path, {}}};
    return AskForFiles(use, call.window.get());
}

// Those that are left for the program itself.
std::vector<std::string> withoutActions(std::vector<ChosenFile> const& files, DesktopWindow* window)
{
    std::vector<std::string> paths;
    for (ChosenFile const& file : files)
        if (file.action)
            RunFileAction(file.action, file.path, window);
        else
            paths.push_back(file.path);
    return paths;
}

bool open(CommandCall& call)
{
    const std::vector<ChosenFile> files = filesFor(call, FileUse::Open);
    const std::vector<std::string> paths = withoutActions(files, nullptr);
    bool isAnyOpen = paths.size() < files.size();
    for (std::string const& path : paths)
        isAnyOpen = OpenFile(path) || isAnyOpen;
    return isAnyOpen;
}

bool import(CommandCall& call)
{
    const bool isPicture = call.record.command == CommandOrOption::ImportPictures;
    const std::vector<ChosenFile> files =
        filesFor(call, isPicture ? FileUse::ImportPictures : FileUse::Import);
    const std::vector<std::string> paths = withoutActions(files, call.window.get());
    if (paths.empty())
        return !files.empty();
    Clipboard content;
    if (!TakeCellsOfFiles(paths, content))
        return false;
    Notebook* const target = call.notebook() ? call.notebook() : NewNotebook()->notebook();
    SelectGapBehindCells(*target);
    if (!PasteFromClipboard(*target, content, {.addedBrackets = AddedBrackets::Formulas}))
        return false;
    if (target->display)
        target->display->scrollToSelection();
    return true;
}

// The file that the selected text names.
bool openSelection(CommandCall& call)
{
    Clipboard selected;
    if (!call.notebook() || !CopySelection(*call.notebook(), selected) || selected.isEmpty())
        return false;
    const std::string name = ToUTF8(TextOfCell(*selected.cells().first()));
    DesktopWindow* const window = name.empty() ? nullptr : OpenFileByName(*call.notebook(), name);
    if (window && window->notebook() && !window->notebook()->filePath.empty())
        AddToRecentFiles(window->notebook()->filePath);
    return window != nullptr;
}

// In another format the notebook stays with its own file.
bool saveAs(CommandCall& call)
{
    if (!call.notebook())
        return false;
    ExprObject const* const argument = call.record.argument.get();
    if (!argument)
        return SaveNotebookAs(*call.notebook());
    const bool namesFormAlone =
        call.record.command == CommandOrOption::SaveRenameSpecial && !argument->isList();
    const std::optional<NamedFile> file = namesFormAlone ? std::nullopt : fileOfArgument(argument);
    const bool isOwnForm =
        file &&
        (file->type.empty() || file->type == RowOfFormat(FormatOfFileKind(call.notebook()->fileKind)).name);
    return isOwnForm ? saveAndRemember(*call.notebook(), file->path)
                     : SaveNotebookSpecial(*call.notebook(), call.record);
}

// Where the notebook may not be saved, what the user has made of it can be under another name.
bool saveForUser(Notebook& notebook)
{
    return isSet(notebook, StyleOption::Saveable) ? SaveNotebook(notebook) : SaveNotebookAs(notebook);
}

bool save(CommandCall& call)
{
    return call.record.argument ? saveAs(call) : call.notebook() && saveForUser(*call.notebook());
}

bool revert(CommandCall& call)
{
    ExprObject const* const argument = call.record.argument.get();
    const bool asks = !argument || !argument->text() || argument->text() != std::string_view("False");
    return call.notebook() && RevertNotebook(*call.notebook(), asks);
}

// A palette in which keys choose is closed itself.
DesktopWindow* windowToClose(CommandCall const& call)
{
    DesktopWindow* const focus = call.record.isFromUser ? GetFocusWindow() : nullptr;
    return focus && IsPaletteWindow(*focus) && focus->notebook()->selection.content ? focus
                                                                                    : call.window.get();
}

bool close(CommandCall& call)
{
    DesktopWindow* const window = windowToClose(call);
    if (!window || (call.notebook() && !window->hasAttribute(CloseBox)))
        return false;
    window->closeRequested();
    return true;
}

bool collapse(CommandCall& call)
{
    DesktopWindow* const window = call.window.get();
    if (!window || !window->canMinimize() || window->isMinimized())
        return false;
    window->setMinimized(true);
    return true;
}

// Their order stays.
bool bringAllForward(CommandCall&)
{
    std::vector<DesktopWindow*> windows = MatchingWindows(NotebookWindows | PaletteWindows | OtherWindows);
    std::ranges::reverse(windows);
    for (DesktopWindow* const window : windows)
        window->bringForward();
    return !windows.empty();
}

}

bool SaveNotebook(LiveRef<Notebook> notebook)
{
    if (!notebook)
        return false;
    if (notebook->isTemplate)
        return true;
    if (notebook->filePath.empty() || notebook->needsNewName)
        return SaveNotebookAs(notebook);
    return saveAndRemember(notebook, notebook->filePath);
}

bool SaveNotebookAs(LiveRef<Notebook> notebook)
{
    const SaveChoice choice = notebook ? AskForNameOf(*notebook) : SaveChoice();
    if (choice.path.empty() || !notebook)
        return false;
    if (choice.action)
        RunFileAction(choice.action, choice.path, notebook->window());
    else if (choice.form == BestClipboardFormat)
        return saveAndRemember(notebook, choice.path);
    else
        SaveNotebookInForm(*notebook, choice.path, choice.form);
    return false;
}

bool RevertNotebook(LiveRef<Notebook> notebook, bool asks)
{
    if (notebook && IsHelpBrowser(*notebook))
        return notebook->history().showAgain();
    if (!notebook || notebook->filePath.empty() || (asks && !agreesToRevert(*notebook)) || !notebook)
        return false;
    AwaitBackgroundSave(*notebook);
    if (!ReadInPlace(notebook, [&] { return ReadForUser(notebook, notebook->filePath); }))
        return false;
    ForgetStyleSheetEdits(notebook->filePath);
    ShowStatusText(*notebook, {});
    return true;
}

// What becomes of a file that others have changed is the user's decision.
static bool savesItself(Notebook& notebook)
{
    return isSet(notebook, StyleOption::ClosingAutoSave) && isSet(notebook, StyleOption::Saveable) &&
           !notebook.filePath.empty() && (NoDialogMode || IsInItsFile(notebook));
}

bool AsksAboutChanges(Notebook& notebook)
{
    if (NoDialogMode)
        return false;
    MarkIfLostByClosing(notebook);
    return ShowsModifiedMark(notebook) && !savesItself(notebook);
}

bool AskIfSaveChanges(LiveRef<Notebook> notebook, bool isQuitting)
{
    const bool isAsked = notebook && AsksAboutChanges(*notebook);
    if (!notebook || !notebook->isModified())
        return true;
    if (savesItself(*notebook))
        return SaveNotebook(notebook);
    if (!isAsked)
        return true;
    switch (askAboutChanges(*notebook, isQuitting)) {
    case AlertButton::Save:
        return notebook && saveForUser(*notebook);
    case AlertButton::DiscardChanges:
    case AlertButton::No:
        return true;
    default:
        return false;
    }
}

static std::optional<FileStamp> stampNow(std::string const& path)
{
    return CallOnFileThread(TextResource::readingFileProgress, [path] { return StampOfFile(path); });
}

static bool isSameFile(FileStamp const& a, FileStamp const& b)
{
    return a.file != 0 && a.file == b.file && a.device == b.device;
}

static std::vector<LiveRef<Notebook>> notebooksWithFiles()
{
    std::vector<LiveRef<Notebook>> open;
    for (DesktopWindow* window = GetFirstWindowInList(); window; window = GetWindowAfter(window))
        if (Notebook* const notebook = window->notebook();
            notebook && !notebook->filePath.empty() && !IsHelpBrowser(*notebook))
            open.emplace_back(*notebook);
    return open;
}

Notebook* FindNotebookWithPath(std::string const& path)
{
    for (LiveRef<Notebook> const& notebook : notebooksWithFiles())
        if (notebook->filePath == path)
            return notebook.get();
    return nullptr;
}

// A link leads to the same file. Of open files little is asked, since their folders may not answer any more.
Notebook* FindNotebookOfFile(std::string const& path)
{
    if (Notebook* const notebook = FindNotebookWithPath(path))
        return notebook;
    const std::vector<LiveRef<Notebook>> open = notebooksWithFiles();
    if (open.empty())
        return nullptr;
    const std::optional<FileStamp> stamp = stampNow(path);
    for (LiveRef<Notebook> const& notebook : open) {
        NotebookFile const* const file = notebook && stamp ? FileOfNotebook(*notebook) : nullptr;
        if (!file || !isSameFile(*stamp, file->facts.stamp))
            continue;
        // Where its own file was replaced, a new one may have got the number that became free.
        const std::optional<FileStamp> own = stampNow(notebook->filePath);
        if (notebook && own && isSameFile(*stamp, *own))
            return notebook.get();
    }
    return nullptr;
}

void InitFileCommands()
{
    static constexpr CommandHandler Handlers[] = {
        {CommandOrOption::Open, open},
        {{CommandOrOption::Import, CommandOrOption::ImportPictures}, import},
        {CommandOrOption::OpenSelection, openSelection},
        {CommandOrOption::Save, save},
        {{CommandOrOption::SaveRename, CommandOrOption::SaveRenameSpecial}, saveAs},
        {CommandOrOption::Revert, revert},
        {CommandOrOption::Close, close},
        {CommandOrOption::WindowMiniaturize, collapse},
        {{CommandOrOption::AllWindowsFront, CommandOrOption::BringToFront}, bringAllForward},
    };
    AddCommandHandlers(Handlers);
}
