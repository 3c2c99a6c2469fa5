#include "Layout/Lines/LinearFormRow.h"

#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Boxes/FormatInfo.h"
#include "Editing/Selection.h"
#include "Editing/UpdateInfo.h"
#include "Layout/Lines/LineWrapBox.h"

#include <algorithm>

LinearFormRow::LinearFormRow(LinearFormRow const& other)
    : ConcreteBox(other), formula(other.formula ? other.formula->clone() : nullptr), parts(other.parts)
{}

BoxSlot LinearFormRow::create(std::span<BoxSlot> boxes, std::vector<CopiedPart> parts)
{
    auto row = std::make_unique<LinearFormRow>(BoxTypeNumber::RowBox, BoxMetaclassRef());
    row->takeChildren(boxes);
    row->parts = std::move(parts);
    return row;
}

bool LinearFormRow::isLinearForm(Box const& box)
{
    return box.is(BoxTypeNumber::RowBox) && static_cast<RowBox const&>(box).rowKind() == RowKind::LinearForm;
}

bool LinearFormRow::replaceFormula(BoxSlot& slot, FixCoord lineWidth, int position, FormatInfo& info)
{
    if (!slot->hasLinearForm())
        return false;
    restoreFormulas(slot, position, info.selection);
    BoxSlot linear = slot->toLinearForm(lineWidth, position, &info);
    auto& row = static_cast<LinearFormRow&>(*linear);
    row.setRowKind(RowKind::LinearForm, slot->getLexInfo());
    row.recomputeFlags();
    row.parent = slot->parent;
    row.formula = std::move(slot);
    row.formula->parent = nullptr;
    slot = std::move(linear);
    return true;
}

void LinearFormRow::restore(BoxSlot& slot, int position, Selection* selection)
{
    auto& row = static_cast<LinearFormRow&>(*slot);
    if (selection) {
        // What was beside the parts stands behind the formula.
        using enum SelectionMap::Rule;
        const int end = position + row.nChars, newEnd = position + row.formula->nChars;
        std::vector<SelectionMap> map = {{end, newEnd - end}};
        for (CopiedPart const& part : row.parts)
            map.emplace_back(position + part.start + part.shift, position + part.end + part.shift,
                             -part.shift, -part.shift, FromLeft, FromRight, SelectionMap::Match::Inside);
        map.emplace_back(position + 1, end - 1, newEnd, newEnd, Value, Value, SelectionMap::Match::Inside);
        map.emplace_back(position, end, 0, newEnd - end, FromLeft, FromRight, SelectionMap::Match::Contains);
        selection->segments.adjust(map);
    }
    BoxSlot formula = std::move(row.formula);
    formula->parent = row.parent;
    slot = std::move(formula);
    slot->set(BoxMark::NeedsFormat);
    slot->set(BoxMark::IsNew);
}

bool LinearFormRow::restoreFormulas(BoxSlot& slot, int position, Selection* selection)
{
    if (!isLinearForm(*slot))
        return restoreInParts(*slot, position, selection);
    const bool isRestored = static_cast<LinearFormRow&>(*slot).formula != nullptr;
    if (isRestored)
        restore(slot, position, selection);
    return isRestored;
}

bool LinearFormRow::restoreInParts(Box& box, int position, Selection* selection)
{
    bool isChanged = false;
    position += box.type().charactersBefore;
    for (BoxSlot& child : box.children()) {
        if (!child)
            continue;
        isChanged = restoreFormulas(child, position, selection) || isChanged;
        position += child->nChars + box.type().charactersBetween;
    }
    if (isChanged) {
        box.recomputeFlags();
        box.set(BoxMark::NeedsFormat);
    }
    return isChanged;
}

void LinearFormRow::restoreForEdit(Selection& selection)
{
    FoundBox found = FindBoxAround(*selection.root, selection.left(), selection.last(), isLinearForm);
    if (!found)
        return;
    for (Box const* box = found.box->parent; box; box = box->parent)
        if (isLinearForm(*box))
            found.box = box;
    auto& row = static_cast<LinearFormRow&>(const_cast<Box&>(*found.box));
    if (!row.formula)
        return;
    // As long as parts hold linear forms themselves, they are no copies.
    const int position = row.ncharOffsetInAncestor(selection.root);
    bool isChanged = restoreInParts(row, position, &selection);
    const bool isInPart = std::ranges::any_of(row.parts, [&](CopiedPart const& part) {
        return selection.segments.isWithin(position + part.start + part.shift,
                                           position + part.end + part.shift);
    });
    Box* const parent = row.parent;
    if (isInPart)
        restore(*row.slot(), position, &selection);
    if (!isInPart && !isChanged)
        return;
    BoxChildrenChanged(parent);
    for (Box* box = parent; box; box = box->parent)
        if (box->is(BoxTypeNumber::LineWrapBox))
            static_cast<LineWrapBox*>(box)->discardLines();
}

bool LinearFormRow::replace(BoxSlot& slot, int left, int right, BoxSlot& replacement,
                            CharacterRange& selected, UpdateInfo* update)
{
    if (!RowBox::replace(slot, left, right, replacement, selected, update))
        return false;
    if (!update || update->valid != eRectContentsUnchanged)
        formula.reset();
    return true;
}

void LinearFormRow::rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const
{
    if (formula)
        formula->writeToSynaptor(link, info);
    else
        RowBox::rawWriteToSynaptor(link, info);
}

bool LinearFormRow::writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
{
    return formula ? formula->writeToNoteStream(stream, info) : RowBox::writeToNoteStream(stream, info);
}
