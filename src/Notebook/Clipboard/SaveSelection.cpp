#include "Notebook/Clipboard/SaveSelection.h"

#include "Foundation/Errors/Messages.h"
#include "Foundation/Files/FileCalls.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/Clipboard/ClipboardForms.h"
#include "Options/CommandTable.h"
#include "Platform/Commands.h"
#include "Platform/Dialogs/MacNavDialog.h"

#include <cerrno>

namespace {

// Empty when the user has cancelled.
std::string choosePath(std::string const& suffix, MacWindow* window)
{
    MacNavDialog dialog;
    dialog.purpose = MacNavDialog::Save;
    dialog.parent = window;
    dialog.formats.push_back({NString(FromUTF8(suffix)), {"*." + suffix}, suffix});
    return dialog.run() && !dialog.paths.empty() ? dialog.paths.front() : std::string();
}

ClipboardFormat formatNamed(char const* name)
{
    int value = 0;
    return name && CommandValueFromKeyword(NMenuCommand::SelectionSaveSpecial, name, value)
               ? ClipboardFormat(value)
               : ClipboardFormat::Text;
}

}

bool SaveSelectionSpecial(Notebook& notebook, MenuCommandRecord const& record)
{
    ExprObject const* const argument = record.argument.get();
    const bool namesFile = argument && argument->isList() && argument->length() > 0;
    ExprObject const* const format = namesFile ? argument->part(2) : argument;

    Clipboard copied;
    if (!CopySelection(notebook, copied))
        return false;
    const std::optional<RenderedForm> form =
        RenderForm(copied, formatNamed(format ? format->text() : nullptr));
    if (!form) {
        ReportError(TextResource::nothingToSaveAs);
        return false;
    }
    char const* const name = namesFile ? argument->text(1) : nullptr;
    const std::string path = name ? name : choosePath(form->suffix, notebook.window());
    if (path.empty())
        return false;
    if (ReplaceFile(path.c_str(), form->data))
        return true;
    ReportError(TextResource::cannotOpenFile, path, errno);
    return false;
}
