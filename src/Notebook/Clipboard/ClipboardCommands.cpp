#include "Notebook/Clipboard/ClipboardCommands.h"

#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/EditCell.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellCommands.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Clipboard/ClipboardForms.h"
#include "Notebook/Clipboard/SaveSelection.h"
#include "Notebook/SelectionProtection.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Platform/Commands.h"

#include <unordered_map>
#include <utility>

namespace {

bool pasteIntoContent(Notebook& notebook, Clipboard const& clipboard, PieceUse const& use)
{
    PieceUse whole = use;
    whole.keepsTextCell = !clipboard.holdsPiece();
    return EditCell(*notebook.selection.theCell, UndoType::Single,
                    [&](CellContent& content, ContentSelection& selection) {
                        return InsertContents(content, selection, clipboard.cells(), whole);
                    });
}

std::vector<CellHandle> copiesFor(Notebook& notebook, Clipboard const& clipboard)
{
    std::vector<CellHandle> copies;
    if (clipboard.holdsPiece())
        copies.push_back(MakeCellOfPiece(*clipboard.cells().first(), NoteMakeProspectiveCell(notebook)));
    else
        for (cellRecord const& cell : clipboard.cells())
            copies.push_back(DuplicateCell(cell, notebook));
    return copies;
}

// In front of the cell, null for the end. Where the user makes the groups, they come along.
std::vector<LiveRef<cellRecord>> insertCopies(CellListEdit& edit, Notebook& notebook,
                                              Clipboard const& clipboard, cellRecord* next)
{
    std::vector<LiveRef<cellRecord>> placed;
    std::unordered_map<cellRecord const*, cellRecord*> placedOf;
    cellRecord const* original = clipboard.cells().first();
    cellRecord* around = nullptr; // the head that the first comes under; the others stand beside it
    for (CellHandle& copy : copiesFor(notebook, clipboard)) {
        cellRecord& cell = edit.insert(std::move(copy), next);
        if (placed.empty())
            around = cell.parentCell;
        if (IsGroupedByHand(notebook))
            edit.setParent(cell, original->parentCell ? placedOf[original->parentCell] : around);
        placedOf[original] = &cell;
        placed.emplace_back(cell);
        original = original->node.next;
    }
    return placed;
}

void selectPasted(Notebook& notebook, std::vector<LiveRef<cellRecord>> const& cells,
                  PostSelectionType placement)
{
    cellRecord &first = *cells.front(), &last = *cells.back();
    switch (placement) {
    case PostSelectionType::All:
        return NoteSelectCells(notebook, cells);
    case PostSelectionType::Before:
    case PostSelectionType::BeforeCell:
        return NoteSelectGap(notebook, first, NoteSelection::AboveCell);
    default:
        NoteSelectGap(notebook, last, NoteSelection::BelowCell);
        return NoteKeepSelectionShown(notebook);
    }
}

bool pasteCells(Notebook& notebook, Clipboard const& clipboard, PostSelectionType placement)
{
    if (!SelectionIsCellRange(notebook))
        return ReplaceCells(notebook, {}, clipboard, PlaceForNewCell(notebook), placement);
    const std::vector<cellRecord*> selected = SelectedCells(notebook);
    return ReplaceCells(notebook, selected, clipboard, selected.front(), placement);
}

PostSelectionType placementOf(MenuCommandRecord const& record)
{
    int value = 0;
    char const* const word = record.argument ? record.argument->text() : nullptr;
    const bool isKnown = word && CommandValueFromKeyword(record.command, word, value) &&
                         value <= int(PostSelectionType::Placeholder);
    return isKnown ? PostSelectionType(value) : PostSelectionType::After;
}

bool fillsTemplate(NMenuCommand command)
{
    return command == NMenuCommand::PasteApply || command == NMenuCommand::PasteApplyNoAutoScroll;
}

bool copySpecial(Notebook& notebook, MenuCommandRecord const& record)
{
    const ClipboardFormat format = ClipboardFormatOf(record, ClipboardFormat::Text);
    Clipboard copied;
    return CopySelection(notebook, copied) && OfferInFormat(copied, format);
}

bool paste(Notebook& notebook, MenuCommandRecord const& record)
{
    const PieceUse use{placementOf(record), fillsTemplate(record.command)};
    if (record.clipboard)
        return PasteFromClipboard(notebook, *record.clipboard, use);
    const ClipboardFormat format = record.command == NMenuCommand::PasteSpecial
                                       ? ClipboardFormatOf(record, ClipboardFormat::Text)
                                       : ClipboardFormat::Best;
    const LiveRef<Notebook> target = notebook;
    FetchSystemClipboard(notebook, format);
    if (!target)
        return false;
    if (format == ClipboardFormat::Best)
        return PasteFromClipboard(*target, ApplicationClipboard(), use);
    Clipboard converted;
    return ConvertClipboard(ApplicationClipboard(), converted, format) &&
           PasteFromClipboard(*target, converted, use);
}

}

