#include "Editing/UpdateInfo.h"

#include "Boxes/DrawingWorld.h"
#include "Editing/Selection.h"

#include <algorithm>

SplitInfo::SplitInfo(UpdateInfo const* update) : SplitInfo(update ? update->splitInfo.keepBare : 0)
{}

UpdateInfo::UpdateInfo(Place const& place, Selection* selection)
    : place(place), oldSelection(selection ? std::make_unique<Selection>(*selection) : nullptr),
      selection(selection)
{}

UpdateInfo::~UpdateInfo() = default;

void UpdateInfo::setRange(int start, int end)
{
    valid = eRectContentsUnchanged;
    replacedStart = start;
    replacedLength = end - start;
    leftOffset = rightOffset = 0;
}

void UpdateInfo::setChange(int start, int end)
{
    replacedStart = start;
    replacedLength = end - start;
}

void UpdateInfo::addChange(int start, int end)
{
    setChange(std::min(start, replacedStart), std::max(end, replacedStart + replacedLength));
}
