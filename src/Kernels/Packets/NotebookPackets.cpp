#include "Kernels/Packets/NotebookPackets.h"

#include "Boxes/EvaluationServices.h"
#include "Export/DocumentProblems.h"
#include "Export/PrintNotebook.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/Opening/Documents.h"
#include "Files/Opening/FileCommands.h"
#include "Files/ReadNotebook.h"
#include "Files/SaveNotebook.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/ProgramState.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Dynamic/EventHandlers.h"
#include "Kernels/Output/MessagesWindow.h"
#include "Kernels/Packets/Answers.h"
#include "Kernels/Packets/ObjectReferences.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Queue/OldOutput.h"
#include "Notebook/CellTags.h"
#include "Notebook/HelpLookup.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/PageHistory.h"
#include "Options/EvaluationContext.h"
#include "Options/PacketNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/DesktopWindow.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/OptionDirectories.h"
#include "Resources/Paths.h"

namespace {

// Which notebook plays a part.

void notebooks(PacketCall& call)
{
    call.dependOn(NotebookListTrigger());
    std::vector<ExprRef> references;
    for (DesktopWindow* const window : MatchingWindows(NotebookWindows | PaletteWindows | HiddenWindowsToo))
        references.push_back(NotebookReference(window->notebook()));
    if (Notebook const* const messages = FindMessagesNotebook(); messages && !messages->window())
        references.push_back(NotebookReference(messages));
    call.reply(MakeListExpr(std::span(references)));
}

void inputNotebook(PacketCall& call)
{
    call.dependOn(FrontNotebookTrigger());
    call.reply(NotebookReference(WindowNotebook(call.selectedWindow())));
}

void evaluationNotebook(PacketCall& call)
{
    call.reply(NotebookReference(call.place().notebook.get()));
}

void buttonNotebook(PacketCall& call)
{
    call.reply(NotebookReference(call.task ? call.task->button().notebook.get() : nullptr));
}

void clipboardNotebook(PacketCall& call)
{
    call.reply(MakeFunctionExpr("FrontEnd`ClipboardNotebook"));
}

void messagesNotebook(PacketCall& call)
{
    call.reply(NotebookReference(FindMessagesNotebook()));
}

void helpViewer(PacketCall& call)
{
    call.reply(NotebookReference(FindHelpViewer()));
}

void evaluationCell(PacketCall& call)
{
    call.reply(NumberedCellReference(call.place().cell.get()));
}

void buttonCell(PacketCall& call)
{
    call.reply(NumberedCellReference(call.task ? call.task->button().cell.get() : nullptr));
}

void selectNotebook(PacketCall& call)
{
    if (DesktopWindow* const window = call.notebook().window())
        window->select();
}

// What the evaluation brings from now on stands below the selected cell of the other notebook.
void setEvaluationNotebook(PacketCall& call)
{
    Notebook& notebook = call.notebook();
    KernelTask* const task = call.task.get();
    if (!task)
        return;
    FlushPendingOutput(*call.kernel);
    if (task->place.cell && task->replacesOldOutput)
        DeleteOldOutputCells(*task);
    task->replacesOldOutput = task->labelsCell = false;
    Cell* const selected = FirstSelectedCell(notebook);
    Cell* const cell = selected ? selected : notebook.cells.first();
    task->place = {notebook, cell};
    if (task->cellMark && cell)
        task->cellMark.emplace(*cell, CellEvaluationMark::Queued);
}

// Notebooks come and go.

std::vector<ExprRef> takeOptions(PacketCall& call)
{
    std::vector<ExprRef> options;
    while (call.argumentsLeft() > 0)
        options.push_back(call.argument());
    return options;
}

void create(PacketCall& call)
{
    call.reply(NotebookReference(OpenNewNotebook(takeOptions(call), call.kernel)));
}

void open(PacketCall& call)
{
    Notebook& notebook = call.notebook({.opensFiles = true});
    std::vector<ExprObject const*> options;
    const std::vector<ExprRef> given = takeOptions(call);
    for (ExprRef const& option : given)
        options.push_back(option.get());
    if (!options.empty())
        if (CellStyle* const style = ReadCellStyleFromExprs(options, notebook.ownStyle(), {notebook}))
            notebook.setOwnStyle(style);
    const bool isVisible = notebook.isOn(StyleOption::Visible);
    SetNotebookVisible(notebook, isVisible, isVisible);
    call.reply(NotebookReference(&notebook));
}

// A small window that stays in front, as large as what is in it, where a notebook does not say otherwise.
void createPalette(PacketCall& call)
{
    static const ExprRef options = ParseStringToExpr(
        "{WindowFrame -> \"Palette\", WindowFrameElements -> \"CloseBox\", WindowSize -> {Fit, Fit}, "
        "WindowElements -> {}, WindowToolbars -> {}, WindowClickSelect -> False, ShowCellBracket -> False, "
        "CellMargins -> {{0, 0}, {0, 0}}, Active -> True, Editable -> False}");
    const ExprRef given = call.argument();
    FlushPendingOutput(*call.kernel);
    const bool isNotebook = given->hasHead("Notebook") && given->length() > 0;
    const ExprRef cell = isNotebook || given->hasHead("Cell") ? given : MakeFunctionExpr("Cell", given);
    std::vector<ExprRef> arguments = {isNotebook ? ExprRef(given->part(1)) : MakeListExpr(cell)};
    for (int i = 1; i <= options->length(); ++i)
        arguments.emplace_back(options->part(i));
    for (int i = 2; isNotebook && i <= given->length(); ++i)
        arguments.emplace_back(given->part(i));
    OpenNotebookExpression(MakeFunctionExpr(MakeSymbolExpr("Notebook"), std::span(arguments)).get(),
                           call.kernel);
}

// For packets without an answer.
template <void (*serve)(PacketCall&)>
void silently(PacketCall& call)
{
    serve(call);
    call.answer = nullptr;
}

// These have no answer. Whoever calls them and waits hears of a failure.
void endWrite(PacketCall& call, bool isWritten)
{
    if (!isWritten && call.isCalled)
        call.replyFailed();
}

// The notebook's own functions may keep it open.
void close(PacketCall& call)
{
    const LiveRef<Notebook> notebook = call.notebook();
    ExprObject const* const event = call.option("ClosingEvent");
    const bool isInteractive = call.option("Interactive", false);
    if (OfferNamedEvent({notebook, nullptr}, event ? ExprRef(event) : MakeStringExpr("WindowClose")) ||
        !notebook)
        return;
    if (isInteractive)
        CloseNotebook(notebook);
    else
        CloseNotebookUnsaved(notebook);
}

void save(PacketCall& call)
{
    const LiveRef<Notebook> notebook = FindNotebookOf(call.argument().get(), call).notebook;
    if (!notebook)
        return endWrite(call, false);
    std::string path = call.hasArgument() ? call.path() : std::string();
    if (!path.empty() && path.front() != '/')
        path = AppendPathComponent(FirstDirectoryOfOption(StyleOption::NotebookBrowseDirectory), path);
    const bool isInteractive = call.option("Interactive", false);
    if ((isInteractive || notebook->filePath.empty()) && notebook->window())
        notebook->window()->select();
    endWrite(call, isInteractive  ? SaveNotebookAs(notebook)
                   : path.empty() ? SaveNotebook(notebook)
                                  : SaveNotebookToPath(notebook, path));
}

// Onto the printer, or into a file; "!command" gets the document itself.
void print(PacketCall& call)
{
    const ExprRef target = call.argument();
    const FoundNotebook found =
        FindNotebookOf(target.get(), call, {.opensFiles = true, .selectsWindow = false});
    if (!found.notebook)
        return endWrite(call, false);
    const PrintedPart part = found.isSelection ? PrintedPart::Selection : PrintedPart::All;
    ExprObject const* const name = call.hasArgument() ? call.nextArgument() : nullptr;
    const bool isCommand = name && name->isString() && name->text()[0] == '!';
    std::string path = !name ? std::string() : isCommand ? call.text() : call.path();
    if (!path.empty() && !isCommand && path.front() != '/')
        path = AppendPathComponent(FirstDirectoryOfOption(StyleOption::NotebookBrowseDirectory), path);
    const bool isInteractive = call.option("Interactive", false);
    if (isInteractive && found.notebook->window())
        found.notebook->window()->select();
    const PrintDialogUse dialog = isInteractive ? PrintDialogUse::Ask : PrintDialogUse::None;
    const bool isPrinted = path.empty() ? PrintNotebook(*found.notebook, part, dialog)
                                        : PrintNotebookToFile(*found.notebook, part, path);
    if (NoDialogMode && found.notebook)
        ReportDocumentProblems(*found.notebook);
    endWrite(call, isPrinted);
}

// A page of the documentation takes the place of the one that the window shows: HistoryData names that, and
// what led to the page.
LiveRef<Notebook> showPage(ExprObject const* target, ExprObject const* history, PacketCall& call)
{
    ExprObject const* const window = history->isList() ? history->part(1) : history;
    char const* const given = history->isListOf(2) ? history->text(2) : nullptr;
    const std::string link = given ? given : "";
    LiveRef<Notebook> notebook = window ? FindNotebookOf(window, call).notebook : nullptr;
    if (!notebook)
        notebook = MakeHelpViewer();
    const std::string name =
        target->isString() ? String(target->text()).toUTF8() : FileNameExprToPath(target);
    const std::string file = name.empty() ? name : FindFileByName(notebook.get(), name);
    if (file.empty()) {
        ReportError(TextResource::fileNotFound, name);
        return nullptr;
    }
    if (!notebook->history().visit(file, link) || !notebook)
        return nullptr;
    notebook->fileKind = Notebook::FileKind::Help;
    notebook->history().recordPlace(&link);
    return notebook;
}

// NotebookLocate[{notebook, "tag"}] or NotebookLocate["tag"] in the notebook at hand.
void locate(PacketCall& call)
{
    const ExprRef target = call.argument();
    ExprObject const* tag = target.get();
    Notebook* notebook = WindowNotebook(call.selectedWindow());
    if (call.task && call.task->button().notebook)
        notebook = call.task->button().notebook.get();
    if (target->isListOf(2)) {
        ExprObject const* const history = call.option("HistoryData");
        notebook = (history ? showPage(target->part(1), history, call)
                            : FindNotebookOf(target->part(1), call, {.opensFiles = true}).notebook)
                       .get();
        tag = target->part(2);
        if (notebook)
            SetNotebookVisible(*notebook, true, true);
    }
    bool isFound = notebook && target->isListOf(2);
    if (notebook && tag->text() && std::string_view(tag->text()) != "None") {
        isFound = SelectCellsWithTag(*notebook, tag->text());
        if (isFound && notebook->display)
            notebook->display->scrollToSelection();
    }
    ExprObject const* const completion = call.option("CompletionFunction");
    if (completion && !completion->isSymbol() && notebook) {
        const EvaluationContext context(notebook);
        GetEvaluationServices().runAction(context,
                                          MakeFunctionExpr(completion, NotebookReference(notebook)).get(),
                                          CodeAuthor::Program, {.evaluator = "Automatic"});
    }
    call.reply(call.option("ReturnNotebookObject", false) ? NotebookReference(notebook) : TruthExpr(isFound));
}

void locateQuietly(PacketCall& call)
{
    const bool wantsNotebook = call.option("ReturnNotebookObject", false);
    locate(call);
    if (!wantsNotebook)
        call.answer = nullptr;
}

// The text of a notebook's file.
void readNotebook(PacketCall& call)
{
    LiveOwner<Notebook> notebook = MakeUntitledNotebook();
    const auto text = CountedRef<StoredText>::make(String(std::string_view(call.text())).toUTF8());
    if (TellOfReading(ReadNotebookText(*notebook, text, ContentOrigin::ofUser())))
        ShowNotebook(std::move(notebook));
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::Notebooks, notebooks, 0, true},
    {PacketCommand::SelectedNotebook, inputNotebook, 0, true},
    {PacketCommand::InputNotebook, inputNotebook, 0, true},
    {PacketCommand::SetSelectedNotebook, selectNotebook, 1},
    {PacketCommand::EvaluationNotebook, evaluationNotebook, 0, true},
    {PacketCommand::SetEvaluationNotebook, setEvaluationNotebook, 1},
    {PacketCommand::ButtonNotebook, buttonNotebook, 0, true},
    {PacketCommand::ClipboardNotebook, clipboardNotebook, 0, true},
    {PacketCommand::MessagesNotebook, messagesNotebook, 0, true},
    {PacketCommand::DefaultHelpViewerNotebook, helpViewer, 0, true},
    {PacketCommand::EvaluationCell, evaluationCell, 0, true},
    {PacketCommand::ButtonCell, buttonCell, 0, true},
    {PacketCommand::NotebookCreate, silently<create>},
    {PacketCommand::NotebookCreateReturnObject, create, 0, true},
    {PacketCommand::NotebookOpen, silently<open>, 1},
    {PacketCommand::NotebookOpenReturnObject, open, 1, true},
    {PacketCommand::CreatePalettePacket, createPalette, 1},
    {PacketCommand::NotebookLocate, locateQuietly, 1},
    {PacketCommand::NotebookLocateReturnResult, locate, 1, true},
    {PacketCommand::NotebookClose, close, 1},
    {PacketCommand::NotebookSave, save, 1},
    {PacketCommand::NotebookPrint, print, 1},
    {PacketCommand::ToExpression, readNotebook, 1},
};

}

void InitNotebookPackets()
{
    AddPacketHandlers(Handlers);
}
