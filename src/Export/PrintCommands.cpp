#include "Export/PrintingDialogs.h"
#include "Export/PrintNotebook.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CommandNumbers.h"
#include "Platform/Commands.h"

namespace {

bool print(CommandCall& call)
{
    Notebook* const notebook = call.notebook();
    return notebook && PrintNotebook(*notebook, PrintedPart::All, PrintDialogUse::Ask);
}

bool printSelection(CommandCall& call)
{
    Notebook* const notebook = call.notebook();
    if (!notebook)
        return false;
    if (!SelectedCells(*notebook).empty())
        return PrintNotebook(*notebook, PrintedPart::Selection, PrintDialogUse::Ask);
    ReportError(TextResource::selectCellsToPrint);
    return false;
}

template <void (*open)(Notebook&)>
bool openDialog(CommandCall& call)
{
    Notebook* const notebook = call.notebook();
    if (notebook)
        open(*notebook);
    return notebook;
}

}

void InitPrintCommands()
{
    using enum NMenuCommand;
    static constexpr CommandHandler Handlers[] = {
        {PrintDialog, PrintDialog, print},
        {PrintSelectionDialog, PrintSelectionDialog, printSelection},
        {SystemPrintOptionsDialog, SystemPrintOptionsDialog, openDialog<OpenPageSetup>},
        {PrintOptionsDialog, PrintOptionsDialog, openDialog<OpenPrintingOptions>},
    };
    AddCommandHandlers(Handlers);
}
