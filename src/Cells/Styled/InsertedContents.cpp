// What other cells hold goes into a text.
#include "Boxes/BoxContexts.h"
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/EmbeddedCell.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/InlinePlacement.h"
#include "Cells/InsertionSettings.h"
#include "Cells/Styled/TextContent.h"
#include "Cells/Typeset/CodeNumbers.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/NeededBrackets.h"
#include "Expressions/LexicalClass.h"
#include "Notebook/CellList.h"
#include "Notebook/Clipboard/PastedText.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Text/Editing/TextEdits.h"
#include "Text/Editing/Typing.h"

namespace {

// 2 x, which in languages that write f(x) is no product: their kernel has to write it.
bool leavesOutSigns(Cell const& around, Box const& formula)
{
    return around.isOn(StyleOption::Evaluatable) && around.isOn(StyleOption::TraditionalFunctionNotation) &&
           FindOuterBox(formula, 0, formula.characterCount, [](Box const& each) {
               return each.is(BoxFlag::Leaf) && (each.getLexicalClass() == InvisibleWhitespaceLexicalClass ||
                                                 each.getLexicalClass() == ImplicitTimesLexicalClass);
           });
}

// Plain formulas go among the characters, unless they are still to be filled in, or the cell wants all or
// none as cells of their own.
bool becomesCell(Cell const& around, CellContent& formula, InsertionSettings const& use)
{
    const auto choice = GetCellStyleKeyword<Decision>(around.style(), StyleOption::PasteBoxFormInlineCells);
    const bool isToBeFilled =
        use.fillsTemplate && FindPlaceholder(*formula.boxTree(), PlaceholderKind::Any).box;
    return choice == Decision::True ||
           (choice != Decision::False &&
            (isToBeFilled || !formula.isPlainText() || leavesOutSigns(around, *formula.boxTree())));
}

// In code a formula among characters needs brackets as a text would; among words nobody multiplies it.
std::u16string withNeededBrackets(Cell const& around, StyledText const& record, TextSelection const& place,
                                  std::u16string const& formula, AddedBrackets keeps)
{
    if (!IsForFormulas(around) || formula.empty())
        return formula;
    const std::u16string_view text = record.text();
    const bool joinsWord =
        (place.start > 0 && JoinWords(text[std::size_t(place.start) - 1], formula.front())) ||
        (place.end < int(text.size()) && JoinWords(formula.back(), text[std::size_t(place.end)]));
    return keeps == AddedBrackets::Everything && joinsWord
               ? u'(' + formula + u')'
               : KeptTogether(formula, text, place.start, place.end, IsOtherLanguage(around.style()));
}

// From there to the caret, which comes to stand behind them.
void putAround(StyledText& text, TextSelection& caret, int start, std::u16string const& before,
               std::u16string const& behind)
{
    const int end = caret.end + int(before.size());
    caret.setCaret(start);
    InsertText(text, caret, before);
    caret.setCaret(end);
    InsertText(text, caret, behind);
}

}

bool IsForFormulas(Cell const& cell)
{
    char const* const form = GetCellStyleString(cell.style(), StyleOption::DefaultFormatType);
    return form && std::string_view(form) != "DefaultTextFormatType" && std::string_view(form) != "TextForm";
}

Cell& FormulaAloneIn(Cell& cell)
{
    const CellScope scope(cell);
    CellContent const& content = scope.shown();
    const std::vector<Cell*> inside = content.type() == CellType::Text && content.length() == 1
                                          ? content.inlineCells()
                                          : std::vector<Cell*>();
    return !inside.empty() && inside.front()->type == CellType::Typeset ? *inside.front() : cell;
}

std::u16string TextOfTable(Cell& piece)
{
    const bool isOfWords =
        !piece.isOn(StyleOption::Evaluatable) &&
        (piece.styleName || CellStyleSetsOption(piece.ownStyle(), StyleOption::Evaluatable));
    const CellScope scope(FormulaAloneIn(piece));
    BoxDataBox const* const boxes = isOfWords ? scope.shown().boxTree() : nullptr;
    return boxes && boxes->content()->is(BoxTypeNumber::GridBox) ? scope.shown().asText(TextUse::Reading)
                                                                 : std::u16string();
}

