// What other cells hold goes into a text.
#include "Boxes/BoxContexts.h"
#include "Boxes/BoxDataBox.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/PieceUse.h"
#include "Cells/Styled/TextContent.h"
#include "Notebook/CellList.h"
#include "Options/StyleOptionNumbers.h"
#include "Text/Editing/TextEdits.h"
#include "Text/Editing/Typing.h"

namespace {

// Plain formulas go among the characters, unless they are still to be filled in, or the cell wants all or
// none as cells of their own.
bool becomesCell(cellRecord const& around, CellContent& formula, PieceUse const& use)
{
    const int choice = GetCellStyleInt(around.style(), CellStyleCommand::PasteBoxFormInlineCells);
    const bool isToBeFilled =
        use.fillsTemplate && FindPlaceholder(*formula.boxTree(), PlaceholderKind::Any).box;
    return choice == OptionCode::True ||
           (choice != OptionCode::False && (isToBeFilled || !formula.isPlainText()));
}

}

bool TextContent::insertFormula(ContentSelection& selection, BoxSlot boxes, PieceUse const& use)
{
    return use.fillsTemplate && FindPlaceholder(*boxes, PlaceholderKind::TakesSelection)
               ? fillTemplate(selection, std::move(boxes), use.placement == PostSelectionType::All)
               : insertBoxes(selection, std::move(boxes));
}

bool TextContent::insertContent(ContentSelection& selection, cellRecord& other, PieceUse const& use)
{
    const CellScope scope(other);
    CellContent& content = scope.shown();
    TextSelection& place = static_cast<TextContentSelection&>(selection).place;
    if (content.boxTree() && becomesCell(cell, content, use) &&
        insertFormula(selection, OutsideOfGraphics(content.asBoxes()), use))
        return true;
    VXRec const* const text = content.styledText();
    if (!content.boxTree() && !text && !content.isPlainText())
        return insertCell(selection, DuplicateUnchanged(other, cell.notebook()));
    if (text && text->hasStyledRuns() && !cell.isOn(CellStyleCommand::StripStyleOnPaste))
        return InsertRecord(characters, place, text->copy(0, text->length()));
    return InsertText(characters, place, content.asText(TextUse::Reading));
}

bool TextContent::insertContents(ContentSelection& selection, CellList const& cells, PieceUse const& use)
{
    TextSelection& place = static_cast<TextContentSelection&>(selection).place;
    const int start = place.start;
    bool isChanged = false;
    for (cellRecord& other : cells) {
        if (other.node.previous)
            isChanged |= InsertText(characters, place, u"\n");
        isChanged |= insertContent(selection, other, use);
    }
    if (!isChanged)
        return false;
    VXParseRange(characters, place, start, place.end);
    if (use.placement == PostSelectionType::All)
        place.setRange(start, place.end);
    else if (use.placement == PostSelectionType::Before)
        place.setCaret(start);
    return true;
}
