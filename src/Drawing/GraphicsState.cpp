#include "Drawing/GraphicsState.h"

#include "Foundation/ClipPolygon.h"

#include <cmath>

// Levels go one by one: a deep stack must not make a deep recursion.
GraphicsState::~GraphicsState()
{
    while (next)
        next = std::move(next->next);
}

void GraphicsState::copyFrom(GraphicsState const& below)
{
    which = 0;
    lineWidth = below.lineWidth;
    if (!dashing.isEmpty() || !below.dashing.isEmpty()) {
        dashing.removeAll();
        dashing.addAll(below.dashing);
    }
    lineCap = below.lineCap;
    lineJoin = below.lineJoin;
    antialiasing = below.antialiasing;
    font = below.font;
    opacity = below.opacity;
    miterLimit = below.miterLimit;
    color = below.color;
    clipBounds = below.clipBounds;
    if (!isClipRect() || !below.isClipRect()) {
        clip.removeAll();
        clip.addAll(below.clip);
    }
    cumulative = below.cumulative;
    inverse = below.inverse;
    inverseIsStale = below.inverseIsStale;
}

double GraphicsState::lengthScale() const
{
    constexpr double least = 1.0 / (1 << 23);
    return std::max(cumulative.lengthScale(), least);
}

Transform2D const& GraphicsState::inverseTransform() const
{
    if (inverseIsStale) {
        cumulative.invert(inverse);
        inverseIsStale = false;
    }
    return inverse;
}

void GraphicsState::getClip(ClipPolygon& out) const
{
    if (isClipRect())
        out.setRect(clipBounds, Transform2D());
    else
        out.setPoints(clip, Transform2D());
}

void GraphicsState::setClipRect(Rect const& deviceRect)
{
    clipBounds = deviceRect;
    clip.removeAll();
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
        clip.addAll(common.getPoints());
}
