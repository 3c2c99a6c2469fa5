#include "Boxes/FormatPass.h"

#include "Boxes/CellServices.h"
#include "Boxes/CoordinateFrames.h"
#include "Editing/EditReport.h"
#include "Editing/Selection.h"

#include <algorithm>

namespace {

constexpr FixCoord LeastExtent = FixCoordsPerPoint;

FixCoord laidOutExtent(FixCoord extent, bool isExact)
{
    return isExact ? extent : std::clamp(extent, LeastExtent, UnboundedWidth);
}

void formatAsBefore(BoxSlot& slot, CellStyle* style, BoxContext context, FormatPass& info)
{
    info.targetContext = context;
    info.setFormatWidth(slot->formatWidth);
    info.handed.extent.breaksLines = slot->has(BoxMark::BreaksLines);
    slot->format(slot, style, 0, &info);
}

}

FormatPass::FormatPass() : FormatPass(Place::current())
{}

FormatPass::FormatPass(Place const& place) : place(place)
{
    handed.backgroundColor = GetCellServices().background(place);
}

FormatPass::FormatPass(EditReport const* update) : FormatPass(update ? update->place : Place::current())
{
    if (!update)
        return;
    selection = update->selection;
    forceAll = update->forceAll;
    honoursMarks = update->honoursMarks;
    layoutHint = update->layoutHint;
    isUpdate = true;
}

FormatPass::FormatPass(FormatPass const& other, Outline)
    : place(other.place), forceAll(other.forceAll), honoursMarks(other.honoursMarks),
      isInOuterCell(other.isInOuterCell), targetContext(other.targetContext)
{
    handed.extent = other.handed.extent;
    handed.backgroundColor = other.handed.backgroundColor;
}

FormatPass::~FormatPass() = default;

void FormatPass::setFormatWidth(FixCoord width, bool isExact)
{
    handed.extent.width = laidOutExtent(width, isExact);
}

CoordinateFrames& FormatPass::coordinateFrames()
{
    if (!frames)
        frames = std::make_unique<CoordinateFrames>();
    return *frames;
}

void FormatBox(BoxSlot& slot, CellStyle* style, BoxContext context)
{
    if (!slot || !style)
        return;
    FormatPass info;
    formatAsBefore(slot, style, context, info);
}

void FormatBoxInEnvironment(BoxSlot& slot, Place const& place, BoxContext context, CellStyle* style,
                            Selection* selection)
{
    if (!slot || !style)
        return;
    const PlaceScope scope(place);
    FormatPass info;
    info.selection = selection;
    formatAsBefore(slot, style, context, info);
}

void FormatBoxInContext(BoxSlot& slot, CellStyle* style, BoxContext context, EditReport* update)
{
    if (!slot || !style)
        return;
    const int charactersBefore = slot->characterCount;
    FormatPass info(update);
    formatAsBefore(slot, style, context, info);
    if (!update)
        return;
    // Marks below zero count from the end.
    const int removed = charactersBefore - slot->characterCount;
    for (int* const mark : {&update->leftOffset, &update->rightOffset})
        if (*mark < 0)
            *mark += removed;
}

void FormatBoxIncrementally(BoxSlot& slot, CharacterRange& selected, EditReport* update)
{
    if (!update || !slot->resolvedStyle) {
        slot->invalidateFormat();
        return;
    }
    if (update->valid == LineSizeKept)
        return;
    const FixCoord width = slot->width, ascent = slot->ascent, descent = slot->descent;
    {
        FormatPass info(update);
        slot->set(BoxMark::NeedsFormat);
        if (Selection* const selection = update->selection)
            selection->segments.set(selected.start, selected.end());
        formatAsBefore(slot, slot->inheritedStyle, BoxContext::Any, info);
    }
    if (Selection const* const selection = update->selection) {
        const bool isGone = selection->segmentCount() == 0;
        selected = isGone ? CharacterRange{-1, 0}
                          : CharacterRange{selection->left(), selection->right() - selection->left()};
    }

    const bool hasSameHeight = slot->ascent == ascent && slot->descent == descent;
    update->dx = hasSameHeight ? slot->width - width : 0;
    update->valid = !hasSameHeight ? NothingReported : update->dx == 0 ? LineSizeKept : LineWidthChanged;
    if (hasSameHeight)
        update->rect = slot->boundingRect();
}

void ReplaceFormattedBox(BoxSlot& slot, BoxSlot replacement, FormatPass& info)
{
    replacement->parent = slot->parent;
    slot.swap(replacement);
    info.replacedBoxes.push_back(std::move(replacement));
}
