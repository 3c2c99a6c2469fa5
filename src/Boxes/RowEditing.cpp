// Edits inside rows.
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Editing/BoxSplit.h"
#include "Editing/Syntax/Parse.h"
#include "Editing/UpdateInfo.h"
#include "Expressions/LexicalInfo.h"
#include "Foundation/Assertions.h"
#include "Options/CellStyle.h"

#include <algorithm>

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
        const int end = place.start + row.child(place.index)->nChars;
        if (end > character)
            break;
        place.start = end;
    }
    return place;
}

// Whether the range may be edited here, and in the boxes that its ends lie in.
bool mayEdit(RowBox const& row, int left, int right, CharacterRange& selected, UpdateInfo* update)
{
    for (Box const* const box :
         {static_cast<Box const*>(&row), BoxAfterPosition(row, left), BoxBeforePosition(row, right)}) {
        if (!box || BoxCheckEditableRange(nullptr, *box, 0, box->nChars, selected, update))
            continue;
        selected = {left, right - left};
        if (update)
            update->setRange(left, right);
        return false;
    }
    return true;
}

// Parses the rows again after an edit inside one of their structures. The selection stays in that.
void regroup(BoxSlot& slot, int character, CharacterRange& selected, UpdateInfo* update)
{
    Box const* structure = slot.get();
    while (IsParsedRow(*structure)) {
        const RowPlace place = childHolding(static_cast<RowBox const&>(*structure), character);
        structure = StripAdminBoxes(structure->child(place.index));
        character -= place.start;
    }
    selected.start -= structure->ncharOffsetInAncestor(slot.get());
    slot->reparse(slot);
    selected.start += structure->ncharOffsetInAncestor(slot.get());
    if (update)
        update->setChange(0, slot->nChars);
}

// Puts the box in front of the right part as tokens and whole structures: rows that the parser made are
// opened, and what it put into them goes.
void flattenOntoLine(BoxSlot box, LineDEQueue& line)
{
    if (IsParsedRow(*box)) {
        const std::span<BoxSlot> parts = box->children();
        for (std::size_t i = parts.size(); i-- > 0;)
            flattenOntoLine(std::move(parts[i]), line);
    } else if (!box->getLexInfo()->implicit) {
        box->reparse(box);
        line.pushRight(std::move(box));
    }
}

}

void RowBox::reparse(BoxSlot& slot)
{
    if (!has(BoxMark::NeedsReparse))
        return;
    if (kind > RowKind::Plain)
        return NaryBox::reparse(slot);
    Box* const outer = parent;
    ParseSettings settings(cstyle);
    settings.linearSyntax = LinearSyntax::Inert;
    LineDEQueue line;
    flattenOntoLine(std::move(slot), line);
    slot = Parse(line, settings);
    slot->parent = outer;
    slot->set(BoxMark::NeedsFormat);
}

bool RowBox::replace(BoxSlot& ownSlot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                     UpdateInfo* update)
{
    if (left == nChars)
        return false;
    if (!FEAssert(left < nChars && right <= nChars)) {
        left = std::min(left, nChars - 1);
        right = std::min(right, nChars);
    }
    const RowPlace place = childHolding(*this, left);
    BoxSlot& slot = children()[std::size_t(place.index)];
    if (right > place.start + slot->nChars)
        return !mayEdit(*this, left, right, selected, update);
    LexicalInfo const* const classBefore = slot->getLexInfo();
    if (!slot->replace(slot, left - place.start, right - place.start, replacement, selected, update)) {
        const bool isInsertion = left == right && left == place.start;
        return isInsertion && !BoxCheckEditableRange(nullptr, *this, right, right, selected, update);
    }
    slot->parent = this;
    selected.start += place.start;
    if (update)
        update->replacedStart += place.start;
    // A sign that gets into the base of limits makes an operator of them.
    const bool isRegrouped =
        IsParsedRow(*this) &&
        (slot->has(BoxMark::NeedsReparse) || (!IsParsedRow(*slot) && slot->getLexInfo() != classBefore));
    if (isRegrouped)
        set(BoxMark::NeedsReparse);
    // A child that says what has changed of it saves laying out the whole row, but in a scope it
    // may have changed the styles of all.
    const bool isPartial = update && cstyle && update->valid != eRectInvalid &&
                           update->valid < eRectHeightChanged && !has(BoxMark::NeedsFormat) &&
                           !has(BoxMark::NeedsReparse) &&
                           (!has(OpensScope) || update->valid == eRectContentsUnchanged);
    if (isPartial) {
        if (update->valid != eRectContentsUnchanged) {
            const FixCoord x = XOffsetOfCharacter(*this, place.start);
            OffsetNRect(update->rect, x, 0);
            if (update->valid == eRectWidthChanged)
                width += update->dx;
        }
    } else {
        invalidateFormat();
        if (update)
            update->valid = eRectInvalid;
    }
    recomputeFlags();
    if (isRegrouped && !(parent && IsParsedRow(*parent)))
        regroup(ownSlot, left, selected, update);
    return true;
}

BoxSlot RowBox::boxSplitLeftAndRight(BoxSlot self, int left, int right, LineDEQueue& line,
                                     BoxSlot replacement, int& shift, SplitInfo const& info)
{
    const bool isWhole = left == 0 && right == nChars;
    if (isWhole || right <= 0 || left >= nChars || childCount() == 0)
        return BoxSplitLeftAndRightFinalizer(std::move(self), left, right, line, std::move(replacement),
                                             info);
    const std::span<BoxSlot> all = children();
    const RowPlace begin = childHolding(*this, left), end = childHolding(*this, right - 1);
    const auto first = std::size_t(begin.index), last = std::size_t(end.index);
    line.pushLeft(all.first(first));

    SplitInfo inner = info;
    const bool cutsComment = kind == RowKind::Comment && childCount() > 2 && right < nChars - 3;
    if (inner.reflattenMark < 0 && cutsComment && first + 1 < all.size())
        inner.reflattenMark = line.rightCount() + 1;
    line.pushRight(all.subspan(last + 1));

    if (first == last) {
        BoxSlot child = std::move(all[first]);
        child->parent = nullptr;
        Box& split = *child;
        return split.boxSplitLeftAndRight(std::move(child), left - begin.start, right - begin.start, line,
                                          std::move(replacement), shift, inner);
    }
    replacement =
        BoxSplitLeft(std::move(all[first]), left - begin.start, line, std::move(replacement), inner);
    replacement = BoxSplitRight(std::move(all[last]), right - end.start, line, std::move(replacement), true,
                                false, inner);
    return BoxSplitLeftAndRightFinalizer(nullptr, left, right, line, std::move(replacement), inner);
}
