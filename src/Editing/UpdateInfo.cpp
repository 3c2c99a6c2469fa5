#include "Editing/UpdateInfo.h"

#include "Boxes/DrawingWorld.h"
#include "Editing/Selection.h"

SplitInfo::SplitInfo(UpdateInfo const* update) : SplitInfo(update ? update->splitInfo.keepBare : 0)
{}

UpdateInfo::UpdateInfo(NotebookEnvStruct const& environment, Selection* selection)
    : environment(environment), oldSelection(selection ? std::make_unique<Selection>(*selection) : nullptr),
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

DrawingWorld& UpdateInfo::drawingWorld()
{
    if (!world)
        world = std::make_unique<DrawingWorld>();
    return *world;
}
