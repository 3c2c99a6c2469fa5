#include "Editing/SelectionSegments.h"

#include "Foundation/Assertions.h"

#include <algorithm>
#include <iterator>

namespace {

int newEnd(SelectionMap::Rule rule, int value, SelectionMap const& entry, SelectionSegment const& old)
{
    using enum SelectionMap::Rule;
    switch (rule) {
    case Value:
        return value;
    case FromLeft:
        return value + old.left;
    case FromRight:
        return value + old.right;
    case FromRangeLeft:
        return value + entry.left;
    case FromRangeRight:
        return value + entry.right;
    case LeastOfLeft:
        return std::min(value, old.left);
    case LeastOfRight:
        return std::min(value, old.right);
    case MostOfLeft:
        return std::max(value, old.left);
    case MostOfRight:
        return std::max(value, old.right);
    }
    return value;
}

bool applies(SelectionMap const& entry, SelectionSegment const& old)
{
    const bool hasLeft = entry.holds(old.left), hasRight = entry.holds(old.right);
    using enum SelectionMap::Match;
    switch (entry.match) {
    case Inside:
        return entry.left <= old.left && old.right <= entry.right;
    case StartsAt:
        return old.left == entry.left && old.right <= entry.right;
    case EndsAt:
        return entry.left <= old.left && old.right == entry.right;
    case LeftInside:
        return hasLeft && !hasRight;
    case RightInside:
        return hasRight && !hasLeft;
    case Contains:
        return old.left <= entry.left && entry.right <= old.right;
    case Collapse:
        return hasLeft || hasRight;
    }
    return false;
}

SelectionSegment adjusted(SelectionSegment const& old, std::span<SelectionMap const> map)
{
    SelectionSegment segment = old;
    for (SelectionMap const& entry : map) {
        if (!applies(entry, old))
            continue;
        if (entry.match == SelectionMap::Match::Collapse) {
            segment.left = std::min(old.left, entry.left);
            segment.right = old.right > entry.right ? old.right + entry.newRight : entry.left;
            continue;
        }
        segment = {newEnd(entry.leftRule, entry.newLeft, entry, old),
                   newEnd(entry.rightRule, entry.newRight, entry, old)};
        if (!CheckThat(segment.length() >= 0))
            segment.right = segment.left;
        break;
    }
    return segment;
}

}

bool SelectionSegments::isStrictlyWithin(int left, int right) const
{
    const int start = first(), end = last();
    if (start == end)
        return left < start && start < right;
    return (left < start && end <= right) || (left == start && end < right);
}

void SelectionSegments::include(int left, int right)
{
    const auto begin = std::ranges::find_if(
        segments, [left](SelectionSegment const& segment) { return segment.right >= left; });
    const auto end = std::find_if(begin, segments.end(),
                                  [right](SelectionSegment const& segment) { return segment.left > right; });
    if (begin == end) {
        segments.insert(begin, {left, right});
        return;
    }
    *begin = {std::min(left, begin->left), std::max(right, std::prev(end)->right)};
    segments.erase(begin + 1, end);
}

void SelectionSegments::adjust(std::span<SelectionMap const> map)
{
    for (SelectionSegment& segment : segments)
        segment = adjusted(segment, map);
}

void SelectionSegments::toggle(SelectionSegments const& other)
{
    const auto endsOf = [](SelectionSegments const& all) {
        std::vector<int> ends;
        for (SelectionSegment const& segment : all.segments)
            ends.insert(ends.end(), {segment.left, segment.right});
        return ends;
    };
    // Where both have an end, what is selected goes on beyond it, or nothing is on either side.
    std::vector<int> ends;
    std::ranges::set_symmetric_difference(endsOf(*this), endsOf(other), std::back_inserter(ends));
    segments.clear();
    for (std::size_t i = 0; i + 1 < ends.size(); i += 2)
        segments.push_back({ends[i], ends[i + 1]});
    if (segments.size() > 1)
        std::erase_if(segments, [](SelectionSegment const& segment) { return segment.length() == 0; });
}
