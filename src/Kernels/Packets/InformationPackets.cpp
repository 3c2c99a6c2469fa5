// What kernels ask about notebooks and cells, and small things that they set there.
#include "Cells/CellContent.h"
#include "Cells/CellKinds.h"
#include "Cells/CellScope.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/NString.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/Time1900.h"
#include "Kernels/Packets/Answers.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellTags.h"
#include "Notebook/Input/CompleteName.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/View/NotebookWindow.h"
#include "Platform/EventUtilities.h"
#include "Resources/Paths.h"

#include <algorithm>

namespace {

ExprRef textExpr(std::string const& utf8)
{
    return MakeStringExprFromUnicode(FromUTF8(utf8));
}

void notebookInformation(PacketCall& call)
{
    Notebook& notebook = call.notebook();
    std::vector<ExprRef> rules;
    if (!notebook.filePath.empty()) {
        rules.push_back(NamedValueExpr("FileName", textExpr(notebook.filePath)));
        const double time = double(FileModificationTime(notebook.filePath));
        rules.push_back(NamedValueExpr("FileModificationTime", MakeRealExpr(UnixTimeTo1900Time(time))));
    }
    NString const title = notebook.window() ? notebook.window()->getTitle() : NString(notebook.name);
    rules.push_back(NamedValueExpr("WindowTitle", MakeStringExprFromUnicode(title)));
    rules.push_back(NamedValueExpr("ModifiedInMemory", TruthExpr(notebook.isModified())));
    rules.push_back(NamedValueExpr("StyleDefinitions", notebook.getStyleDefinitions()
                                                           ? ExprRef(notebook.getStyleDefinitions())
                                                           : MakeSymbolExpr("None")));
    call.reply(MakeListExpr(std::span(rules)));
}

ExprRef cursorPosition(cellRecord const& cell)
{
    NoteSelection const& selection = cell.notebook().selection;
    if (selection.type == NoteSelection::Content && selection.theCell == &cell) {
        const ContentSelection::Range range = selection.content->range();
        return MakeListExpr({range.start, range.end});
    }
    const bool isPlace = selection.type == NoteSelection::Cell;
    return MakeStringExpr(isPlace && selection.cellPart == NoteSelection::OnName        ? "CellName"
                          : isPlace && selection.cellPart == NoteSelection::OnSound     ? "CellSound"
                          : isPlace && selection.cellPart == NoteSelection::OnCellLabel ? "CellLabel"
                                                                                        : "CellBracket");
}

ExprRef informationOf(cellRecord& cell)
{
    const CellScope scope(cell);
    ExprRef rules[] = {
        NamedValueExpr("Style", MakeStringExpr(cell.styleName ? cell.styleName : "")),
        NamedValueExpr("ContentData", MakeSymbolExpr(GetFormatterClassName(cell.type))),
        NamedValueExpr("ContentDataForm", MakeSymbolExpr(scope.shown().formatName())),
        NamedValueExpr("Evaluating", TruthExpr(cell.queuedEvaluations + cell.runningEvaluations > 0)),
        NamedValueExpr("Rendering", Symbol::False),
        NamedValueExpr("NeedsRendering", Symbol::False),
        NamedValueExpr("CursorPosition", cursorPosition(cell)),
        NamedValueExpr("FirstCellInGroup", TruthExpr(CellIsGroupHead(cell))),
        NamedValueExpr("CellSerialNumber", MakeIntegerExpr(cell.number)),
        NamedValueExpr("Formatted", TruthExpr(OutermostCell(cell).isNative))};
    return MakeListExpr(std::span(rules));
}

void cellInformation(PacketCall& call)
{
    Notebook* const notebook =
        call.hasArgument() ? &call.notebook() : WindowNotebook(GetFrontDocumentWindow());
    if (!notebook || notebook->selection.isGap())
        throw NothingThere();
    std::vector<ExprRef> cells;
    if (notebook->selection.type == NoteSelection::Content)
        cells.push_back(informationOf(*notebook->selection.theCell));
    else
        for (cellRecord* const cell : SelectedCells(*notebook))
            cells.push_back(informationOf(*cell));
    if (cells.empty())
        throw NothingThere();
    call.reply(MakeListExpr(std::span(cells)));
}

void cellTags(PacketCall& call)
{
    std::vector<ExprRef> tags;
    for (std::string const& tag : CollectCellTags(call.notebook({.opensFiles = true})))
        tags.push_back(MakeStringExpr(tag));
    call.reply(MakeListExpr(std::span(tags)));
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

template <bool (*change)(cellRecord&, std::span<const std::string>)>
void changeTags(PacketCall& call)
{
    Notebook& notebook = call.notebook();
    const std::vector<std::string> tags = takeTags(call);
    for (cellRecord* const cell : SelectedCells(notebook))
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
    const NString text{std::string_view(call.text())};
    if (auto* const window = dynamic_cast<NotebookWindow*>(notebook.window()))
        window->setStatusText(text);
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

constexpr PacketHandler Handlers[] = {
    {PacketCommand::CompletionsListPacket, addCompletions, 1},
    {PacketCommand::NotebookInformation, notebookInformation, 1, true},
    {PacketCommand::CellInformation, cellInformation, 0, true},
    {PacketCommand::GetCellTagsPacket, cellTags, 1, true},
    {PacketCommand::SelectionAddCellTags, changeTags<CellAddTags>, 2},
    {PacketCommand::SelectionRemoveCellTags, changeTags<CellRemoveTags>, 2},
    {PacketCommand::NotebookUpdateScreen, updateScreen, 1},
    {PacketCommand::SetNotebookStatusLine, setStatusLine, 2},
    {PacketCommand::BeepPacket, [](PacketCall&) { Beep(); }},
};

}

void InitInformationPackets()
{
    AddPacketHandlers(Handlers);
}
