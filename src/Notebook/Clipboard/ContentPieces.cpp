#include "Notebook/Clipboard/ContentPieces.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/Wrappers/FormBox.h"
#include "Boxes/Writing/BoxText.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/Styled/TextContent.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Editing/SelectionQueries.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Files/WriteCell.h"
#include "Foundation/Streams/NoteStream.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/Notebook.h"
#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Text/Editing/TextEdits.h"
#include "Text/Editing/Typing.h"

#include <algorithm>
#include <utility>

namespace {

CellHandle pieceOfText(VXRec text, Notebook& notebook)
{
    CellHandle piece = CellHandle::make(notebook, nullptr, CellType::Text);
    piece->content = std::make_unique<TextContent>(*piece, std::move(text));
    return piece;
}

std::u16string plainText(CellContent& content, BoxTextMode mode = BoxTextMode::PlainText)
{
    if (auto* const text = dynamic_cast<TextContent*>(&content)) {
        std::u16string characters(text->text().text());
        std::erase(characters, ObjectCharacter);
        return characters;
    }
    if (IsGraphicsType(content.type()))
        return {}; // its data are nothing to read
    PutFileOptions options;
    options.lineWidth = -1;
    const auto write = [&](sNoteStream* stream) {
        if (auto* const typeset = dynamic_cast<TypesetContent*>(&content)) {
            WriteBoxAsLinearSyntax(typeset->root().content(), mode, stream);
        } else {
            sNoteStreamOrSYLink target{stream, nullptr};
            content.write(target, options);
        }
    };
    return WithResolvedCharacterEscapes(FromUTF8(WriteToText(options, write)));
}

// In a string every character counts, elsewhere it is read as it would be typed.
BoxSlot boxesOfText(std::u16string_view text, sCellStyle* style, bool isInString)
{
    return CreateBoxFromCString(text, style, false, !isInString);
}

BoxSlot boxesOfCell(cellRecord& cell, sCellStyle* style, bool isInString)
{
    const CellScope scope(cell);
    if (auto* const typeset = dynamic_cast<TypesetContent*>(&scope.shown()))
        return typeset->root().content()->clone();
    return boxesOfText(plainText(scope.shown()), style, isInString);
}

BoxSlot boxesOfCells(CellList const& cells, Selection& selection)
{
    const bool isInString = selection.isInsideTextBox();
    std::vector<BoxSlot> parts;
    for (cellRecord& cell : cells) {
        if (!parts.empty())
            parts.push_back(TokenizeAndCreate(u"\n"));
        parts.push_back(boxesOfCell(cell, selection.cstyle, isInString));
    }
    return parts.size() == 1 ? std::move(parts.front()) : CreateBox(BoxTypeNumber::RowBox, parts);
}

bool insertIntoBoxes(Selection& selection, CellList const& cells, PieceUse const& use)
{
    BoxSlot boxes = boxesOfCells(cells, selection);
    if (use.form)
        boxes = MakeFormBox(std::move(boxes), use.form);
    if (use.fillsTemplate && FindPlaceholder(*boxes, PlaceholderKind::TakesSelection))
        SubstituteIntoTemplate(selection, std::move(boxes), true, use.placement == PostSelectionType::All);
    else
        PlaceAfterInsert(selection, std::move(boxes), use.placement);
    return true;
}

bool insertFormula(TextContent& target, ContentSelection& selection, BoxSlot boxes, PieceUse const& use)
{
    return use.fillsTemplate && FindPlaceholder(*boxes, PlaceholderKind::TakesSelection)
               ? target.fillTemplate(selection, std::move(boxes), use.placement == PostSelectionType::All)
               : target.insertBoxes(selection, std::move(boxes));
}

bool losesStyles(TextContent& target)
{
    return GetCellStyleBool(target.text().owner.cell->effectiveStyle, CellStyleCommand::StripStyleOnPaste);
}

// Plain formulas go among the characters, unless the cell wants all or none as cells of their own.
bool becomesCell(TextContent& target, Box const& boxes)
{
    sCellStyle const* const style = target.text().owner.cell->effectiveStyle;
    const int choice = GetCellStyleInt(style, CellStyleCommand::PasteBoxFormInlineCells);
    return choice == OptionCode::True || (choice != OptionCode::False && !IsPlainTextBox(boxes, false));
}

bool insertIntoText(TextContent& target, ContentSelection& selection, cellRecord& cell, PieceUse const& use)
{
    if (IsGraphicsType(cell.type))
        return target.insertCell(selection, DuplicateCell(cell, *CurrentNotebookEnv->notebook));
    const CellScope scope(cell);
    TextSelection& place = static_cast<TextContentSelection&>(selection).place;
    auto* const typeset = dynamic_cast<TypesetContent*>(&scope.shown());
    if (typeset && becomesCell(target, *typeset->root().content()) &&
        insertFormula(target, selection, typeset->root().content()->clone(), use))
        return true;
    auto* const text = dynamic_cast<TextContent*>(&scope.shown());
    if (text && text->text().hasStyledRuns() && !losesStyles(target))
        return InsertRecord(target.text(), place, text->text().copy(0, text->text().length()));
    return InsertText(target.text(), place, plainText(scope.shown()));
}

bool insertIntoText(TextContent& target, ContentSelection& selection, CellList const& cells,
                    PieceUse const& use)
{
    TextSelection& place = static_cast<TextContentSelection&>(selection).place;
    const int start = place.start;
    bool isChanged = false;
    for (cellRecord& cell : cells) {
        if (cell.node.previous)
            isChanged |= InsertText(target.text(), place, u"\n");
        isChanged |= insertIntoText(target, selection, cell, use);
    }
    if (isChanged)
        VXParseRange(target.text(), place, start, place.end);
    if (isChanged && use.placement == PostSelectionType::All)
        place.setRange(start, place.end);
    else if (isChanged && use.placement == PostSelectionType::Before)
        place.setCaret(start);
    return isChanged;
}

bool insertContents(CellContent& target, ContentSelection& selection, CellList const& cells,
                    PieceUse const& use)
{
    if (dynamic_cast<TypesetContent*>(&target)) {
        Selection& boxes = static_cast<BoxSelection&>(selection).boxes;
        const bool isOnlyOne = cells.size() == 1 && !boxes.isInsideTextBox();
        const bool isTextCell = isOnlyOne && use.keepsTextCell && cells.first()->type == CellType::Text;
        if (isTextCell || (isOnlyOne && IsGraphicsType(cells.first()->type)))
            return target.insertCell(selection, DuplicateCell(*cells.first(), *CurrentNotebookEnv->notebook));
        return insertIntoBoxes(boxes, cells, use);
    }
    auto* const text = dynamic_cast<TextContent*>(&target);
    return text && insertIntoText(*text, selection, cells, use);
}

}

