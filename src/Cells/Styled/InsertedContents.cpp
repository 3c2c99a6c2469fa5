// What other cells hold goes into a text.
#include "Boxes/BoxContexts.h"
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/EmbeddedCell.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/InlineHost.h"
#include "Cells/PieceUse.h"
#include "Cells/Styled/TextContent.h"
#include "Cells/Typeset/CodeNumbers.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/NeededBrackets.h"
#include "Expressions/LexicalInfo.h"
#include "Notebook/CellList.h"
#include "Notebook/Clipboard/PastedText.h"
#include "Options/StyleOptionNumbers.h"
#include "Text/Editing/TextEdits.h"
#include "Text/Editing/Typing.h"

namespace {

// 2 x, which in languages that write f(x) is no product: their kernel has to write it.
bool leavesOutSigns(cellRecord const& around, Box const& formula)
{
    return around.isOn(CellStyleCommand::Evaluatable) &&
           around.isOn(CellStyleCommand::TraditionalFunctionNotation) &&
           FindOuterBox(formula, 0, formula.nChars, [](Box const& each) {
               return each.is(BoxFlag::Leaf) && (each.getLexInfo() == InvisibleWhitespaceLexInfo ||
                                                 each.getLexInfo() == ImplicitTimesLexInfo);
           });
}

// Plain formulas go among the characters, unless they are still to be filled in, or the cell wants all or
// none as cells of their own.
bool becomesCell(cellRecord const& around, CellContent& formula, PieceUse const& use)
{
    const int choice = GetCellStyleInt(around.style(), CellStyleCommand::PasteBoxFormInlineCells);
    const bool isToBeFilled =
        use.fillsTemplate && FindPlaceholder(*formula.boxTree(), PlaceholderKind::Any).box;
    return choice == OptionCode::True ||
           (choice != OptionCode::False &&
            (isToBeFilled || !formula.isPlainText() || leavesOutSigns(around, *formula.boxTree())));
}

// In code a formula among characters needs brackets as a text would; among words nobody multiplies it.
std::u16string withNeededBrackets(cellRecord const& around, VXRec const& record, TextSelection const& place,
                                  std::u16string const& formula, KeepsValue keeps)
{
    if (!IsForFormulas(around) || formula.empty())
        return formula;
    const std::u16string_view text = record.text();
    const bool joinsWord =
        (place.start > 0 && JoinWords(text[std::size_t(place.start) - 1], formula.front())) ||
        (place.end < int(text.size()) && JoinWords(formula.back(), text[std::size_t(place.end)]));
    return keeps == KeepsValue::Everything && joinsWord
               ? u'(' + formula + u')'
               : KeptTogether(formula, text, place.start, place.end, IsOtherLanguage(around.style()));
}

// From there to the caret, which comes to stand behind them.
void putAround(VXRec& text, TextSelection& caret, int start, std::u16string const& before,
               std::u16string const& behind)
{
    const int end = caret.end + int(before.size());
    caret.setCaret(start);
    InsertText(text, caret, before);
    caret.setCaret(end);
    InsertText(text, caret, behind);
}

}

bool IsForFormulas(cellRecord const& cell)
{
    char const* const form = GetCellStyleString(cell.style(), CellStyleCommand::DefaultFormatType);
    return form && std::string_view(form) != "DefaultTextFormatType" && std::string_view(form) != "TextForm";
}

cellRecord& FormulaAloneIn(cellRecord& cell)
{
    const CellScope scope(cell);
    CellContent const& content = scope.shown();
    const std::vector<cellRecord*> inside = content.type() == CellType::Text && content.length() == 1
                                                ? content.inlineCells()
                                                : std::vector<cellRecord*>();
    return !inside.empty() && inside.front()->type == CellType::Typeset ? *inside.front() : cell;
}

