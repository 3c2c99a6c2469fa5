#include "Graphics2D/ArrowBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/DrawingWorld.h"
#include "Boxes/Reading/BoxReader.h"
#include "Graphics/Ranges/ImageRange.h"
#include "Graphics/ShapeVisitor.h"
#include "Options/CellStyle.h"
#include "Options/OptionValue.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <cmath>

namespace {

struct Arrowhead
{
    LengthValue length; // a negative one points back
    double position = 1;
};

// Its tip is at the origin, and it is one unit long. The line ends within it.
constexpr FloatPoint HeadOutline[] = {{-1, 0.26316},         {-0.98534, 0.23323},
                                      {-0.95326, 0.16142},   {-0.93622, 0.11824},
                                      {-0.92147, 0.074695},  {-0.91122, 0.034158},
                                      {-0.9077, 0},          {-0.91122, -0.030916},
                                      {-0.92147, -0.070916}, {-0.93622, -0.11592},
                                      {-0.95326, -0.16186},  {-0.98534, -0.24031},
                                      {-1, -0.27368},        {0, 0}};
constexpr double HeadInset = 0.9077, HalfHeadWidth = 0.27368;

LengthValue lengthOfHead(ExprObject const& size)
{
    constexpr double usual = 0.04; // of the plot's width
    constexpr struct
    {
        std::string_view name;
        double points;
    } named[] = {{"Tiny", 4}, {"Small", 7}, {"Medium", 12}, {"Large", 20}};
    for (auto const& [name, points] : named)
        if (size.isSymbol() && name == size.text())
            return {.points = points};
    return {.scaled = size.isNumber() ? size.realValue() : usual};
}

double drawnLength(LengthValue const& length, DrawingWorld const& world)
{
    const auto along = [&world](CoordinateKind kind, double part) {
        FloatPoint way;
        world.frame().kind(kind).mapVector({part, 0}, way);
        return std::copysign(std::hypot(way.x, way.y), part);
    };
    return length.points != 0 ? along(CoordinateKind::Offset, length.points)
                              : along(CoordinateKind::Scaled, length.scaled);
}

std::vector<Arrowhead> headsOf(ExprObject const& option)
{
    if (!option.isList())
        return {{lengthOfHead(option), 1}};
    std::vector<Arrowhead> heads;
    const int count = option.length();
    for (int i = 1; i <= count; ++i) {
        ExprObject const& head = *option.part(i);
        ExprObject const* const place = head.isList() && head.length() > 1 ? head.part(2) : nullptr;
        const double own = count == 1 ? 1 : double(i - 1) / (count - 1);
        const bool isPlaced =
            place && place->isNumber() && place->realValue() >= 0 && place->realValue() <= 1;
        heads.push_back({lengthOfHead(head.isList() && head.length() > 0 ? *head.part(1) : head),
                         isPlaced ? place->realValue() : own});
    }
    return heads;
}

// A line that knows how far each of its points is from the start.
class Shaft
{
public:
    explicit Shaft(std::span<FloatPoint const> points) : points(points.begin(), points.end())
    {
        distances.push_back(0);
        for (std::size_t i = 1; i < points.size(); ++i)
            distances.push_back(distances.back() +
                                std::hypot(points[i].x - points[i - 1].x, points[i].y - points[i - 1].y));
    }
    double length() const { return distances.back(); }
    FloatPoint at(double distance) const
    {
        const auto next = std::ranges::upper_bound(distances, distance);
        if (next == distances.begin() || next == distances.end())
            return next == distances.end() ? points.back() : points.front();
        const auto i = std::size_t(next - distances.begin());
        const double part = (distance - distances[i - 1]) / (distances[i] - distances[i - 1]);
        return {points[i - 1].x + part * (points[i].x - points[i - 1].x),
                points[i - 1].y + part * (points[i].y - points[i - 1].y)};
    }
    std::vector<FloatPoint> between(double start, double end) const
    {
        std::vector<FloatPoint> part = {at(start)};
        for (std::size_t i = 0; i < points.size(); ++i)
            if (distances[i] > start && distances[i] < end)
                part.push_back(points[i]);
        part.push_back(at(end));
        return part;
    }

private:
    std::vector<FloatPoint> points;
    std::vector<double> distances;
};

// It points along the line that reaches from where it begins to its tip.
void showHead(Shaft const& shaft, double tipDistance, double length, ShapeVisitor& visitor)
{
    const FloatPoint tip = shaft.at(tipDistance);
    const double behind = tipDistance - length;
    FloatPoint base = shaft.at(std::clamp(behind, 0.0, shaft.length()));
    if (base.x == tip.x && base.y == tip.y)
        base = shaft.at(length > 0 ? 0 : shaft.length());
    const double reach = std::hypot(tip.x - base.x, tip.y - base.y);
    if (reach == 0)
        return;
    const double size = std::abs(length), x = (tip.x - base.x) / reach * size,
                 y = (tip.y - base.y) / reach * size;
    std::vector<FloatPoint> outline;
    for (FloatPoint const& corner : HeadOutline)
        outline.push_back({tip.x + corner.x * x + corner.y * y, tip.y + corner.x * y - corner.y * x});
    visitor.area(outline);
}

}

