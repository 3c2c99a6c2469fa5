#include "Application/ProgramCommands.h"

#include "Cells/CellContent.h"
#include "Cells/Typeset/StyleReasons.h"
#include "Files/Opening/Documents.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/ProgramState.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookCommands.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CommandNumbers.h"
#include "Platform/Commands.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Resources/TextResources.h"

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

bool explainStyles(Notebook& notebook)
{
    Cell* const cell =
        notebook.selection.content ? notebook.selection.anchorCell : FirstSelectedCell(notebook);
    if (!cell)
        return false;
    ContentSelection const* const part = notebook.selection.content.get();
    const std::vector<StyleReason> reasons =
        StyleReasonsIn(*cell, part && !part->range().isCaret() ? part : nullptr);
    String list;
    for (auto const& [code, reason] : reasons)
        list.append(code).append(u": ").append(String(GetTextResourceString(reason)).view()).append(u"\n");
    const TextResource text = reasons.empty() ? TextResource::noStyleReasons : TextResource::styleReasonsText;
    DesktopAlert{.message = FormatAlertText(text, {}),
                 .quoted = list,
                 .parent = notebook.window(),
                 .icon = AlertIcon::Note}
        .run();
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
        {CommandOrOption::ExplainStylesDialog, OnNotebook<explainStyles>},
        {.commands = CommandOrOption::ToggleTestingFlag, .run = toggleTesting, .mark = markOfTesting},
    };
    AddCommandHandlers(Handlers);
}
