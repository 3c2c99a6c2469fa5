#include "Notebook/Clipboard/SaveSelection.h"

#include "Files/Opening/FileDialogs.h"
#include "Files/SaveNotebook.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/Clipboard/ClipboardForms.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Platform/Commands.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/FileNameTokens.h"

#include <algorithm>
#include <utility>

namespace {

struct SaveRequest
{
    std::string path;
    std::optional<ClipboardFormat> format;
};

std::optional<ClipboardFormat> formatNamed(char const* name)
{
    if (name && name == std::string_view("Notebook"))
        return ClipboardFormat::CompleteNotebook;
    int value = 0;
    return name && CommandValueFromKeyword(NMenuCommand::SelectionSaveSpecial, name, value)
               ? std::optional(ClipboardFormat(value))
               : std::nullopt;
}

SaveRequest requestOf(ExprObject const* argument)
{
    if (!argument || (argument->isList() && argument->length() == 0))
        return {};
    if (!argument->isList())
        return {{}, formatNamed(argument->text())};
    return {ExpandDirectoryToken(FileNameExprToPath(argument->part(1))),
            argument->length() > 1 ? formatNamed(argument->text(2)) : ClipboardFormat::Text};
}

bool save(Clipboard const& copied, std::string const& path, ClipboardFormat format)
{
    std::optional<RenderedForm> form = RenderForm(copied, format);
    if (form)
        return SaveForOthers(path, std::move(form->data));
    ReportError(TextResource::nothingToSaveAs);
    return false;
}

// What the argument leaves open the user chooses.
bool save(Notebook& notebook, Clipboard const& copied, MenuCommandRecord const& record)
{
    const SaveRequest request = requestOf(record.argument.get());
    if (!request.path.empty())
        return save(copied, request.path, request.format.value_or(ClipboardFormat::Text));
    const std::optional<SavedForm> named = request.format ? SavedFormOf(*request.format) : std::nullopt;
    if (request.format && !named) {
        ReportError(TextResource::nothingToSaveAs);
        return false;
    }
    const std::vector<SavedForm> forms = named ? std::vector{*named} : SavedForms();
    const LiveRef<Notebook> asked = notebook;
    const SaveChoice choice = AskWhereToSave(notebook, forms, FileDialog::SaveSelection);
    if (choice.path.empty() || !asked)
        return false;
    if (!choice.action)
        return save(copied, choice.path, choice.form);
    RunFileAction(choice.action, choice.path, asked->window());
    return true;
}

void copyAll(Notebook& notebook, Clipboard& copied)
{
    std::vector<cellRecord*> cells;
    for (cellRecord& cell : notebook.cells)
        cells.push_back(&cell);
    copied.setCells(cells);
}

}

bool SaveSelectionSpecial(Notebook& notebook, MenuCommandRecord const& record)
{
    Clipboard copied;
    return CopySelection(notebook, copied) && save(notebook, copied, record);
}

bool SaveNotebookSpecial(Notebook& notebook, MenuCommandRecord const& record)
{
    Clipboard copied;
    copyAll(notebook, copied);
    return save(notebook, copied, record);
}

bool SaveNotebookInForm(Notebook& notebook, std::string const& path, ClipboardFormat form)
{
    Clipboard copied;
    copyAll(notebook, copied);
    return save(copied, path, form);
}
