// Edits between the quotes of a string. What is no text stays the box that it is, with an edit before, behind
// or in it; the text beside the edit is scanned again.
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/TextBox.h"
#include "Boxes/Wrappers/StyleBox.h"
#include "Boxes/Wrappers/WrapperSpreading.h"
#include "Editing/EditReport.h"
#include "Editing/ReplaceCharacters.h"
#include "Editing/Syntax/LineRows.h"
#include "Editing/Syntax/StringTokens.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Editing/Syntax/Tokenize.h"
#include "Foundation/Assertions.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Layout/AdjustmentBox.h"
#include "Layout/Formulas/FormulaParts.h"

#include <algorithm>
#include <ranges>
#include <string>
#include <vector>

namespace {

// Stands for a structure where only quotes and backslashes matter.
constexpr Unicode AnyCharacter = u'x';

// With as many characters as the box counts. What is cut shows its quotes too.
std::u16string sourceOf(Box const& box, bool isCut)
{
    const std::u16string_view characters = box.characters();
    if (isCut && !IsStringText(box))
        return FlattenTree(&box).substr(0, std::size_t(box.characterCount));
    return IsStringText(box) && int(characters.size()) == box.characterCount
               ? std::u16string(characters)
               : std::u16string(std::size_t(box.characterCount), AnyCharacter);
}

// Whether the text is a string from its first quote to its last, or to its end when it is open.
bool isOneString(std::u16string_view source, bool isClosed)
{
    for (std::size_t at = 1; at < source.size(); ++at) {
        if (source[at] == u'\\')
            ++at;
        else if (source[at] == u'"')
            return isClosed && at + 1 == source.size();
    }
    return !isClosed;
}

bool isQuote(Box const& box)
{
    return LexicalClassOf(box) == DoubleQuoteLexicalClass;
}

std::vector<BoxSlot> tokensOf(BoxSlot replacement)
{
    std::vector<BoxSlot> tokens;
    if (replacement)
        AppendOpened(std::move(replacement), tokens, [](Box const& box) {
            // A quotation mark that is typed is a string of its own at first.
            const bool isQuoteAlone = box.is(BoxTypeNumber::TextBox) && box.childCount() == 1;
            return box.is(BoxTypeNumber::RowBox) || isQuoteAlone;
        });
    std::erase_if(tokens, [](BoxSlot const& token) { return BoxIsInsertedToken(token.get()); });
    return tokens;
}

// The part of a wrapper, or the base of scripts, that holds the whole range; null when another box has to do
// with it.
Box* ownerOfRange(Box& child, int left, int right, bool isDeleted)
{
    Box* owner = &child;
    while (owner->is(BoxFlag::PassThrough) && owner->child(0)->is(BoxFlag::PassThrough))
        owner = owner->child(0);
    const bool holdsPart = owner->is(BoxFlag::PassThrough) || owner->is(BoxFlag::SubSuperscript);
    if (!holdsPart || right > owner->child(0)->characterCount || right == 0)
        return nullptr;
    // A wrapper goes with all that it holds.
    const bool isGone =
        isDeleted && owner->is(BoxFlag::PassThrough) && left == 0 && right == owner->child(0)->characterCount;
    return isGone ? nullptr : owner;
}

// What is typed comes in the styles of its place. Those around the string are there already.
void dropStylesAround(Box const& text, BoxSlot& replacement)
{
    const auto isSameAsAround = [&text](Box const& style) {
        for (Box const* outer = text.parent;
             outer && (outer->is(BoxFlag::PassThrough) || outer->is(BoxFlag::Row)); outer = outer->parent)
            if (outer->is(BoxTypeNumber::StyleBox) && outer->optionValues() == style.optionValues() &&
                outer->ownOptions() == style.ownOptions())
                return true;
        return false;
    };
    while (replacement && replacement->is(BoxTypeNumber::StyleBox) && isSameAsAround(*replacement))
        replacement = TakeOnlyChild(std::move(replacement));
}

}

// Whether it is one string afterwards. Otherwise the line around it has to be divided anew.
bool TextBox::staysString(int left, int right, Box const* replacement) const
{
    const std::span<BoxSlot const> all = children();
    if (!isQuote(*all.front()) || left < 1 || right >= characterCount)
        return false;
    std::u16string source;
    for (BoxSlot const& child : all) {
        const int start = int(source.size()), end = start + child->characterCount;
        source += sourceOf(*child, (left > start && left < end) || (right > start && right < end));
    }
    const std::u16string added =
        replacement ? FlattenTree(replacement).substr(0, std::size_t(replacement->characterCount)) : u"";
    if (formOfChildren() == Form::Meaning)
        return isClosed() && added.find(InvisibleQuoteCharacter) == added.npos;
    return isOneString(source.replace(std::size_t(left), std::size_t(right - left), added), isClosed());
}

