#include "Boxes/PassThroughStack.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/Wrappers/WrapperSpreading.h"

void PassThroughStack::copyFrom(PassThroughStack const& other)
{
    std::vector<BoxSlot> copies;
    for (BoxSlot const& wrapper : other.wrappers)
        copies.push_back(wrapper->clone());
    wrappers = std::move(copies);
}

void PassThroughStack::setFromBox(Box const* box)
{
    clear();
    for (; box && box->is(BoxFlag::PassThrough); box = box->child(0))
        push(box);
}

void PassThroughStack::push(Box const* box)
{
    if (!box || !box->is(BoxFlag::PassThrough))
        return;
    BoxSlot copy = box->cloneWithoutChildren();
    copy->resolvedStyle = copy->inheritedStyle = nullptr;
    copy->recomputeMarks();
    wrappers.push_back(std::move(copy));
    normalize();
}

void PassThroughStack::rewrap(BoxSlot& slot) const
{
    Box* const parent = slot->parent;
    for (std::size_t i = wrappers.size(); i-- > 0;)
        slot = RewrapInStyleBox(std::move(slot), wrappers[i].get());
    slot->parent = parent;
}

Box const* PassThroughStack::innermostStyleBox() const
{
    for (std::size_t i = wrappers.size(); i-- > 0;)
        if (wrappers[i]->is(BoxTypeNumber::StyleBox))
            return wrappers[i].get();
    return nullptr;
}

void PassThroughStack::markStylesInUse() const
{
    for (BoxSlot const& wrapper : wrappers)
        MarkBoxStylesInUse(*wrapper);
}

void PassThroughStack::normalize()
{
    const auto isA = [this](std::size_t i, BoxTypeNumber type) { return wrappers[i]->is(type); };
    for (std::size_t i = 0; i + 1 < wrappers.size();) {
        const bool isAdjustment = isA(i, BoxTypeNumber::AdjustmentBox);
        if (isAdjustment && isA(i + 1, BoxTypeNumber::StyleBox)) {
            wrappers[i].swap(wrappers[i + 1]);
            i = 0;
        } else if (isAdjustment && isA(i + 1, BoxTypeNumber::AdjustmentBox)) {
            wrappers.erase(wrappers.begin() + std::ptrdiff_t(i));
            i = 0;
        } else if (isA(i, BoxTypeNumber::StyleBox) && isA(i + 1, BoxTypeNumber::StyleBox) &&
                   joinStyleBoxes(i)) {
            i = 0;
        } else {
            ++i;
        }
    }
}

// Whether one does what this one and the next did.
bool PassThroughStack::joinStyleBoxes(std::size_t outer)
{
    const auto next = wrappers.begin() + std::ptrdiff_t(outer) + 1;
    BoxSlot& inner = *next;
    inner->setChild(0, MakePlaceholder());
    BoxSlot joined = RewrapInStyleBox(std::move(inner), wrappers[outer].get());
    const bool isJoined = !joined->child(0)->is(BoxTypeNumber::StyleBox);
    inner = isJoined ? std::move(joined) : std::move(joined->children()[0]);
    inner->children()[0].reset();
    if (isJoined)
        wrappers.erase(next - 1);
    return isJoined;
}
