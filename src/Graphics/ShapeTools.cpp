#include "Graphics/ShapeTools.h"

#include "Boxes/CoordinateFrames.h"
#include "Drawing/Graphics.h"
#include "Drawing/Triangulation.h"
#include "Options/CellStyle.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace {

using enum StyleOption;

struct PartOptions
{
    StyleOption color, opacity, thickness, dashing;
};

constexpr PartOptions OptionsOf(ShapePart part)
{
    switch (part) {
    case ShapePart::Face:
        return {FrontFaceColor, FrontFaceOpacity, Thickness, Dashing};
    case ShapePart::Edge:
        return {EdgeColor, EdgeOpacity, EdgeThickness, EdgeDashing};
    case ShapePart::Line:
        break;
    }
    return {GraphicsColor, Opacity, Thickness, Dashing};
}

std::vector<Point> rounded(std::span<FloatPoint const> points)
{
    std::vector<Point> result;
    result.reserve(points.size());
    for (FloatPoint const& point : points)
        result.push_back({PointsToFixCoord(point.x), PointsToFixCoord(point.y)});
    return result;
}

// A line that leads nowhere.
bool isDot(std::span<FloatPoint const> line)
{
    return line.size() == 1 || (line.size() == 2 && line[0].x == line[1].x && line[0].y == line[1].y);
}
double dotSize(CoordinateFrames const& frames, CellStyle const* style)
{
    const double width = StyleLengthIn(frames, style, Thickness);
    return width > 1 ? width + 1 : 2;
}

struct Turn
{
    double start = 0, angle = 0;
    int steps = 0;

    bool operator==(Turn const&) const = default;
};

// Cosine and sine at each step. Of many disks of one size they are the same.
std::vector<FloatPoint> const& directionsOf(Turn const& turn)
{
    static thread_local Turn known;
    static thread_local std::vector<FloatPoint> directions;
    if (known != turn) {
        directions.clear();
        for (int i = 0; i <= turn.steps; ++i) {
            const double angle = turn.start + turn.angle * i / turn.steps;
            directions.push_back({std::cos(angle), std::sin(angle)});
        }
        known = turn;
    }
    return directions;
}

FloatPoint pointInDirection(ShapeEllipse const& ellipse, FloatPoint const& direction)
{
    return {ellipse.center.x + direction.x * ellipse.first.x + direction.y * ellipse.second.x,
            ellipse.center.y + direction.x * ellipse.first.y + direction.y * ellipse.second.y};
}

// Near enough that no corner shows.
std::vector<FloatPoint> outline(ShapeEllipse const& ellipse, bool isSector)
{
    const double radius = std::max(std::hypot(ellipse.first.x, ellipse.first.y),
                                   std::hypot(ellipse.second.x, ellipse.second.y));
    const double turn = std::min(ellipse.end - ellipse.start, 2 * std::numbers::pi);
    const int steps = int(std::clamp(turn * std::sqrt(radius) * 2, 8.0, 2000.0));
    std::vector<FloatPoint> points;
    points.reserve(std::size_t(steps) + 2);
    for (FloatPoint const& direction : directionsOf({ellipse.start, turn, steps}))
        points.push_back(pointInDirection(ellipse, direction));
    if (isSector && !ellipse.isWhole())
        points.push_back(ellipse.center);
    return points;
}

}

double StyleLengthIn(CoordinateFrames const& frames, CellStyle const* style, StyleOption option)
{
    LengthValue const& length = GetStyleLengthCoefficients(style, option);
    const auto along = [&frames](CoordinateKind kind, double part) {
        FloatPoint way;
        frames.frame().kind(kind).mapVector({part, 0}, way);
        return std::hypot(way.x, way.y);
    };
    return along(CoordinateKind::Offset, length.points) + along(CoordinateKind::Scaled, length.scaled) +
           along(CoordinateKind::Plain, length.user);
}

bool HasFace(CellStyle const* style)
{
    return GetCellStyleBool(style, DrawFrontFaces);
}

bool HasEdge(CellStyle const* style)
{
    return GetCellStyleBool(style, DrawEdges);
}

void ShowArea(std::span<FloatPoint const> corners, CellStyle const* style, ShapeVisitor& visitor)
{
    if (HasFace(style))
        visitor.area(corners);
    if (HasEdge(style))
        visitor.line(corners, true, ShapePart::Edge);
}

FloatPoint PointOfEllipse(ShapeEllipse const& ellipse, double angle)
{
    return pointInDirection(ellipse, {std::cos(angle), std::sin(angle)});
}

