#include "Boxes/AdminBoxStack.h"

#include "Boxes/BoxTree.h"

void AdminBoxStack::copyFrom(AdminBoxStack const& other)
{
    std::vector<BoxSlot> copies;
    for (BoxSlot const& wrapper : other.wrappers)
        copies.push_back(wrapper->clone());
    wrappers = std::move(copies);
}

void AdminBoxStack::setFromBox(Box const* box)
{
    clear();
    for (; box && box->is(BoxFlag::Admin); box = box->child(0))
        push(box, nullptr);
}

void AdminBoxStack::push(Box const* box, sCellStyle* style)
{
    if (!box || !box->is(BoxFlag::Admin))
        return;
    BoxSlot copy = box->cloneWithoutChildren();
    copy->cstyle = copy->inheritedStyle = nullptr;
    copy->recomputeFlags();
    wrappers.push_back(std::move(copy));
    normalize(style);
}

void AdminBoxStack::rewrap(BoxSlot& slot) const
{
    Box* const parent = slot->parent;
    for (std::size_t i = wrappers.size(); i-- > 0;) {
        BoxSlot wrapper = wrappers[i]->clone();
        wrapper->setChild(0, std::move(slot));
        wrapper->recomputeFlags();
        slot = std::move(wrapper);
    }
    slot->parent = parent;
}

Box const* AdminBoxStack::innermostStyleBox() const
{
    for (std::size_t i = wrappers.size(); i-- > 0;)
        if (wrappers[i]->is(BoxTypeNumber::StyleBox))
            return wrappers[i].get();
    return nullptr;
}

void AdminBoxStack::markStylesInUse() const
{
    for (BoxSlot const& wrapper : wrappers)
        MarkBoxStylesInUse(*wrapper);
}

void AdminBoxStack::normalize(sCellStyle*)
{
    for (std::size_t i = 0; i + 1 < wrappers.size();) {
        const bool isAdjustment = wrappers[i]->is(BoxTypeNumber::AdjustmentBox);
        if (isAdjustment && wrappers[i + 1]->is(BoxTypeNumber::StyleBox)) {
            wrappers[i].swap(wrappers[i + 1]);
            i = 0;
        } else if (isAdjustment && wrappers[i + 1]->is(BoxTypeNumber::AdjustmentBox)) {
            wrappers.erase(wrappers.begin() + std::ptrdiff_t(i));
            i = 0;
        } else {
            ++i;
        }
    }
}
