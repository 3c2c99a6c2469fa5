#include "Editing/Actions/Templates.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Wrappers/FormBox.h"
#include "Boxes/Writing/BoxText.h"
#include "Editing/Actions/Actions.h"
#include "Editing/Actions/ActionSteps.h"
#include "Editing/SelectionDrawing.h"
#include "Editing/SelectionQueries.h"
#include "Editing/Syntax/NeededBrackets.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Layout/Grids/GridBox.h"
#include "Options/CellStyle.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

namespace {

// By its own option; what stands in it inherits that.
PlaceholderState ownState(Box const& box)
{
    const auto stateIn = [](CellStyle const* style) {
        return style ? GetCellStyleKeyword<PlaceholderState>(style, StyleOption::Placeholder)
                     : PlaceholderState::False;
    };
    const PlaceholderState state = stateIn(box.resolvedStyle);
    return state > stateIn(box.inheritedStyle) ? state : PlaceholderState::False;
}

}

bool IsPlaceholderOfKind(Box const& box, PlaceholderKind kind)
{
    if (&box == &StructureToken())
        return false;
    if (!box.isPlaceholder())
        return kind == PlaceholderKind::Any ? ownState(box) != PlaceholderState::False
                                            : ownState(box) == PlaceholderState::PrimaryPlaceholder;
    const std::u16string_view text = box.characters();
    const bool takesSelection = !text.empty() && text.front() == SelectedPlaceholderCharacter;
    return kind == PlaceholderKind::Any || takesSelection;
}

FoundBox FindPlaceholder(Box const& box, PlaceholderKind kind, int start, bool isForward, bool wraps)
{
    if (IsPlaceholderOfKind(box, kind))
        return {&box, 0, box.characterCount};
    const auto search = [&](int left, int right) {
        return FindBoxFromEdge(box, left, right, isForward, [kind](Box const& each) {
            return IsPlaceholderOfKind(each, kind) ? BoxAnswer::Take : BoxAnswer::LookInside;
        });
    };
    const FoundBox found = isForward ? search(start, box.characterCount + 1) : search(0, start);
    if (found || !wraps)
        return found;
    return isForward ? search(0, start) : search(start, box.characterCount);
}

namespace {

// What a key makes, too; null for any other template.
TemplateOperator const* keyStructureOf(Box const& box)
{
    Box const* const structure = StripPassThroughBoxes(&box);
    Box const* const first = structure->child(0);
    if (!first || !IsPlaceholderOfKind(*first, PlaceholderKind::TakesSelection))
        return nullptr;
    switch (structure->typeNumber()) {
    case BoxTypeNumber::FractionBox:
        return &FractionTemplate;
    case BoxTypeNumber::SubscriptBox:
    case BoxTypeNumber::SubsuperscriptBox:
        return &SubscriptTemplate;
    case BoxTypeNumber::SuperscriptBox:
        return &SuperscriptTemplate;
    default:
        return nullptr;
    }
}

// A line that shows in a narrow window may begin within brackets, and end with an operator, and so may what
// is selected in it.
void selectOperand(Selection& selection)
{
    if (!selection.isRange() || selection.isInsideTextBox())
        return;
    const auto cutsBrackets = [&selection] {
        const BoxSlot content = CopySelectedBoxes(selection);
        return content && !HasWholeBrackets(*content);
    };
    const auto select = [&selection](int left, int right) {
        HideForMotion(selection);
        selection.setRange(left, right);
        SettleSelection(selection, RetryNearest);
    };
    const int left = selection.left(), right = selection.right();
    const auto [operand, needsPlus] = OperandIn(*selection.root, {left, right - left});
    if (operand != CharacterRange{left, right - left})
        select(operand.start, operand.end());
    while (cutsBrackets()) {
        const int length = selection.last() - selection.left();
        if (ExpandSelection(selection, 1) == 0 || selection.last() - selection.left() <= length)
            return select(operand.start, operand.end());
    }
    if (!needsPlus || selection.left() != operand.start)
        return;
    const int length = selection.right() - selection.left(),
              behind = selection.root->characterCount - selection.right();
    select(operand.start, operand.start);
    CommitEdit(selection, TokenizeAndCreate(u"+"));
    const int end = selection.root->characterCount - behind;
    select(end - length, end);
}

// The parser knows what belongs to it. It stays selected with the structure that it has been put into.
BoxSlot takeOperandBefore(Selection& selection, TemplateOperator const& structure)
{
    AddOperatorTemplate(selection, 1, structure);
    const FoundBox made = FindBoxAround(*selection.root, selection.left(), selection.last(),
                                        [&](Box const& box) { return box.is(structure.type); });
    if (!made)
        return nullptr;
    BoxSlot operand = made.box->child(0)->clone();
    HideForMotion(selection);
    selection.setRange(made.left, made.right);
    SettleSelection(selection, RetryNearest);
    return IsPlaceholderOfKind(*operand, PlaceholderKind::Any) ? nullptr : std::move(operand);
}

}

