#include "Foundation/ClipPolygon.h"

#include "Foundation/Transform2D.h"

namespace {

constexpr double tolerance = 0.05; // pixels

// A line in pixels.
struct PixelLine
{
    FloatPoint start, end;

    explicit PixelLine(StraightLine const& line)
        : start{FixCoordToPoints(line.start.x), FixCoordToPoints(line.start.y)},
          end{FixCoordToPoints(line.end.x), FixCoordToPoints(line.end.y)}
    {}

    bool isLevel() const { return start.y == end.y; }
    bool isUpright() const { return start.x == end.x; }
    double width() const { return end.x - start.x; }
    double height() const { return end.y - start.y; }
    double xAt(double y) const { return start.x + (y - start.y) * width() / height(); }
    double yAt(double x) const { return start.y + (x - start.x) * height() / width(); }
};

FixCoord truncatedFixCoord(double pixels)
{
    return FixCoord(std::clamp(pixels, -CoordinateLimit, CoordinateLimit) * FixCoordsPerPoint);
}

bool isNear(Point a, Point b)
{
    constexpr double farthest = tolerance * FixCoordsPerPoint;
    return std::abs(double(a.x) - b.x) <= farthest && std::abs(double(a.y) - b.y) <= farthest;
}

// One pass of clipping: what lies on the inner side of the line. There are always three points in the end,
// but the answer is false when they had to be made up.
bool clipToLine(std::span<Point const> points, StraightLine const& line, PointArray& output)
{
    output.removeAll();
    const auto isLast = [&output](Point point) { return !output.isEmpty() && *output.last() == point; };

    Point previous = points.empty() ? Point() : points.back();
    bool wasInside = ClipPolygon::isInsideEdge(line, previous);
    for (Point const current : points) {
        const bool isInside = ClipPolygon::isInsideEdge(line, current);
        Point crossing = isInside ? current : previous;
        if (isInside != wasInside) {
            const bool res = ClipPolygon::getLineIntersection(line, {previous, current}, crossing);
            CheckThat(res);
        }
        if (isInside && !wasInside) {
            if (!isNear(crossing, previous) || !(isLast(crossing) || isLast(previous)))
                output.add(crossing);
            if (!isNear(crossing, current) || !isLast(current))
                output.add(current);
        } else if (isInside) {
            if (!isLast(current))
                output.add(current);
        } else if (wasInside) {
            if (!isNear(crossing, previous) && !isLast(crossing))
                output.add(crossing);
        }
        previous = current;
        wasInside = isInside;
    }

    if (output.getSize() >= 3)
        return true;
    if (output.isEmpty())
        output.add({0, 0});
    output.append(output[0], 3 - output.getSize());
    return false;
}

// Each pass works on what the one before left.
bool clipToLines(std::span<Point const> points, std::span<StraightLine const> lines, PointArray& output)
{
    InlineArray<16, Point> rest;
    rest.addAll(points);
    for (StraightLine const& line : lines) {
        if (!clipToLine(rest, line, output))
            return false;
        rest = output;
    }
    return true;
}

}

bool ClipPolygon::getLineIntersection(StraightLine const& lineA, StraightLine const& lineB, Point& point)
{
    const PixelLine a(lineA), b(lineB);
    if (a.isLevel()) {
        if (b.isLevel())
            return false;
        point = {truncatedFixCoord(b.xAt(a.start.y)), lineA.start.y};
        return true;
    }
    if (a.isUpright()) {
        if (b.isUpright())
            return false;
        point = {lineA.start.x, truncatedFixCoord(b.yAt(a.start.x))};
        return true;
    }
    const double denominator = a.width() * b.height() - b.width() * a.height();
    if (denominator == 0)
        return false;
    const double crossA = a.end.x * a.start.y - a.end.y * a.start.x;
    const double crossB = b.end.x * b.start.y - b.end.y * b.start.x;
    point = {PointsToFixCoord((crossA * b.width() - a.width() * crossB) / denominator),
             PointsToFixCoord((crossA * b.height() - a.height() * crossB) / denominator)};
    return true;
}

// Sloped lines count points as inside that are a little beyond them.
bool ClipPolygon::isInsideEdge(StraightLine const& line, Point point)
{
    const PixelLine edge(line);
    const double x = FixCoordToPoints(point.x), y = FixCoordToPoints(point.y);
    if (edge.isLevel())
        return edge.width() > 0 ? y <= edge.start.y : y >= edge.start.y;
    if (edge.isUpright())
        return edge.height() > 0 ? x >= edge.start.x : x <= edge.start.x;
    if (std::abs(edge.height()) < std::abs(edge.width()))
        return edge.width() > 0 ? y - tolerance <= edge.yAt(x) : edge.yAt(x) <= y + tolerance;
    return edge.height() > 0 ? edge.xAt(y) <= x + tolerance : x - tolerance <= edge.xAt(y);
}

