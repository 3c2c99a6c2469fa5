#include "Files/Opening/FileCommands.h"

#include "Files/Opening/RecentFiles.h"
#include "Files/ReadNotebook.h"
#include "Files/SaveNotebook.h"
#include "Foundation/ShellState.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Platform/Commands.h"
#include "Platform/Dialogs/MacAlert.h"
#include "Platform/Dialogs/MacNavDialog.h"
#include "Platform/MacWindow.h"
#include "Resources/Paths.h"
#include "Resources/TextResources.h"

#include <filesystem>

namespace {

struct FileForm
{
    char16_t const* name;
    std::string_view extension;
};
constexpr FileForm NotebookForm = {u"Notebook", ".nb"}, PackageForm = {u"Package", ".q"},
                   TextForm = {u"Text", ".txt"};

bool isSet(Notebook& notebook, CellStyleCommand option)
{
    return GetCellStyleBool(notebook.resolvedStyle(), option);
}

// As the window's title has it.
std::string fileName(Notebook const& notebook)
{
    return notebook.filePath.empty() ? notebook.name
                                     : std::filesystem::path(notebook.filePath).filename().string();
}

FileForm const& formOf(Notebook const& notebook)
{
    const bool isPackage = notebook.fileKind == Notebook::FileKind::Package;
    return isPackage ? PackageForm : notebook.fileKind == Notebook::FileKind::Text ? TextForm : NotebookForm;
}

MacNavDialog makeSaveDialog(Notebook& notebook)
{
    FileForm const& form = formOf(notebook);
    const std::string extension(form.extension);
    MacNavDialog dialog{.purpose = MacNavDialog::Save,
                        .title = NString(GetTextResourceString(TextResource::saveFileTitle)),
                        .folder = std::filesystem::path(notebook.filePath).parent_path().string(),
                        .name = fileName(notebook),
                        .parent = notebook.window()};
    const bool hasExtension = isSet(notebook, CellStyleCommand::IncludeFileExtension);
    if (hasExtension && std::filesystem::path(dialog.name).extension() != extension)
        dialog.name += extension;
    dialog.formats = {
        {NString(form.name), {"*" + extension}, hasExtension ? extension.substr(1) : std::string()}};
    return dialog;
}

NoteDialogButton askAboutChanges(Notebook& notebook, bool isQuitting)
{
    const std::string name = fileName(notebook);
    const MessageArgument arguments[] = {name};
    const TextResource question =
        isQuitting ? TextResource::saveChangesQuitText : TextResource::saveChangesText;
    const MacAlert alert{.message = FormatAlertText(question, arguments),
                         .defaultButton = NoteDialogButton::Save,
                         .cancelButton = NoteDialogButton::Cancel,
                         .otherButton = NoteDialogButton::DiscardChanges,
                         .parent = isQuitting ? nullptr : notebook.window()};
    return alert.run();
}

bool agreesToRevert(Notebook& notebook)
{
    const std::string name = fileName(notebook);
    const MessageArgument arguments[] = {name};
    const Warning warning{.parent = notebook.window()};
    return AskWarning(warning, FormatAlertText(TextResource::revertText, arguments), {}) ==
           NoteDialogButton::YesByDefault;
}

bool saveAndRemember(LiveRef<Notebook> const& notebook, std::string const& path)
{
    if (!SaveNotebookToPath(notebook, path))
        return false;
    AddToRecentFiles(path);
    return true;
}

template <bool (*function)(LiveRef<Notebook>)>
bool runOnNotebook(CommandCall& call)
{
    return call.notebook() && function(*call.notebook());
}

bool revert(CommandCall& call)
{
    ExprObject const* const argument = call.record.argument.get();
    const bool asks = !argument || !argument->text() || argument->text() != std::string_view("False");
    return call.notebook() && RevertNotebook(*call.notebook(), asks);
}

bool close(CommandCall& call)
{
    MacWindow* const window = call.window.get();
    if (window)
        window->closeRequested();
    return window;
}

}

bool SaveNotebook(LiveRef<Notebook> notebook)
{
    if (!notebook)
        return false;
    if (notebook->isTemplate)
        return true;
    if (notebook->filePath.empty())
        return SaveNotebookAs(notebook);
    return saveAndRemember(notebook, notebook->filePath);
}

bool SaveNotebookAs(LiveRef<Notebook> notebook)
{
    if (!notebook)
        return false;
    MacNavDialog dialog = makeSaveDialog(*notebook);
    if (!dialog.run() || dialog.paths.empty() || !notebook)
        return false;
    return saveAndRemember(notebook, dialog.paths.front());
}

bool RevertNotebook(LiveRef<Notebook> notebook, bool asks)
{
    if (!notebook || notebook->filePath.empty() || (asks && !agreesToRevert(*notebook)) || !notebook)
        return false;
    return ReadNoteFile(*notebook, notebook->filePath);
}

bool AskIfSaveChanges(LiveRef<Notebook> notebook, bool isQuitting)
{
    if (!notebook || !notebook->isModified() || !isSet(*notebook, CellStyleCommand::Saveable))
        return true;
    if (isSet(*notebook, CellStyleCommand::ClosingAutoSave) && !notebook->filePath.empty())
        return SaveNotebook(notebook);
    if (NoDialogMode || !isSet(*notebook, CellStyleCommand::ClosingSaveDialog))
        return true;
    switch (askAboutChanges(*notebook, isQuitting)) {
    case NoteDialogButton::Save:
        return SaveNotebook(notebook);
    case NoteDialogButton::DiscardChanges:
        return true;
    default:
        return false;
    }
}

Notebook* FindNotebookOfFile(std::string const& path)
{
    for (MacWindow* window = GetFirstWindowInList(); window; window = GetWindowAfter(window)) {
        Notebook* const notebook = window->notebook();
        if (notebook && !notebook->filePath.empty() && IsSameFile(notebook->filePath, path))
            return notebook;
    }
    return nullptr;
}

void InitFileCommands()
{
    static constexpr CommandHandler Handlers[] = {
        {NMenuCommand::Save, NMenuCommand::Save, runOnNotebook<SaveNotebook>},
        {NMenuCommand::SaveRename, NMenuCommand::SaveRename, runOnNotebook<SaveNotebookAs>},
        {NMenuCommand::Revert, NMenuCommand::Revert, revert},
        {NMenuCommand::Close, NMenuCommand::Close, close},
    };
    AddCommandHandlers(Handlers);
}
