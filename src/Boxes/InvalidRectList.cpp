#include "Boxes/InvalidRectList.h"

#include <utility>

namespace {

bool overlap(NRect const& a, NRect const& b)
{
    return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}

// What of the rectangle lies outside the other, which overlaps it: beside it, below it and above it.
void addDifference(std::vector<NRect>& pieces, NRect const& rect, NRect const& cut)
{
    const FixCoord left = std::max(rect.left, cut.left), right = std::min(rect.right, cut.right);
    for (const NRect piece :
         {NRect{right, rect.top, rect.right, rect.bottom}, NRect{left, cut.bottom, right, rect.bottom},
          NRect{left, rect.top, right, cut.top}, NRect{rect.left, rect.top, left, rect.bottom}})
        if (!piece.isEmpty())
            pieces.push_back(piece);
}

void cutOut(std::vector<NRect>& rects, NRect const& cut)
{
    std::vector<NRect> rest;
    for (NRect const& rect : rects) {
        if (overlap(rect, cut))
            addDifference(rest, rect, cut);
        else
            rest.push_back(rect);
    }
    rects = std::move(rest);
}

// Whether both together are a rectangle.
bool canJoin(NRect const& a, NRect const& b)
{
    const bool sameRows = a.top == b.top && a.bottom == b.bottom;
    const bool sameColumns = a.left == b.left && a.right == b.right;
    return overlap(a, b) && (sameRows || sameColumns);
}

}

void InvalidRectList::process(NRect const& rect, bool isAdded)
{
    if (rect.isEmpty())
        return;
    if (walks > 0) {
        changes.push_back({rect, isAdded});
        return;
    }
    NRect whole = rect;
    if (isAdded)
        std::erase_if(rects, [&whole](NRect const& held) {
            const bool joins = canJoin(held, whole);
            if (joins)
                whole.unionWith(held);
            return joins;
        });
    cutOut(rects, whole);
    if (isAdded)
        rects.push_back(whole);
}

void InvalidRectList::applyChanges()
{
    for (Change const& change : std::exchange(changes, {}))
        process(change.rect, change.isAdded);
}
