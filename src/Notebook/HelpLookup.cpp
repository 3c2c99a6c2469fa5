#include "Notebook/HelpLookup.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/Opening/Documents.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Clipboard/ContentPieces.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookCommands.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/PageHistory.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/UserInterrupt.h"

#include <algorithm>
#include <string>

namespace {

constexpr char Completion[] = "Documentation`CompletionFunction";

bool isDocumentationMissing = false;

struct HelpRequest
{
    ExprRef text;   // null for the first page
    ExprRef viewer; // null for a new one
    ExprRef options = {};
};

// What a help viewer is, to a kernel that opens one.
std::vector<ExprRef> viewerOptions()
{
    const ExprRef options = ParseStringToExpr(
        "{WindowSize -> {725, 775}, WindowMargins -> Automatic, Saveable -> False, "
        "DockedCells -> FEPrivate`FrontEndResource[\"FEExpressions\", \"HelpViewerToolbar\"]}");
    std::vector<ExprRef> rules;
    for (int i = 1; i <= options->length(); ++i)
        rules.emplace_back(options->part(i));
    return rules;
}

Notebook* viewerNamedBy(ExprObject const* viewer)
{
    if (!viewer)
        return nullptr;
    ExprObject const* const number =
        viewer->hasHead("NotebookObject") && viewer->length() == 2 ? viewer->part(2) : nullptr;
    Notebook* const named = number ? NotebookFromNumber(number->integerValue()) : nullptr;
    return named && named->fileKind == Notebook::FileKind::Help ? named : FindHelpViewer();
}

ExprRef viewerExpression(ExprObject const* viewer)
{
    if (Notebook const* const notebook = viewerNamedBy(viewer))
        return MakeFunctionExpr("NotebookObject", MakeSymbolExpr("$FrontEnd"),
                                MakeIntegerExpr(notebook->number));
    std::vector<ExprRef> options = viewerOptions();
    return MakeFunctionExpr(MakeSymbolExpr("FrontEnd`NotebookCreate"), std::span(options));
}

// What the options ask for when the page shows; None for nothing.
ExprRef completionIn(ExprObject const* options)
{
    const auto isCompletion = [](ExprObject const* rule) {
        return rule->isCallOf("Rule", 2) && rule->part(1)->text() &&
               std::string_view(rule->part(1)->text()) == Completion;
    };
    if (options && isCompletion(options))
        return options->part(2);
    for (int i = 1; options && options->isList() && i <= options->length(); ++i)
        if (isCompletion(options->part(i)))
            return options->part(i)->part(2);
    return MakeSymbolExpr("None");
}

// The selection goes to the toolbar first, where the field for searches is.
ExprRef completionRule(ExprObject const* options)
{
    const ExprRef viewer = MakeFunctionExpr("Slot", MakeIntegerExpr(1));
    const ExprRef select = MakeFunctionExpr("SelectionMove", viewer, MakeSymbolExpr("All"),
                                            MakeSymbolExpr("FrontEnd`DockedCell"));
    const ExprRef asked = MakeFunctionExpr(completionIn(options), viewer);
    return MakeRuleExpr(MakeSymbolExpr(Completion),
                        MakeFunctionExpr("Function", MakeFunctionExpr("CompoundExpression", select, asked)));
}

// The viewer's field for searches shows the text.
ExprRef showingSearch(ExprRef const& text)
{
    const ExprRef path = MakeListExpr(MakeSymbolExpr("TaggingRules"), MakeStringExpr("SearchFieldText"));
    const ExprRef field =
        MakeFunctionExpr("CurrentValue", MakeFunctionExpr("Slot", MakeIntegerExpr(1)), path);
    return MakeRuleExpr(MakeSymbolExpr(Completion),
                        MakeFunctionExpr("Function", MakeFunctionExpr("Set", field, text)));
}

bool refuse(TextResource message)
{
    ReportError(message);
    return false;
}

Notebook* findHelp(bool isBrowser)
{
    for (DesktopWindow* const window : MatchingWindows(NotebookWindows | PaletteWindows | HiddenWindowsToo))
        if (Notebook* const notebook = WindowNotebook(window);
            notebook->fileKind == Notebook::FileKind::Help && IsHelpBrowser(*notebook) == isBrowser)
            return notebook;
    return nullptr;
}

// What no kernel knows may stand in the program's own documentation.
bool lookUpInBrowser(HelpRequest const& request, TextResource otherwise)
{
    constexpr CommandOrOption browser = CommandOrOption::NewHelpBrowser;
    if (!HasCommandHandler(browser))
        return refuse(otherwise);
    return RunCommand(nullptr,
                      {.command = browser, .argument = request.text ? request.text : MakeStringExpr("")});
}

bool lookUp(HelpRequest const& request)
{
    CellStyle const* const settings = GetGlobalCellStyle();
    const auto setting = [&](StyleOption option) {
        char const* const value = GetCellStyleString(settings, option);
        return MakeStringExpr(value ? value : "");
    };
    const ExprRef text = request.text ? request.text : setting(StyleOption::HomePage);
    const EvaluationContext context;
    EvaluationServices const& kernels = GetEvaluationServices();
    ExprRef isNew;
    {
        PauseScope pause;
        const ExprRef question = MakeFunctionExpr("Documentation`InitializeSearch", text);
        isNew = kernels.evaluateAndWait(context, question.get(), CodeAuthor::Program);
    }
    if (!isNew)
        return lookUpInBrowser(request, TextResource::noKernelForRequest);
    const bool isUnknown = isNew->hasHead("Documentation`InitializeSearch") || isNew == Symbol::Failed;
    if (isUnknown) {
        const bool isFound = lookUpInBrowser(request, TextResource::tokenNotFoundInHelpBrowser);
        isDocumentationMissing = !isFound && !FindHelpBrowser();
        return isFound;
    }
    isDocumentationMissing = false;
    kernels.runAction(context,
                      MakeFunctionExpr("Documentation`HelpLookup", text,
                                       viewerExpression(request.viewer.get()), setting(StyleOption::Language),
                                       completionRule(request.options.get()))
                          .get(),
                      CodeAuthor::Program, {.evaluator = "Automatic"});
    return true;
}

bool isInName(char16_t character)
{
    constexpr std::u16string_view others = u" \t\n()[]{}<>,;:=+-*/^\"'";
    return others.find(character) == others.npos;
}

// What is selected, else the name in an input that the caret stands in.
std::u16string nameAtSelection(Notebook& notebook)
{
    std::u16string name = SelectedPlainText(notebook);
    NotebookSelection const& selection = notebook.selection;
    if (!name.empty() || !selection.anchorCell->isOn(StyleOption::Evaluatable))
        return name;
    const std::unique_ptr<ContentSelection> word = selection.content->clone();
    const CellScope scope(*selection.anchorCell);
    scope.shown().moveSelection(*word, CommandOrOption::ExpandSelection, 1);
    name = scope.shown().asText(TextUse::Plain, word.get());
    const bool isName = std::ranges::all_of(name, isInName) && !name.empty() && !IsASCIIDigit(name.front());
    return isName ? name : std::u16string();
}

}

