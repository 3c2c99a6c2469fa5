// What other cells hold goes into boxes.
#include "Boxes/BoxContexts.h"
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Wrappers/FormBox.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/InsertionSettings.h"
#include "Cells/Styled/TextFormulas.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/CodeNumbers.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Editing/EditingActions.h"
#include "Editing/SelectionQueries.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/NeededBrackets.h"
#include "Editing/Syntax/Parse.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Graphics/Editing/Arrange.h"
#include "Layout/Grids/GridBox.h"
#include "Notebook/CellList.h"
#include "Notebook/Clipboard/PastedText.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <utility>
#include <vector>

namespace {

// In a string, and where nothing is spaced by itself, each blank counts. Elsewhere text is read as it would
// be typed.
bool isSpaced(Selection& selection)
{
    return !selection.isInsideTextBox() &&
           (!selection.resolvedStyle || GetCellStyleBool(selection.resolvedStyle, StyleOption::AutoSpacing));
}

bool takesValues(Selection& selection)
{
    return isSpaced(selection) && selection.resolvedStyle &&
           GetCellStyleBool(selection.resolvedStyle, StyleOption::Evaluatable);
}

// As a file of measured values opens.
bool holdsValues(Cell& cell)
{
    const CellScope scope(cell);
    CellContent const& content = scope.shown();
    if (content.boxTree() || !content.isPlainText())
        return false;
    const std::u16string text = content.asText(TextUse::Input);
    return ListOfValues(text) != text;
}

BoxSlot boxesFor(Selection& selection, Cell& cell, bool isAlone)
{
    const CellScope scope(cell);
    CellContent const& content = scope.shown();
    const std::u16string table = takesValues(selection) ? TextOfTable(cell) : std::u16string();
    if (const std::u16string values = ListOfValues(table); values != table)
        return CreateBoxFromText(values, selection.resolvedStyle, true, SpelledCodeIn(cell));
    if (content.boxTree() || !content.isPlainText()) {
        BoxSlot boxes = content.asBoxes();
        const bool isOtherLanguage = takesValues(selection) && IsOtherLanguage(selection.resolvedStyle);
        BoxSlot written = isOtherLanguage ? WithValuesOfCode(*boxes, selection.resolvedStyle) : nullptr;
        if (written)
            return written;
        constexpr StyleOption calls = StyleOption::TraditionalFunctionNotation;
        if (isSpaced(selection) && selection.resolvedStyle &&
            !GetCellStyleBool(selection.resolvedStyle, calls) && GetCellStyleBool(cell.style(), calls))
            ReadCallsAsIn(boxes, selection.resolvedStyle);
        return boxes;
    }
    std::u16string text = content.asText(TextUse::Input);
    if (takesValues(selection))
        text = ListOfValues(std::move(text));
    const SpelledCode code = SpelledCodeIn(cell);
    return isAlone && isSpaced(selection)
               ? CreateBoxFromWords(WithoutLastLineEnds(text), selection.resolvedStyle, code)
               : CreateBoxFromText(text, selection.resolvedStyle, isSpaced(selection), code);
}

std::vector<std::vector<BoxSlot>> rowsOf(GridBox const& table)
{
    std::vector<std::vector<BoxSlot>> rows(std::size_t(table.rowCount()));
    for (int item = 0; item < table.childCount(); ++item)
        rows[std::size_t(table.placeOf(item).row)].push_back(table.child(item)->clone());
    return rows;
}

// Columns of a spreadsheet, or of another table, that the user puts into a table.
bool fillTable(Selection& selection, Cell& pasted, InsertionSettings const& use)
{
    const CellScope scope(pasted);
    CellContent const& content = scope.shown();
    if (!selection.resolvedStyle)
        return false;
    if (BoxDataBox const* const boxes = content.boxTree()) {
        const bool isTable = boxes->content()->is(BoxTypeNumber::GridBox);
        return isTable && use.addedBrackets == AddedBrackets::Formulas && !use.fillsTemplate &&
               FillGridItems(selection, rowsOf(static_cast<GridBox const&>(*boxes->content())));
    }
    if (!content.isPlainText())
        return false;
    std::vector<std::vector<BoxSlot>> rows;
    const bool isCode = GetCellStyleBool(selection.resolvedStyle, StyleOption::Evaluatable);
    for (auto const& row : EntriesOfTable(content.asText(TextUse::Input), isCode)) {
        rows.emplace_back();
        for (std::u16string const& entry : row)
            rows.back().push_back(CreateBoxFromText(entry, selection.resolvedStyle, true));
    }
    return !rows.empty() && FillGridItems(selection, std::move(rows));
}

BoxSlot boxesFor(Selection& selection, CellList const& cells, bool areAlone)
{
    std::vector<BoxSlot> parts;
    for (Cell& cell : cells) {
        if (!parts.empty())
            parts.push_back(TokenizeAndCreate(u"\n"));
        parts.push_back(boxesFor(selection, cell, areAlone));
    }
    return parts.size() == 1 ? std::move(parts.front()) : CreateBox(BoxTypeNumber::RowBox, parts);
}

std::optional<GraphicUnits> unitsOf(Cell& cell)
{
    const CellScope scope(cell);
    auto const* const content = dynamic_cast<TypesetContent const*>(&scope.shown());
    return content ? content->graphicUnits() : std::nullopt;
}

AddedBrackets valueToKeep(CellList const& cells, InsertionSettings const& use)
{
    const bool isFormula = cells.size() == 1 && HoldsFormula(*cells.first());
    return isFormula || use.addedBrackets != AddedBrackets::Formulas ? use.addedBrackets
                                                                     : AddedBrackets::AsWritten;
}

void placeKeepingValue(Cell const& cell, Selection& selection, BoxSlot inserted, AddedBrackets keeps,
                       SelectionAfterInsert placement)
{
    const BoxSlot selected = selection.isRange() ? CopySelectedBoxes(selection) : nullptr;
    const bool isTheSame = BoxesEqual(selected.get(), inserted.get()); // with what belongs to it here
    if (keeps == AddedBrackets::Formulas && !isTheSame)
        KeepTogether(inserted, NeighboursInCode(cell, selection));
    else if (keeps == AddedBrackets::Everything)
        KeepApart(inserted, NeighboursInCode(cell, selection));
    PlaceAfterInsert(selection, std::move(inserted), placement);
}

}

