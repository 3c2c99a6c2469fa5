// Typed characters, tabs and line breaks.
#include "Boxes/BoxMakers.h"
#include "Boxes/PassThroughStack.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Editing/Actions/Actions.h"
#include "Editing/Actions/ActionSteps.h"
#include "Editing/EditingActions.h"
#include "Editing/SelectionQueries.h"
#include "Editing/Syntax/Abbreviations.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Options/CellStyle.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <optional>
#include <string>
#include <utility>

namespace {

constexpr Unicode TabCharacter = u'\t';

int insertTabs(Selection& selection, int count)
{
    InsertText(selection, std::u16string(std::size_t(std::max(count, 0)), TabCharacter));
    return count;
}

// A line or its indentation ends with it, so that a tab indents further.
bool isIndented(Box const& root, int place)
{
    const FoundBox before = FindUnit(root, place, false, MotionUnit::Character);
    const std::u16string_view text = before ? before.box->characters() : std::u16string_view();
    constexpr std::u16string_view lineCharacters = u"\t\n\r\u2028\u2029\uF3A3";
    return !text.empty() && lineCharacters.find(text.back()) != text.npos;
}

// What stands at the start of the line, when it is space that the next line repeats.
BoxSlot indentationOfLine(Selection const& selection)
{
    Box const& root = *selection.root;
    const int start = LineAtPlace(root, selection.left(), selection.sideOfLine).start;
    if (start >= root.characterCount)
        return nullptr;
    const FoundBox first = FindSpanningBox(root, start, start + 1);
    const bool isSpace = first && first.left == start && first.right <= selection.left() &&
                         first.box->getLexicalClass()->type() == WhitespaceToken &&
                         !LineBreakTokenAt(root, first.left, first.right);
    return isSpace ? first.box->clone() : nullptr;
}

CellStyle* styleAt(Selection const& selection)
{
    return selection.resolvedStyle ? selection.resolvedStyle : selection.root->resolvedStyle;
}

}

BoxSlot TypedBoxes(std::u16string_view text, CellStyle* style)
{
    std::u16string characters(text);
    std::ranges::replace(characters, u' ', TypedSpaceCharacter);
    return TokenizeAndCreate(characters, style);
}

namespace {

// Where the last key made something else of a token, as an arrow of "->", or a power of a raised digit.
struct Replacement
{
    Box const* root = nullptr; // only compared
    int length = 0, caret = 0; // of the root, and in it
    std::u16string typed;
};
Everlasting<Replacement> keptReplacement;
Replacement& LastReplacement = *keptReplacement;

std::u16string_view tokenBefore(Selection const& selection)
{
    const int caret = selection.left();
    const FoundBox token = caret > 0 ? FindSpanningBox(*selection.root, caret - 1, caret) : FoundBox();
    return token && token.right == caret ? token.box->characters() : std::u16string_view();
}

void noteReplaced(Selection const& selection, std::u16string_view typed)
{
    LastReplacement = {selection.root, selection.root->characterCount, selection.left(),
                       std::u16string(typed)};
}

void noteAbbreviation(Selection const& selection, std::u16string const& typed)
{
    const bool isReplaced = selection.isCaret() && !tokenBefore(selection).ends_with(typed) &&
                            FindAbbreviation(typed, StyleOption::InputAutoReplacements, styleAt(selection));
    if (isReplaced)
        noteReplaced(selection, typed);
}

}

bool TakeBackReplacement(Selection& selection)
{
    const Replacement last = std::exchange(LastReplacement, {});
    if (!selection.isCaret() || selection.root != last.root || selection.root->characterCount != last.length)
        return false;
    selection.normalizeCaret(CursorRight, false);
    const FoundBox token = FindUnit(*selection.root, last.caret, false, MotionUnit::Character);
    if (selection.left() != last.caret || !token)
        return false;
    if (RaisedDigits.find(last.typed.back()) != RaisedDigits.npos) {
        const bool isLowered = LowerLastDigit(selection);
        if (isLowered)
            noteReplaced(selection, last.typed);
        return isLowered;
    }
    HideForMotion(selection);
    selection.setRange(token.left, last.caret);
    SettleSelection(selection, RetryNearest);
    InsertText(selection, std::u16string_view(last.typed).substr(0, last.typed.size() - 1));
    return true;
}

