// Selections in tokens, and how a token is drawn and searched.
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/HitTest.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/TokenDisplay.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/Graphics.h"
#include "Editing/Selection.h"
#include "Editing/SelectionPainting.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

namespace {

void placeCaret(Selection& selection, int place, SelectionState::CaretSide side)
{
    selection.type = CursorRight;
    selection.segments.set(place, place);
    selection.motionSide = side;
}

bool isInvisible(Unicode c)
{
    return c == ' ' || c == '\t' || c == '\n' || c == TypedSpaceCharacter || c == ZeroWidthTimesCharacter ||
           c == IndentingNewlineCharacter;
}

}

// Drawing.

bool IsMissingBase(BasicBox const& token)
{
    Box const* const scripts = token.parent;
    return token.getLexicalClass() == ImplicitOperandLexicalClass && scripts &&
           scripts->is(BoxFlag::SubSuperscript) && scripts->children()[0].get() == &token;
}

bool IsEmptyEntry(BasicBox const& token)
{
    if (token.getLexicalClass() != PlaceholderLexicalClass &&
        token.getLexicalClass() != ImplicitOperandLexicalClass)
        return false;
    Box const* around = token.parent;
    while (around && around->is(BoxFlag::PassThrough))
        around = around->parent;
    return around && around->is(BoxTypeNumber::GridBox);
}

bool BasicBox::draw(int x, int y, int position, DrawingWalk& data)
{
    if (!resolvedStyle || !GetCellStyleBool(resolvedStyle, StyleOption::ShowContents))
        return false;
    // Paper has no place to fill in, but for those in formulas: 3 + □ = 5.
    if (GetDrawingPurpose() != DrawingPurpose::Screen && IsEmptyEntry(*this))
        return false;
    drawUnderlay(x, y, position, data);
    if (data.line.holds(position + characterCount))
        DrawToken(data.graphics, *this, 0, characterCount, x - inkOffset, y);
    else
        drawOverLines(data.graphics, position, x, y, data.line);
    drawOverlay(x, y, position, data);
    return false;
}

// Each part but the last is followed by a mark.
void BasicBox::drawOverLines(Graphics& graphics, int position, int x, int y, LineCursor line) const
{
    Font* const font = TokenDisplay(*this).font();
    const FixCoord markWidth = GetWidthOfCharacter(font, ContinuationCharacter);
    int start = 0;
    FixCoord left = x - inkOffset;
    while (!line.holds(position + characterCount)) {
        const int end = std::max(line.lineEnd() - position, start);
        DrawToken(graphics, *this, start, end, left, y);
        graphics.moveTo(line.right() - markWidth, y);
        DrawTextAtCurrentPoint(graphics, font, {&ContinuationCharacter, 1});
        line.next(x, y);
        left = line.left();
        start = end;
    }
    DrawToken(graphics, *this, start, characterCount, left, y);
}

void DrawToken(Graphics& graphics, BasicBox const& token, int start, int end, FixCoord x, FixCoord y)
{
    const bool isSpace =
        token.getLexicalClass()->type() == WhitespaceToken || token.getLexicalClass()->type() == InfixToken;
    if ((isSpace && std::ranges::all_of(token.characters(), isInvisible)) || IsMissingBase(token))
        return;
    // Of a continued line the mark alone is shown.
    if (token.getLexicalClass() == LineContinuationLexicalClass)
        end = std::min(end, 1);
    const TokenDisplay display(token);
    graphics.moveTo(x, y);
    DrawTextAtCurrentPoint(graphics, display.font(), display.shownText(start, end));
}

// Searching.

bool BasicBox::find(int position, bool isForward, FindPredicate const& predicate) const
{
    const std::u16string_view all = characters();
    for (std::size_t i = 0; i < all.size(); ++i) {
        BasicBox character(all.substr(isForward ? i : all.size() - 1 - i, 1), lexicalClass);
        character.resolvedStyle = resolvedStyle;
        if (predicate(character, isForward ? position + int(i) : position - int(i), isForward))
            return true;
    }
    return false;
}

// Selections.

Box const* BasicBox::selectAtPoint(Point point, int position, Selection& selection, HitTest& info) const
{
    const bool isPlaceholder = resolvedStyle && GetCellStyleBool(resolvedStyle, StyleOption::Placeholder);
    if (isPlaceholder && width > 0) {
        selection.type = Rectangle;
        selection.segments.set(position, position + characterCount);
        return this;
    }
    if (isPlaceholder || lexicalClass->implicit) {
        placeCaret(selection, position, point.x > width / 2 ? Selection::BeforeBox : Selection::BehindBox);
        return this;
    }
    if (!resolvedStyle)
        return nullptr;

    selection.highlightSuppressed = !IsFreelySelectable(resolvedStyle);
    info.boxPath.push_back(this);
    if (characterCount == 1 && isLineBreak()) {
        placeCaret(selection, position, Selection::BehindBox);
        return this;
    }
    const TokenDisplay display(*this);
    FixCoord right = -inkOffset;
    for (int i = 0; i < characterCount; ++i) {
        const FixCoord advance = display.advance(i);
        right += advance;
        if (right < point.x)
            continue;
        if (point.x < right - advance / 2)
            placeCaret(selection, position + i, Selection::BeforeBox);
        else
            placeCaret(selection, position + i + 1, Selection::BehindBox);
        return this;
    }
    placeCaret(selection, position + characterCount, Selection::BehindBox);
    return this;
}

