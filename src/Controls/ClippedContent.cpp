#include "Controls/ClippedContent.h"

#include "Boxes/DrawingWorld.h"
#include "Boxes/Traversal.h"
#include "Drawing/NGraphics.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

namespace {

bool isWithin(NRect const& inner, NRect const& outer)
{
    return inner.left >= outer.left && inner.top >= outer.top && inner.right <= outer.right &&
           inner.bottom <= outer.bottom;
}

}

bool DrawWithClippedContent(Box& box, NRect place, int x, int y, int position, DrawData& data)
{
    Box const* const content = box.child(0);
    const NPoint start = box.xyOffsetToChild(0);
    const bool isShown = box.cstyle && GetCellStyleBool(box.cstyle, CellStyleCommand::ShowContents);
    if (isShown) {
        box.drawUnderlay(x, y, position, data);
        box.drawSigns(x, y, data);
    }
    bool isStopped = false;
    if (content && !isWithin(content->boundingRect(start.x, start.y), place)) {
        OffsetNRect(place, x, y);
        NRect const* const outerClip = data.clip;
        NRect shown = EmptyRect;
        SectNRect(outerClip ? *outerClip : UnboundedNRect, data.world->RectToScreen(place), shown);
        data.clip = &shown;
        data.graphics.gsave();
        data.world->clipToRect(place);
        isStopped = box.traverseChildren(x, y, position, data);
        data.graphics.grestore();
        data.clip = outerClip;
    } else {
        isStopped = box.traverseChildren(x, y, position, data);
    }
    if (isShown)
        box.drawOverlay(x, y, position, data);
    return isStopped;
}
