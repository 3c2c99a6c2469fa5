#include "Drawing/GFX.h"

#include "Drawing/Tessellator.h"
#include "Foundation/Assertions.h"

namespace {

// The points moved by the current one.
NArray<NPoint> absolutePoints(NGraphics& graphics, std::span<NPoint const> offsets)
{
    const NPoint origin = graphics.currentPoint();
    NArray<NPoint> points(int(offsets.size()));
    for (NPoint const& offset : offsets)
        points.add({origin.x + offset.x, origin.y + offset.y});
    return points;
}

// The path is built under the transform and drawn without it, so that the pen keeps its shape.
void drawOvalUnder(NGraphics& graphics, Transform2D const& transform, NRect const& oval, double start,
                   double end, bool stroke)
{
    graphics.gsave();
    graphics.concatTransform(transform);
    const bool isThere = graphics.newOvalPath(oval, start, end,
                                              stroke ? NGraphics::OvalPart::Arc : NGraphics::OvalPart::Wedge);
    graphics.grestore();
    if (isThere)
        graphics.drawPath(stroke, !stroke);
}

}

void GFXPenNormal(NGraphics& graphics)
{
    graphics.setLineWidth(FixCoordsPerPoint);
    graphics.setDashing({});
    graphics.setLineCap(LineCap::Square);
    graphics.setLineJoin(LineJoin::Miter);
    graphics.setMiterLimit(10);
    graphics.setForeground({});
    graphics.setOpacity(1);
}

void GFXMoveTo(NGraphics& graphics, FixCoord x, FixCoord y, bool relative)
{
    const NPoint origin = relative ? graphics.currentPoint() : NPoint{};
    graphics.moveTo(origin.x + x, origin.y + y);
}

void GFXLineTo(NGraphics& graphics, FixCoord x, FixCoord y, bool relative)
{
    const NPoint origin = relative ? graphics.currentPoint() : NPoint{};
    graphics.lineTo(origin.x + x, origin.y + y);
}

void GFXPolyLine(NGraphics& graphics, std::span<NPoint const> points, bool relative)
{
    if (relative)
        graphics.polyLine(absolutePoints(graphics, points));
    else
        graphics.polyLine(points);
}

void GFXFillPolygon(NGraphics& graphics, std::span<NPoint const> points, RGBColor const* color, bool relative)
{
    if (relative)
        graphics.fillPolygon(absolutePoints(graphics, points), color);
    else
        graphics.fillPolygon(points, color);
}

void GFXFillVertexColoredPolygon(NGraphics& graphics, std::span<NPoint const> points,
                                 std::span<RGBColor const> colors, std::span<float const> opacities)
{
    if (!FEAssert(colors.size() == points.size() && opacities.size() == points.size()))
        return;
    if (points.size() == 3) {
        graphics.fillTriangleMesh(points.first<3>(), colors.first<3>(), opacities.first<3>());
        return;
    }
    TessellatePolygon(points, colors, opacities, [&](std::span<ShadedVertex const, 3> triangle) {
        const NPoint corners[] = {triangle[0].point, triangle[1].point, triangle[2].point};
        const RGBColor shades[] = {triangle[0].color, triangle[1].color, triangle[2].color};
        const float alphas[] = {triangle[0].opacity, triangle[1].opacity, triangle[2].opacity};
        graphics.fillTriangleMesh(corners, shades, alphas);
    });
}

void GFXPaintOval(NGraphics& graphics, NRect const& oval, double start, double end,
                  Transform2D const* transform)
{
    if (transform && !transform->isIdentity())
        drawOvalUnder(graphics, *transform, oval, start, end, false);
    else
        graphics.paintOval(oval, start, end);
}

void GFXFillBackgroundRect(NGraphics& graphics, NRect const& rect, TypedColor const& color, int kind,
                           Transform2D const* transform)
{
    if (!transform) {
        graphics.fillBackgroundRect(rect, color, kind);
        return;
    }
    graphics.gsave();
    graphics.concatTransform(*transform);
    graphics.fillBackgroundRect(rect, color, kind);
    graphics.grestore();
}
