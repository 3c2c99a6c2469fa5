#include "Kernels/Debugger/DebuggerWindows.h"

#include "Boxes/EvaluationServices.h"
#include "Drawing/Screens.h"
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
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/DesktopWindow.h"
#include "Platform/WindowGeometry.h"
#include "Resources/TextResources.h"

#include <iterator>

namespace {

using enum StyleOption;

constexpr struct Window
{
    TextResource title, content;
    StyleOption isShown, size, margins; // size: None for one that fits its content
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

bool isToBeShown(StyleOption option)
{
    return IsDebuggerEnabled() && GetCellStyleBool(GetGlobalCellStyle(), option);
}

// Beside the controls: the breakpoints above the stack.
Rect usualArea(Debugger const& debugger, DebuggerWindow which)
{
    constexpr FixCoord gap = 4 * FixCoordsPerPoint, width = 400 * FixCoordsPerPoint,
                       leastHeight = 100 * FixCoordsPerPoint, titleBar = 24 * FixCoordsPerPoint;
    const Rect screen = GetMainScreenBounds();
    const auto beside = [&](Rect const& controls) {
        const FixCoord left = controls.left - gap - width, height = controls.height();
        return which == DebuggerWindow::Stack
                   ? Rect{left, controls.bottom + titleBar + gap, screen.right - gap, screen.bottom - gap}
                   : Rect{left, screen.top + gap, controls.left - gap, screen.top + gap + height};
    };
    const auto fits = [&](Rect const& area) {
        return area.left >= screen.left && area.bottom <= screen.bottom && area.height() >= leastHeight;
    };
    DesktopWindow* const controls = debugger.tools ? debugger.tools->window() : nullptr;
    const Rect area = controls ? beside(controls->globalContentBounds()) : EmptyRect;
    return fits(area)
               ? area
               : beside({screen.right - width / 2, screen.top + gap, screen.right - gap, screen.top + width});
}

void rememberPlace(Window const& window, Notebook const& notebook)
{
    if (DesktopWindow* const shown = notebook.window())
        ApplyGlobalOptionChanges(SetWindowGeometryOptions(shown->globalContentBounds(), GetGlobalCellStyle(),
                                                          {window.margins, window.size}, {true, true}));
}

ExprRef lengthExpr(FixCoord length)
{
    return length == OptionCode::AutomaticMargin ? ExprRef(Symbol::Automatic)
                                                 : MakeRealExpr(double(length) / FixCoordsPerPoint);
}

// Where the user has put it, else where it usually stands. The controls find their own place.
void addPlace(Window const& window, Debugger const& debugger, std::vector<ExprRef>& options)
{
    CellStyle* style = GetGlobalCellStyle();
    const auto isSet = [&](StyleOption option) {
        return option != None && CellStyleSetsOption(style, option);
    };
    const bool isMoved = isSet(window.margins) || isSet(window.size);
    if (!isMoved && window.size == None)
        return;
    if (!isMoved)
        style = SetWindowGeometryOptions(usualArea(debugger, DebuggerWindow(&window - Windows)), style,
                                         {window.margins, window.size}, {true, true});
    const Rect margins = GetCellStyleRect(style, window.margins);
    options.push_back(
        MakeRuleExpr(MakeSymbolExpr("WindowMargins"),
                     MakeListExpr(MakeListExpr(lengthExpr(margins.left), lengthExpr(margins.right)),
                                  MakeListExpr(lengthExpr(margins.bottom), lengthExpr(margins.top)))));
    if (window.size == None)
        return;
    const Point size = GetCellStylePoint(style, window.size);
    options.push_back(
        MakeRuleExpr(MakeSymbolExpr("WindowSize"), MakeListExpr(lengthExpr(size.x), lengthExpr(size.y))));
}

}

Notebook* OpenDebuggerWindow(Kernel& kernel, DebuggerWindow which)
{
    auto const& window = Windows[std::size_t(which)];
    LiveRef<Notebook>& shown = kernel.debugger.*window.notebook;
    if (shown)
        return shown.get();
    const ExprRef content = ParseStringToExpr(GetTextResourceString(window.content));
    if (!content || !content->hasHead("Notebook"))
        return nullptr;
    std::vector<ExprRef> parts = ArgumentsOf(content.get());
    addPlace(window, kernel.debugger, parts);
    const auto add = [&](char const* name, ExprRef value) {
        parts.push_back(MakeRuleExpr(MakeSymbolExpr(name), std::move(value)));
    };
    add("WindowTitle", MakeStringExpr(GetTextResourceString(window.title)));
    add("Evaluator", MakeStringExpr(kernel.name));
    add("Visible", Symbol::False); // the user's work stays in front
    Notebook* const notebook =
        OpenNotebookExpression(MakeFunctionExpr(content->head(), std::span(parts)).get(), kernel);
    if (!notebook)
        return nullptr;
    shown = *notebook;
    SetNotebookVisible(*notebook, isToBeShown(window.isShown));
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
                SetNotebookVisible(*notebook, isShown);
        }
}

void NoteDebuggerWindowClosing(Notebook& notebook)
{
    for (auto const& kernel : Kernels())
        for (Window const& window : Windows)
            if ((kernel->debugger.*window.notebook).get() == &notebook) {
                rememberPlace(window, notebook);
                ApplyGlobalOptionChanges(SetCellStyleBool(GetGlobalCellStyle(), window.isShown, false));
                return;
            }
}

void CloseDebuggerWindows(Kernel& kernel)
{
    for (Window const& window : Windows) {
        const LiveRef<Notebook> notebook = std::exchange(kernel.debugger.*window.notebook, {});
        if (!notebook)
            continue;
        rememberPlace(window, *notebook);
        CloseNotebookUnsaved(notebook);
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
