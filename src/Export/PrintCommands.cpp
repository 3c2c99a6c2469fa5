#include "Export/PrintingDialogs.h"
#include "Export/PrintNotebook.h"
#include "Files/SaveNotebook.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/NotebookCommands.h"
#include "Options/CommandNumbers.h"

namespace {

bool printPart(Notebook& notebook, PrintedPart part)
{
    const LiveRef<Notebook> printed(notebook);
    return AgreesToPresentResults(notebook) && printed && PrintNotebook(*printed, part, PrintDialogUse::Ask);
}

bool print(Notebook& notebook)
{
    return printPart(notebook, PrintedPart::All);
}

bool printSelection(Notebook& notebook)
{
    if (!SelectedCells(notebook).empty())
        return printPart(notebook, PrintedPart::Selection);
    ReportError(TextResource::selectCellsToPrint);
    return false;
}

}

void InitPrintCommands()
{
    static constexpr CommandHandler Handlers[] = {
        {CommandOrOption::PrintDialog, OnNotebook<print>},
        {CommandOrOption::PrintSelectionDialog, OnNotebook<printSelection>},
        {CommandOrOption::SystemPrintOptionsDialog, OnNotebook<OpenPageSetup>},
        {CommandOrOption::PrintOptionsDialog, OnNotebook<OpenPrintingOptions>},
    };
    AddCommandHandlers(Handlers);
}
