#include "Notebook/Clipboard/ContentPieces.h"

#include "Boxes/BoxDataBox.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/ConvertCell.h"
#include "Cells/InsertionSettings.h"
#include "Cells/Styled/TextContent.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Editing/Syntax/Parse.h"
#include "Notebook/Clipboard/PastedText.h"
#include "Notebook/Notebook.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

static std::unique_ptr<CellContent> plainText(Cell& cell, std::u16string text)
{
    const TextFormat plain = {nullptr, CellStyleWithNothingSet(GetBaseCellStyle())};
    return std::make_unique<TextContent>(cell, StyledText(std::move(text), plain));
}

// Whether f(x) is a call there, or a product.
static bool hasTraditionalCalls(Cell const& cell)
{
    return GetCellStyleBool(cell.style(), StyleOption::TraditionalFunctionNotation);
}

// It looks as it did there.
CellOwner CopySelectedContent(Cell& cell, ContentSelection const& selection, Notebook& notebook)
{
    const CellScope scope(cell);
    CellOwner piece = CellOwner::make(notebook, cell.styleName, scope.shown().type());
    // Of an inline cell that only says the text around it.
    piece->setOwnStyle(
        SetCellStyleBool(cell.ownStyle(), StyleOption::Evaluatable, cell.isOn(StyleOption::Evaluatable)));
    piece->content = scope.shown().duplicateSelected(selection, *piece);
    return piece->content ? std::move(piece) : nullptr;
}

std::u16string SelectedPlainText(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    return selection.content
               ? CellScope(*selection.anchorCell).shown().asText(TextUse::Plain, selection.content.get())
               : std::u16string();
}

CellOwner MakePieceOfBoxes(BoxSlot boxes, char const* form, Notebook& notebook)
{
    CellOwner piece = CellOwner::make(notebook, nullptr, CellType::Typeset);
    piece->content = std::make_unique<TypesetContent>(*piece, MakeBoxDataBox(std::move(boxes), form));
    return piece;
}

CellOwner MakePieceOfText(std::u16string text, Notebook& notebook)
{
    CellOwner piece = CellOwner::make(notebook, nullptr, CellType::Text);
    piece->content = plainText(*piece, std::move(text));
    return piece;
}

void BecomePlainText(Cell& cell, std::u16string text)
{
    cell.textForm.reset();
    cell.isNative = true;
    cell.type = CellType::Text;
    cell.content = plainText(cell, std::move(text));
    cell.stored = {};
}

CellOwner MakeCellOfPiece(Cell& piece, Cell const& styled)
{
    Cell const& copied = styled.type == CellType::Typeset ? FormulaAloneIn(piece) : piece;
    CellOwner cell = DuplicateCell(copied, styled.notebook());
    cell->styleName = styled.styleName;
    cell->setOwnStyle(styled.ownStyle());
    const CellScope scope(*cell);
    CellContent const& content = scope.shown();
    const bool isTableOfWords = styled.type == CellType::Text && !TextOfTable(piece).empty();
    if (std::unique_ptr<CellContent> text = isTableOfWords ? ContentInForm(*cell, CellType::Text) : nullptr) {
        cell->type = CellType::Text;
        cell->content = std::move(text);
        return cell;
    }
    if (BoxDataBox* const boxes = content.boxTree();
        boxes && hasTraditionalCalls(copied) != hasTraditionalCalls(styled))
        MarkCallsForParsing(*boxes);
    if (content.type() != CellType::Text || !content.isPlainText())
        return cell;
    std::u16string text = content.asText(TextUse::Input);
    if (styled.type == CellType::Text) {
        if (std::u16string list = ListOfValuesInText(text, styled.style()); list != text)
            cell->content = plainText(*cell, std::move(list));
    } else if (styled.type == CellType::Typeset) {
        if (GetCellStyleBool(styled.style(), StyleOption::Evaluatable))
            text = ListOfValues(std::move(text));
        BoxSlot boxes = CreateBoxFromWords(WithoutLastLineEnds(text), styled.style(), SpelledCodeIn(piece));
        cell->type = CellType::Typeset;
        cell->content = std::make_unique<TypesetContent>(*cell, std::move(boxes));
    }
    return cell;
}
