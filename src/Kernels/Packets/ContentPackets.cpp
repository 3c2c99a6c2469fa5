// Kernels read and write what stands in notebooks, in the ways of people: they paste, clear and copy.
#include "Boxes/BoxExpressions.h"
#include "Cells/CellOperations.h"
#include "Cells/CellStyles.h"
#include "Cells/ConvertCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Editing/Syntax/LexToken.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Files/Opening/Documents.h"
#include "Files/WriteCell.h"
#include "Foundation/ProgramState.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Kernels/Output/OutputCells.h"
#include "Kernels/Output/OutputLabels.h"
#include "Kernels/Packets/DocumentParts.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/ObjectReferences.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Packets/ShowSelection.h"
#include "Kernels/Queue/OldOutput.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/SelectionProtection.h"
#include "Options/CommandTable.h"
#include "Options/PacketNumbers.h"
#include "Options/StyleOptionNumbers.h"

namespace {

constexpr NotebookLookup Opening = {.opensFiles = true};

// Output that is printed before the packet stands above what the packet makes, and so does what it replaces.
void prepare(PacketCall& call)
{
    FlushPendingOutput(*call.kernel);
    if (call.task && call.task->place.cell && std::exchange(call.task->replacesOldOutput, false))
        DeleteOldOutputCells(*call.task);
}

SelectionAfterInsert takePlacement(PacketCall& call)
{
    if (!call.hasArgument())
        return SelectionAfterInsert::After;
    return PlacementFromName(WithoutFrontEndContext(call.text()));
}

void markGenerated(Clipboard const& clipboard)
{
    for (Cell& cell : clipboard.cells()) {
        if (!cell.isOn(StyleOption::GeneratedCell) &&
            !CellStyleSetsOption(cell.ownStyle(), StyleOption::GeneratedCell))
            SetOwnCellStyle(cell, SetCellStyleBool(cell.ownStyle(), StyleOption::GeneratedCell, true));
    }
}

bool isNothing(ExprObject const* data)
{
    return data->isListOf(0);
}

void insert(PacketCall& call, Notebook& notebook, ExprObject const* data, bool fillsTemplate)
{
    InsertionSettings use{takePlacement(call), fillsTemplate};
    Clipboard transfer;
    if (!transfer.setExpression(data))
        return;
    if (call.option("GeneratedCell", false) && !transfer.holdsPiece())
        markGenerated(transfer);
    if (notebook.selection.type == NotebookSelection::None)
        SelectNotebookStart(notebook);
    const LiveRef<Notebook> target(notebook);
    use.form = FormToKeep(notebook, transfer);
    {
        const ProtectionOverride written;
        PasteFromClipboard(notebook, transfer, use);
    }
    if (target && call.option("AutoScroll", true))
        ShowSelectionSoon(*target);
}

// A formula would cut what stands on the buttons of another kernel, whose language it does not know. With
// places to be filled it is one.
ExprRef writtenByButton(PacketCall const& call, ExprRef data)
{
    const LivePlace button = call.task ? call.task->button() : LivePlace();
    const bool isOfOtherKernel = button.notebook && button.cell && IsOtherLanguage(button.cell->style()) &&
                                 CellStyleSetsOption(button.notebook->ownStyle(), StyleOption::Evaluator);
    const std::optional<std::u16string> text =
        isOfOtherKernel && data->isCallOf("BoxData") ? CharactersOf(*data->part(1)) : std::nullopt;
    constexpr Unicode places[] = {PlaceholderCharacter, SelectedPlaceholderCharacter, 0};
    return text && text->find_first_of(places) == text->npos ? MakeStringExprFromUnicode(*text) : data;
}

template <bool fillsTemplate>
void write(PacketCall& call)
{
    prepare(call);
    const LiveRef<Notebook> notebook = call.notebook(Opening);
    if (!call.hasArgument())
        return;
    const ExprRef data = call.argument();
    if (notebook && !isNothing(data.get()))
        insert(call, *notebook, fillsTemplate ? writtenByButton(call, data).get() : data.get(),
               fillsTemplate);
}

// What a reference names gives way to the data: a box to boxes, a cell to a cell or to whatever else comes.
// In a notebook it is written at the selection.
void putObject(PacketCall& call)
{
    prepare(call);
    const DocumentPart part = TakeDocumentPart(call);
    const ExprRef data = call.argument();
    if (!part.notebook || isNothing(data.get()))
        return;
    if (part.box) {
        BoxSlot boxes = BoxFromExpression(data.get());
        if (!boxes || !ReplaceBoxInCell(part, std::move(boxes)))
            throw NothingThere();
        return;
    }
    Clipboard transfer;
    if (!transfer.setExpression(data.get()))
        return;
    const bool isCell = !transfer.holdsPiece() && transfer.cells().size() == 1;
    if (part.cell && isCell && ReplaceCellInNotebook(*part.cell, *transfer.cells().first()))
        return;
    if (part.cell)
        SelectBracket(*part.notebook, *part.cell);
    insert(call, *part.notebook, data.get(), true);
}

// As output of the running evaluation.
void printCells(PacketCall& call)
{
    if (call.argumentsLeft() == 0)
        return;
    FlushPendingOutput(*call.kernel);
    const OutputPlace place = PlaceOfTask(call.task.get());
    Clipboard transfer;
    if (!transfer.setExpression(call.argument().get()))
        return;
    for (Cell& cell : transfer.cells()) {
        if (!place.notebook)
            return;
        CellOwner printed = DuplicateCell(cell, *place.notebook);
        if (!printed->styleName)
            printed->styleName = GeneratedCellStyle(place, OutputKind::Print);
        if (printed->label.empty())
            printed->label =
                CellLabelOf(*call.kernel, call.task.get(), std::exchange(call.kernel->output.outputName, {}));
        InsertOutputCell(place, std::move(printed), call.task.get());
    }
}

void deleteSelection(PacketCall& call)
{
    FlushPendingOutput(*call.kernel);
    const ExprRef target = call.argument();
    if (Cell* const cell = FindReferredCell(target.get())) {
        if (cell->isLinked())
            CellListEdit(cell->notebook()).remove(*cell);
        return;
    }
    const FoundNotebook found = FindNotebookOf(target.get(), call, Opening);
    if (!found.notebook)
        throw NothingThere();
    ClearSelection(*found.notebook);
}

ExprRef parsed(std::string const& text)
{
    const ExprRef expression = ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull);
    return expression ? expression : ExprRef(Symbol::Failed);
}

