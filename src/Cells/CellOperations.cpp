#include "Cells/CellOperations.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellKinds.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellGeometry.h"
#include "Foundation/InternedStrings.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/CellLabels.h"

CellHandle NewCellInNotebook(Notebook& notebook, char const* styleName, CellType type)
{
    CellHandle cell = CellHandle::make(notebook, InternCString(styleName), type);
    const NoLoopScope walk;
    const PlaceScope place(*cell);
    cell->content = KindOfCellType(type).makeEmpty(*cell);
    cell->forgetStyle(); // its form is a part of it
    return cell;
}

CellHandle NewCellInNotebook(Notebook& notebook, char const* styleName)
{
    CellHandle cell = CellHandle::make(notebook, InternCString(styleName), CellType::Text);
    const FormatKind kind = GetStyleDefaultFormatType(cell->style(), false).kind;
    return NewCellInNotebook(notebook, styleName, CellType(kind));
}

CellHandle DuplicateCell(cellRecord const& original, Notebook& notebook)
{
    CellHandle cell = DuplicateUnchanged(original, notebook);
    LetGoOfStoredText(*cell);
    return cell;
}

CellHandle DuplicateUnchanged(cellRecord const& original, Notebook& notebook)
{
    CellHandle cell = CellHandle::make(notebook, original.styleName, original.type);
    cell->isNative = original.isNative;
    cell->setOwnStyle(original.ownStyle());
    cell->label = original.label;
    cell->tags = original.tags;
    cell->cellID = original.cellID;
    cell->stored = original.stored;
    cell->storedContent = original.storedContent;
    cell->measures = original.measures;
    cell->frame = original.frame;
    cell->isHidden = original.isHidden; // until it is grouped at its new place
    if (original.group)
        cell->group = std::make_unique<GroupState>(*original.group);
    const NoLoopScope walk;
    const PlaceScope place(*cell);
    if (original.content)
        cell->content = original.content->duplicate(*cell);
    if (original.textForm)
        cell->textForm = original.textForm->duplicate(*cell);
    // Cells inside of it still name that of the original, which may be closed first.
    if (&original.notebook() != &notebook)
        MoveCellToNotebook(*cell, notebook);
    return cell;
}

std::u16string TextOfCell(cellRecord& cell, TextUse use)
{
    const auto write = [&] { return CellScope(cell).shown().asText(use); };
    const std::u16string text = write();
    // Writing asks what only a kernel can tell of the content.
    return GetEvaluationServices().awaitValues(cell) ? write() : text;
}

void CellDraw(NGraphics& graphics, cellRecord& cell, NRect const& visible)
{
    const CellScope scope(cell);
    NRect area = visible;
    if (cell.isInline()) {
        NoteDrawCellBackgroundAndFrame(graphics, cell);
        SectNRect(area, cell.frame.content, area); // content paints its own background
    }
    NoteSelection const& selection = cell.notebook().selection;
    const bool isHere = selection.type == NoteSelection::Content && selection.theCell == &cell &&
                        (selection.isCaretShown || !selection.content->range().isCaret());
    scope.shown().draw(graphics, area, isHere ? selection.content.get() : nullptr);
}
