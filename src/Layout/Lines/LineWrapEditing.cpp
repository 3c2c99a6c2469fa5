// Edits in broken content, and what of it must be drawn again.
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CellServices.h"
#include "Boxes/FormatInfo.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Editing/BoxSplit.h"
#include "Editing/UpdateInfo.h"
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

bool isSameLine(LineBreak const& a, LineBreak const& b)
{
    return a.nChars == b.nChars && a.left == b.left && a.right == b.right && a.top == b.top &&
           a.bottom == b.bottom;
}

// How many lines at the start, or at the end when both come reversed, are the same before and after. They
// hold no more than the characters that have not changed.
template <class Lines>
int countSameLines(Lines const& before, Lines const& after, int characters)
{
    int count = 0;
    auto old = before.begin();
    for (LineBreak const& line : after) {
        characters -= line.nChars;
        if (old == before.end() || characters < 0 || !isSameLine(*old++, line))
            break;
        ++count;
    }
    return count;
}

// From the top of the first line that has changed to the bottom of the last one.
std::pair<FixCoord, FixCoord> changedHeight(std::span<LineBreak const> before,
                                            std::span<LineBreak const> after, int unchangedBefore,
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
                          UpdateInfo* update)
{
    const int length = nChars;
    child()->parent = this;
    BoxSlot& content = slots[0];
    if (!content->replace(content, left, right, replacement, selected, update)) {
        if (!BoxCheckEditableRange(nullptr, *content, left, right, selected, update))
            return true;
        BoxSplit(content, left, right, std::move(replacement), selected, update, content->cstyle);
    }
    UnwrapLines(content);
    content->parent = this;
    recomputeFlags();
    knownBefore = std::min(knownBefore, left);
    knownBehind = std::min(knownBehind, length - right);
    if (!update) {
        invalidateFormat();
        return true;
    }
    if (update->valid == eRectContentsUnchanged)
        return true;
    if (update->valid == eRectMoved && !breaks.empty() && nChars == length) {
        moveToLine(update->rect);
        return true;
    }
    formatForUpdate(slot, left, selected, *update);
    return true;
}

// The child speaks of the long line.
void LineWrapBox::moveToLine(NRect& rect) const
{
    const NPoint origin = virtualPointToPhysicalPoint({rect.left, 0});
    OffsetNRect(rect, origin.x - rect.left, origin.y);
}

void LineWrapBox::formatForUpdate(BoxSlot& slot, int left, CharacterRange& selected, UpdateInfo& update)
{
    const std::vector<LineBreak> linesBefore = breaks;
    const FixCoord widthBefore = width, heightBefore = heightOf(*this);
    const int offset = update.segmentStart - left;

    selected.start += update.leftOffset;
    selected.length += update.rightOffset - update.leftOffset;
    update.leftOffset = update.rightOffset = 0;
    FormatInfo info(&update);
    info.setFormatWidth(formatWidth);
    info.handed.extent.breaksLines = has(BoxMark::BreaksLines);
    info.inGrid = alignsToContent;
    Selection* const selection = update.selection;
    if (selection)
        selection->segments.set(offset + selected.start, offset + selected.end());
    set(BoxMark::NeedsFormat);
    format(slot, inheritedStyle, offset, &info);
    if (selection && selection->nSegments() > 0)
        selected = {selection->left() - offset, selection->right() - selection->left()};
    if (info.changedStart < info.changedEnd)
        update.addChange(info.changedStart - offset, info.changedEnd - offset);
    if (linesBefore.empty()) {
        update.valid = eRectInvalid;
        return;
    }

    const auto [top, bottom] = changedHeight(linesBefore, breaks, update.replacedStart,
                                             nChars - update.replacedStart - update.replacedLength);
    update.rect = {0, top, std::max(width, widthBefore), bottom};
    update.dx = width - widthBefore;
    update.dy = heightOf(*this) - heightBefore;
    update.valid = update.dx != 0 && update.dy != 0 ? eRectSizeChanged
                   : update.dx != 0                 ? eRectWidthChanged
                   : update.dy != 0                 ? eRectHeightChanged
                                                    : eRectMoved;
}

BoxSlot LineWrapBox::boxSplitLeftAndRight(BoxSlot self, int left, int right, LineDEQueue& line,
                                          BoxSlot replacement, int& shift, SplitInfo const& info)
{
    const bool isAtEnd = right == 0 || left == nChars || (left == 0 && right == nChars);
    if (isAtEnd)
        return BoxSplitLeftAndRightFinalizer(std::move(self), left, right, line, std::move(replacement),
                                             info);
    BoxSlot content = TakeOnlyChild(std::move(self));
    Box& split = *content;
    return split.boxSplitLeftAndRight(std::move(content), left, right, line, std::move(replacement), shift,
                                      info);
}
