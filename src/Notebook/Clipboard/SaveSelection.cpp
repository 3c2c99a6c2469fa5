#include "Notebook/Clipboard/SaveSelection.h"

#include "Foundation/Errors/Messages.h"
#include "Foundation/Files/FileCalls.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/Clipboard/ClipboardForms.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Platform/Commands.h"
#include "Platform/Dialogs/MacNavDialog.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/FileNameTokens.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>

namespace {

struct SaveRequest
{
    std::string path;
    std::optional<ClipboardFormat> format;
};

std::optional<ClipboardFormat> formatNamed(char const* name)
{
    int value = 0;
    return name && CommandValueFromKeyword(NMenuCommand::SelectionSaveSpecial, name, value)
               ? std::optional(ClipboardFormat(value))
               : std::nullopt;
}

SaveRequest requestOf(ExprObject const* argument)
{
    if (!argument)
        return {};
    if (!argument->isList())
        return {{}, formatNamed(argument->text())};
    return {ExpandDirectoryToken(FileNameExprToPath(argument->part(1))),
            argument->length() > 1 ? formatNamed(argument->text(2)) : ClipboardFormat::Text};
}

// False when the user has cancelled.
bool askForRest(SaveRequest& request, Notebook const& notebook)
{
    std::vector<SavedForm> forms = SavedForms();
    if (request.format)
        std::erase_if(forms, [&](SavedForm const& form) { return form.format != request.format; });
    const std::filesystem::path file = notebook.filePath;
    MacNavDialog dialog{.purpose = MacNavDialog::Save,
                        .title = NString(GetTextResourceString(TextResource::saveFileTitle)),
                        .folder = file.parent_path().string(),
                        .name = file.empty() ? notebook.name : file.stem().string(),
                        .parent = notebook.window()};
    for (SavedForm const& form : forms)
        dialog.formats.push_back({NString(form.name), {"*." + form.suffix}, form.suffix});
    if (!dialog.run())
        return false;
    // Who writes another ending means its form.
    std::string const& path = dialog.paths.front();
    const auto named =
        std::ranges::find_if(forms, [&](SavedForm const& form) { return path.ends_with("." + form.suffix); });
    request = {path, (named == forms.end() ? forms[std::size_t(dialog.format)] : *named).format};
    return true;
}

bool save(Notebook const& notebook, Clipboard const& copied, MenuCommandRecord const& record)
{
    SaveRequest request = requestOf(record.argument.get());
    if (request.path.empty() && !askForRest(request, notebook))
        return false;
    const std::optional<RenderedForm> form =
        RenderForm(copied, request.format.value_or(ClipboardFormat::Text));
    if (!form) {
        ReportError(TextResource::nothingToSaveAs);
        return false;
    }
    if (ReplaceFile(request.path.c_str(), form->data))
        return true;
    ReportError(TextResource::cannotOpenFile, request.path, errno);
    return false;
}

}

bool SaveSelectionSpecial(Notebook& notebook, MenuCommandRecord const& record)
{
    Clipboard copied;
    return CopySelection(notebook, copied) && save(notebook, copied, record);
}

bool SaveNotebookSpecial(Notebook& notebook, MenuCommandRecord const& record)
{
    std::vector<cellRecord*> cells;
    for (cellRecord& cell : notebook.cells)
        cells.push_back(&cell);
    Clipboard copied;
    copied.setCells(cells);
    return save(notebook, copied, record);
}