// In a styled word, or in the base of a script, where a formula would be divided anew.
bool TextBox::replaceInBox(int left, int right, BoxSlot& replacement, CharacterRange& selected,
                           EditReport* update)
{
    int start = 0;
    for (BoxSlot& child : children()) {
        const int end = start + child->characterCount;
        Box* const owner = left >= start && right <= end && !IsStringText(*child)
                               ? ownerOfRange(*child, left - start, right - start, !replacement)
                               : nullptr;
        if (!owner) {
            start = end;
            continue;
        }
        ReplaceInPart(*owner, 0, left - start, right - start, replacement, selected, update);
        selected.start += start;
        if (update) {
            update->replacedStart += start;
            update->valid = NothingReported;
        }
        BoxChildrenChanged(owner);
        JoinAdjustments(child);
        for (Box* box = child.get(); box->is(BoxFlag::PassThrough); box = box->child(0))
            if (box->is(BoxTypeNumber::StyleBox))
                static_cast<StyleBox&>(*box).joinContent();
        return true;
    }
    return false;
}

// Takes the children apart around the range. Answers what a structure leaves in its place.
BoxSlot TextBox::cutOut(int left, int right, SplitLine& line, SplitOptions const& info)
{
    struct Cut
    {
        BoxSlot box;
        int left, right;
    };
    std::vector<Cut> cuts;
    std::vector<BoxSlot> behind;
    int start = 0;
    for (BoxSlot& child : children()) {
        const int length = child->characterCount, end = start + length;
        const bool isWhole = left <= start && end <= right;
        if (end <= left)
            line.pushLeft(std::move(child));
        else if (start >= right)
            behind.push_back(std::move(child));
        else if (!isWhole)
            cuts.push_back({std::move(child), std::max(left - start, 0), std::min(right - start, length)});
        start = end;
    }
    line.pushRight(behind);
    BoxSlot remaining;
    int shift = 0;
    for (Cut& cut : cuts) {
        Box& box = *cut.box;
        box.parent = nullptr;
        remaining =
            box.splitAround(std::move(cut.box), cut.left, cut.right, line, std::move(remaining), shift, info);
    }
    return remaining;
}

void TextBox::editText(BoxSlot& slot, int left, int right, BoxSlot replacement, CharacterRange& selected,
                       EditReport* update)
{
    const BoxSlot self = std::move(slot);
    dropStylesAround(*this, replacement);
    std::vector<BoxSlot> tokens = tokensOf(std::move(replacement));
    SplitLine line;
    if (BoxSlot remaining = cutOut(left, right, line, SplitOptions(update)))
        std::ranges::move(tokensOf(std::move(remaining)), std::inserter(tokens, tokens.begin()));
    Retokenizing work = {
        .style = resolvedStyle, .autoReplaces = !update || update->autoReplace, .isText = true};
    for (Box const* const box : line.leftBoxes() | std::views::transform(&BoxSlot::get))
        work.leftCount += box->characterCount;
    for (BoxSlot const& token : tokens)
        work.cursor += token->characterCount;
    line.pushRight(tokens);
    Tokenize(line, line, work);

    selected = {work.leftCount + work.cursor, work.selected};
    while (line.rightCount() > 0)
        line.moveToLeft();
    slot = CheckThat(line.leftCount() == 1) ? line.popLeft() : RowBox::create(line.leftBoxes(), {});
    slot->parent = parent;
    if (update) {
        update->setChange(left, selected.end());
        update->valid = NothingReported;
    }
}

bool TextBox::replaceAll(BoxSlot& slot, std::span<CharacterRange const> ranges, Box const* replacement)
{
    const auto isText = [](BoxSlot const& box) {
        return IsStringText(*box) && int(box->characters().size()) == box->characterCount;
    };
    const std::vector<BoxSlot> tokens = tokensOf(replacement ? replacement->clone() : nullptr);
    if (isCollapsed() || !isClosed() || !std::ranges::all_of(children(), isText) ||
        !std::ranges::all_of(tokens, isText))
        return false;
    std::u16string before, added, text;
    for (BoxSlot const& child : children())
        before += child->characters();
    for (BoxSlot const& token : tokens)
        added += token->characters();
    std::size_t place = 0;
    for (CharacterRange const& range : ranges) {
        text.append(before, place, std::size_t(range.start) - place).append(added);
        place = std::size_t(range.end());
    }
    text.append(before, place);

    const bool isMeaning = formOfChildren() == Form::Meaning;
    if (isMeaning ? text.find(InvisibleQuoteCharacter, 1) != text.size() - 1 : !isOneString(text, true))
        return false;
    StringReading reading;
    reading.style = inheritedStyle;
    BoxSlot changed = isMeaning ? TokenizeString(text, reading) : TokenizeAndCreate(text, inheritedStyle);
    if (!changed || !changed->is(BoxTypeNumber::TextBox))
        return false;
    static_cast<TextBox&>(*changed).forgetSource();
    changed->parent = parent;
    slot = std::move(changed);
    return true;
}

bool TextBox::replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                      EditReport* update)
{
    if (isCollapsed())
        return false;
    if (RowBox::replace(slot, left, right, replacement, selected, update) ||
        replaceInBox(left, right, replacement, selected, update)) {
        forgetSource();
        return true;
    }
    if (!staysString(left, right, replacement.get()))
        return false;
    if (BoxCheckEditableRange(nullptr, *this, left, right, selected, update))
        editText(slot, left, right, std::move(replacement), selected, update);
    return true;
}
