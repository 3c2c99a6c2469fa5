#include "Drawing/DrawnArea.h"

#include "Foundation/NPolygon.h"

NRect BoundsOfPoints(std::span<NPoint const> points)
{
    NRect bounds = InvertedNRect;
    for (NPoint const& point : points)
        bounds.unionWithPoint(point);
    return bounds;
}

void DrawnArea::add(NGState const& state, std::span<NPoint const> points, bool stroked)
{
    if (!points.empty())
        add(state, BoundsOfPoints(points), stroked);
}

void DrawnArea::add(NGState const& state, NRect const& rect, bool stroked)
{
    NRect device = rect;
    if (!state.transform().isIdentity())
        Transform2D::mapRect(device, state.transform(), rect);
    addDeviceRect(state, device, stroked);
}

void DrawnArea::addText(NGState const& state, NRect const& ink, Transform2D const& placement)
{
    NRect device;
    Transform2D::mapRect(device, placement, ink);
    addDeviceRect(state, device);
}

// A line or a point has no area of its own, yet what it touches counts.
void DrawnArea::addDeviceRect(NGState const& state, NRect const& rect, bool stroked)
{
    NRect touched = rect;
    if (stroked) {
        const FixCoord half = PointsToFixCoord(state.getDeviceLineWidth() / 2);
        InsetNRect(touched, -half, -half);
    }
    NRect const& clip = state.getClipBounds();
    touched = {std::max(touched.left, clip.left), std::max(touched.top, clip.top),
               std::min(touched.right, clip.right), std::min(touched.bottom, clip.bottom)};
    if (state.isClippedAway() || touched.left > touched.right || touched.top > touched.bottom)
        return;
    if (!state.isClipRect() && !touched.isEmpty()) {
        NPolygon clipShape, shape, common;
        state.getClip(clipShape);
        shape.setRect(touched, Transform2D());
        if (!NPolygon::intersect(clipShape, shape, common))
            return;
        touched = BoundsOfPoints(common.getPoints());
    }
    if (area == EmptyRect)
        area = touched;
    else
        area.unionWith(touched);
}
