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

void ReportMissingGraphics()
{
    FEAssertionFailed("theGraphics != __null");
}

void GFXPenNormal(NGraphics* theGraphics)
{
    if (!HasGraphics(theGraphics))
        return;
    theGraphics->setLineWidth(FixCoordsPerPoint);
    theGraphics->setDashing({});
    theGraphics->setLineCap(LineCap::Square);
    theGraphics->setLineJoin(LineJoin::Miter);
    theGraphics->setMiterLimit(10);
    theGraphics->setForeground({});
    theGraphics->setOpacity(1);
}

void GFXMoveTo(NGraphics* theGraphics, FixCoord x, FixCoord y, bool relative)
{
    if (!HasGraphics(theGraphics))
        return;
    const NPoint origin = relative ? theGraphics->currentPoint() : NPoint{};
    theGraphics->moveTo(origin.x + x, origin.y + y);
}

void GFXLineTo(NGraphics* theGraphics, FixCoord x, FixCoord y, bool relative)
{
    if (!HasGraphics(theGraphics))
        return;
    const NPoint origin = relative ? theGraphics->currentPoint() : NPoint{};
    theGraphics->lineTo(origin.x + x, origin.y + y);
}

void GFXPolyLine(NGraphics* theGraphics, std::span<NPoint const> points, bool relative)
{
    if (!HasGraphics(theGraphics))
        return;
    if (relative)
        theGraphics->polyLine(absolutePoints(*theGraphics, points));
    else
        theGraphics->polyLine(points);
}

void GFXFillPolygon(NGraphics* theGraphics, std::span<NPoint const> points, RGBColor const* color,
                    bool relative)
{
    if (!HasGraphics(theGraphics))
        return;
    if (relative)
        theGraphics->fillPolygon(absolutePoints(*theGraphics, points), color);
    else
        theGraphics->fillPolygon(points, color);
}

void GFXFillVertexColoredPolygon(NGraphics* theGraphics, std::span<NPoint const> points,
                                 std::span<RGBColor const> colors, std::span<float const> opacities)
{
    if (!HasGraphics(theGraphics))
        return;
    if (!FEAssert(colors.size() == points.size() && opacities.size() == points.size()))
        return;
    if (points.size() == 3) {
        theGraphics->fillTriangleMesh(points.first<3>(), colors.first<3>(), opacities.first<3>());
        return;
    }
    TessellatePolygon(points, colors, opacities, [&](std::span<ShadedVertex const, 3> triangle) {
        const NPoint corners[] = {triangle[0].point, triangle[1].point, triangle[2].point};
        const RGBColor shades[] = {triangle[0].color, triangle[1].color, triangle[2].color};
        const float alphas[] = {triangle[0].opacity, triangle[1].opacity, triangle[2].opacity};
        theGraphics->fillTriangleMesh(corners, shades, alphas);
    });
}

void GFXFrameOval(NGraphics* theGraphics, NRect const& oval, double start, double end,
                  Transform2D const* transform)
{
    if (!HasGraphics(theGraphics))
        return;
    if (transform && !transform->isIdentity())
        drawOvalUnder(*theGraphics, *transform, oval, start, end, true);
    else
        theGraphics->frameOval(oval, start, end);
}

void GFXPaintOval(NGraphics* theGraphics, NRect const& oval, double start, double end,
                  Transform2D const* transform)
{
    if (!HasGraphics(theGraphics))
        return;
    if (transform && !transform->isIdentity())
        drawOvalUnder(*theGraphics, *transform, oval, start, end, false);
    else
        theGraphics->paintOval(oval, start, end);
}

void GFXFillBackgroundRect(NGraphics* theGraphics, NRect const& rect, TypedColor const& color, int kind,
                           Transform2D const* transform)
{
    if (!HasGraphics(theGraphics))
        return;
    if (!transform) {
        theGraphics->fillBackgroundRect(rect, color, kind);
        return;
    }
    theGraphics->gsave();
    theGraphics->concatTransform(*transform);
    theGraphics->fillBackgroundRect(rect, color, kind);
    theGraphics->grestore();
}

void GFXDrawText(NGraphics* theGraphics, std::string_view codes, std::u16string_view characters, bool stay)
{
    if (!HasGraphics(theGraphics))
        return;
    const NPoint end = theGraphics->drawText(codes, characters);
    if (!stay)
        theGraphics->moveTo(end);
}
