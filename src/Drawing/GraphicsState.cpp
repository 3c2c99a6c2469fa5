#include "Drawing/GraphicsState.h"

#include "Foundation/ClipPolygon.h"

#include <cmath>

double GraphicsState::lengthScale() const
{
    constexpr double least = 1.0 / (1 << 23);
    return std::max(transform.lengthScale(), least);
}

void GraphicsState::getClip(ClipPolygon& out) const
{
    if (isClipRect())
        out.setRect(clipBounds, Transform2D());
    else
        out.setPoints(clipCorners, Transform2D());
}

void GraphicsState::setClipRect(Rect const& deviceRect)
{
    clipBounds = deviceRect;
    clipCorners.clear();
}

void GraphicsState::narrowClip(ClipPolygon const& deviceShape)
{
    ClipPolygon present, common;
    getClip(present);
    if (!ClipPolygon::intersect(deviceShape, present, common)) {
        setClipRect(EmptyRect);
        return;
    }
    setClipRect(common.getBounds());
    if (!common.isRect())
        clipCorners.assign(common.getPoints().begin(), common.getPoints().end());
}