Notebook* FindHelpViewer()
{
    return findHelp(false);
}

bool IsHelpBrowser(Notebook const& notebook)
{
    return notebook.fileKind == Notebook::FileKind::Help && notebook.isCopy;
}

Notebook* FindHelpBrowser()
{
    return findHelp(true);
}

Notebook* MakeHelpViewer()
{
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    notebook->fileKind = Notebook::FileKind::Help;
    std::vector<ExprObject const*> rules;
    const std::vector<ExprRef> options = viewerOptions();
    for (ExprRef const& option : options)
        rules.push_back(option.get());
    if (CellStyle* const style = ReadCellStyleFromExprs(rules, notebook->ownStyle(), {notebook.get()}))
        notebook->setOwnStyle(style);
    notebook->setModified(false);
    return WindowNotebook(ShowNotebook(std::move(notebook), false));
}

bool MayHaveDocumentation()
{
    return !isDocumentationMissing;
}

bool LookUpSelection(Notebook* notebook, bool usesViewer)
{
    HelpRequest request;
    if (usesViewer)
        request.viewer = MakeSymbolExpr("FrontEnd`DefaultHelpViewerNotebook");
    if (notebook && notebook->selection.content)
        if (const std::u16string name = nameAtSelection(*notebook); !name.empty()) {
            request.text = MakeStringExprFromUnicode(name);
            request.options = showingSearch(request.text);
        }
    return lookUp(request);
}

bool OpenHelpLink(ExprObject const* link)
{
    if (!link || link->isString())
        return lookUp({link, nullptr});
    if (link->isAtom() || link->length() < 1 || !link->part(1)->isString())
        return false;
    const auto part = [&](int place) {
        return link->length() >= place ? ExprRef(link->part(place)) : ExprRef();
    };
    return lookUp({part(1), part(2), part(3)});
}

static bool lookUpSelection(CommandCall& call)
{
    return LookUpSelection(call.notebook(), call.record.keyword() != "False");
}

static bool openLink(CommandCall& call)
{
    return call.record.keyword() != "Null" && OpenHelpLink(call.record.argument.get());
}

static bool moveInHistory(Notebook& notebook, CommandRecord const& record)
{
    const int pages = record.argument ? record.argument->integerValue() : 0;
    return pages < 0 ? notebook.history().goBack(-pages) : notebook.history().goForward(pages);
}

void InitHelpCommands()
{
    static constexpr auto hasDocumentation = [](CommandCall const&) { return MayHaveDocumentation(); };
    static constexpr CommandHandler Handlers[] = {
        {CommandOrOption::SelectionHelpDialog, lookUpSelection, hasDocumentation},
        {CommandOrOption::OpenHelpLink, openLink, hasDocumentation},
        {CommandOrOption::HelpViewerMoveInHistory, OnNotebook<moveInHistory>},
    };
    AddCommandHandlers(Handlers);
}