CellHandle MakePieceOfBoxes(BoxSlot boxes, char const* form, Notebook& notebook)
{
    CellHandle piece = CellHandle::make(notebook, nullptr, CellType::Typeset);
    piece->content = std::make_unique<TypesetContent>(*piece, MakeBoxDataBox(std::move(boxes), form));
    return piece;
}

CellHandle MakePieceOfText(std::u16string text, Notebook& notebook)
{
    return pieceOfText(VXRec(std::move(text), {nullptr, CellStyleWithoutValues(GetBaseCellStyle())}),
                       notebook);
}

namespace {

CellHandle copyOfSelected(cellRecord& cell, ContentSelection const& selection, Notebook& notebook)
{
    if (selection.range().isCaret())
        return nullptr;
    const CellScope scope(cell);
    if (auto* const typeset = dynamic_cast<TypesetContent*>(&scope.shown())) {
        BoxSlot boxes = SelectionToBoxCopy(static_cast<BoxSelection const&>(selection).boxes);
        return boxes ? MakePieceOfBoxes(std::move(boxes), typeset->formatName(), notebook) : nullptr;
    }
    if (auto* const text = dynamic_cast<TextContent*>(&scope.shown()))
        return pieceOfText(text->text().copy(selection.range().start, selection.range().end), notebook);
    return nullptr;
}

}

// It looks as it did there.
CellHandle CopySelectedContent(cellRecord& cell, ContentSelection const& selection, Notebook& notebook)
{
    CellHandle piece = copyOfSelected(cell, selection, notebook);
    if (piece) {
        piece->styleName = cell.styleName;
        piece->cellStyle = cell.cellStyle;
    }
    return piece;
}

std::u16string SelectedPlainText(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (!selection.content)
        return {};
    const CellHandle piece = CopySelectedContent(*selection.theCell, *selection.content, notebook);
    return piece ? PlainTextOfCell(*piece) : std::u16string();
}

bool InsertContents(CellContent& target, ContentSelection& selection, CellList const& cells,
                    PieceUse const& use)
{
    return !cells.isEmpty() && insertContents(target, selection, cells, use);
}

CellHandle MakeCellOfPiece(cellRecord& piece, cellRecord const& styled)
{
    CellHandle cell = DuplicateCell(piece, styled.notebook());
    cell->styleName = styled.styleName;
    cell->cellStyle = styled.cellStyle;
    auto* const text = dynamic_cast<TextContent*>(cell->content.get());
    if (styled.type == CellType::Typeset && text && !text->text().hasStyledRuns()) {
        BoxSlot boxes = boxesOfText(text->text().text(), styled.effectiveStyle, false);
        cell->type = CellType::Typeset;
        cell->content = std::make_unique<TypesetContent>(*cell, std::move(boxes));
    }
    return cell;
}

std::u16string PlainTextOfCell(cellRecord& cell, BoxTextMode mode)
{
    const CellScope scope(cell);
    return plainText(scope.shown(), mode);
}