static void insertTokens(Selection& selection, std::u16string_view text)
{
    selection.normalizeCaret(CursorRight, false);
    const std::u16string typed = std::u16string(tokenBefore(selection)).append(text);
    BoxSlot boxes = TypedBoxes(text, styleAt(selection));
    // Styles that were chosen at the caret are for all that is typed before it moves.
    std::optional<PassThroughStack> wrappers;
    if (selection.hasStyleWrappers())
        wrappers = selection.styleWrappers();
    selection.wrapInStyleWrappers(boxes);
    CommitEdit(selection, std::move(boxes));
    if (wrappers && selection.isCaret())
        selection.styleWrappers() = std::move(*wrappers);
    noteAbbreviation(selection, typed);
}

int InsertText(Selection& selection, std::u16string_view text, bool isFormula)
{
    const int count = int(text.size());
    while (IsUsable(selection) && !text.empty()) {
        // In a string they are characters like others.
        const bool isAmongWords = !isFormula || selection.isInsideTextBox();
        const std::size_t raised = isAmongWords ? text.npos : text.find_first_of(RaisedDigits);
        const std::size_t end = raised == 0 ? text.find_first_not_of(RaisedDigits) : raised;
        const std::u16string_view part = text.substr(0, end);
        if (raised == 0) {
            RaiseTo(selection, PlainDigits(part));
            if (selection.isCaret())
                noteReplaced(selection, part);
        } else {
            insertTokens(selection, part);
        }
        text.remove_prefix(part.size());
    }
    return count;
}

int ShortNameDelimiter(Selection& selection, int count)
{
    for (int done = 0; done < count; ++done)
        InsertText(selection, {&AliasDelimiterCharacter, 1});
    return count;
}

int Tab(Selection& selection, int count)
{
    if (!IsUsable(selection))
        return count;
    selection.clearStyleWrappers();
    selection.normalizeCaret(CursorRight, false);
    const bool isAtStart = selection.left() == 0 && selection.isCaret();
    if (MoveToGridItem(selection, true))
        return 1;
    if (isAtStart || isIndented(*selection.root, selection.left()))
        return insertTabs(selection, count);
    // Behind the last field of a table that has no place left to fill.
    return MoveToPlaceholder(selection, count, true) || AddGridRow(selection);
}

namespace {

// An exponent, an index, a denominator and a root have no other lines, so the next one begins behind them.
// Limits and tables may have several.
bool hasOneLine(Box const& structure)
{
    using enum BoxTypeNumber;
    return structure.is(BoxFlag::SubSuperscript) || structure.is(FractionBox) || structure.is(SqrtBox) ||
           structure.is(RadicalBox);
}

void leaveStructuresThatEnd(Selection& selection)
{
    while (selection.isCaret() && selection.left() > 0) {
        const int place = selection.left(), end = EnclosingStructureEnd(selection);
        if (end != place + 1 || !hasOneLine(*FindEnclosingBox(*selection.root, place - 1, end).box))
            break;
        selection.setCaret(end);
    }
}

}

int Linebreak(Selection& selection, int count)
{
    if (!IsUsable(selection))
        return count;
    selection.normalizeCaret(CursorRight, false);
    leaveStructuresThatEnd(selection);
    CellStyle* const style = styleAt(selection);
    const bool isInString = selection.isInsideTextBox();
    const Decision autoIndent =
        isInString ? Decision::False : GetCellStyleKeyword<Decision>(style, StyleOption::AutoIndent);
    const Unicode character = autoIndent == Decision::Automatic ? IndentingNewlineCharacter : Unicode(u'\n');
    BoxSlot box = BasicBox::create(character, NewlineLexicalClass);
    if (autoIndent == Decision::True)
        if (BoxSlot indentation = indentationOfLine(selection))
            box = CreateBoxAround(BoxTypeNumber::RowBox, std::move(box), std::move(indentation));
    selection.caret = Selection::Caret::Settling;
    selection.wrapInStyleWrappers(box);
    CommitEdit(selection, std::move(box));
    return 1;
}
