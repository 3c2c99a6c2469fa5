#include "Editing/EditReport.h"

#include "Boxes/CoordinateFrames.h"
#include "Editing/Selection.h"

#include <algorithm>

SplitOptions::SplitOptions(EditReport const* update) : SplitOptions(update ? update->splitInfo.keepBare : 0)
{}

EditReport::EditReport(Place const& place, Selection* selection)
    : place(place), oldSelection(selection ? std::make_unique<Selection>(*selection) : nullptr),
      selection(selection)
{}

EditReport::~EditReport() = default;

void EditReport::setRange(int start, int end)
{
    valid = ContentUnchanged;
    replacedStart = start;
    replacedLength = end - start;
    leftOffset = rightOffset = 0;
}

void EditReport::setChange(int start, int end)
{
    replacedStart = start;
    replacedLength = end - start;
}

void EditReport::addChange(int start, int end)
{
    setChange(std::min(start, replacedStart), std::max(end, replacedStart + replacedLength));
}
