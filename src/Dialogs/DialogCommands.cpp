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
        {CommandOrOption::CellContextDialog, OnNotebook<OpenCellContextDialog>},
        {CommandOrOption::CellTagsEditDialog, OnNotebook<OpenCellTagsDialog>},
        {CommandOrOption::CheckSpelling, OnNotebook<OpenSpellChecker>},
        {CommandOrOption::CreateCounterBoxDialog, OnNotebook<OpenCounterDialog>},
        {CommandOrOption::CreateGridBoxDialog, OnNotebook<OpenTableDialog>},
        {CommandOrOption::CreateHyperlinkDialog, OnNotebook<OpenHyperlinkDialog>},
        {CommandOrOption::CreateValueBoxDialog, OnNotebook<OpenValueDialog>},
        {CommandOrOption::FindDialog, OnNotebook<OpenFindDialog>},
        {CommandOrOption::FontSizeDialog, OnNotebook<OpenFontSizeDialog>},
        {CommandOrOption::GraphicsAlign, OnNotebook<OpenAlignGraphics>},
        {CommandOrOption::HeadersFootersDialog, OnNotebook<OpenHeadersAndFooters>},
        {CommandOrOption::InsertRawExpression, OnNotebook<OpenExpressionDialog>},
        {CommandOrOption::KernelConfigurationDialog, [](CommandCall&) { return ConfigureKernels(); }},
        {CommandOrOption::NotebookStatisticsDialog, OnNotebook<OpenNotebookStatistics>},
        {CommandOrOption::OpenURL, [](CommandCall&) { return RunOpenURLDialog(); }},
        {CommandOrOption::StyleDialog, OnNotebook<AskForStyle>},
    };
    AddCommandHandlers(Handlers);
    InitOptionInspector();
    InitHelpBrowser();
}
