#include "Boxes/FormatInfo.h"

#include "Boxes/CellServices.h"
#include "Boxes/DrawingWorld.h"
#include "Editing/Selection.h"
#include "Editing/UpdateInfo.h"

#include <algorithm>

namespace {

constexpr FixCoord LeastExtent = FixCoordsPerPoint;

FixCoord laidOutExtent(FixCoord extent, bool isExact)
{
    return isExact ? extent : std::clamp(extent, LeastExtent, UnboundedWidth);
}

void formatAsBefore(BoxSlot& slot, sCellStyle* style, BoxContext context, FormatInfo& info)
{
    info.targetContext = context;
    info.setFormatWidth(slot->formatWidth);
    info.handed.extent.breaksLines = slot->has(BoxMark::BreaksLines);
    slot->format(slot, style, 0, &info);
}

}

FormatInfo::FormatInfo() : FormatInfo(Place::current())
{}

FormatInfo::FormatInfo(Place const& place) : place(place)
{
    handed.backgroundColor = GetCellServices().background(place);
}

FormatInfo::FormatInfo(UpdateInfo const* update) : FormatInfo(update ? update->place : Place::current())
{
    if (!update)
        return;
    selection = update->selection;
    forceAll = update->forceAll;
    honoursMarks = update->honoursMarks;
    layoutHint = update->layoutHint;
    isUpdate = true;
}

FormatInfo::FormatInfo(FormatInfo const& other, Outline)
    : place(other.place), forceAll(other.forceAll), honoursMarks(other.honoursMarks),
      isInOuterCell(other.isInOuterCell), targetContext(other.targetContext)
{
    handed.extent = other.handed.extent;
    handed.backgroundColor = other.handed.backgroundColor;
}

FormatInfo::~FormatInfo() = default;

void FormatInfo::setFormatWidth(FixCoord width, bool isExact)
{
    handed.extent.width = laidOutExtent(width, isExact);
}

DrawingWorld& FormatInfo::drawingWorld()
{
    if (!world)
        world = std::make_unique<DrawingWorld>();
    return *world;
}

void FormatBox(BoxSlot& slot, sCellStyle* style, BoxContext context)
{
    if (!slot || !style)
        return;
    FormatInfo info;
    formatAsBefore(slot, style, context, info);
}

void FormatBoxInEnvironment(BoxSlot& slot, Place const& place, BoxContext context, sCellStyle* style,
                            Selection* selection)
{
    if (!slot || !style)
        return;
    const PlaceScope scope(place);
    FormatInfo info;
    info.selection = selection;
    formatAsBefore(slot, style, context, info);
}

void FormatBoxInContext(BoxSlot& slot, sCellStyle* style, BoxContext context, UpdateInfo* update)
{
    if (!slot || !style)
        return;
    const int charactersBefore = slot->nChars;
    FormatInfo info(update);
    formatAsBefore(slot, style, context, info);
    if (!update)
        return;
    // Marks below zero count from the end.
    const int removed = charactersBefore - slot->nChars;
    for (int* const mark : {&update->leftOffset, &update->rightOffset})
        if (*mark < 0)
            *mark += removed;
}

void BoxFormatIncrementally(BoxSlot& slot, CharacterRange& selected, UpdateInfo* update)
{
    if (!update || !slot->cstyle) {
        slot->invalidateFormat();
        return;
    }
    if (update->valid == eRectMoved)
        return;
    const FixCoord width = slot->width, ascent = slot->ascent, descent = slot->descent;
    {
        FormatInfo info(update);
        slot->set(BoxMark::NeedsFormat);
        if (Selection* const selection = update->selection)
            selection->segments.set(selected.start, selected.end());
        formatAsBefore(slot, slot->inheritedStyle, BoxContext::Any, info);
    }
    if (Selection const* const selection = update->selection) {
        const bool isGone = selection->nSegments() == 0;
        selected = isGone ? CharacterRange{-1, 0}
                          : CharacterRange{selection->left(), selection->right() - selection->left()};
    }

    const bool hasSameHeight = slot->ascent == ascent && slot->descent == descent;
    update->dx = hasSameHeight ? slot->width - width : 0;
    update->valid = !hasSameHeight ? eRectInvalid : update->dx == 0 ? eRectMoved : eRectWidthChanged;
    if (hasSameHeight)
        update->rect = slot->boundingRect();
}

void ReplaceFormattedBox(BoxSlot& slot, BoxSlot replacement, FormatInfo& info)
{
    replacement->parent = slot->parent;
    slot.swap(replacement);
    info.replacedBoxes.push_back(std::move(replacement));
}