bool TypesetContent::insertContents(ContentSelection& place, CellList const& cells,
                                    InsertionSettings const& use)
{
    Selection& selection = static_cast<BoxSelection&>(place).boxes;
    Cell& first = FormulaAloneIn(*cells.first());
    if (use.keepsTextCell && cells.size() == 1 && first.type == CellType::Text &&
        !selection.isInsideTextBox() &&
        !(takesValues(selection) && (IsForFormulas(first) || holdsValues(first))))
        return insertCell(place, DuplicateUnchanged(first, cell.notebook()));
    if (cells.size() == 1 && fillTable(selection, first, use))
        return true;
    BoxSlot inserted = boxesFor(selection, cells, length() <= 1 && asText(TextUse::Input, nullptr).empty());
    if (TakesElements(selection, *inserted))
        return PasteElements(selection, std::move(inserted), unitsOf(first));
    inserted = OutsideOfGraphics(std::move(inserted));
    if (use.form)
        inserted = MakeFormBox(std::move(inserted), use.form);
    if (use.fillsTemplate && FindPlaceholder(*inserted, PlaceholderKind::TakesSelection))
        SubstituteIntoTemplate(selection, std::move(inserted), use.placement == SelectionAfterInsert::All);
    else
        placeKeepingValue(cell, selection, std::move(inserted), valueToKeep(cells, use), use.placement);
    return true;
}