BoxSlot ArrowBox::read(BoxArguments& arguments)
{
    arguments.require(1);
    ExprRef line = arguments.readExpr();
    if (line->isCallOf("Line", 1))
        line = line->part(1);
    ExprRef setback = arguments.count() > 0 && !arguments.isAtRule() ? arguments.readExpr() : nullptr;
    arguments.requireOnlyRules();
    BoxSlot box = CreateBox(arguments.type().number, {}, arguments.readOptions());
    auto& arrow = static_cast<ArrowBox&>(*box);
    arrow.setback = std::move(setback);
    arrow.setCoordinates(std::move(line));
    return box;
}

std::vector<ExprRef> ArrowBox::writtenArguments() const
{
    std::vector<ExprRef> arguments = PointsBox::writtenArguments();
    if (setback)
        arguments.push_back(setback);
    return arguments;
}

void ArrowBox::shape(DrawingWorld const& world, ShapeVisitor& visitor) const
{
    FloatPoint unit;
    world.frame().kind(CoordinateKind::Plain).mapVector({1, 0}, unit);
    const double scale = std::hypot(unit.x, unit.y);
    const bool isPair = setback && setback->isVector(2);
    const double offStart = !setback ? 0 : scale * (isPair ? setback->partReal(1) : setback->realValue());
    const double offEnd = !setback ? 0 : scale * (isPair ? setback->partReal(2) : setback->realValue());
    struct DrawnHead
    {
        double length, position;
    };
    std::vector<DrawnHead> heads;
    for (Arrowhead const& head : headsOf(*GetCellStyleExpr(cstyle, CellStyleCommand::Arrowheads)))
        heads.push_back({drawnLength(head.length, world), head.position});
    forEachRun(world, [&](std::span<FloatPoint const> points) {
        const Shaft shaft(points);
        const double start = std::clamp(offStart, 0.0, shaft.length());
        const double end = std::clamp(shaft.length() - offEnd, start, shaft.length());
        double lineStart = start, lineEnd = end;
        for (DrawnHead const& head : heads) {
            if (head.position == 1 && head.length > 0)
                lineEnd = std::max(end - head.length * HeadInset, lineStart);
            if (head.position == 0 && head.length < 0)
                lineStart = std::min(start - head.length * HeadInset, lineEnd);
        }
        if (lineEnd > lineStart)
            visitor.line(shaft.between(lineStart, lineEnd), false, ShapePart::Line);
        for (DrawnHead const& head : heads)
            showHead(shaft, start + head.position * (end - start), head.length, visitor);
    });
}

// Half a head sticks out at the sides of its tip; one in the middle may be anywhere.
void ArrowBox::findImageRange(ImageRangeProbe& probe) const
{
    PointsBox::findImageRange(probe);
    for (Arrowhead const& head : headsOf(*GetCellStyleExpr(cstyle, CellStyleCommand::Arrowheads))) {
        const LengthValue half = {.points = std::abs(head.length.points) * HalfHeadWidth,
                                  .scaled = std::abs(head.length.scaled) * HalfHeadWidth};
        GraphCoordArray const& points = coordinates();
        for (int list = 0; list < points.listCount(); ++list) {
            int index = 0;
            const int last = points.pointCount(list) - 1;
            points.forEachPointOf(list, [&](GraphCoordinate const& point) {
                const bool isStart = index == 0, isEnd = index == last;
                ++index;
                if ((isStart || head.position != 0) && (isEnd || head.position != 1))
                    probe.addPoint(point, half);
            });
        }
    }
}

CellStyleCommand ArrowBox::lengthAround() const
{
    return CellStyleCommand::Thickness;
}
