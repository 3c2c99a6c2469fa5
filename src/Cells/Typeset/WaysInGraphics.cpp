#include "Cells/Typeset/WaysInGraphics.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CellBox.h"
#include "Cells/CellContent.h"
#include "Cells/CellRecord.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/InlineHost.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Editing/GraphicHandles.h"
#include "Graphics/GraphicsTools.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"

namespace {

void selectBox(Notebook& notebook, Box const& box, Box const& root)
{
    const int start = box.ncharOffsetInAncestor(&root);
    NoteSelectContent(notebook, *notebook.selection.theCell, start, start + box.nChars);
}

void selectBehind(Notebook& notebook, int place)
{
    cellRecord* cell = notebook.selection.theCell;
    const bool isAtEnd = place >= CellScope(*cell).shown().length();
    if (isAtEnd && cell->isInline() && cell->parentCell) {
        cellRecord& around = *cell->parentCell;
        place = CellScope(around).shown().rangeOfInlineCell(*cell).end;
        cell = &around;
    }
    NoteSelectContent(notebook, *cell, place, place);
}

FoundBox insetAround(cellRecord& cell, ContentSelection::Range const& range)
{
    const CellScope scope(cell);
    BoxDataBox const* const root = scope.shown().boxTree();
    const auto isInset = [](Box const& box) { return box.is(BoxTypeNumber::InsetBox); };
    return root ? FindBoxAround(*root, range.start, range.end, isInset) : FoundBox();
}

}

bool LeaveGraphic(Notebook& notebook)
{
    Selection* const selected = SelectionInBoxes(notebook.selection);
    Box* const whole = selected ? SelectedGraphic(*selected) : nullptr;
    const bool isInside = selected && selected->isInsideGraphics();
    if (!whole && !isInside)
        return false;
    if (IsDrawingTool(CurrentGraphicsTool(Tools2D))) {
        PutGraphicsToolAway(Tools2D);
        return true;
    }
    Box const* const around =
        isInside ? selected->enclosingGraphicsBox() : whole->findAncestorOfType(BoxTypeNumber::InsetBox);
    if (around)
        selectBox(notebook, *around, *selected->root);
    else
        selectBehind(notebook, selected->right());
    return true;
}

bool IsTextOfElement(cellRecord const& cell)
{
    Box* const box = cell.isInline() ? cell.inlineHost->box : nullptr;
    Box const* const inset = box ? box->findAncestorOfType(BoxTypeNumber::InsetBox) : nullptr;
    return inset && StripAdminBoxes(inset->child(0)) == box;
}

bool LeaveTextInGraphic(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (!selection.content)
        return false;
    cellRecord* cell = selection.theCell;
    const bool isEmpty = IsTextOfElement(*cell) && CellScope(*cell).shown().dataSize() == 0;
    ContentSelection::Range range = selection.content->range();
    FoundBox inset = insetAround(*cell, range);
    while (!inset && cell->isInline() && cell->parentCell) {
        range = CellScope(*cell->parentCell).shown().rangeOfInlineCell(*cell);
        cell = cell->parentCell;
        inset = insetAround(*cell, range);
    }
    if (!inset)
        return false;
    NoteSelectContent(notebook, *cell, inset.left, inset.right);
    if (isEmpty && cell->isOn(CellStyleCommand::Editable))
        EditCell(*cell, UndoType::Single, [](CellContent& content, ContentSelection& element) {
            return content.doCommand(element, NMenuCommand::DeletePrevious, 1) == 0;
        });
    return true;
}

bool SelectTextOfElement(Notebook& notebook)
{
    Selection* const selected = SelectionInBoxes(notebook.selection);
    Box* const element = selected && selected->isRange() ? selected->selectedBox() : nullptr;
    Box* const content = element ? StripAdminBoxes(element) : nullptr;
    const bool isElement = content && content->is(BoxTypeNumber::InsetBox);
    CellBox* const text = AsCellBox(isElement ? StripAdminBoxes(content->child(0)) : content);
    if (!text || !text->findAncestorOfType(BoxTypeNumber::InsetBox))
        return false;
    cellRecord& cell = text->getCell();
    const int length = CellScope(cell).shown().length();
    NoteSelectContent(notebook, cell, 0, length);
    return true;
}