double ClipPolygon::signedArea(std::span<Point const> points)
{
    if (points.size() < 3)
        return 0;
    double sum = 0;
    Point previous = points.back();
    for (Point const point : points) {
        sum += double(previous.x) * point.y - double(point.x) * previous.y;
        previous = point;
    }
    return sum / 2 / (FixCoordsPerPoint * FixCoordsPerPoint);
}

bool ClipPolygon::clipPointsToRect(std::span<Point const> points, Rect const& rect, PointArray& output)
{
    const Point leftTop{rect.left, rect.top}, leftBottom{rect.left, rect.bottom};
    const Point rightTop{rect.right, rect.top}, rightBottom{rect.right, rect.bottom};
    const StraightLine edges[] = {
        {leftTop, leftBottom}, {leftBottom, rightBottom}, {rightBottom, rightTop}, {rightTop, leftTop}};
    return clipToLines(points, edges, output);
}

void ClipPolygon::setPoints(std::span<Point const> source, Transform2D const& transform)
{
    PointArray mapped(int(source.size()));
    for (Point const point : source)
        mapped.add(transform.mapFixPoint(point));
    points = std::move(mapped);
    updateShape();
}

void ClipPolygon::setRect(Rect const& rect, Transform2D const& transform)
{
    const Point corners[] = {
        {rect.left, rect.top}, {rect.left, rect.bottom}, {rect.right, rect.bottom}, {rect.right, rect.top}};
    setPoints(corners, transform);
    // A rectangle that holds nothing must not be turned into one that does.
    if (transform.isIdentity())
        bounds = rect;
}

void ClipPolygon::updateShape()
{
    bounds = InvertedRect;
    for (Point const point : points)
        bounds.unionWithPoint(point);
    // Its edges lie along the axes in turn, from either corner.
    const auto isUpright = [this](int i) { return points[i].x == points[(i + 1) % 4].x; };
    const auto isLevel = [this](int i) { return points[i].y == points[(i + 1) % 4].y; };
    isRectangle = points.getSize() == 4 && ((isUpright(0) && isLevel(1) && isUpright(2) && isLevel(3)) ||
                                            (isLevel(0) && isUpright(1) && isLevel(2) && isUpright(3)));
}

double ClipPolygon::area() const
{
    return std::abs(signedArea(points));
}

bool ClipPolygon::isConvex() const
{
    const int size = points.getSize();
    if (size < 3)
        return false;
    bool turnsLeft = false, turnsRight = false;
    for (int i = 0; i < size; ++i) {
        const Point corner[] = {points[i], points[(i + 1) % size], points[(i + 2) % size]};
        const double turn = signedArea(corner);
        turnsLeft |= turn < 0;
        turnsRight |= turn > 0;
    }
    return !(turnsLeft && turnsRight);
}

bool ClipPolygon::clipToRect(Rect const& rect, ClipPolygon& result) const
{
    if (isRectangle) {
        Rect common;
        if (!IntersectRects(bounds, rect, common))
            return false;
        result.setRect(common, Transform2D());
        return true;
    }
    if (rect.isEmpty() || area() == 0)
        return false;
    PointArray clipped;
    const bool isLeft = clipPointsToRect(points, rect, clipped);
    result.points = std::move(clipped);
    result.updateShape();
    return isLeft;
}

bool ClipPolygon::intersect(ClipPolygon const& clip, ClipPolygon const& subject, ClipPolygon& result)
{
    if (clip.isRectangle)
        return subject.clipToRect(clip.bounds, result);
    if (subject.isRectangle)
        return clip.clipToRect(subject.bounds, result);
    const double clipArea = signedArea(clip.points);
    if (clipArea == 0 || subject.area() == 0)
        return false;

    // The clip polygon's inside must be on the inner side of all its edges.
    Array<StraightLine> edges;
    Point previous = *clip.points.last();
    for (Point const point : clip.points) {
        edges.add(clipArea < 0 ? StraightLine{previous, point} : StraightLine{point, previous});
        previous = point;
    }
    PointArray clipped;
    const bool isLeft = clipToLines(subject.points, edges, clipped);
    result.points = std::move(clipped);
    result.updateShape();
    return isLeft;
}
