// What kernels ask about notebooks and cells, and small things that they set there.
#include "Cells/CellContent.h"
#include "Cells/CellKinds.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Files/Opening/FileCommands.h"
#include "Files/ReadNotebook.h"
#include "Foundation/String.h"
#include "Foundation/Time1900.h"
#include "Graphics/GraphicsTools.h"
#include "Kernels/Dynamic/Trust.h"
#include "Kernels/Output/ResultCells.h"
#include "Kernels/Packets/Answers.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellTags.h"
#include "Notebook/ChangeTime.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/Clipboard/FileCells.h"
#include "Notebook/Clipboard/ForeignContent.h"
#include "Notebook/HelpLookup.h"
#include "Notebook/Input/CompleteName.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/PageHistory.h"
#include "Notebook/StyleDefinitions.h"
#include "Notebook/View/NotebookWindow.h"
#include "Notebook/View/WindowTitle.h"
#include "Options/PacketNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleSheet.h"
#include "Platform/EventUtilities.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/Paths.h"

#include <algorithm>
#include <sstream>

namespace {

// The notebook of its style sheet, while somebody has that open.
ExprRef openSheet(Notebook const& notebook)
{
    ExprObject const* const definitions = notebook.getStyleDefinitions();
    const std::string path =
        definitions && definitions->isString()
            ? FindStyleSheetFile(String(definitions->text()).toUTF8(), FolderOfNotebook(notebook))
            : std::string();
    Notebook const* const sheet = path.empty() ? nullptr : FindNotebookOfFile(path);
    return sheet ? MakeListExpr(NotebookReference(sheet)) : MakeSymbolExpr("None");
}

// The category, the entry and the tag that the page's link names.
ExprRef helpLocation(Notebook& notebook)
{
    const ExprRef link = notebook.history().currentLink();
    std::vector<ExprRef> parts = {MakeStringExpr("RefGuide"), MakeStringExpr(""), MakeStringExpr("")};
    std::istringstream lines(link->text());
    std::string line;
    for (std::size_t i = 0; i < parts.size() && std::getline(lines, line); ++i)
        parts[i] = MakeStringExpr(line);
    return MakeListExpr(std::span(parts));
}

void notebookInformation(PacketCall& call)
{
    Notebook& notebook = call.notebook();
    std::vector<ExprRef> rules;
    if (!notebook.filePath.empty()) {
        rules.push_back(NamedValueExpr("FileName", FileNameToExpression(notebook.filePath)));
        const double time = double(FileModificationTime(notebook.filePath));
        rules.push_back(NamedValueExpr("FileModificationTime", MakeRealExpr(UnixTimeTo1900Time(time))));
    }
    // The window itself shows it a little later, or none at all. Whoever waits for an evaluation reads it
    // here.
    String const title = notebook.window() ? NotebookTitle(notebook, TitleUse::Menu) : String(notebook.name);
    rules.push_back(NamedValueExpr("WindowTitle", MakeStringExprFromUnicode(title)));
    rules.push_back(NamedValueExpr("MemoryModificationTime", MakeRealExpr(NotebookChangeTime(notebook))));
    rules.push_back(NamedValueExpr("ModifiedInMemory", TruthExpr(notebook.isModified())));
    rules.push_back(NamedValueExpr("StyleDefinitions", openSheet(notebook)));
    if (IsHelpBrowser(notebook))
        rules.push_back(NamedValueExpr("HelpBrowserLocation", helpLocation(notebook)));
    call.reply(MakeListExpr(std::span(rules)));
}

ExprRef cursorPosition(Cell const& cell)
{
    NotebookSelection const& selection = cell.notebook().selection;
    if (selection.type == NotebookSelection::Content && selection.anchorCell == &cell) {
        const ContentSelection::Range range = selection.content->range();
        return MakeListExpr({range.start, range.end});
    }
    const bool isPlace = selection.type == NotebookSelection::AtCell;
    return MakeStringExpr(isPlace && selection.cellPart == NotebookSelection::OnHeaderLine  ? "CellName"
                          : isPlace && selection.cellPart == NotebookSelection::OnSound     ? "CellSound"
                          : isPlace && selection.cellPart == NotebookSelection::OnCellLabel ? "CellLabel"
                                                                                            : "CellBracket");
}

// With the names that were laid over it.
ExprRef styleOf(Cell const& cell)
{
    const ExprRef name = MakeStringExpr(cell.styleName ? cell.styleName : "");
    ExprObject const* const more = GetCellStyleExpr(cell.style(), StyleOption::StyleNames);
    if (!more->isList() || more->length() == 0)
        return name;
    std::vector<ExprRef> names = ArgumentsOf(more);
    names.insert(names.begin(), name);
    return MakeListExpr(std::span(names));
}

// In the content around it, and so on out to the cell of the list.
ExprRef inlinePosition(Cell const& cell)
{
    std::vector<int> places;
    for (Cell const* inside = &cell; inside->isInline() && inside->parentCell; inside = inside->parentCell)
        places.push_back(CellScope(*inside->parentCell).shown().rangeOfInlineCell(*inside).start);
    return MakeListExpr(std::span<int const>(places));
}

ExprRef informationOf(Cell& cell)
{
    const CellScope scope(cell);
    const ExprRef rules[] = {
        NamedValueExpr("Style", styleOf(cell)),
        NamedValueExpr("ContentData", MakeSymbolExpr(DataHeadOfCellType(cell.type))),
        NamedValueExpr("ContentDataForm", MakeSymbolExpr(scope.shown().formatName())),
        NamedValueExpr("Evaluating", TruthExpr(cell.queuedEvaluations + cell.runningEvaluations > 0)),
        NamedValueExpr("Rendering", Symbol::False),
        NamedValueExpr("NeedsRendering", Symbol::False),
        NamedValueExpr("CursorPosition", cursorPosition(cell)),
        NamedValueExpr("FirstCellInGroup", TruthExpr(CellIsGroupHead(cell))),
        NamedValueExpr("CellSerialNumber", MakeIntegerExpr(cell.number)),
        NamedValueExpr("Formatted", TruthExpr(OutermostCell(cell).isNative))};
    std::vector<ExprRef> all(std::begin(rules), std::end(rules));
    if (cell.isInline())
        all.insert(all.begin(), NamedValueExpr("InlineCellPosition", inlinePosition(cell)));
    return MakeListExpr(std::span(all));
}

void cellInformation(PacketCall& call)
{
    Notebook* const notebook = call.hasArgument() ? &call.notebook() : WindowNotebook(call.selectedWindow());
    if (!notebook || notebook->selection.isGap())
        throw NothingThere();
    std::vector<ExprRef> cells;
    if (notebook->selection.type == NotebookSelection::Content)
        cells.push_back(informationOf(*notebook->selection.anchorCell));
    else
        for (Cell* const cell : SelectedCells(*notebook))
            cells.push_back(informationOf(*cell));
    if (cells.empty())
        throw NothingThere();
    call.reply(MakeListExpr(std::span(cells)));
}

// A file that is not open is only looked into.
void cellTags(PacketCall& call)
{
    const ExprRef named = call.argument();
    const LiveRef<Notebook> open = FindNotebookOf(named.get(), call).notebook;
    const LiveOwner<Notebook> file = open ? nullptr : LiveOwner<Notebook>::make();
    if (!open && (PathOf(*named).empty() || !ReadNotebookFile(*file, PathOf(*named))))
        throw NothingThere();
    std::vector<ExprRef> tags;
    for (std::string const& tag : CollectCellTags(open ? *open : *file))
        tags.push_back(MakeStringExpr(tag));
    call.reply(MakeListExpr(std::span(tags)));
}

void importFile(PacketCall& call)
{
    const LiveRef<Notebook> notebook = call.notebook();
    Clipboard content;
    if (!TakeCellsOfFiles({call.path()}, content) || !notebook)
        return;
    // What an evaluation shows in its own notebook is output.
    if (!call.task || !call.task->place.listedCell() || call.task->place.notebook != notebook) {
        PasteFromClipboard(*notebook, content);
        return;
    }
    Clipboard shown;
    if (!TakeAsCharacters(*notebook, content, shown))
        shown.setCopyOf(content);
    using enum StyleOption;
    for (Cell& cell : shown.cells()) {
        for (const StyleOption ofUser : {GeneratedCell, CellAutoOverwrite, CellGroupingRules})
            SetOwnCellStyle(cell, MarkCellStyleOption(cell.ownStyle(), ofUser, false));
        ShowCell(call, cell);
    }
}

void showTooltip(PacketCall& call)
{
    const ExprRef content = call.argument();
    const TooltipPlacement side = call.hasArgument()
                                      ? TooltipPlacementFromName(WithoutFrontEndContext(call.text()))
                                      : TooltipPlacement::Right;
    call.kernel->pointerTooltip.show(content, side);
}

std::vector<std::string> takeTags(PacketCall& call)
{
    const ExprRef given = call.argument();
    std::vector<std::string> tags;
    if (given->isSymbolOrString())
        tags.emplace_back(given->text());
    for (int i = 1; given->isList() && i <= given->length(); ++i)
        if (char const* const tag = given->text(i))
            tags.emplace_back(tag);
    return tags;
}

template <bool (*change)(Cell&, std::span<const std::string>)>
void changeTags(PacketCall& call)
{
    Notebook& notebook = call.notebook();
    const std::vector<std::string> tags = takeTags(call);
    for (Cell* const cell : SelectedCells(notebook))
        change(*cell, tags);
}

void updateScreen(PacketCall& call)
{
    if (NotebookDisplay* const display = call.notebook().display)
        display->update();
}

void setStatusLine(PacketCall& call)
{
    Notebook& notebook = call.notebook();
    const String text{std::string_view(call.text())};
    ShowStatusText(notebook, text);
}

// What a name that is being typed may become.
void addCompletions(PacketCall& call)
{
    const ExprRef given = call.argument();
    std::vector<std::string> names;
    for (int i = 1; given->isList() && i <= given->length() && given->part(i)->isString(); ++i)
        names.emplace_back(given->text(i));
    AddCompletions(names);
}

// How the function is called whose arguments are being typed.
void showCallForm(PacketCall& call)
{
    NotebookWindow* const window = WindowOf(call.notebook());
    const int request = call.integer();
    const String form{std::string_view(call.text())};
    if (window)
        window->view().functionTemplate().receive(request, form);
}

template <GraphicsToolSet const& tools>
void selectTool(PacketCall& call)
{
    const GraphicsTool tool = GraphicsToolFromName(call.text());
    SetGraphicsTool(tools, tool, call.option("Persistent", false));
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::TemplateTooltipPacket, showCallForm, 3},
    {PacketCommand::Select2DTool, selectTool<Tools2D>, 1},
    {PacketCommand::Select3DTool, selectTool<Tools3D>, 1},
    {PacketCommand::CompletionsListPacket, addCompletions, 1},
    {PacketCommand::NotebookInformation, notebookInformation, 1, true},
    {PacketCommand::CellInformation, cellInformation, 0, true},
    {PacketCommand::GetCellTagsPacket, cellTags, 1, true},
    {PacketCommand::ImportToNotebook, importFile, 2},
    {PacketCommand::CursorTooltipPacket, showTooltip, 1},
    {PacketCommand::SelectionAddCellTags, changeTags<AddCellTags>, 2},
    {PacketCommand::SelectionRemoveCellTags, changeTags<RemoveCellTags>, 2},
    {PacketCommand::NotebookUpdateScreen, updateScreen, 1},
    {PacketCommand::SetNotebookStatusLine, setStatusLine, 2},
};

}

void InitInformationPackets()
{
    AddPacketHandlers(Handlers);
}
