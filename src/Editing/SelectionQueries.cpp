#include "Editing/SelectionQueries.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Wrappers/StyleBox.h"
#include "Editing/Actions/ActionSteps.h"
#include "Editing/EditReport.h"
#include "Editing/ReplaceCharacters.h"
#include "Editing/Syntax/LexicalClasses.h"
#include "Foundation/Assertions.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Layout/Grids/GridBox.h"
#include "Layout/Lines/LinearForm.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <initializer_list>
#include <span>
#include <vector>

namespace {

// The innermost box with lines around the character, or the inset whose content is a single line.
FoundBox linesAround(Box const& root, int character)
{
    return FindBoxAround(root, character, character + 1, [](Box const& box) {
        return box.is(BoxTypeNumber::LineWrapBox) || box.is(BoxFlag::Inset);
    });
}

bool endsWithEmptyLine(Box const& root, int place)
{
    const FoundBox found = place > 0 ? linesAround(root, place - 1) : FoundBox();
    if (!found || found.right != place || !found.box->is(BoxTypeNumber::LineWrapBox))
        return false;
    const auto lines = static_cast<LineWrapBox const*>(found.box)->lines();
    return lines.size() > 1 && lines.back().characterCount == 0;
}

FoundBox structureAround(Box const& root, int left, int right)
{
    return FindSelectableBox(root, left, right,
                             [](Box const& box) { return box.is(BoxFlag::StructureUnit); });
}

BoxContext contextInside(FoundBox const& holder)
{
    return holder ? holder.box->type().childContext : BoxContext::Typeset;
}

BoxTypeNumber sequenceTypeIn(BoxContext context)
{
    return context == BoxContext::Graphics2D   ? BoxTypeNumber::ListBox
           : context == BoxContext::Graphics3D ? BoxTypeNumber::List3DBox
                                               : BoxTypeNumber::RowBox;
}

}

LineRange LineAtPlace(Box const& root, int place, Selection::SideOfLine side)
{
    // The caret at the end of a line belongs to what stands before it, as on an empty last line.
    const bool looksBehind =
        (side == Selection::NextLineStart && !endsWithEmptyLine(root, place)) || place == 0;
    const int character =
        std::clamp(looksBehind ? place : place - 1, 0, std::max(root.characterCount - 1, 0));
    const FoundBox found = linesAround(root, character);
    if (!found)
        return {0, root.characterCount};
    if (!found.box->is(BoxFlag::Inset))
        return LineHolding(found, place, side);
    const int start = found.left + found.box->characterOffsetToChild(0);
    return character < start && !looksBehind ? LineAtPlace(root, place, Selection::NextLineStart)
                                             : LineRange{start, start + found.box->child(0)->characterCount};
}

LineRange LineHolding(FoundBox const& found, int place, Selection::SideOfLine side)
{
    const bool looksBehind = side == Selection::NextLineStart || place == found.left;
    LineRange range{found.left, found.right};
    const std::span<BrokenLine const> lines = static_cast<LineWrapBox const*>(found.box)->lines();
    for (BrokenLine const& line : lines) {
        range.line = &line;
        range.baseline += line.advance;
        // The last one may be empty, behind a line break.
        const bool isLast = &line == &lines.back();
        range.end = isLast ? found.right : range.start + line.characterCount;
        const bool staysAtEnd = place == range.end && !line.endsInLineBreak && !looksBehind;
        if (isLast || place < range.end || staysAtEnd)
            break;
        range.start = range.end;
    }
    if (range.line && range.line->endsInLineBreak && range.end > range.start)
        --range.end;
    return range;
}

Box const* LineBreakTokenAt(Box const& root, int left, int right)
{
    if (left < 0 || right > root.characterCount)
        return nullptr;
    const FoundBox found = FindSpanningBox(root, left, right);
    Box const* const token = found ? StripWrapperBoxes(found.box) : nullptr;
    const bool isExact = found.left == left && found.right == right;
    return isExact && token && token->is(BoxTypeNumber::BasicBox) &&
                   static_cast<BasicBox const*>(token)->isLineBreak()
               ? token
               : nullptr;
}

FoundBox FindEnclosingBox(Box const& root, int left, int right)
{
    return FindBoxAround(root, left, right, [=](Box const& box) {
        return !box.isWrapper() && box.characterCount > right - left;
    });
}