void ShowEllipseAsPoints(ShapeEllipse const& ellipse, ShapePart part, ShapeVisitor& visitor)
{
    const bool isFace = part == ShapePart::Face;
    const std::vector<FloatPoint> points = outline(ellipse, isFace);
    if (isFace)
        visitor.area(points);
    else
        visitor.line(points, ellipse.isWhole(), part);
}

// Drawing.

// Half a pixel.
double ShapePainter::finest() const
{
    return graphics.hasPixels() ? 0.5 / graphics.getPixelDensity() : 0;
}

void ShapePainter::drawSurface()
{
    if (surface.empty())
        return;
    const std::vector<ShadedCorner> corners = std::exchange(surface, {});
    takeLook(ShapePart::Face);
    graphics.shadeTriangles(corners);
}

void ShapePainter::takeLook(ShapePart part)
{
    drawSurface();
    const PartOptions options = OptionsOf(part);
    graphics.setColor(GetCellStyleColor(style, options.color));
    graphics.setOpacity(GetCellStyleDouble(style, options.opacity));
    const auto smoothing = GetCellStyleKeyword<Decision>(style, Antialiasing);
    graphics.setAntialiasing(smoothing == Decision::True ||
                             (smoothing != Decision::False && (part != ShapePart::Face || !areasAdjoin)));
    if (part == ShapePart::Face)
        return;
    graphics.setLineWidth(PointsToFixCoord(StyleLengthIn(frames, style, options.thickness)));
    frames.applyDashing(style, options.dashing);
}

void ShapePainter::line(std::span<FloatPoint const> points, bool isClosed, ShapePart part, PointColors const&)
{
    takeLook(part);
    const std::vector<Point> corners = rounded(points);
    if (part == ShapePart::Line && isDot(points)) {
        graphics.drawPoints({corners.data(), 1}, PointsToFixCoord(dotSize(frames, style)));
        return;
    }
    if (isClosed)
        graphics.framePolygon(corners);
    else
        graphics.polyLine(corners);
}

void ShapePainter::area(std::span<FloatPoint const> points, PointColors const& colors)
{
    const std::vector<Point> corners = rounded(points);
    if (colors.colors.empty() || corners.size() < 3) {
        takeLook(ShapePart::Face);
        graphics.fillPolygon(corners, nullptr);
        return;
    }
    std::vector<ShadedCorner> shaded;
    for (std::size_t i = 0; i < corners.size(); ++i)
        shaded.push_back({corners[i], colors.colors[i], colors.opacities[i]});
    AddShadedPolygon(shaded, surface);
}

void ShapePainter::areaOfLine(std::span<FloatPoint const> corners)
{
    takeLook(ShapePart::Line);
    graphics.fillPolygon(rounded(corners), nullptr);
}

void ShapePainter::dots(std::span<FloatPoint const> centers, PointColors const&)
{
    takeLook(ShapePart::Line);
    // Smaller ones could hardly be seen.
    const FixCoord size = PointsToFixCoord(StyleLengthIn(frames, style, PointSize));
    graphics.drawPoints(rounded(centers), std::max(size, FixCoordsPerPoint));
}

void ShapePainter::ellipse(ShapeEllipse const& ellipse, ShapePart part)
{
    ShowEllipseAsPoints(ellipse, part, *this);
}

// Measuring.

void ShapeExtent::add(std::span<FloatPoint const> points, double around)
{
    const Transform2D toGraphic = frames.frame().device.inverse();
    for (FloatPoint point : points) {
        toGraphic.mapPoint(point, point);
        found.left = std::min(found.left, point.x - around);
        found.right = std::max(found.right, point.x + around);
        found.top = std::min(found.top, point.y - around);
        found.bottom = std::max(found.bottom, point.y + around);
    }
}

Rect ShapeExtent::rect() const
{
    return found.left > found.right ? EmptyRect : FloatRectToRect(found);
}

void ShapeExtent::line(std::span<FloatPoint const> points, bool, ShapePart part, PointColors const&)
{
    const bool isPoint = part == ShapePart::Line && isDot(points);
    add(points,
        (isPoint ? dotSize(frames, style) : StyleLengthIn(frames, style, OptionsOf(part).thickness)) / 2);
}

void ShapeExtent::area(std::span<FloatPoint const> points, PointColors const&)
{
    add(points, 0);
}

void ShapeExtent::dots(std::span<FloatPoint const> centers, PointColors const&)
{
    add(centers, StyleLengthIn(frames, style, PointSize) / 2);
}

void ShapeExtent::ellipse(ShapeEllipse const& ellipse, ShapePart part)
{
    const std::vector<FloatPoint> points = outline(ellipse, part == ShapePart::Face);
    add(points, part == ShapePart::Face ? 0 : StyleLengthIn(frames, style, OptionsOf(part).thickness) / 2);
}
