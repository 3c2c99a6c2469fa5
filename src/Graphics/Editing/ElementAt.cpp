#include "Graphics/Editing/ElementAt.h"

#include "Boxes/DrawingWorld.h"
#include "Graphics/GraphEditOptionBox.h"
#include "Graphics/GraphEditRootBox.h"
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
    ShapeHit(DrawingWorld const& world, sCellStyle const* style, FloatPoint const& point)
        : world(world), style(style), point(point)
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
        const double reach = StyleLengthIn(world, style, CellStyleCommand::PointSize) / 2 + Nearby;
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
        const CellStyleCommand thickness =
            part == ShapePart::Line ? CellStyleCommand::Thickness : CellStyleCommand::EdgeThickness;
        return StyleLengthIn(world, style, thickness) / 2 + Nearby;
    }

    DrawingWorld const& world;
    sCellStyle const* const style;
    FloatPoint const point;
    bool hit = false;
};

class ElementFinder
{
public:
    ElementFinder(DrawingWorld const& world, FloatPoint const& point) : world(world), point(point)
    {
        FloatPoint inside;
        world.frame().device.inverse().mapPoint(point, inside);
        local = {PointsToFixCoord(inside.x), PointsToFixCoord(inside.y)};
    }

    GraphEditBox const* frontmostIn(Box const& box) const
    {
        GraphEditBox const* const element = AsGraphEditBox(&box);
        if (element && !element->containsPoint(local, PointsToFixCoord(Nearby)))
            return nullptr;
        if (auto const* const primitive = dynamic_cast<PrimitiveBox const*>(element)) {
            ShapeHit hit(world, box.cstyle, point);
            primitive->shape(world, hit);
            return hit.isHit() ? element : nullptr;
        }
        if (box.is(BoxTypeNumber::InsetBox) || box.is(BoxTypeNumber::LocatorBox))
            return element;
        if (!box.is(BoxTypeNumber::GeometricTransformationBox))
            return frontmostOfChildren(box);
        DrawingWorld inside = world;
        box.pushTransform(inside, {});
        return ElementFinder(inside, point).frontmostOfChildren(box);
    }

private:
    GraphEditBox const* frontmostOfChildren(Box const& box) const
    {
        for (int i = box.childCount(); i-- > 0;)
            if (Box const* const child = box.child(i))
                if (GraphEditBox const* const found = frontmostIn(*child))
                    return found;
        return nullptr;
    }

    DrawingWorld const& world;
    FloatPoint const point;
    NPoint local;
};

}

GraphEditBox const* ElementAt(GraphEditRootBox const& graphic, NPoint point)
{
    if (graphic.is(BoxFlag::Graphics3DRoot)) {
        Box const* const found = graphic.boxAtPoint(point);
        return found == &graphic ? nullptr : AsGraphEditBox(found);
    }
    DrawingWorld world;
    graphic.pushTransform(world, {});
    const ElementFinder finder(world, {FixCoordToPoints(point.x), FixCoordToPoints(point.y)});
    using enum BoxTypeNumber;
    Box const* const layers[] = {graphic.optionBox(EpilogBox), graphic.child(0),
                                 graphic.optionBox(PlotLabelBox), graphic.optionBox(PrologBox)};
    for (Box const* const layer : layers)
        if (GraphEditBox const* const element = layer ? finder.frontmostIn(*layer) : nullptr)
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
