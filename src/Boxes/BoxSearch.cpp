#include "Boxes/BoxSearch.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Editing/Selection.h"

#include <utility>

namespace {

// The innermost box of the tree that holds the range.
FoundBox innermostBox(Box const& root, int left, int right)
{
    FoundBox found = {&root, 0, root.characterCount};
    for (bool isDeeper = true; std::exchange(isDeeper, false);) {
        const SpanningChildren in = found.box->childrenSpanningRange(left, right, found.left);
        if (in.first >= 0 && in.first == in.last && left >= in.firstRange.start &&
            right <= in.firstRange.end()) {
            found = {found.box->child(in.first), in.firstRange.start, in.firstRange.end()};
            isDeeper = true;
        }
    }
    return found;
}

class SpanningSearch
{
public:
    SpanningSearch(int left, int right, bool allowsCharacters)
        : found{nullptr, left, right}, allowsCharacters(allowsCharacters)
    {}

    bool visit(Box const& box, int position)
    {
        const int end = position + box.characterCount;
        if (found.left >= end || found.right > end)
            return false;
        const bool isExact = found.left == position && found.right == end;
        if (isExact && box.is(BoxTypeNumber::CharBox) && !allowsCharacters)
            return false;
        if (!isExact) {
            if (!box.is(BoxFlag::Leaf) && box.find(position, true, [this](Box const& child, int place, bool) {
                    return visit(child, place);
                }))
                return true;
            if (found.left < position)
                return false;
        }
        found = {&box, position, end};
        return true;
    }

    FoundBox found;

private:
    bool const allowsCharacters;
};

}

FoundBox FindSpanningBox(Box const& root, int left, int right, bool allowsCharacters)
{
    SpanningSearch search(left, right, allowsCharacters);
    search.visit(root, 0);
    return search.found;
}

Box const* BoxBeforePosition(Box const& root, int position)
{
    const FoundBox found = FindSpanningBox(root, position - 1, position, true);
    return position > 0 && found.right <= position ? found.box : nullptr;
}

Box const* BoxAfterPosition(Box const& root, int position)
{
    const FoundBox found = FindSpanningBox(root, position, position + 1, true);
    return found.left >= position ? found.box : nullptr;
}

Box* SelectedBoxForRange(Box& root, int left, int right)
{
    Selection selection(&root, nullptr);
    selection.segments.set(left, right);
    return selection.computeSelectedBox();
}

FoundBox FindBoxAround(Box const& root, int left, int right, BoxTest const& accepts)
{
    FoundBox inner = FindSpanningBox(root, left, right);
    // The characters of a structure have a token that stands in no tree.
    if (inner.box == &StructureToken())
        inner = innermostBox(root, left, right);
    for (Box const* box = inner.box; box; box = box == &root ? nullptr : box->parent) {
        if (!accepts(*box))
            continue;
        const int start = box->characterOffsetInAncestor(&root);
        return {box, start, start + box->characterCount};
    }
    return {};
}

FoundBox FindSelectableBox(Box const& root, int left, int right, BoxTest const& accepts)
{
    return FindBoxAround(root, left, right,
                         [&](Box const& box) { return !box.is(BoxFlag::PassThrough) && accepts(box); });
}

FoundBox FindOuterBox(Box const& root, int left, int right, BoxTest const& accepts)
{
    FoundBox found;
    const Box::FindPredicate visit = [&](Box const& box, int position, bool) {
        if (position > right)
            return true;
        if (position + box.characterCount < left || &box == &StructureToken())
            return false;
        if (accepts(box))
            found = {&box, position, position + box.characterCount};
        else if (!box.is(BoxFlag::Leaf))
            box.find(position, true, visit);
        return bool(found);
    };
    visit(root, 0, true);
    return found;
}

FoundBox FindBoxFromEdge(Box const& root, int left, int right, bool isForward,
                         std::function<BoxAnswer(Box const& box)> const& judge)
{
    FoundBox found;
    const Box::FindPredicate visit = [&](Box const& box, int position, bool) {
        const int start = isForward ? position : position - box.characterCount;
        const int end = start + box.characterCount;
        if (isForward ? end <= left : start >= right)
            return false;
        if (isForward ? start >= right : end < left)
            return true;
        const bool isInRange = isForward ? start >= left : end <= right;
        const BoxAnswer answer = isInRange ? judge(box) : BoxAnswer::LookInside;
        if (answer == BoxAnswer::Take)
            found = {&box, start, end};
        else if (answer == BoxAnswer::LookInside && !box.is(BoxFlag::Leaf))
            box.find(position, isForward, visit);
        return bool(found);
    };
    visit(root, isForward ? 0 : root.characterCount, isForward);
    return found;
}

FoundBox FindAdjacentBox(Box const& root, int left, int right, bool isBefore, BoxTest const& accepts)
{
    FoundBox found;
    const Box::FindPredicate visit = [&](Box const& box, int position, bool) {
        const int end = position + box.characterCount;
        if (isBefore ? end < left : end <= right)
            return false;
        const bool touches = isBefore ? end == left : position == right;
        if (touches && accepts(box)) {
            found = {&box, position, end};
            return true;
        }
        // Whatever lies there lies in this one.
        if (!box.is(BoxFlag::Leaf))
            box.find(position, true, visit);
        return true;
    };
    visit(root, 0, true);
    return found;
}

Box* FindInTree(Box* root, std::function<bool(Box&)> const& test)
{
    std::vector<Box*> pending;
    if (root)
        pending.push_back(root);
    while (!pending.empty()) {
        Box* const box = pending.back();
        pending.pop_back();
        if (test(*box))
            return box;
        const std::span<BoxSlot> children = box->children();
        for (std::size_t i = children.size(); i-- > 0;)
            if (children[i])
                pending.push_back(children[i].get());
    }
    return nullptr;
}
