#include "Export/PrintingDialogs.h"
#include "Export/PrintNotebook.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/NotebookCommands.h"
#include "Options/CommandNumbers.h"

namespace {

bool print(Notebook& notebook)
{
    return PrintNotebook(notebook, PrintedPart::All, PrintDialogUse::Ask);
}

bool printSelection(Notebook& notebook)
{
    if (!SelectedCells(notebook).empty())
        return PrintNotebook(notebook, PrintedPart::Selection, PrintDialogUse::Ask);
    ReportError(TextResource::selectCellsToPrint);
    return false;
}

}

void InitPrintCommands()
{
    static constexpr CommandHandler Handlers[] = {
        {NMenuCommand::PrintDialog, OnNotebook<print>},
        {NMenuCommand::PrintSelectionDialog, OnNotebook<printSelection>},
        {NMenuCommand::SystemPrintOptionsDialog, OnNotebook<OpenPageSetup>},
        {NMenuCommand::PrintOptionsDialog, OnNotebook<OpenPrintingOptions>},
    };
    AddCommandHandlers(Handlers);
}
