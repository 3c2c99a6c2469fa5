#include "Dialogs/DialogCommands.h"

#include "Dialogs/CellTagsDialog.h"
#include "Dialogs/FindDialog.h"
#include "Dialogs/Help/HelpBrowser.h"
#include "Dialogs/Options/OptionInspector.h"
#include "Dialogs/SpellChecker.h"
#include "Dialogs/StyleNameDialog.h"
#include "Notebook/NotebookCommands.h"
#include "Options/CommandNumbers.h"

void InitDialogCommands()
{
    static constexpr CommandHandler Handlers[] = {
        {NMenuCommand::CellTagsEditDialog, OnNotebook<OpenCellTagsDialog>},
        {NMenuCommand::CheckSpelling, OnNotebook<OpenSpellChecker>},
        {NMenuCommand::FindDialog, OnNotebook<OpenFindDialog>},
        {NMenuCommand::StyleDialog, OnNotebook<AskForStyle>},
    };
    AddCommandHandlers(Handlers);
    InitOptionInspector();
    InitHelpBrowser();
}
