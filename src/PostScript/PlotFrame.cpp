#include "PostScript/PlotFrame.h"

#include <cmath>

namespace {

// What the points outermost at a scale span: of the data, and of the distances from it.
struct Extent
{
    double dataCenter, dataRange, offsetCenter, offsetRange;
};

Extent extentOf(std::span<PlotPoint const> points, double FloatPoint::*axis, double scale)
{
    const auto place = [&](PlotPoint const& point) { return point.data.*axis * scale + point.offset.*axis; };
    const auto [low, high] = std::ranges::minmax_element(points, {}, place);
    return {(low->data.*axis + high->data.*axis) / 2, high->data.*axis - low->data.*axis,
            (low->offset.*axis + high->offset.*axis) / 2, high->offset.*axis - low->offset.*axis};
}

// Whether they fit into the space; else the scale is made smaller.
bool fitAxis(double space, double& scale, Extent const& extent)
{
    constexpr double almostAll = 0.99999;
    const double room = space - extent.offsetRange;
    if (room <= 0 || extent.dataRange <= 0 || scale * extent.dataRange < room)
        return true;
    scale = room * almostAll / extent.dataRange;
    return false;
}

double scaleFor(double space, double range)
{
    return range == 0 ? space : space / range;
}

}

FloatRect PlotFrame::areaIn(Transform2D const& ctm) const
{
    const FloatPoint low = ctm.inverseMapPoint({area.left, area.bottom}),
                     high = ctm.inverseMapPoint({area.right, area.top});
    return {low.x, high.x, low.y, high.y};
}

void PlotFrame::fit(Transform2D& ctm, Transform2D const& newOriginal, std::span<PlotPoint const> points,
                    bool keepsAspectRatio)
{
    constexpr int mostRounds = 100;
    const FloatRect room = areaIn(ctm);
    const FloatPoint low = points[points.size() - 2].data, high = points.back().data;
    const FloatPoint range{high.x - low.x, high.y - low.y};
    aspectRatio = range.y / range.x;
    isFitted = true;

    double sx = scaleFor(room.right, range.x), sy = scaleFor(room.top, range.y);
    Extent across{}, up{};
    for (int round = 0; round < mostRounds; ++round) {
        if (keepsAspectRatio)
            sx = sy = std::min(sx, sy);
        across = extentOf(points, &FloatPoint::x, sx);
        up = extentOf(points, &FloatPoint::y, sy);
        const bool fitsAcross = fitAxis(room.right, sx, across);
        if (fitAxis(room.top, sy, up) && fitsAcross)
            break;
    }
    ctm.translate(room.right / 2 - across.offsetCenter - sx * across.dataCenter,
                  room.top / 2 - up.offsetCenter - sy * up.dataCenter);
    ctm.scale(sx, sy);
    data = ctm;
    original = newOriginal;
    parts.push_back({.place = area,
                     .origin = {(-data.tx / data.a - original.tx) / original.a,
                                ((pageHeight - data.ty) / data.d - original.ty) / original.d},
                     .scale = {1 / (data.a * original.a), -1 / (data.d * original.d)}});
}
