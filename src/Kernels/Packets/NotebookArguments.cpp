#include "Kernels/Packets/NotebookArguments.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Evaluator.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/Opening/Documents.h"
#include "Files/Opening/FileCommands.h"
#include "Files/Opening/FindFile.h"
#include "Files/ReadNotebook.h"
#include "Files/WebFiles.h"
#include "Foundation/ByteArray.h"
#include "Foundation/String.h"
#include "Kernels/Debugger/DebuggerWindows.h"
#include "Kernels/Output/MessagesWindow.h"
#include "Kernels/Packets/PacketOrigin.h"
#include "Notebook/Clipboard/SystemClipboard.h"
#include "Notebook/HelpLookup.h"
#include "Notebook/NotebookWindows.h"
#include "Options/CommandTable.h"
#include "Options/EvaluationContext.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Exchange/WebBrowser.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/FileNameTokens.h"

#include <algorithm>

namespace {

constexpr std::string_view ForbiddenInNames = "(\\/:*?\"<>|)$";

FoundNotebook document(Notebook* notebook)
{
    return {notebook ? FoundNotebook::Document : FoundNotebook::Nothing, notebook};
}

FoundNotebook document(DesktopWindow* window)
{
    return document(WindowNotebook(window));
}

FoundNotebook ofNumber(ExprObject const& reference, PacketOrigin const& origin)
{
    ExprObject const* const number = reference.length() == 2 ? reference.part(2) : nullptr;
    if (!number || !number->isMachineInteger())
        return {};
    Notebook* const notebook = NotebookFromNumber(number->integerValue());
    // Those without a window are nobody's business, but for the kernel's own.
    const bool isShared = notebook && (notebook->window() || notebook == origin.place().notebook.get() ||
                                       (origin.kernel && notebook == &origin.kernel->notebook()));
    return document(isShared ? notebook : nullptr);
}

FoundNotebook ofFile(std::string const& name, PacketOrigin const& origin, NotebookLookup const& lookup)
{
    if (IsWebAddress(name) && !IsNotebookURL(name)) {
        OpenInBrowser(name);
        return {};
    }
    if (!lookup.opensFiles)
        return document(FindNotebookOfFile(name));
    // What the program asks itself comes from a link that the user has followed.
    const bool isLink = origin.kernel == KernelRef(KernelWithoutLink());
    return document(OpenFileByName(origin.place().notebook, name,
                                   isLink ? MissingFile::AskedFor : MissingFile::Reported));
}

FoundNotebook ofButton(PacketOrigin const& origin)
{
    return document(origin.task ? origin.task->button().notebook.get() : nullptr);
}

FoundNotebook ofEvaluation(PacketOrigin const& origin)
{
    const LivePlace place = origin.place();
    return document(place.notebook  ? place.notebook.get()
                    : origin.kernel ? &origin.kernel->notebook()
                                    : nullptr);
}

template <DebuggerWindow which>
FoundNotebook ofDebugger(ExprObject const&, PacketOrigin const& origin, NotebookLookup const&)
{
    return document(origin.kernel ? OpenDebuggerWindow(*origin.kernel, which) : nullptr);
}

// FindFileOnPath["a.nb", "NotebookPath"]
FoundNotebook ofSearchedFile(ExprObject const& expression, PacketOrigin const&, NotebookLookup const& lookup)
{
    if (expression.isAtom() || expression.length() < 2 || !expression.text(1) || !expression.text(2))
        return {};
    const StyleOption paths = CommandStyleOption(OptionNumberFromName(expression.text(2)));
    if (paths == StyleOption::None)
        return {};
    const std::string path = FindFileInPaths(String(expression.text(1)).toUTF8(), paths);
    if (path.empty())
        return {};
    return lookup.opensFiles ? document(OpenFile(path)) : document(FindNotebookOfFile(path));
}

FoundNotebook selectionOf(FoundNotebook found)
{
    found.isSelection = found.kind == FoundNotebook::Document;
    return found;
}

// What the program's own evaluator makes of it, unless that is the same question again.
FoundNotebook ofResource(ExprObject const& expression, PacketOrigin const& origin,
                         NotebookLookup const& lookup)
{
    const LivePlace place = origin.place();
    EvaluationContext context(place);
    const ExprRef value = EvaluateForOption(context, &expression);
    return value && value->head() != expression.head() ? FindNotebookOf(value.get(), origin, lookup)
                                                       : FoundNotebook();
}

std::vector<ExprRef> argumentsOf(ExprObject const& expression)
{
    std::vector<ExprRef> arguments;
    for (int i = 1; !expression.isAtom() && i <= expression.length(); ++i)
        arguments.emplace_back(expression.part(i));
    return arguments;
}

using Finder = FoundNotebook (*)(ExprObject const&, PacketOrigin const&, NotebookLookup const&);
constexpr struct
{
    std::string_view name;
    Finder find;
} Finders[] = {
    {"NotebookObject", [](auto& expression, auto& origin, auto&) { return ofNumber(expression, origin); }},
    {"InputNotebook", [](auto&, auto& origin, auto&) { return document(origin.selectedWindow()); }},
    {"SelectedNotebook", [](auto&, auto& origin, auto&) { return document(origin.selectedWindow()); }},
    {"EvaluationNotebook", [](auto&, auto& origin, auto&) { return ofEvaluation(origin); }},
    {"ButtonNotebook",
     [](auto&, auto& origin, auto&) {
         const FoundNotebook button = ofButton(origin);
         return button.notebook ? button : ofEvaluation(origin);
     }},
    {"DefaultHelpViewerNotebook", [](auto&, auto&, auto&) { return document(FindHelpViewer()); }},
    {"HelpBrowserNotebook", [](auto&, auto&, auto&) { return document(FindHelpBrowser()); }},
    {"MessagesNotebook", [](auto&, auto&, auto&) { return document(&MessagesNotebook()); }},
    {"ClipboardNotebook", [](auto&, auto&, auto&) { return document(&ApplicationClipboard().notebook()); }},
    {"NotebookCreate",
     [](auto& expression, auto& origin, auto&) {
         return document(OpenNewNotebook(argumentsOf(expression), origin.kernel));
     }},
    {"Notebook", [](auto& expression, auto& origin,
                    auto&) { return document(OpenNotebookExpression(&expression, origin.kernel)); }},
    {"SelectionObject",
     [](auto&, auto& origin, auto&) { return selectionOf(document(origin.selectedWindow())); }},
    {"NotebookSelection",
     [](auto& expression, auto& origin, auto& lookup) {
         return selectionOf(expression.isAtom() || expression.length() == 0
                                ? document(origin.selectedWindow())
                                : FindNotebookOf(expression.part(1), origin, lookup));
     }},
    {"FrontEndResource", ofResource},
    {"URL",
     [](auto& expression, auto&, auto&) {
         if (!expression.isAtom() && expression.length() > 0 && expression.part(1)->isString())
             OpenInBrowser(String(expression.text(1)).toUTF8());
         return FoundNotebook();
     }},
    {"FindFileOnPath", ofSearchedFile},
    {"DebuggerToolsNotebook", ofDebugger<DebuggerWindow::Tools>},
    {"DebuggerStackNotebook", ofDebugger<DebuggerWindow::Stack>},
    {"DebuggerBreakpointsNotebook", ofDebugger<DebuggerWindow::Breakpoints>},
};

Notebook* show(LiveOwner<Notebook> notebook)
{
    const bool isVisible = notebook->isOn(StyleOption::Visible);
    return ShowNotebook(std::move(notebook), isVisible)->notebook();
}

std::string_view lastName(std::string_view name)
{
    return name.substr(name.rfind('`') + 1);
}

std::string nameFromTitle(Notebook& notebook)
{
    if (!CellStyleSetsOption(notebook.ownStyle(), StyleOption::WindowTitle))
        return {};
    char const* const title = GetCellStyleString(notebook.ownStyle(), StyleOption::WindowTitle);
    std::string name = title ? title : "";
    std::erase_if(name, [](char c) { return ForbiddenInNames.find(c) != ForbiddenInNames.npos; });
    return name;
}

// The title, when it has one: a name for those without is taken only where it is needed.
void giveName(Notebook& notebook)
{
    std::string name = nameFromTitle(notebook);
    notebook.name = name.empty() ? NextUntitledName() : std::move(name);
}

void belongTo(Notebook& notebook, KernelRef const& maker)
{
    constexpr StyleOption option = StyleOption::Evaluator;
    const bool isKernel = maker && maker != KernelRef(KernelWithoutLink());
    if (isKernel && !CellStyleSetsOption(notebook.ownStyle(), option) &&
        maker->name != EvaluatorAt(LivePlace(notebook, nullptr)))
        notebook.setOwnStyle(SetCellStyleString(notebook.ownStyle(), option, maker->name));
}

}

