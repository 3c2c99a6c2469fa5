#include "Application/ProgramCommands.h"

#include "Files/Opening/Documents.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/ProgramState.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CommandNumbers.h"
#include "Platform/Commands.h"

namespace {

bool showAboutBox(CommandCall&)
{
    return OpenNotebookFile(GetStartupDirectories().top + "/SystemFiles/FrontEnd/Documents/AboutBox.nb");
}

bool toggleDebugFlag(CommandCall& call)
{
    DebugFlag = !DebugFlag;
    if (auto* const window = dynamic_cast<NotebookWindow*>(call.window.get()))
        window->updateTitle();
    return true;
}

// For scripts that try the program; menus show whether it is on.
bool isTesting = false;

bool toggleTesting(CommandCall&)
{
    isTesting = !isTesting;
    return true;
}

ItemMark markOfTesting(CommandCall const&)
{
    return isTesting ? ItemMark::On : ItemMark::None;
}

bool explainLastBeep(CommandCall&)
{
    ShowErrorsDialog(false);
    return true;
}

bool hasBeeped(CommandCall const&)
{
    return !GetPendingError().text.empty();
}

}

void InitProgramCommands()
{
    static constexpr CommandHandler Handlers[] = {
        {CommandOrOption::AboutBoxDialog, showAboutBox},
        {CommandOrOption::ToggleDebugFlag, toggleDebugFlag},
        {CommandOrOption::ExplainBeepDialog, explainLastBeep, hasBeeped},
        {.commands = CommandOrOption::ToggleTestingFlag, .run = toggleTesting, .mark = markOfTesting},
    };
    AddCommandHandlers(Handlers);
}
