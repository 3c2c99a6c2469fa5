#include "Drawing/DrawingCalls.h"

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
