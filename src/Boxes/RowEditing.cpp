// Edits inside rows.
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Boxes/Wrappers/WrapperSpreading.h"
#include "Editing/EditReport.h"
#include "Editing/ReplaceCharacters.h"
#include "Editing/Syntax/Parse.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Assertions.h"
#include "Options/CellStyle.h"

#include <algorithm>
#include <vector>

namespace {

// Where a range lies in the children.
struct RowPlace
{
    int index = 0;
    int start = 0; // of that child
};

// The first child that ends behind the character.
RowPlace childHolding(RowBox const& row, int character)
{
    RowPlace place;
    for (; place.index + 1 < row.childCount(); ++place.index) {
        const int end = place.start + row.child(place.index)->characterCount;
        if (end > character)
            break;
        place.start = end;
    }
    return place;
}

// Whether the range may be edited here, and in the boxes that its ends lie in.
bool mayEdit(RowBox const& row, int left, int right, CharacterRange& selected, EditReport* update)
{
    for (Box const* const box :
         {static_cast<Box const*>(&row), BoxAfterPosition(row, left), BoxBeforePosition(row, right)}) {
        if (!box || BoxCheckEditableRange(nullptr, *box, 0, box->characterCount, selected, update))
            continue;
        selected = {left, right - left};
        if (update)
            update->setRange(left, right);
        return false;
    }
    return true;
}

// Puts a box in front of the right part as tokens and whole structures: rows that the parser made are opened,
// and what it put into them goes. The cursor counts characters from the start of the line.
class LineFlattening
{
public:
    LineFlattening(SplitLine& line, int& cursor, bool hasCalls)
        : line(line), cursor(cursor), hasCalls(hasCalls)
    {}

    // Which begins at that character.
    void add(BoxSlot box, int start)
    {
        if (IsParsedRow(*box)) {
            const std::span<BoxSlot> parts = box->children();
            int place = start + box->characterCount;
            for (std::size_t i = parts.size(); i-- > 0;) {
                place -= parts[i]->characterCount;
                add(std::move(parts[i]), place);
            }
        } else if (BoxIsInsertedToken(box.get())) {
            if (cursor > start)
                cursor = std::max(cursor - box->characterCount, start);
        } else if (!hasCalls && HasCallAsBase(*box)) {
            addBaseAndScripts(std::move(box), start);
        } else {
            box->reparse(box);
            line.pushRight(std::move(box));
        }
    }

private:
    // Each by itself: where n(a+b) is a product, the parser gives the scripts to the bracket alone.
    void addBaseAndScripts(BoxSlot box, int start)
    {
        const int length = box->characterCount;
        SplitLine parts;
        parts.pushRight(std::move(box));
        SplitBoxRight(nullptr, 0, parts, nullptr, TextSplit::Never, SplitOptions());
        int end = start;
        for (int i = 0; i < parts.rightCount(); ++i)
            end += parts.rightBox(i)->characterCount;
        if (cursor >= start + length)
            cursor += end - start - length;
        std::vector<BoxSlot> inOrder;
        while (BoxSlot part = parts.popRight())
            inOrder.push_back(std::move(part));
        for (; !inOrder.empty(); inOrder.pop_back()) {
            end -= inOrder.back()->characterCount;
            add(std::move(inOrder.back()), end);
        }
    }

    SplitLine& line;
    int& cursor;
    const bool hasCalls; // f(x) is one
};

// Divides everything in the row anew; the cursor stays with its character.
void parseAgain(BoxSlot& slot, int& cursor)
{
    Box* const outer = slot->parent;
    ParseSettings settings(slot->resolvedStyle);
    settings.linearSyntax = LinearSyntax::Inert;
    SplitLine line;
    LineFlattening(line, cursor, !settings.style || settings.traditionalCalls).add(std::move(slot), 0);
    slot = Parse(line, settings, &cursor);
    slot->parent = outer;
    slot->set(BoxMark::NeedsFormat);
}

// A row, perhaps in styles, that the parser could divide in another way.
bool holdsParsedRow(Box const& box)
{
    return IsParsedRow(*ThroughSpreadableWrappers(&box));
}

}

void RowBox::reparse(BoxSlot& slot)
{
    if (!has(BoxMark::NeedsReparse))
        return;
    if (kind > RowKind::Plain)
        return NaryBox::reparse(slot);
    int cursor = 0;
    parseAgain(slot, cursor);
}

