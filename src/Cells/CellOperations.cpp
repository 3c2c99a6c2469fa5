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

CellOwner NewCellInNotebook(Notebook& notebook, char const* styleName, CellType type)
{
    CellOwner cell = CellOwner::make(notebook, InternText(styleName), type);
    const NoLoopScope walk;
    const PlaceScope place(*cell);
    cell->content = KindOfCellType(type).makeEmpty(*cell);
    cell->forgetStyle(); // its form is a part of it
    return cell;
}

CellOwner NewCellInNotebook(Notebook& notebook, char const* styleName)
{
    CellOwner cell = CellOwner::make(notebook, InternText(styleName), CellType::Text);
    const FormatKind kind = GetStyleDefaultFormatType(cell->style(), false).kind;
    return NewCellInNotebook(notebook, styleName, CellType(kind));
}

CellOwner DuplicateCell(Cell const& original, Notebook& notebook)
{
    CellOwner cell = DuplicateUnchanged(original, notebook);
    LetGoOfStoredText(*cell);
    return cell;
}

CellOwner DuplicateUnchanged(Cell const& original, Notebook& notebook)
{
    CellOwner cell = CellOwner::make(notebook, original.styleName, original.type);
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

std::u16string TextOfCell(Cell& cell, TextUse use)
{
    const auto write = [&] { return CellScope(cell).shown().asText(use); };
    const std::u16string text = write();
    // Writing asks what only a kernel can tell of the content.
    return GetEvaluationServices().awaitValues(cell) ? write() : text;
}

void DrawContentOfCell(Graphics& graphics, Cell& cell, Rect const& visible)
{
    const CellScope scope(cell);
    Rect area = visible;
    if (cell.isInline()) {
        DrawCellBackgroundAndFrame(graphics, cell);
        IntersectRects(area, cell.frame.content, area); // content paints its own background
    }
    NotebookSelection const& selection = cell.notebook().selection;
    const bool isHere = selection.type == NotebookSelection::Content && selection.anchorCell == &cell &&
                        (selection.isCaretShown || !selection.content->range().isCaret());
    scope.shown().draw(graphics, area, isHere ? selection.content.get() : nullptr);
}
