#include "Application/ProgramCommands.h"

#include "Files/Opening/Documents.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/ShellState.h"
#include "Platform/Commands.h"

namespace {

bool showAboutBox(CommandCall&)
{
    return OpenNotebookFile(GetStartupDirectories().top + "/SystemFiles/FrontEnd/Documents/AboutBox.nb");
}

bool explainLastBeep(CommandCall&)
{
    ShowErrorsDialog(false);
    return true;
}

}

void InitProgramCommands()
{
    static constexpr CommandHandler Handlers[] = {
        {NMenuCommand::AboutBoxDialog, NMenuCommand::AboutBoxDialog, showAboutBox},
        {NMenuCommand::ExplainBeepDialog, NMenuCommand::ExplainBeepDialog, explainLastBeep},
    };
    AddCommandHandlers(Handlers);
}