BoxSlot ContentForTemplate(Selection& selection, Box const& box)
{
    if (!IsUsable(selection) || !FindPlaceholder(box, PlaceholderKind::TakesSelection))
        return nullptr;
    selection.normalizeCaret(CursorRight, false);
    selectOperand(selection);
    TemplateOperator const* const structure = selection.isCaret() ? keyStructureOf(box) : nullptr;
    return structure && !selection.isInsideTextBox() ? takeOperandBefore(selection, *structure)
                                                     : CopySelectedBoxes(selection);
}

void PrepareForInsertion(Selection& selection)
{
    selectOperand(selection);
    Box* const box = selection.computeSelectedBox();
    if (!box)
        return;
    if (box->is(BoxTypeNumber::InsetBox) && box->child(0) && box->child(0)->is(BoxTypeNumber::BoxDataBox)) {
        selection.selectBox(box->child(0), true);
        return;
    }
    if (box->isGraphicsRoot() && selection.selectedBox() == box && box->parent &&
        box->parent->is(BoxTypeNumber::InlineGraphicBox))
        selection.selectBox(box->parent, true);
}

BoxSlot PutIntoTemplate(BoxSlot box, BoxSlot content)
{
    const FoundBox place = FindPlaceholder(*box, PlaceholderKind::TakesSelection);
    if (!place)
        return box;
    Neighbours around = NeighboursOf(*box, place.left, place.right);
    around.isPart = true;
    KeepTogether(content, around);
    ReplaceInTree(box, *place.box, std::move(content));
    return box;
}

namespace {

bool isListOfItems(Box const& box)
{
    return box.is(BoxTypeNumber::GridBox) || (box.is(BoxTypeNumber::RowBox) && BoxHoldsComma(box));
}

}

BoxSlot FillTemplate(Selection& selection, BoxSlot box, bool usesSelection)
{
    box->parent = nullptr;
    BoxSlot content = usesSelection ? ContentForTemplate(selection, *box) : nullptr;
    if (!content)
        return PutIntoTemplate(std::move(box), MakePlaceholderToken());
    if (!isListOfItems(*content))
        return PutIntoTemplate(std::move(box), std::move(content));
    for (BoxSlot& item : content->children()) {
        if (!item || item->getLexicalClass()->type() != OperandToken)
            continue;
        BoxSlot filled = PutIntoTemplate(box->clone(), item->clone());
        filled->parent = content.get();
        item = std::move(filled);
    }
    content->set(BoxMark::NeedsFormat);
    content->recomputeMarks();
    return content;
}

void SubstituteIntoTemplate(Selection& selection, BoxSlot box, bool selectsAll)
{
    if (!box || !IsUsable(selection))
        return;
    const bool isRange = selection.isRange();
    const int before = selection.root->characterCount;
    BoxSlot filled = FillTemplate(selection, std::move(box), true);
    const TakenOperand operand(selection, before);
    const int length = filled->characterCount;
    const FoundBox next = FindPlaceholder(*filled, PlaceholderKind::Any);
    if (selectsAll)
        CommitEdit(selection, std::move(filled), -length, 0);
    else if (next)
        CommitEdit(selection, std::move(filled), next.left - length, next.right - length);
    else
        CommitEdit(selection, std::move(filled));
    if (isRange)
        NoteNewStructure(selection, operand);
}

