#include "Boxes/Writing/Fragments.h"

#include <algorithm>

std::vector<ChildFragment> FragmentsOfChildren(Box const& box, int start, int end)
{
    std::vector<ChildFragment> fragments;
    int place = box.type().charactersBefore;
    for (BoxSlot const& child : box.writtenChildren()) {
        if (!child)
            continue;
        const int childEnd = place + child->characterCount;
        if (childEnd > start && (place < end || fragments.empty()))
            fragments.push_back(
                {child.get(), std::max(start - place, 0), std::max(std::min(end, childEnd) - place, 0)});
        place = childEnd + box.type().charactersBetween;
    }
    return fragments;
}