bool HoldsFormula(Cell& piece)
{
    Cell& cell = FormulaAloneIn(piece);
    const CellScope scope(cell);
    CellContent const& content = scope.shown();
    return content.boxTree() || (IsForFormulas(cell) && (!cell.isOn(StyleOption::Evaluatable) ||
                                                         IsArithmetic(content.asText(TextUse::Plain))));
}

SpelledCode SpelledCodeIn(Cell const& piece)
{
    return GetEvaluationServices().isTrusted(piece.notebook()) ? SpelledCode::StaysText
                                                               : SpelledCode::ComesAlive;
}

bool TextContent::insertFormula(ContentSelection& selection, BoxSlot boxes, InsertionSettings const& use)
{
    if (!use.fillsTemplate || !FindPlaceholder(*boxes, PlaceholderKind::TakesSelection))
        return insertBoxes(selection, std::move(boxes));
    return fillTemplate(selection, std::move(boxes), use.placement == SelectionAfterInsert::All);
}

bool TextContent::insertContent(ContentSelection& selection, Cell& piece, InsertionSettings const& use)
{
    Cell& other = IsForFormulas(cell) ? FormulaAloneIn(piece) : piece;
    TextSelection& place = static_cast<TextContentSelection&>(selection).place;
    const std::u16string table = TextOfTable(piece), values = ListOfValuesInText(table, cell.style());
    if (values != table)
        return InsertText(characters, place, values);
    const CellScope scope(other);
    CellContent& shown = scope.shown();
    const bool isAmongCode =
        cell.isOn(StyleOption::Evaluatable) && shown.boxTree() && !IsInString(characters.text(), place.start);
    BoxSlot numbers = isAmongCode ? WithValuesOfCode(*shown.boxTree()->content(), cell.style()) : nullptr;
    std::unique_ptr<TypesetContent> const written =
        numbers
            ? std::make_unique<TypesetContent>(other, MakeBoxDataBox(std::move(numbers), shown.formatName()))
            : nullptr;
    CellContent& content = written ? *written : shown;
    const bool addedBrackets = use.addedBrackets == AddedBrackets::Everything ||
                               (use.addedBrackets == AddedBrackets::Formulas && HoldsFormula(other));
    const std::u16string plain = content.asText(TextUse::Plain);
    const std::u16string kept =
        addedBrackets ? withNeededBrackets(cell, characters, place, plain, use.addedBrackets) : plain;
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
    StyledText const* const text = content.styledText();
    if (!content.boxTree() && !text && !content.isPlainText())
        return insertCell(selection, DuplicateUnchanged(other, cell.notebook()));
    if (text && text->hasStyledRuns() && !cell.isOn(StyleOption::StripStyleOnPaste))
        return InsertStyledText(characters, place, text->copy(0, text->length())) && keepTogether();
    return InsertText(characters, place,
                      IsInString(characters.text(), start) ? kept : ListOfValuesInText(kept, cell.style()));
}

bool TextContent::insertContents(ContentSelection& selection, CellList const& cells,
                                 InsertionSettings const& use)
{
    TextSelection& place = static_cast<TextContentSelection&>(selection).place;
    const int start = place.start;
    bool isChanged = false;
    for (Cell& other : cells) {
        if (other.node().previous)
            isChanged |= InsertText(characters, place, u"\n");
        isChanged |= insertContent(selection, other, use);
    }
    if (!isChanged)
        return false;
    ConvertEscapes(characters, place, start, place.end);
    if (use.placement == SelectionAfterInsert::All)
        place.setRange(start, place.end);
    else if (use.placement == SelectionAfterInsert::Before)
        place.setCaret(start);
    return true;
}
