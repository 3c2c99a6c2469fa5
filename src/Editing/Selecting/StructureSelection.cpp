#include "Editing/Selecting/StructureSelection.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Editing/Actions/ActionSteps.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/UTF8.h"
#include "Resources/CharacterSyntax.h"

#include <algorithm>

namespace {

bool isSelectable(Box const& box)
{
    CellStyle const* const style = box.resolvedStyle ? box.resolvedStyle : box.inheritedStyle;
    return !style || IsFreelySelectable(style);
}

bool isWordCharacter(Unicode c)
{
    if (c < 0x80)
        return IsASCIILetter(c) || IsASCIIDigit(c) || c == '$';
    return IsHighSurrogate(c) || IsLowSurrogate(c) || !LexicalClassFor(c);
}

// Alone it is nothing that one could take out of a formula.
bool isBracket(Box const& box)
{
    LexicalClass const* const info = box.childCount() == 0 ? LexicalClassOf(box) : nullptr;
    return info && (info->opens() || info->type() == ClosingToken);
}

// Which the user has typed, or which stands for a sign between operands.
bool isBlank(Box& box)
{
    LexicalClass const* const info = box.childCount() == 0 ? LexicalClassOf(box) : nullptr;
    const bool isTyped = info && (info->type() == WhitespaceToken || info == InvisibleWhitespaceLexicalClass);
    return BoxIsInsertedToken(&box) || (isTyped && !box.findAncestorOfType(BoxTypeNumber::TextBox));
}

// What one points at in a blank: of two operands side by side the second one.
Box* tokenBeside(Box const& blank)
{
    if (!blank.parent)
        return nullptr;
    const int index = blank.parent->childIndex(&blank);
    Box* const next = blank.parent->child(index + 1);
    Box* const token = next ? BoxFirstLeaf(next) : nullptr;
    Box* const previous = index > 0 ? blank.parent->child(index - 1) : nullptr;
    const bool isOperand = token && (isBracket(*token) || token->getLexicalClass()->type() == OperandToken);
    return isOperand || !previous ? token : BoxLastLeaf(previous);
}

// With its fraction, precision and power of ten.
bool isNumber(std::u16string_view text)
{
    const std::size_t first = text.find_first_not_of(u'.');
    return first <= 1 && IsASCIIDigit(text[first]) && std::ranges::all_of(text, [](char16_t c) {
               return isWordCharacter(c) ||
                      std::u16string_view(u".`*^-").find(c) != std::u16string_view::npos;
           });
}

// Where the word around the character begins and ends. A part of a number would be another one.
CharacterRange wordAround(std::u16string_view text, std::size_t character)
{
    if (isNumber(text))
        return {0, int(text.size())};
    const bool isWord = isWordCharacter(text[character]);
    std::size_t start = character, end = character + 1;
    while (start > 0 && isWordCharacter(text[start - 1]) == isWord)
        --start;
    while (end < text.size() && isWordCharacter(text[end]) == isWord)
        ++end;
    return {int(start), int(end - start)};
}

bool isNeverSelectedWhole(Box const& box)
{
    return box.is(BoxTypeNumber::LineWrapBox) || box.is(BoxTypeNumber::ItemBox) ||
           box.is(BoxTypeNumber::ListBox) || box.is(BoxTypeNumber::List3DBox);
}

}

bool SelectWordAt(Selection& selection)
{
    Box const* const token = selection.box;
    if (!selection.isCaret() || !token || !token->is(BoxTypeNumber::BasicBox))
        return false;
    const std::u16string_view text = token->characters();
    const int start = token->characterOffsetInAncestor(selection.root);
    const int place = selection.left() - start, length = int(text.size());
    if (length == 0 || place < 0 || place > length)
        return false;
    const bool looksBack = place > 0 && (selection.motionSide == Selection::BehindBox || place == length);
    const CharacterRange word = wordAround(text, std::size_t(looksBack ? place - 1 : place));
    HideForMotion(selection);
    selection.setRange(start + word.start, start + word.end());
    SettleSelection(selection, RetryNearest);
    return true;
}

bool ExpandToStructure(Selection& selection)
{
    if (selection.isCaret() && selection.box) {
        selection.normalizeCaret(CursorRight, false);
        if (Box* const leaf = isBlank(*selection.box) ? tokenBeside(*selection.box) : nullptr;
            leaf && isSelectable(*leaf)) {
            const int start = leaf->characterOffsetInAncestor(selection.root);
            if (!leaf->is(BoxTypeNumber::BasicBox)) {
                selection.selectBox(leaf, true);
                return true;
            }
            selection.box = leaf;
            selection.segments.set(start, start);
            selection.motionSide = Selection::BeforeBox;
            return SelectWordAt(selection);
        }
        if (isSelectable(*selection.box) && !isBlank(*selection.box) && SelectWordAt(selection))
            return true;
    }
    const int length = selection.last() - selection.left();
    for (Box* box = selection.enclosingBox(); box && !box->is(BoxFlag::InputField); box = box->parent) {
        const bool isSame = box->characterCount <= length;
        if (isSame || !isSelectable(*box) || isBlank(*box) || isBracket(*box) || isNeverSelectedWhole(*box))
            continue;
        selection.selectBox(box, true);
        return true;
    }
    return false;
}