bool CopySelectedCells(Notebook& notebook, Clipboard& clipboard)
{
    const std::vector<cellRecord*> cells = SelectedCells(notebook);
    if (cells.empty()) {
        ReportError(TextResource::noTargetForChange);
        return false;
    }
    clipboard.setCells(cells);
    return true;
}

bool CopySelection(Notebook& notebook, Clipboard& clipboard)
{
    NoteSelection const& selection = notebook.selection;
    if (selection.type != NoteSelection::Content)
        return CopySelectedCells(notebook, clipboard);
    CellHandle piece = CopySelectedContent(*selection.theCell, *selection.content, clipboard.notebook());
    if (!piece)
        return false;
    clipboard.setPiece(std::move(piece));
    return true;
}

bool CutSelection(Notebook& notebook, Clipboard& clipboard)
{
    return CopySelection(notebook, clipboard) && ClearSelection(notebook);
}

bool ClearSelection(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (selection.type != NoteSelection::Content)
        return ClearSelectedCells(notebook);
    if (selection.content->range().isCaret() || NoteSelectionIsProtected(notebook, SelectionChange::Edit))
        return false;
    return EditCell(*selection.theCell, UndoType::Single, [](CellContent& content, ContentSelection& place) {
        return content.doCommand(place, NMenuCommand::DeletePrevious, 1) == 0;
    });
}

bool ReplaceCells(Notebook& notebook, std::vector<cellRecord*> const& replaced, Clipboard const& clipboard,
                  cellRecord* next, PostSelectionType placement)
{
    std::vector<LiveRef<cellRecord>> placed;
    {
        CellListEdit edit(notebook);
        placed = insertCopies(edit, notebook, clipboard, next);
        NoteDeselect(notebook);
        for (cellRecord* const cell : replaced)
            edit.remove(*cell);
    }
    selectPasted(notebook, placed, placement);
    return true;
}

bool PasteFromClipboard(Notebook& notebook, Clipboard const& clipboard, PieceUse const& use)
{
    const SelectionChange change =
        SelectionIsCellRange(notebook) ? SelectionChange::Delete : SelectionChange::Edit;
    if (clipboard.isEmpty() || NoteSelectionIsProtected(notebook, change))
        return false;
    return notebook.selection.type == NoteSelection::Content ? pasteIntoContent(notebook, clipboard, use)
                                                             : pasteCells(notebook, clipboard, use.placement);
}

bool DoClipboardCommand(Notebook& notebook, MenuCommandRecord const& record)
{
    Clipboard& clipboard = record.clipboard ? *record.clipboard : ApplicationClipboard();
    bool isCopied = false;
    switch (record.command) {
    case NMenuCommand::Clear:
        return ClearSelection(notebook);
    case NMenuCommand::SelectionSaveSpecial:
        return SaveSelectionSpecial(notebook, record);
    case NMenuCommand::CopySpecial:
        return copySpecial(notebook, record);
    case NMenuCommand::Cut:
        isCopied = CutSelection(notebook, clipboard);
        break;
    case NMenuCommand::Copy:
        isCopied = CopySelection(notebook, clipboard);
        break;
    case NMenuCommand::CopyCell:
        isCopied = CopySelectedCells(notebook, clipboard);
        break;
    default:
        return paste(notebook, record);
    }
    if (isCopied && !record.clipboard)
        OfferApplicationClipboard();
    return isCopied;
}
