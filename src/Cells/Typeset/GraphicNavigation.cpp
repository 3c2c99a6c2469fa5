#include "Cells/Typeset/GraphicNavigation.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CellBox.h"
#include "Cells/Cell.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/InlinePlacement.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Editing/GraphicHandles.h"
#include "Graphics/GraphicsTools.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"

namespace {

void selectBox(Notebook& notebook, Box const& box, Box const& root)
{
    const int start = box.characterOffsetInAncestor(&root);
    SelectContent(notebook, *notebook.selection.anchorCell, start, start + box.characterCount);
}

void selectBehind(Notebook& notebook, int place)
{
    Cell* cell = notebook.selection.anchorCell;
    const bool isAtEnd = place >= CellScope(*cell).shown().length();
    if (isAtEnd && cell->isInline() && cell->parentCell) {
        Cell& around = *cell->parentCell;
        place = CellScope(around).shown().rangeOfInlineCell(*cell).end;
        cell = &around;
    }
    SelectContent(notebook, *cell, place, place);
}

FoundBox insetAround(Cell& cell, ContentSelection::Range const& range)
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
    if (!IsSelectingTool(CurrentGraphicsTool(Tools2D))) {
        PutGraphicsToolAway(Tools2D);
        CellChanged(*notebook.selection.anchorCell, CellChange::Layout); // what it has marked goes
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

bool IsTextOfElement(Cell const& cell)
{
    Box* const box = cell.isInline() ? cell.inlinePlacement->box : nullptr;
    Box const* const inset = box ? box->findAncestorOfType(BoxTypeNumber::InsetBox) : nullptr;
    return inset && StripPassThroughBoxes(inset->child(0)) == box;
}

bool LeaveTextInGraphic(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (!selection.content)
        return false;
    Cell* cell = selection.anchorCell;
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
    SelectContent(notebook, *cell, inset.left, inset.right);
    if (isEmpty && cell->isOn(StyleOption::Editable))
        EditCell(*cell, UndoType::Single, [](CellContent& content, ContentSelection& element) {
            return content.doCommand(element, CommandOrOption::DeletePrevious, 1) == 0;
        });
    return true;
}

bool SelectTextOfElement(Notebook& notebook)
{
    Selection* const selected = SelectionInBoxes(notebook.selection);
    Box* const element = selected && selected->isRange() ? selected->selectedBox() : nullptr;
    Box* const content = element ? StripPassThroughBoxes(element) : nullptr;
    const bool isElement = content && content->is(BoxTypeNumber::InsetBox);
    CellBox* const text = AsCellBox(isElement ? StripPassThroughBoxes(content->child(0)) : content);
    if (!text || !text->findAncestorOfType(BoxTypeNumber::InsetBox))
        return false;
    Cell& cell = text->getCell();
    const int length = CellScope(cell).shown().length();
    SelectContent(notebook, cell, 0, length);
    return true;
}
