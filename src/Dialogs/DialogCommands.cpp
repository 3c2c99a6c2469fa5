#include "Dialogs/DialogCommands.h"

#include "Dialogs/AlignGraphics.h"
#include "Dialogs/CellTagsDialog.h"
#include "Dialogs/FindDialog.h"
#include "Dialogs/HeadersAndFooters.h"
#include "Dialogs/Help/HelpBrowser.h"
#include "Dialogs/InsertDialogs.h"
#include "Dialogs/ListEditor.h"
#include "Dialogs/NotebookStatistics.h"
#include "Dialogs/OpenURLDialog.h"
#include "Dialogs/Options/OptionInspector.h"
#include "Dialogs/SelectionDialogs.h"
#include "Dialogs/SpellChecker.h"
#include "Dialogs/StyleNameDialog.h"
#include "Notebook/NotebookCommands.h"
#include "Options/CommandNumbers.h"

void InitDialogCommands()
{
    static constexpr CommandHandler Handlers[] = {
        {NMenuCommand::CellContextDialog, OnNotebook<OpenCellContextDialog>},
        {NMenuCommand::CellTagsEditDialog, OnNotebook<OpenCellTagsDialog>},
        {NMenuCommand::CheckSpelling, OnNotebook<OpenSpellChecker>},
        {NMenuCommand::CreateCounterBoxDialog, OnNotebook<OpenCounterDialog>},
        {NMenuCommand::CreateGridBoxDialog, OnNotebook<OpenTableDialog>},
        {NMenuCommand::CreateHyperlinkDialog, OnNotebook<OpenHyperlinkDialog>},
        {NMenuCommand::CreateValueBoxDialog, OnNotebook<OpenValueDialog>},
        {NMenuCommand::FindDialog, OnNotebook<OpenFindDialog>},
        {NMenuCommand::FontSizeDialog, OnNotebook<OpenFontSizeDialog>},
        {NMenuCommand::GraphicsAlign, OnNotebook<OpenAlignGraphics>},
        {NMenuCommand::HeadersFootersDialog, OnNotebook<OpenHeadersAndFooters>},
        {NMenuCommand::InsertRawExpression, OnNotebook<OpenExpressionDialog>},
        {NMenuCommand::KernelConfigurationDialog, [](CommandCall&) { return ConfigureKernels(); }},
        {NMenuCommand::NotebookStatisticsDialog, OnNotebook<OpenNotebookStatistics>},
        {NMenuCommand::OpenURL, [](CommandCall&) { return RunOpenURLDialog(); }},
        {NMenuCommand::StyleDialog, OnNotebook<AskForStyle>},
    };
    AddCommandHandlers(Handlers);
    InitOptionInspector();
    InitHelpBrowser();
}
