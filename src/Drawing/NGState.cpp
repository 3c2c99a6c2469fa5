#include "Drawing/NGState.h"

#include "Foundation/NPolygon.h"

#include <cmath>

// Levels go one by one: a deep stack must not make a deep recursion.
NGState::~NGState()
{
    while (next)
        next = std::move(next->next);
}

void NGState::copyFrom(NGState const& below)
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

double NGState::lengthScale() const
{
    constexpr double least = 1.0 / (1 << 23);
    return std::max(cumulative.lengthScale(), least);
}

Transform2D const& NGState::inverseTransform() const
{
    if (inverseIsStale) {
        cumulative.invert(inverse);
        inverseIsStale = false;
    }
    return inverse;
}

void NGState::getClip(NPolygon& out) const
{
    if (isClipRect())
        out.setRect(clipBounds, Transform2D());
    else
        out.setPoints(clip, Transform2D());
}

void NGState::setClipRect(NRect const& deviceRect)
{
    clipBounds = deviceRect;
    clip.removeAll();
}

void NGState::narrowClip(NPolygon const& deviceShape)
{
    NPolygon present, common;
    getClip(present);
    if (!NPolygon::intersect(deviceShape, present, common)) {
        setClipRect(EmptyRect);
        return;
    }
    setClipRect(common.getBounds());
    if (!common.isRect())
        clip.addAll(common.getPoints());
}
