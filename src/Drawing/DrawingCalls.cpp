#include "Drawing/DrawingCalls.h"

#include "Drawing/Triangulation.h"
#include "Foundation/Assertions.h"

void ResetPen(Graphics& graphics)
{
    graphics.setLineWidth(FixCoordsPerPoint);
    graphics.setDashing({});
    graphics.setLineCap(LineCap::Square);
    graphics.setLineJoin(LineJoin::Miter);
    graphics.setMiterLimit(10);
    graphics.setForeground({});
    graphics.setOpacity(1);
}

void FillVertexColoredPolygon(Graphics& graphics, std::span<Point const> points,
                              std::span<RGBColor const> colors, std::span<float const> opacities)
{
    if (!CheckThat(colors.size() == points.size() && opacities.size() == points.size()))
        return;
    if (points.size() == 3) {
        graphics.shadeTriangle(points.first<3>(), colors.first<3>(), opacities.first<3>());
        return;
    }
    TriangulateShadedPolygon(points, colors, opacities, [&](std::span<ShadedVertex const, 3> triangle) {
        const Point corners[] = {triangle[0].point, triangle[1].point, triangle[2].point};
        const RGBColor shades[] = {triangle[0].color, triangle[1].color, triangle[2].color};
        const float alphas[] = {triangle[0].opacity, triangle[1].opacity, triangle[2].opacity};
        graphics.shadeTriangle(corners, shades, alphas);
    });
}

void PaintOval(Graphics& graphics, Rect const& oval, double start, double end, Transform2D const* transform)
{
    if (!transform || transform->isIdentity())
        return graphics.paintOval(oval, start, end);
    graphics.gsave();
    graphics.concatTransform(*transform);
    const bool isThere = graphics.newOvalPath(oval, start, end, Graphics::OvalPart::Wedge);
    graphics.grestore();
    if (isThere)
        graphics.drawPath(PathPaint::Fill);
}

void PaintBackgroundRect(Graphics& graphics, Rect const& rect, TypedColor const& color, WindowFrame frame,
                         Transform2D const* transform)
{
    if (!transform) {
        graphics.fillBackgroundRect(rect, color, frame);
        return;
    }
    graphics.gsave();
    graphics.concatTransform(*transform);
    graphics.fillBackgroundRect(rect, color, frame);
    graphics.grestore();
}