FoundNotebook FindNotebookOf(ExprObject const* expression, PacketOrigin const& origin,
                             NotebookLookup const& lookup)
{
    if (expression->isString())
        return ofFile(String(expression->text()).toUTF8(), origin, lookup);
    ExprObject const* const symbol = expression->isAtom() ? expression : expression->head();
    if (!symbol->isSymbol())
        return {};
    const std::string_view name = lastName(symbol->text());
    if (name == "$FrontEnd" || name == "FrontEndObject")
        return {lookup.allowsProgram ? FoundNotebook::Program : FoundNotebook::Nothing};
    if (name == "$FrontEndSession" || name == "FrontEndSessionObject")
        return {lookup.allowsProgram ? FoundNotebook::Session : FoundNotebook::Nothing};
    for (auto const& [known, find] : Finders)
        if (known == name)
            return find(*expression, origin, lookup);
    const std::string path = expression->isAtom() ? std::string() : FileNameExprToPath(expression);
    return path.empty() ? FoundNotebook() : ofFile(path, origin, lookup);
}

Notebook* OpenNewNotebook(std::span<const ExprRef> options, KernelRef const& maker)
{
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    FollowDefaultNotebook(*notebook);
    std::vector<ExprObject const*> rules;
    for (ExprRef const& option : options)
        rules.push_back(option.get());
    if (CellStyle* const style = ReadCellStyleFromExprs(rules, notebook->ownStyle(), {notebook.get()}))
        notebook->setOwnStyle(style);
    belongTo(*notebook, maker);
    giveName(*notebook);
    notebook->setModified(false);
    return show(std::move(notebook));
}

Notebook* OpenNotebookExpression(ExprObject const* expression, KernelRef const& maker)
{
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    if (!TellOfReading(ReadNotebookExpression(*notebook, expression, ContentOrigin::ofUser())))
        return nullptr;
    belongTo(*notebook, maker);
    giveName(*notebook);
    return show(std::move(notebook));
}

std::string PathOf(ExprObject const& fileName)
{
    const std::string path =
        fileName.isString() ? String(fileName.text()).toUTF8() : FileNameExprToPath(&fileName);
    return path.empty() ? path : ExpandDirectoryToken(path);
}

std::string_view WithoutFrontEndContext(std::string_view name)
{
    for (const std::string_view context : {"FrontEnd`", "Global`", "System`"})
        if (name.starts_with(context))
            return name.substr(context.size());
    return name;
}