std::u16string TextOfTable(cellRecord& piece)
{
    const bool isOfWords =
        !piece.isOn(CellStyleCommand::Evaluatable) &&
        (piece.styleName || CellStyleSetsOption(piece.ownStyle(), CellStyleCommand::Evaluatable));
    const CellScope scope(FormulaAloneIn(piece));
    BoxDataBox const* const boxes = isOfWords ? scope.shown().boxTree() : nullptr;
    return boxes && boxes->content()->is(BoxTypeNumber::GridBox)
               ? WithFractionSlashes(scope.shown().asText(TextUse::Reading))
               : std::u16string();
}

bool HoldsFormula(cellRecord& piece)
{
    cellRecord& cell = FormulaAloneIn(piece);
    const CellScope scope(cell);
    CellContent const& content = scope.shown();
    return content.boxTree() || (IsForFormulas(cell) && (!cell.isOn(CellStyleCommand::Evaluatable) ||
                                                         IsArithmetic(content.asText(TextUse::Plain))));
}

SpelledCode SpelledCodeIn(cellRecord const& piece)
{
    return GetEvaluationServices().isTrusted(piece.notebook()) ? SpelledCode::StaysText
                                                               : SpelledCode::ComesAlive;
}

bool TextContent::insertFormula(ContentSelection& selection, BoxSlot boxes, PieceUse const& use)
{
    if (!use.fillsTemplate || !FindPlaceholder(*boxes, PlaceholderKind::TakesSelection))
        return insertBoxes(selection, std::move(boxes));
    return fillTemplate(selection, std::move(boxes), use.placement == PostSelectionType::All);
}

bool TextContent::insertContent(ContentSelection& selection, cellRecord& piece, PieceUse const& use)
{
    cellRecord& other = IsForFormulas(cell) ? FormulaAloneIn(piece) : piece;
    TextSelection& place = static_cast<TextContentSelection&>(selection).place;
    const std::u16string table = TextOfTable(piece), values = ListOfValuesInText(table, cell.style());
    if (values != table)
        return InsertText(characters, place, values);
    const CellScope scope(other);
    CellContent& shown = scope.shown();
    const bool isAmongCode = cell.isOn(CellStyleCommand::Evaluatable) && shown.boxTree();
    BoxSlot numbers = isAmongCode ? WithValuesOfCode(*shown.boxTree()->content(), cell.style()) : nullptr;
    std::unique_ptr<TypesetContent> const written =
        numbers
            ? std::make_unique<TypesetContent>(other, MakeBoxDataBox(std::move(numbers), shown.formatName()))
            : nullptr;
    CellContent& content = written ? *written : shown;
    const bool keepsValue = use.keepsValue == KeepsValue::Everything ||
                            (use.keepsValue == KeepsValue::Formulas && HoldsFormula(other));
    const std::u16string plain = content.asText(TextUse::Plain);
    const std::u16string kept =
        keepsValue ? withNeededBrackets(cell, characters, place, plain, use.keepsValue) : plain;
    const int start = place.start;
    const auto keepTogether = [&] {
        if (kept != plain && !use.fillsTemplate) {
            const std::size_t before = kept.find(plain);
            putAround(characters, place, start, kept.substr(0, before), kept.substr(before + plain.size()));
        }
        return true;
    };
    if (content.boxTree() && becomesCell(cell, content, use)) {
        if (insertFormula(selection, OutsideOfGraphics(content.asBoxes()), use))
            return keepTogether();
        if (use.fillsTemplate && !place.isCaret())
            return false; // what is selected belongs into it, and would be gone
    }
    VXRec const* const text = content.styledText();
    if (!content.boxTree() && !text && !content.isPlainText())
        return insertCell(selection, DuplicateUnchanged(other, cell.notebook()));
    if (text && text->hasStyledRuns() && !cell.isOn(CellStyleCommand::StripStyleOnPaste))
        return InsertRecord(characters, place, text->copy(0, text->length())) && keepTogether();
    return InsertText(characters, place,
                      IsInString(characters.text(), start) ? kept : ListOfValuesInText(kept, cell.style()));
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
