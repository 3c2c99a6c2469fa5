#include "Kernels/Debugger/DebuggerWindows.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Files/Opening/Documents.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Debugger/Debugger.h"
#include "Kernels/Kernel.h"
#include "Kernels/Packets/NotebookArguments.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/NotebookWindows.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/MacWindow.h"
#include "Platform/WindowGeometry.h"
#include "Resources/TextResources.h"

#include <iterator>

namespace {

using enum CellStyleCommand;

constexpr struct
{
    TextResource title, content;
    CellStyleCommand isShown, size, margins; // size: None for one that fits its content
    LiveRef<Notebook> Debugger::*notebook;
} Windows[] = {
    {TextResource::debuggerControlsTitle, TextResource::debuggerControlsNotebook, DebuggerSettingsShowTools,
     None, DebuggerSettingsToolsWindowMargins, &Debugger::tools},
    {TextResource::debuggerStackTitle, TextResource::debuggerStackNotebook, DebuggerSettingsShowStack,
     DebuggerSettingsStackWindowSize, DebuggerSettingsStackWindowMargins, &Debugger::stack},
    {TextResource::debuggerBreakpointsTitle, TextResource::debuggerBreakpointsNotebook,
     DebuggerSettingsShowBreakpoints, DebuggerSettingsBreakpointsWindowSize,
     DebuggerSettingsBreakpointsWindowMargins, &Debugger::list},
};

bool isToBeShown(CellStyleCommand option)
{
    return IsDebuggerEnabled() && GetCellStyleBool(GetGlobalCellStyle(), option);
}

// Where the user has put it; nothing for a window that was never moved.
void addPlace(CellStyleCommand option, char const* name, std::vector<ExprRef>& options)
{
    if (option == None || !CellStyleSetsOption(GetGlobalCellStyle(), option))
        return;
    const NMenuCommand command = CellStyleCommandTable[std::size_t(option)].command;
    options.push_back(
        MakeRuleExpr(MakeSymbolExpr(name), CellStyleOptionValue(GetGlobalCellStyle(), command)->written()));
}

// The user's work stays in front.
ExprRef hidden(ExprRef const& notebook)
{
    return ExprAppend(notebook, MakeRuleExpr(MakeSymbolExpr("Visible"), Symbol::False));
}

}

Notebook* OpenDebuggerWindow(Kernel& kernel, DebuggerWindow which)
{
    auto const& window = Windows[std::size_t(which)];
    LiveRef<Notebook>& shown = kernel.debugger.*window.notebook;
    if (shown)
        return shown.get();
    const ExprRef content = ParseStringToExpr(GetTextResourceString(window.content));
    Notebook* const notebook = content ? OpenNotebookExpression(hidden(content).get()) : nullptr;
    if (!notebook)
        return nullptr;
    shown = *notebook;
    std::vector<ExprRef> options = {
        MakeRuleExpr(MakeSymbolExpr("WindowTitle"), MakeStringExpr(GetTextResourceString(window.title))),
        MakeRuleExpr(MakeSymbolExpr("Evaluator"), MakeStringExpr(kernel.name))};
    addPlace(window.margins, "WindowMargins", options);
    addPlace(window.size, "WindowSize", options);
    std::vector<ExprObject const*> rules;
    for (ExprRef const& option : options)
        rules.push_back(option.get());
    if (sCellStyle* const style = ReadCellStyleFromExprs(rules, notebook->style(), {.notebook = notebook}))
        notebook->setStyle(style);
    NoteSetVisible(*notebook, isToBeShown(window.isShown));
    return notebook;
}

void UpdateDebuggerWindows()
{
    for (auto const& kernel : Kernels())
        for (std::size_t i = 0; i < std::size(Windows) && kernel->config.usesPackets; ++i) {
            LiveRef<Notebook> const& notebook = kernel->debugger.*Windows[i].notebook;
            const bool isShown = isToBeShown(Windows[i].isShown);
            if (isShown && !notebook)
                OpenDebuggerWindow(*kernel, DebuggerWindow(i));
            else if (notebook)
                NoteSetVisible(*notebook, isShown);
        }
}

void NoteDebuggerWindowClosing(Notebook& notebook)
{
    MacWindow* const shown = FindWindowByNotebookNumber(notebook.number);
    for (auto const& kernel : Kernels())
        for (auto const& window : Windows)
            if (shown && (kernel->debugger.*window.notebook).get() == &notebook) {
                sCellStyle* const placed =
                    SetWindowGeometryOptions(shown->globalContentBounds(), GetGlobalCellStyle(),
                                             {window.margins, window.size}, {true, true});
                ApplyGlobalOptionChanges(SetCellStyleBool(placed, window.isShown, false));
                return;
            }
}

void CloseDebuggerWindows(Kernel& kernel)
{
    for (auto const& window : Windows) {
        const LiveRef<Notebook> notebook = std::exchange(kernel.debugger.*window.notebook, {});
        if (!notebook)
            continue;
        notebook->setModified(false);
        CloseNotebook(*notebook);
    }
}

void ClearDebuggerStack(Kernel& kernel)
{
    Notebook* const notebook = kernel.debugger.stack.get();
    if (!notebook || notebook->cells.isEmpty())
        return;
    CellListEdit edit(*notebook, CellListEdit::Undo::None);
    while (!notebook->cells.isEmpty())
        edit.remove(*notebook->cells.first());
}