int EnclosingStructureEnd(Selection const& selection)
{
    if (!IsUsable(selection))
        return -1;
    Box const& root = *selection.root;
    const int left = selection.left(), right = selection.right();
    if (left == 0 || right >= root.characterCount)
        return -1;
    // One that only begins or ends there is not around it.
    const FoundBox found = structureAround(root, left - 1, right + 1);
    return found ? found.right : -1;
}

FoundBox EnclosingCellOrGraphics(Box const& root, int left, int right)
{
    return FindBoxAround(root, left, right, [](Box const& box) { return box.is(BoxFlag::GraphicBoundary); });
}

BoxContext ContextOfSelectedBoxes(Selection const& selection)
{
    return contextInside(EnclosingCellOrGraphics(*selection.root, selection.left(), selection.right()));
}

namespace {

// Puts the replacement, or nothing, in the place of the characters. A copy may be cut where its original is
// locked, and keeps the language of that.
void cut(BoxSlot& slot, int left, int right, Place const& place, CellStyle* language,
         BoxSlot replacement = nullptr)
{
    if (left >= right)
        return;
    EditReport update(place, nullptr);
    update.editAnyway = true;
    update.autoReplace = false;
    CharacterRange selected;
    if (!slot->replace(slot, left, right, replacement, selected, &update))
        ReplaceCharacters(slot, left, right, std::move(replacement), selected, &update, nullptr, language);
}

bool isPutIn(Unicode character)
{
    return character >= ImplicitTimesCharacter && character <= InvisibleQuoteCharacter;
}

// Leaves the characters [left, right) of a copy. Where the first cut divides a token, the parser may put
// signs between its parts, or take some away, before the place of the second one.
void cutOut(BoxSlot& copy, int left, int right, Place const& place, BoxSlot atStart = nullptr,
            BoxSlot atEnd = nullptr)
{
    CellStyle* const language = copy->resolvedStyle;
    const std::u16string before = FlattenTree(copy.get()).substr(0, std::size_t(left));
    cut(copy, right, copy->characterCount, place, language, std::move(atEnd));
    const std::u16string rest = FlattenTree(copy.get());
    std::size_t start = 0;
    for (std::size_t i = 0; i < before.size() && start + 1 < rest.size();) {
        const bool isSame = before[i] == rest[start];
        const bool isNew = !isSame && isPutIn(rest[start]), isGone = !isSame && !isNew && isPutIn(before[i]);
        start += std::size_t(!isGone);
        i += std::size_t(!isNew);
    }
    cut(copy, 0, int(start), place, language, std::move(atStart));
}

// The part of a string whose quotes are hidden is a string too.
class StringCuts
{
public:
    StringCuts(Box const& box, int& left, int& right)
    {
        if (!box.resolvedStyle || GetCellStyleBool(box.resolvedStyle, StyleOption::ShowStringCharacters))
            return;
        // A cut right beside a quote takes that one in, or leaves it out.
        if (const FoundBox text = stringAround(box, right)) {
            closesAtEnd = right > text.left + 1;
            right -= !closesAtEnd;
        }
        if (const FoundBox text = stringAround(box, left)) {
            opensAtStart = left < text.right - 1;
            left += !opensAtStart;
        }
    }

    BoxSlot quoteAtStart() const { return opensAtStart ? quote() : nullptr; }
    BoxSlot quoteAtEnd() const { return closesAtEnd ? quote() : nullptr; }

private:
    static FoundBox stringAround(Box const& box, int place)
    {
        const FoundBox text =
            FindBoxAround(box, place, place, [](Box const& each) { return each.is(BoxTypeNumber::TextBox); });
        return text.left < place && place < text.right ? text : FoundBox();
    }
    static BoxSlot quote() { return BasicBox::create(InvisibleQuoteCharacter, DoubleQuoteLexicalClass); }

