#include "Layout/Lines/LinearFormRow.h"

#include "Editing/Selection.h"
#include "Editing/UpdateInfo.h"

LinearFormRow::LinearFormRow(LinearFormRow const& other)
    : ConcreteBox(other), formula(other.formula ? other.formula->clone() : nullptr)
{}

bool LinearFormRow::replaceFormula(BoxSlot& slot, FixCoord lineWidth, int position, FormatInfo& info)
{
    const BoxSlot linear = slot->hasLinearForm() ? slot->toLinearForm(lineWidth, position, &info) : nullptr;
    if (!linear || !linear->is(BoxTypeNumber::RowBox))
        return false;
    auto row = std::make_unique<LinearFormRow>(BoxTypeNumber::RowBox, BoxMetaclassRef());
    row->setRowKind(RowKind::LinearForm, slot->getLexInfo());
    row->takeChildren(linear->children());
    row->recomputeFlags();
    row->parent = slot->parent;
    row->formula = std::move(slot);
    row->formula->parent = nullptr;
    slot = std::move(row);
    return true;
}

bool LinearFormRow::restoreFormulas(BoxSlot& slot, int position, FormatInfo& info)
{
    const bool isLinear =
        slot->is(BoxTypeNumber::RowBox) && static_cast<RowBox const&>(*slot).rowKind() == RowKind::LinearForm;
    if (!isLinear) {
        bool isChanged = false;
        for (BoxSlot& child : slot->children()) {
            if (!child)
                continue;
            const int index = int(&child - slot->children().data());
            isChanged = restoreFormulas(child, position + slot->ncharOffsetToChild(index), info) || isChanged;
        }
        if (isChanged) {
            slot->recomputeFlags();
            slot->set(BoxMark::NeedsFormat);
        }
        return isChanged;
    }
    auto& row = static_cast<LinearFormRow&>(*slot);
    if (!row.formula)
        return false;
    if (info.selection) {
        // What was in the row stands behind the formula.
        using enum SelectionMap::Rule;
        const int end = position + row.nChars, newEnd = position + row.formula->nChars;
        const SelectionMap map[] = {
            {end, newEnd - end},
            {position + 1, end - 1, newEnd, newEnd, Value, Value, SelectionMap::Match::Inside},
            {position, end, 0, newEnd - end, FromLeft, FromRight, SelectionMap::Match::Contains}};
        info.selection->segments.adjust(map);
    }
    BoxSlot formula = std::move(row.formula);
    formula->parent = row.parent;
    slot = std::move(formula);
    slot->set(BoxMark::NeedsFormat);
    slot->set(BoxMark::IsNew);
    return true;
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