Notebook& notebookToRead(PacketCall& call)
{
    if (call.hasArgument())
        return call.notebook(Opening);
    Notebook* const front = WindowNotebook(call.selectedWindow());
    if (!front)
        throw NothingThere();
    return *front;
}

// Cells without what is in them, where only their outline is asked for.
ExprRef withoutContents(ExprObject const* expression)
{
    if (!expression->isCall())
        return expression;
    const bool isCell = expression->hasHead("Cell") && expression->length() > 0;
    if (isCell && !expression->part(1)->hasHead("CellGroupData"))
        return ExprReplacePart(expression, 1, MakeStringExpr(""));
    return ExprMapParts(expression, withoutContents);
}

ExprRef asWanted(PacketCall const& call, ExprRef cells)
{
    return call.option("IncludeCellContents", true) ? cells : withoutContents(cells.get());
}

// Dynamic content shows its present values first.
void releaseHolds(PacketCall const& call, std::vector<LiveRef<Cell>> const& cells)
{
    if (!call.option("ReleaseHold", false))
        return;
    for (LiveRef<Cell> const& cell : cells)
        if (cell) {
            FormatCellAnew(*cell);
            ValidateCell(cell);
        }
}

void getNotebook(PacketCall& call)
{
    const LiveRef<Notebook> notebook = notebookToRead(call);
    releaseHolds(call, {notebook->cells.begin(), notebook->cells.end()});
    if (!notebook)
        throw NothingThere();
    WritingOptions options;
    options.writesFileOutlineCache = false;
    options.lineWidth = -1;
    call.reply(asWanted(call, parsed(WriteNotebookText(*notebook, options))));
}