// An inserted token has no place inside: what reaches into it goes to one of its ends.
bool BasicBox::adjustSelection(Selection& selection, int position) const
{
    const int end = position + characterCount;
    const int first = selection.segments.first(), last = selection.segments.last();
    if (!lexicalClass->implicit) {
        const bool touches = selection.segments.intersects(position, end);
        if (selection.selectsStructures && touches && !selection.segments.contains(position, end))
            selection.includeRange(position, end);
        return true;
    }
    const auto change = [&](int newFirst, int newLast) {
        selection.segments.set(newFirst, newLast);
        selection.type = newFirst == newLast ? CursorRight : Rectangle;
        selection.isChanged = true;
    };
    if (selection.root && selection.root->characterCount == 1) {
        selection.segments.set(0, 0);
        selection.type = CursorRight;
        return true;
    }
    Box const* holder = parent;
    while (holder && holder->is(BoxFlag::PassThrough))
        holder = holder->parent;
    if (holder && holder->is(BoxFlag::InputField)) {
        selection.segments.set(position, position);
        selection.type = CursorRight;
    } else if (first == position && last == end) {
        change(position, position);
    } else if (first == position && last > end) {
        change(end, last);
    } else if (first < position && last == end) {
        change(first, position);
    } else if (first == end && last == end) {
        if (selection.retryAction == RetryCaretForward)
            change(end + 1, end + 1);
        else if (selection.retryAction != RetryExtendBack && selection.retryAction != RetryExtendForward)
            change(position, position);
    }
    return true;
}

void BasicBox::computeSelectionParameters(Selection& selection, int position, FixCoord x, FixCoord y) const
{
    if (selection.addBoxToShownRectIfSelected(*this, position, x, y))
        return;
    const int end = position + characterCount;
    const int first = selection.segments.first(), last = selection.segments.last();
    const TokenDisplay display(*this);
    FontMetrics const& metrics = GetFontMetrics(display.font());
    if (lexicalClass->implicit) {
        const bool reachesOut = first < position || last > position + 1;
        if (!reachesOut)
            selection.box = const_cast<BasicBox*>(this);
        if (first != position || reachesOut)
            placeCaret(selection, position, Selection::NoSide);
        selection.setSelectionParametersForCaret(
            *this, x + width, y, reachesOut ? ascent : metrics.digitHeight, reachesOut ? descent : 0);
        return;
    }

    selection.resolvedStyle = resolvedStyle;
    if (first == last) {
        const int before = std::clamp(first - position, 0, characterCount);
        const TextExtent extent = display.extent(0, before);
        FixCoord offset = 0;
        if (before > 0)
            offset = extent.right - inkOffset -
                     GetItalicCorrection(display.font(), characters()[std::size_t(before) - 1]);
        if (before == 0)
            offset -= CaretDistance;
        else if (before == characterCount)
            offset += CaretDistance;
        selection.setSelectionParametersForCaret(*this, x + offset, y,
                                                 std::max(extent.ascent, metrics.digitHeight),
                                                 std::max(extent.descent, metrics.descenderDepth) / 2);
        return;
    }

    const int from = std::clamp(first, position, end) - position,
              to = std::clamp(last, position, end) - position;
    const FixCoord start = from > 0 ? display.extent(0, from).right - inkOffset : 0;
    const TextExtent part = display.extent(from, to);
    if (first >= position) {
        selection.type = Rectangle;
        selection.caretPoint = {x + start, y};
    }
    selection.addRectToShownRect({x + start, y - part.ascent, x + start + part.width(), y + part.descent});
}

bool BasicBox::replace(BoxSlot&, int left, int right, BoxSlot&, CharacterRange& selected, EditReport* update)
{
    // An edit changes more than one token: whoever holds this one cuts the line anew.
    return !BoxCheckEditableRange(nullptr, *this, left, right, selected, update);
}

// Content.

bool BasicBox::equal(Box const& other, BoxComparison how) const
{
    const std::u16string_view own = characters(), others = other.characters();
    const auto isSame = [how](Unicode a, Unicode b) {
        return a == b || (how.ignoresCase && Latin1ToLower(a) == Latin1ToLower(b));
    };
    return std::ranges::equal(own, others, isSame) &&
           (!how.isStrict ||
            (resolvedStyle && other.resolvedStyle && resolvedStyle->font == other.resolvedStyle->font));
}

bool BasicBox::flatten(int position, FlatteningWalk& data)
{
    data.padTo(position);
    data.append(lexicalClass->implicit && characterCount == 1 ? std::u16string_view(&EmptyOperandCharacter, 1)
                                                              : characters());
    return false;
}

bool BasicBox::flattenUntilLineFull(int position, FlatteningWalkUntilLineFull& data)
{
    data.hasPlaceholder = data.hasPlaceholder || (lexicalClass->implicit && characterCount == 1);
    return flatten(position, data);
}