bool RowBox::replace(BoxSlot& ownSlot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                     EditReport* update)
{
    if (left == characterCount)
        return false;
    if (!CheckThat(left < characterCount && right <= characterCount)) {
        left = std::min(left, characterCount - 1);
        right = std::min(right, characterCount);
    }
    const RowPlace place = childHolding(*this, left);
    BoxSlot& slot = children()[std::size_t(place.index)];
    if (right > place.start + slot->characterCount)
        return !mayEdit(*this, left, right, selected, update);
    LexicalClass const* const classBefore = slot->getLexicalClass();
    const bool heldRow = holdsParsedRow(*slot), wasWrapped = slot->is(BoxFlag::Spreadable);
    if (!slot->replace(slot, left - place.start, right - place.start, replacement, selected, update)) {
        if (left < right || left > place.start)
            return false;
        // What is typed behind a styled box would get into it.
        Box const* const before = child(place.index - 1);
        return !BoxCheckEditableRange(nullptr, *this, right, right, selected, update) ||
               (before && before->is(BoxTypeNumber::StyleBox) &&
                !BoxCheckEditableRange(nullptr, *before, right, right, selected, update));
    }
    slot->parent = this;
    selected.start += place.start;
    if (update)
        update->replacedStart += place.start;
    // Without the wrapper around them, the tokens of a formula belong to this one.
    const bool isUnwrapped = !heldRow && holdsParsedRow(*slot);
    if (isUnwrapped && !IsParsedRow(*slot))
        SpreadWrapper(slot);
    // A sign that gets into the base of limits makes an operator of them. A wrapper that has come or gone may
    // be one that all have.
    const bool isRegrouped =
        IsParsedRow(*this) &&
        (slot->has(BoxMark::NeedsReparse) || isUnwrapped || wasWrapped != slot->is(BoxFlag::Spreadable) ||
         (!IsParsedRow(*slot) && slot->getLexicalClass() != classBefore));
    if (isRegrouped)
        set(BoxMark::NeedsReparse);
    // A child that says what has changed of it saves laying out the whole row, but in a scope it
    // may have changed the styles of all.
    const bool isPartial = update && resolvedStyle && update->valid != NothingReported &&
                           update->valid < LineHeightChanged && !has(BoxMark::NeedsFormat) &&
                           !has(BoxMark::NeedsReparse) &&
                           (!has(OpensScope) || update->valid == ContentUnchanged);
    if (isPartial) {
        if (update->valid != ContentUnchanged) {
            const FixCoord x = XOffsetOfCharacter(*this, place.start);
            OffsetRect(update->rect, x, 0);
            if (update->valid == LineWidthChanged)
                width += update->dx;
        }
    } else {
        invalidateFormat();
        if (update)
            update->valid = NothingReported;
    }
    recomputeMarks();
    if (isRegrouped && !(parent && IsParsedRow(*parent))) {
        parseAgain(ownSlot, selected.start);
        if (update)
            update->setChange(0, ownSlot->characterCount);
    }
    return true;
}

BoxSlot RowBox::splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement,
                            int& shift, SplitOptions const& info)
{
    const bool isWhole = left == 0 && right == characterCount;
    if (isWhole || right <= 0 || left >= characterCount || childCount() == 0)
        return SplitFinisher(std::move(self), left, right, line, std::move(replacement), info);
    const std::span<BoxSlot> all = children();
    const RowPlace begin = childHolding(*this, left), end = childHolding(*this, right - 1);
    const auto first = std::size_t(begin.index), last = std::size_t(end.index);
    line.pushLeft(all.first(first));

    SplitOptions inner = info;
    const bool cutsComment = kind == RowKind::Comment && childCount() > 2 && right < characterCount - 3;
    if (inner.reflattenMark < 0 && cutsComment && first + 1 < all.size())
        inner.reflattenMark = line.rightCount() + 1;
    line.pushRight(all.subspan(last + 1));

    if (first == last) {
        BoxSlot child = std::move(all[first]);
        child->parent = nullptr;
        Box& split = *child;
        return split.splitAround(std::move(child), left - begin.start, right - begin.start, line,
                                 std::move(replacement), shift, inner);
    }
    replacement =
        SplitBoxLeft(std::move(all[first]), left - begin.start, line, std::move(replacement), inner);
    replacement = SplitBoxRight(std::move(all[last]), right - end.start, line, std::move(replacement),
                                TextSplit::Unquoted, inner);
    return SplitFinisher(nullptr, left, right, line, std::move(replacement), inner);
}