namespace {

// Without the wrappers of a cell, and without the form that the cell has anyway.
BoxSlot bareContent(BoxSlot box, Box const& root)
{
    while ((box->is(BoxTypeNumber::BoxDataBox) || box->is(BoxTypeNumber::LineWrapBox)) && box->child(0))
        box = TakeOnlyChild(std::move(box));
    const bool hasSameForm = box->is(BoxTypeNumber::FormBox) && box->child(0) &&
                             root.is(BoxTypeNumber::BoxDataBox) &&
                             FormBoxForm(*box) == static_cast<BoxDataBox const&>(root).formatType();
    return hasSameForm ? TakeOnlyChild(std::move(box)) : std::move(box);
}

// In a string only that is put which stands between the quotes of another, where those do not show.
BoxSlot withoutHiddenQuotes(BoxSlot text)
{
    const std::span<BoxSlot> tokens = text->children();
    const auto isHidden = [](Box const& token) {
        return token.characters() == std::u16string_view(&InvisibleQuoteCharacter, 1);
    };
    const bool isQuoted = text->is(BoxTypeNumber::TextBox) && tokens.size() > 2 &&
                          isHidden(*tokens.front()) && isHidden(*tokens.back());
    return isQuoted ? RowBox::create(tokens.subspan(1, tokens.size() - 2), {}) : std::move(text);
}

GridBox const* gridAround(Selection& selection)
{
    Box* const box = selection.computeSelectedBox();
    Box* const grid = box ? box->findAncestorOfType(BoxTypeNumber::GridBox) : nullptr;
    Box const* const field = selection.parentInputField();
    const bool isAroundField =
        grid && field && grid->findAncestorOfType(BoxTypeNumber::InputFieldBox) != field;
    return isAroundField ? nullptr : static_cast<GridBox const*>(grid);
}

// The items that have come into a grid stay selected.
void insertIntoGrid(Selection& selection, GridBox const& grid, BoxSlot content)
{
    const int start = grid.characterOffsetInAncestor(selection.root);
    const GridBlock before = grid.selectionBlock(selection.left() - start, selection.last() - start);
    auto const& items = static_cast<GridBox const&>(*content);
    const int rows = items.rowCount(), columns = items.columnCount();
    CommitEdit(selection, std::move(content));
    HideForMotion(selection);
    Box const* const now = FindBoxAround(*selection.root, start, start + 1, [](Box const& box) {
                               return box.is(BoxTypeNumber::GridBox);
                           }).box;
    if (now) {
        auto const& grown = static_cast<GridBox const&>(*now);
        // The grid found may be the one that was put in.
        const int lastRow = grown.rowCount() - 1, lastColumn = grown.columnCount() - 1;
        GridBlock block;
        block.firstRow = std::min(before.firstRow, lastRow);
        block.lastRow = std::min(block.firstRow + rows - 1, lastRow);
        block.firstColumn = std::min(before.firstColumn, lastColumn);
        block.lastColumn = std::min(block.firstColumn + columns - 1, lastColumn);
        grown.selectItems(selection, start, block);
    } else {
        selection.setCaret(start);
    }
    SettleSelection(selection, RetryEnclose);
}

}

void PlaceAfterInsert(Selection& selection, BoxSlot inserted, SelectionAfterInsert post)
{
    if (!inserted || !IsUsable(selection))
        return;
    BoxSlot content = bareContent(std::move(inserted), *selection.root);
    if (selection.isInsideTextBox())
        content = withoutHiddenQuotes(std::move(content));
    const int length = content->characterCount;
    switch (post) {
    case SelectionAfterInsert::All:
        if (GridBox const* const grid = content->is(BoxTypeNumber::GridBox) ? gridAround(selection) : nullptr)
            insertIntoGrid(selection, *grid, std::move(content));
        else
            CommitEdit(selection, std::move(content), -length, 0);
        return;
    case SelectionAfterInsert::Before:
        CommitEdit(selection, std::move(content), -length, -length);
        return;
    case SelectionAfterInsert::Placeholder:
        if (FindPlaceholder(*content, PlaceholderKind::Any).box) {
            CommitEdit(selection, std::move(content), -length, -length);
            MoveToPlaceholder(selection, 1, true);
            return;
        }
        [[fallthrough]];
    default:
        CommitEdit(selection, std::move(content));
    }
}