    bool opensAtStart = false, closesAtEnd = false;
};

BoxSlot copyOfRange(Selection const& selection, SelectionSegment segment, bool splitsPartial)
{
    const FoundBox found = FindSpanningBox(*selection.root, segment.left, segment.right);
    if (!found)
        return nullptr;
    Box const* content = found.box;
    for (const BoxTypeNumber holder :
         {BoxTypeNumber::BoxDataBox, BoxTypeNumber::LineWrapBox, BoxTypeNumber::ItemBox})
        if (content->is(holder) && content->child(0))
            content = content->child(0);
    int left = segment.left - found.left, right = segment.right - found.left;
    if (left == 0 && right == content->characterCount)
        return CopyForOtherPlace(*content);
    if (!splitsPartial)
        return nullptr;
    BoxSlot copy = content->clone();
    if (copy->is(BoxTypeNumber::GridBox)) {
        static_cast<GridBox&>(*copy).reduceToBlock(left, right);
        return copy;
    }
    const StringCuts strings(*content, left, right);
    cutOut(copy, left, right, selection.place, strings.quoteAtStart(), strings.quoteAtEnd());
    LinearFormBox::takeFromLines(*copy);
    return copy;
}

}

BoxSlot CopySelectedBoxes(Selection const& selection, bool splitsPartial)
{
    if (!selection.isRange())
        return nullptr;
    const PlaceScope scope(selection.place);
    std::vector<BoxSlot> copies;
    for (SelectionSegment const& segment : selection.segments.all())
        if (BoxSlot copy = copyOfRange(selection, segment, splitsPartial))
            copies.push_back(std::move(copy));
    if (copies.empty())
        return nullptr;
    BoxSlot result = copies.size() == 1
                         ? std::move(copies.front())
                         : CreateBox(sequenceTypeIn(ContextOfSelectedBoxes(selection)), copies);
    result->parent = nullptr;
    return result;
}

// Without space and quotes, and without what the parser puts in.
static std::u16string writtenIn(std::initializer_list<Box const*> boxes)
{
    std::u16string text;
    std::size_t withoutCharacters = 0;
    for (Box const* const box : boxes) {
        if (box)
            text += FlattenTree(box);
        // Pictures and expressions have no characters.
        FindInTree(const_cast<Box*>(box), [&](Box const& each) {
            withoutCharacters += each.childCount() == 0 && !each.is(BoxTypeNumber::BasicBox);
            return false;
        });
    }
    text.append(withoutCharacters, StructureCharacter);
    constexpr std::u16string_view others = {u" \t\n\"\uFFFF", 5};
    std::erase_if(text, [&](Unicode c) {
        return isPutIn(c) || IsSpaceVariant(c) || c == IndentingNewlineCharacter ||
               others.find(c) != others.npos;
    });
    return text;
}

// In a box that stands for one thing, whatever it holds.
static bool isInsideOneThing(Selection const& selection)
{
    const int left = selection.left(), right = selection.last();
    return left > 0 && right < selection.root->characterCount &&
           FindSelectableBox(*selection.root, left - 1, right + 1, [](Box const& box) {
               return box.is(BoxFlag::StructureUnit) || box.is(BoxFlag::SelectedWhole);
           });
}

DividedBoxes DivideAtSelection(Selection const& before)
{
    Selection selection = before;
    selection.normalizeCaret(CursorRight, false);
    const bool canDivide = selection.type >= GraphicsBoxRange || selection.isCaret();
    if (!canDivide || isInsideOneThing(selection))
        return {};
    Box const* const box = selection.computeSelectedBox();
    if (box && box->resolvedStyle && !GetCellStyleBool(box->resolvedStyle, StyleOption::Editable))
        return {};
    Place const& place = selection.place;
    const PlaceScope scope(place);
    Box const& root = *selection.root;
    const int left = selection.left(), right = selection.last(), end = root.characterCount;
    // The line breaks there become the division.
    const int beforeEnd = left - (LineBreakTokenAt(root, left - 1, left) != nullptr);
    const int afterStart = right + (LineBreakTokenAt(root, right, right + 1) != nullptr);
    const auto copyOf = [&](int from, int to) {
        BoxSlot copy = root.clone();
        cutOut(copy, from, to, place);
        return copy;
    };
    DividedBoxes parts;
    if (left > 0)
        parts.before = copyOf(0, beforeEnd);
    if (left < right)
        parts.selected = copyOf(left, right);
    if (right < end)
        parts.after = copyOf(afterStart, end);
    // Some boxes can't be cut: they would stand in both parts, or in none.
    const bool isDivided =
        writtenIn({&root}) == writtenIn({parts.before.get(), parts.selected.get(), parts.after.get()});
    return isDivided ? std::move(parts) : DividedBoxes();
}
