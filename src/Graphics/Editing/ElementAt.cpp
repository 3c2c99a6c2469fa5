#include "Graphics/Editing/ElementAt.h"

#include "Boxes/CoordinateFrames.h"
#include "Graphics/GraphicDecoration.h"
#include "Graphics/GraphicRoot.h"
#include "Graphics/ShapeTools.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <cmath>

namespace {

// A hand that points at a thin line is not exact.
constexpr double Nearby = 2;

class ShapeHit final : public ShapeVisitor
{
public:
    ShapeHit(CoordinateFrames const& frames, CellStyle const* style, FloatPoint const& point)
        : frames(frames), style(style), point(point)
    {}

    bool isHit() const { return hit; }

    void line(std::span<FloatPoint const> points, bool isClosed, ShapePart part, PointColors const&) override
    {
        hit = hit || isNear(points, isClosed, halfLine(part));
    }
    // Inside of an odd number of sides, or beside one: the tips of arrows are sharp.
    void area(std::span<FloatPoint const> points, PointColors const&) override
    {
        bool isInside = false;
        for (std::size_t i = 0, before = points.size() - 1; i < points.size(); before = i++) {
            FloatPoint const &from = points[before], &to = points[i];
            if ((from.y > point.y) != (to.y > point.y) &&
                point.x < from.x + (point.y - from.y) / (to.y - from.y) * (to.x - from.x))
                isInside = !isInside;
        }
        hit = hit || isInside || isNear(points, true, Nearby);
    }
    void dots(std::span<FloatPoint const> centers, PointColors const&) override
    {
        const double reach = StyleLengthIn(frames, style, StyleOption::PointSize) / 2 + Nearby;
        hit = hit || std::ranges::any_of(centers, [&](FloatPoint const& center) {
                  return std::hypot(center.x - point.x, center.y - point.y) <= reach;
              });
    }
    void ellipse(ShapeEllipse const& ellipse, ShapePart part) override
    {
        ShowEllipseAsPoints(ellipse, part, *this);
    }

private:
    bool isNear(std::span<FloatPoint const> points, bool isClosed, double reach) const
    {
        for (std::size_t i = isClosed || points.size() == 1 ? 0 : 1; i < points.size(); ++i)
            if (DistanceToSegment(point, points[i > 0 ? i - 1 : points.size() - 1], points[i]) <= reach)
                return true;
        return false;
    }
    double halfLine(ShapePart part) const
    {
        const StyleOption thickness =
            part == ShapePart::Line ? StyleOption::Thickness : StyleOption::EdgeThickness;
        return StyleLengthIn(frames, style, thickness) / 2 + Nearby;
    }

    CoordinateFrames const& frames;
    CellStyle const* const style;
    FloatPoint const point;
    bool hit = false;
};

class ElementFinder
{
public:
    ElementFinder(CoordinateFrames const& frames, FloatPoint const& point) : frames(frames), point(point)
    {
        FloatPoint inside;
        frames.frame().device.inverse().mapPoint(point, inside);
        local = {PointsToFixCoord(inside.x), PointsToFixCoord(inside.y)};
    }

    GraphicElement const* frontmostIn(Box const& box) const
    {
        GraphicElement const* const element = AsGraphicElement(&box);
        if (element && !element->containsPoint(local, PointsToFixCoord(Nearby)))
            return nullptr;
        if (auto const* const primitive = dynamic_cast<PrimitiveBox const*>(element)) {
            ShapeHit hit(frames, box.resolvedStyle, point);
            primitive->shape(frames, hit);
            return hit.isHit() ? element : nullptr;
        }
        if (box.is(BoxTypeNumber::InsetBox) || box.is(BoxTypeNumber::LocatorBox))
            return element;
        if (!box.is(BoxTypeNumber::GeometricTransformationBox))
            return frontmostOfChildren(box);
        CoordinateFrames inside = frames;
        box.pushTransform(inside, {});
        return ElementFinder(inside, point).frontmostOfChildren(box);
    }

private:
    GraphicElement const* frontmostOfChildren(Box const& box) const
    {
        for (int i = box.childCount(); i-- > 0;)
            if (Box const* const child = box.child(i))
                if (GraphicElement const* const found = frontmostIn(*child))
                    return found;
        return nullptr;
    }

    CoordinateFrames const& frames;
    FloatPoint const point;
    Point local;
};

}

GraphicElement const* ElementAt(GraphicRoot const& graphic, Point point)
{
    if (graphic.is(BoxFlag::Graphics3DRoot)) {
        Box const* const found = graphic.boxAtPoint(point);
        return found == &graphic ? nullptr : AsGraphicElement(found);
    }
    CoordinateFrames frames;
    graphic.pushTransform(frames, {});
    const ElementFinder finder(frames, {FixCoordToPoints(point.x), FixCoordToPoints(point.y)});
    using enum BoxTypeNumber;
    Box const* const layers[] = {graphic.decorationBox(EpilogBox), graphic.child(0),
                                 graphic.decorationBox(PlotLabelBox), graphic.decorationBox(PrologBox)};
    for (Box const* const layer : layers)
        if (GraphicElement const* const element = layer ? finder.frontmostIn(*layer) : nullptr)
            return element;
    return nullptr;
}

double DistanceToSegment(FloatPoint const& point, FloatPoint const& start, FloatPoint const& end)
{
    const double x = end.x - start.x, y = end.y - start.y, square = x * x + y * y;
    const double along = square > 0 ? ((point.x - start.x) * x + (point.y - start.y) * y) / square : 0;
    const double part = std::clamp(along, 0.0, 1.0);
    return std::hypot(start.x + part * x - point.x, start.y + part * y - point.y);
}
