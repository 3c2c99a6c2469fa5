// Edits in broken content, and what of it must be drawn again.
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CellServices.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Editing/EditReport.h"
#include "Editing/ReplaceCharacters.h"
#include "Foundation/Assertions.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Options/CellStyle.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace {

// A point of room around what is drawn again between two lines.
constexpr FixCoord LineMargin = FixCoordsPerPoint - 1;

FixCoord heightOf(Box const& box)
{
    return box.ascent + box.descent;
}

bool isSameLine(BrokenLine const& a, BrokenLine const& b)
{
    return a.characterCount == b.characterCount && a.left == b.left && a.right == b.right && a.top == b.top &&
           a.bottom == b.bottom;
}

// How many lines at the start, or at the end when both come reversed, are the same before and after. They
// hold no more than the characters that have not changed.
template <class Lines>
int countSameLines(Lines const& before, Lines const& after, int characters)
{
    int count = 0;
    auto old = before.begin();
    for (BrokenLine const& line : after) {
        characters -= line.characterCount;
        if (old == before.end() || characters < 0 || !isSameLine(*old++, line))
            break;
        ++count;
    }
    return count;
}

// From the top of the first line that has changed to the bottom of the last one.
std::pair<FixCoord, FixCoord> changedHeight(std::span<BrokenLine const> before,
                                            std::span<BrokenLine const> after, int unchangedBefore,
                                            int unchangedBehind)
{
    const int count = int(after.size()), most = std::min(count, int(before.size()));
    const int first = std::min(countSameLines(before, after, unchangedBefore), most - 1);
    const int behind =
        std::min(countSameLines(std::views::reverse(before), std::views::reverse(after), unchangedBehind),
                 most - 1 - first);
    FixCoord baseline = 0, top = 0;
    for (int i = 0; i < count - behind; ++i) {
        baseline += after[std::size_t(i)].advance;
        if (i == first)
            top = baseline + std::min(before[std::size_t(i)].top, after[std::size_t(i)].top);
    }
    return {top - (first > 0 ? LineMargin : 0),
            baseline + after[std::size_t(count - behind - 1)].bottom + (behind > 0 ? LineMargin : 0)};
}

}

bool LineWrapBox::replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                          EditReport* update)
{
    const int length = characterCount;
    child()->parent = this;
    BoxSlot& content = slots[0];
    if (!content->replace(content, left, right, replacement, selected, update)) {
        if (!BoxCheckEditableRange(nullptr, *content, left, right, selected, update))
            return true;
        ReplaceCharacters(content, left, right, std::move(replacement), selected, update,
                          content->resolvedStyle);
    }
    UnwrapLines(content);
    content->parent = this;
    recomputeMarks();
    knownBefore = std::min(knownBefore, left);
    knownBehind = std::min(knownBehind, length - right);
    if (!update) {
        invalidateFormat();
        return true;
    }
    if (update->valid == ContentUnchanged)
        return true;
    if (update->valid == LineSizeKept && !breaks.empty() && characterCount == length) {
        moveToLine(update->rect);
        return true;
    }
    formatForUpdate(slot, left, selected, *update);
    return true;
}

// The child speaks of the long line.
void LineWrapBox::moveToLine(Rect& rect) const
{
    const Point origin = pointOnLines({rect.left, 0});
    OffsetRect(rect, origin.x - rect.left, origin.y);
}

void LineWrapBox::formatForUpdate(BoxSlot& slot, int left, CharacterRange& selected, EditReport& update)
{
    const std::vector<BrokenLine> linesBefore = breaks;
    const FixCoord widthBefore = width, heightBefore = heightOf(*this);
    const int offset = update.segmentStart - left;

    selected.start += update.leftOffset;
    selected.length += update.rightOffset - update.leftOffset;
    update.leftOffset = update.rightOffset = 0;
    FormatPass info(&update);
    info.setFormatWidth(formatWidth);
    info.handed.extent.breaksLines = has(BoxMark::BreaksLines);
    info.inGrid = alignsToContent;
    Selection* const selection = update.selection;
    if (selection)
        selection->segments.set(offset + selected.start, offset + selected.end());
    set(BoxMark::NeedsFormat);
    format(slot, inheritedStyle, offset, &info);
    if (selection && selection->segmentCount() > 0)
        selected = {selection->left() - offset, selection->right() - selection->left()};
    if (info.changedStart < info.changedEnd)
        update.addChange(info.changedStart - offset, info.changedEnd - offset);
    if (linesBefore.empty()) {
        update.valid = NothingReported;
        return;
    }

    const auto [top, bottom] = changedHeight(linesBefore, breaks, update.replacedStart,
                                             characterCount - update.replacedStart - update.replacedLength);
    update.rect = {0, top, std::max(width, widthBefore), bottom};
    update.dx = width - widthBefore;
    update.dy = heightOf(*this) - heightBefore;
    update.valid = update.dx != 0 && update.dy != 0 ? LineSizeChanged
                   : update.dx != 0                 ? LineWidthChanged
                   : update.dy != 0                 ? LineHeightChanged
                                                    : LineSizeKept;
}

BoxSlot LineWrapBox::splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement,
                                 int& shift, SplitOptions const& info)
{
    const bool isAtEnd = right == 0 || left == characterCount || (left == 0 && right == characterCount);
    if (isAtEnd)
        return SplitFinisher(std::move(self), left, right, line, std::move(replacement), info);
    BoxSlot content = TakeOnlyChild(std::move(self));
    Box& split = *content;
    return split.splitAround(std::move(content), left, right, line, std::move(replacement), shift, info);
}