// Boxes stand without BoxData around them, unless it is asked for.
void readSelection(PacketCall& call)
{
    const LiveRef<Notebook> notebook = notebookToRead(call);
    const std::vector<Cell*> cells = SelectedCells(*notebook);
    releaseHolds(call, {cells.begin(), cells.end()});
    Clipboard copied;
    const bool hasSelection =
        notebook && (notebook->selection.type == NotebookSelection::Content
                         ? CopySelection(*notebook, copied)
                         : !SelectedCells(*notebook).empty() && CopySelectedCells(*notebook, copied));
    if (!hasSelection)
        return call.reply(MakeListExpr(std::span<ExprRef>()));
    const ExprRef read = parsed(copied.expression());
    const bool isBare = copied.holdsPiece() && !call.option("WrapBoxesWithBoxData", false);
    call.reply(isBare && read->isCallOf("BoxData") && read->length() > 0 ? ExprRef(read->part(1))
                                                                         : asWanted(call, read));
}

// Whatever the target held goes, once the new content has been read.
void fill(Notebook& notebook, ExprObject const* expression)
{
    Clipboard transfer;
    const bool isNotebook = expression->hasHead("Notebook");
    const bool isEmptied = isNotebook && expression->length() > 0 && expression->part(1)->isListOf(0);
    if ((!transfer.setExpression(expression) || transfer.isEmpty()) && !isEmptied)
        throw NothingThere();
    const ProtectionOverride written;
    DeselectAll(notebook);
    CellListEdit edit(notebook);
    while (Cell* const cell = notebook.cells.last())
        edit.remove(*cell);
    for (Cell const& cell : transfer.cells())
        edit.insert(DuplicateUnchanged(cell, notebook), nullptr);
    if (isNotebook)
        edit.setNotebookStyle(transfer.notebook().ownStyle());
}

// Nobody is there to answer a dialog.
void refuseDialogs(Notebook& notebook)
{
    if (!NoDialogMode || notebook.windowFrame() != WindowFrame::ModelessDialog)
        return;
    CloseNotebookUnsaved(notebook);
    throw NothingThere();
}

void putNotebook(PacketCall& call)
{
    FlushPendingOutput(*call.kernel);
    const ExprRef expression = call.argument();
    if (!call.hasArgument()) {
        const FoundNotebook found = FindNotebookOf(expression.get(), call, Opening);
        if (!found.notebook)
            throw NothingThere();
        refuseDialogs(*found.notebook);
        return call.reply(NotebookReference(found.notebook.get()));
    }
    Notebook& target = call.notebook(Opening);
    fill(target, expression.get());
    refuseDialogs(target);
    SelectNotebookStart(target);
    call.reply(NotebookReference(&target));
}

void putQuietly(PacketCall& call)
{
    putNotebook(call);
    call.answer = nullptr;
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::NotebookPut, putQuietly, 1},
    {PacketCommand::NotebookPutReturnObject, putNotebook, 1, true},
    {PacketCommand::NotebookGet, getNotebook, 0, true},
    {PacketCommand::NotebookRead, readSelection, 0, true},
    {PacketCommand::NotebookWrite, write<false>, 1},
    {PacketCommand::NotebookApply, write<true>, 1},
    {PacketCommand::ObjectPut, putObject, 2},
    {PacketCommand::CellPrint, printCells},
    {PacketCommand::NotebookDelete, deleteSelection, 1},
};

}

void InitContentPackets()
{
    AddPacketHandlers(Handlers);
}
