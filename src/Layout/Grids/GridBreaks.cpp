#include "Layout/Grids/GridBreaks.h"

#include "Layout/Grids/GridBox.h"
#include "Layout/Lines/LineWrapBox.h"

#include <algorithm>
#include <iterator>
#include <optional>

namespace {

// What holds one thing, or some side by side, as it is.
bool isCutWithItsContent(Box const& box)
{
    switch (box.typeNumber()) {
    case BoxTypeNumber::RowBox:
    case BoxTypeNumber::LineWrapBox:
    case BoxTypeNumber::StyleBox:
    case BoxTypeNumber::FormBox:
    case BoxTypeNumber::TagBox:
    case BoxTypeNumber::InterpretationBox:
    case BoxTypeNumber::AdjustmentBox:
    case BoxTypeNumber::FrameBox:
    case BoxTypeNumber::PaneBox:
    case BoxTypeNumber::TooltipBox:
        return true;
    default:
        return false;
    }
}

BreakList breaksOfItem(Box const& item, FixCoord baseline)
{
    return {BoxBreakPositions(item, baseline), baseline + item.descent};
}

// Brackets are as high as what they stand around, and can be cut anywhere.
std::vector<FixCoord> breaksOfContent(Box const& box, FixCoord baseline)
{
    const FixCoord top = baseline - box.ascent;
    std::optional<BreakList> common;
    const std::span<BoxSlot const> children = box.children();
    for (std::size_t i = 0; i < children.size(); ++i) {
        Box const* const child = children[i].get();
        if (!child || child->containsStretchableSpan())
            continue;
        BreakList breaks = breaksOfItem(*child, baseline + box.pointOffsetToChild(int(i)).y);
        common = common ? MergeLineBreaks(*common, breaks) : std::move(breaks);
    }
    std::vector<FixCoord> places = {top};
    if (common)
        std::ranges::copy_if(common->places, std::back_inserter(places),
                             [top](FixCoord place) { return place > top; });
    return places;
}

}

std::vector<FixCoord> BoxBreakPositions(Box const& box, FixCoord baseline)
{
    if (box.is(BoxTypeNumber::GridBox))
        return GridBreakPositions(static_cast<GridBox const&>(box), baseline);
    std::vector<FixCoord> lines = GetLineBreakPositions(box, baseline - box.ascent);
    return lines.size() == 1 && isCutWithItsContent(box) ? breaksOfContent(box, baseline) : lines;
}

// A place of one box may stay when the other can be cut there too, or does not reach there.
BreakList MergeLineBreaks(BreakList const& a, BreakList const& b)
{
    BreakList merged;
    merged.bottom = std::max(a.bottom, b.bottom);
    const auto addFrom = [&merged](BreakList const& from, BreakList const& other) {
        for (const FixCoord place : from.places)
            if (place <= other.places.front() || place >= other.bottom ||
                std::ranges::binary_search(other.places, place))
                merged.places.push_back(place);
    };
    addFrom(a, b);
    addFrom(b, a);
    std::ranges::sort(merged.places);
    merged.places.erase(std::ranges::unique(merged.places).begin(), merged.places.end());
    return merged;
}

std::vector<FixCoord> GridBreakPositions(GridBox const& grid, FixCoord baseline)
{
    std::vector<FixCoord> places = {baseline - grid.ascent};
    if (grid.rowCount() == 1) {
        BreakList common = breaksOfItem(*grid.child(0), baseline + grid.pointOffsetToChild(0).y);
        for (int item = 1; item < grid.childCount(); ++item)
            common = MergeLineBreaks(
                common, breaksOfItem(*grid.child(item), baseline + grid.pointOffsetToChild(item).y));
        places = std::move(common.places);
    }
    // For each row how many items begin to reach into it from above, less those that no longer do.
    std::vector<int> changes(std::size_t(grid.rowCount()) + 1);
    for (GridBlock const& block : grid.spans().all()) {
        ++changes[std::size_t(block.firstRow) + 1];
        --changes[std::size_t(block.lastRow) + 1];
    }
    int crossing = 0;
    for (int row = 1; row < grid.rowCount(); ++row) {
        crossing += changes[std::size_t(row)];
        if (crossing == 0)
            places.push_back(
                baseline +
                (grid.rows()[std::size_t(row) - 1].bottom() + grid.rows()[std::size_t(row)].top) / 2);
    }
    if (grid.isPointAligned())
        std::ranges::transform(places, places.begin(), FloorToPoint);
    return places;
}
