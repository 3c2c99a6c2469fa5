#include "Controls/ClippedContent.h"

#include "Boxes/BoxWalks.h"
#include "Boxes/CoordinateFrames.h"
#include "Drawing/Graphics.h"
#include "Foundation/Temporarily.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

namespace {

bool isWithin(Rect const& inner, Rect const& outer)
{
    return inner.left >= outer.left && inner.top >= outer.top && inner.right <= outer.right &&
           inner.bottom <= outer.bottom;
}

}

bool DrawWithClippedContent(Box& box, Rect place, int x, int y, int position, DrawingWalk& data)
{
    Box const* const content = box.child(0);
    const Point start = box.pointOffsetToChild(0);
    const bool isShown = box.resolvedStyle && GetCellStyleBool(box.resolvedStyle, StyleOption::ShowContents);
    if (isShown) {
        box.drawUnderlay(x, y, position, data);
        box.drawSigns(x, y, data);
    }
    bool isStopped = false;
    if (content && !isWithin(content->boundingRect(start.x, start.y), place)) {
        OffsetRect(place, x, y);
        Rect shown = EmptyRect;
        IntersectRects(data.clip ? *data.clip : UnboundedRect, data.frames->rectToDrawing(place), shown);
        const Temporarily clipped(data.clip, &shown);
        data.graphics.gsave();
        data.frames->clipToRect(place);
        isStopped = box.traverseChildren(x, y, position, data);
        data.graphics.grestore();
    } else {
        isStopped = box.traverseChildren(x, y, position, data);
    }
    if (isShown)
        box.drawOverlay(x, y, position, data);
    return isStopped;
}
