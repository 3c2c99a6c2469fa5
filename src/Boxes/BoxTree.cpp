#include "Boxes/BoxTree.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/CellServices.h"
#include "Boxes/CoordinateFrames.h"
#include "Foundation/Assertions.h"

namespace {

// The parent, or from the root of an inline cell the box that shows it.
Box* boxAround(Box const* box, CrossCells cross)
{
    if (box->parent || cross == CrossCells::No || !box->is(BoxTypeNumber::BoxDataBox))
        return box->parent;
    return static_cast<BoxDataBox const*>(box)->enclosingCellBox();
}

Box* outermostChild(Box* box, bool isLast)
{
    const std::span<BoxSlot> slots = box->children();
    for (std::size_t i = 0; i < slots.size(); ++i)
        if (Box* const child = slots[isLast ? slots.size() - 1 - i : i].get())
            return child;
    return nullptr;
}

Box* leafAt(Box* box, bool isLast)
{
    while (Box* const child = outermostChild(box, isLast))
        box = child;
    return box;
}

template <class Test>
Box const* descendWhile(Box const* box, Test test)
{
    while (box && test(*box)) {
        Box const* const child = box->child(0);
        if (!child)
            break;
        box = child;
    }
    return box;
}

template <class Change>
void forEachBox(Box& root, Change change)
{
    std::vector<Box*> pending = {&root};
    while (!pending.empty()) {
        Box* const box = pending.back();
        pending.pop_back();
        change(*box);
        for (BoxSlot& child : box->children())
            if (child)
                pending.push_back(child.get());
    }
}

BoxTypeSet const& graphicsRoots()
{
    static BoxTypeSet const types = [] {
        BoxTypeSet set;
        set.set(std::size_t(BoxTypeNumber::GraphicsBox));
        set.set(std::size_t(BoxTypeNumber::Graphics3DBox));
        return set;
    }();
    return types;
}

}

Box* Box::findAncestorOfType(BoxTypeNumber type, CrossCells cross)
{
    Box* box = this;
    while (box && !box->is(type))
        box = boxAround(box, cross);
    return box;
}

Box* FindAncestorInTypeSet(Box* box, BoxTypeSet const& types, CrossCells cross)
{
    while (box && !types[std::size_t(box->typeNumber())])
        box = boxAround(box, cross);
    return box;
}

Box* FindEnclosingGraphic(Box* box)
{
    return FindAncestorInTypeSet(box, graphicsRoots());
}

int BoxIndexInEnclosingType(Box* box, BoxTypeNumber type, CrossCells cross)
{
    while (Box* const around = boxAround(box, cross)) {
        if (around->is(type))
            return box->parent ? around->childIndex(box) : 0;
        box = around;
    }
    return -1;
}

Box& BoxRoot(Box& box)
{
    Box* root = &box;
    while (root->parent)
        root = root->parent;
    return *root;
}

Box const& BoxRoot(Box const& box)
{
    return box.parent ? BoxRoot(*box.parent) : box;
}

Box* BoxFirstLeaf(Box* box)
{
    return leafAt(box, false);
}

Box* BoxLastLeaf(Box* box)
{
    return leafAt(box, true);
}

Box const* StripPassThroughBoxes(Box const* box)
{
    return descendWhile(box, [](Box const& each) { return each.is(BoxFlag::PassThrough); });
}

Box* StripPassThroughBoxes(Box* box)
{
    return const_cast<Box*>(StripPassThroughBoxes(const_cast<Box const*>(box)));
}

Box const* StripWrapperBoxes(Box const* box)
{
    return descendWhile(box, [](Box const& each) { return each.isWrapper(); });
}

Box* StripWrapperBoxes(Box* box)
{
    return const_cast<Box*>(StripWrapperBoxes(const_cast<Box const*>(box)));
}

Box* BoxShownContent(Box* box)
{
    return const_cast<Box*>(descendWhile(const_cast<Box const*>(box), [](Box const& each) {
        return each.is(BoxTypeNumber::BoxDataBox) || each.is(BoxTypeNumber::LineWrapBox);
    }));
}

int Box::characterOffsetInAncestor(Box const* ancestor) const
{
    int offset = 0;
    for (Box const* box = this; box != ancestor && box->parent; box = box->parent) {
        const int index = box->parent->childIndex(box);
        if (index < 0)
            return 0;
        offset += box->parent->characterOffsetToChild(index);
    }
    return offset;
}

Point Box::pointOffsetInAncestor(Box const* ancestor) const
{
    Point offset;
    for (Box const* box = this; box != ancestor && box->parent; box = box->parent) {
        const int index = box->parent->childIndex(box);
        if (index < 0)
            return {};
        offset = box->parent->pointFromChild(index, offset);
    }
    return offset;
}

// A graphic begins coordinates of its own.
static Point offsetInFrame(Box const* box)
{
    Box const* around = box->parent;
    while (around && !around->isGraphicsRoot())
        around = around->parent;
    return box->pointOffsetInAncestor(around);
}

Point BoxComputeRootOffset(Box const* box, CoordinateFrames& frames)
{
    std::vector<Box const*> around;
    for (Box const* each = box->parent; each; each = each->parent)
        around.push_back(each);
    for (std::size_t i = around.size(); i-- > 0;)
        around[i]->pushTransform(frames, offsetInFrame(around[i]));
    return offsetInFrame(box);
}

Transform2D BoxRootTransform(Box const* box)
{
    CoordinateFrames frames;
    Box const* const child = box->child(0);
    BoxComputeRootOffset(child ? child : box, frames);
    return frames.frame().device;
}

BoxContext Box::resolvedContext() const
{
    for (Box const* box = this; box; box = box->parent)
        if (box->type().childContext != BoxContext::Any)
            return box->type().childContext;
    AssertionFailed("No box wrappers with a true context.");
    return BoxContext::Typeset;
}

void Box::setNeedsFormatRecursive(bool isOn)
{
    forEachBox(*this, [isOn](Box& each) { each.set(BoxMark::NeedsFormat, isOn); });
}

void MarkBoxesForReparsing(Box& box, bool isOn)
{
    forEachBox(box, [isOn](Box& each) { each.set(BoxMark::NeedsReparse, isOn); });
}

void ReadRowsAgain(BoxSlot& slot, CellStyle* style)
{
    forEachBox(*slot, [style](Box& each) {
        each.set(BoxMark::NeedsReparse);
        if (each.is(BoxFlag::Row) && !each.resolvedStyle)
            each.resolvedStyle = style;
    });
    slot->reparse(slot);
}

void MarkBoxStylesInUse(Box const& box)
{
    forEachBox(const_cast<Box&>(box), [](Box const& each) { each.markStylesInUse(); });
}

BoxSlot SwitchOutBox(BoxSlot& slot, BoxSlot replacement)
{
    Box* const parent = slot ? slot->parent : nullptr;
    if (replacement)
        replacement->parent = parent;
    std::swap(slot, replacement);
    if (replacement)
        replacement->parent = nullptr;
    return replacement;
}

void BoxChildrenChanged(Box* box)
{
    for (; box; box = box->parent) {
        box->recomputeMarks();
        box->set(BoxMark::NeedsFormat);
    }
}

void ReplaceInTree(BoxSlot& root, Box const& old, BoxSlot replacement)
{
    Box* const parent = &old == root.get() ? nullptr : old.parent;
    SwitchOutBox(parent ? *old.slot() : root, std::move(replacement));
    BoxChildrenChanged(parent);
}

BoxSlot TakeOnlyChild(BoxSlot box)
{
    BoxSlot child = std::move(box->children()[0]);
    child->parent = nullptr;
    return child;
}
