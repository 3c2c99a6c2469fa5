#include "Drawing/BackEnds/SurfacePainter.h"

#include "Drawing/BitmapPixels.h"
#include "Drawing/DrawingLimit.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Fonts/PaintText.h"
#include "Drawing/GraphicsPath.h"
#include "Foundation/ClipPolygon.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <QImage>
#include <QPainterPath>
#include <QVarLengthArray>
#include <vector>

namespace {

QPointF toQt(Point const& point)
{
    return {FixCoordToPoints(point.x), FixCoordToPoints(point.y)};
}

QPointF toQt(FloatPoint const& point)
{
    return {point.x, point.y};
}

QTransform toQt(Transform2D const& transform)
{
    return {transform.a, transform.b, transform.c, transform.d, transform.tx, transform.ty};
}

QColor toQt(RGBColor const& color, double opacity)
{
    return QColor::fromRgba64(color.red, color.green, color.blue, quint16(std::lround(opacity * 65535)));
}

// The contours one after another, each closed where it began.
template <class Place>
QPainterPath toQt(GraphicsPath const& path, Place const& placeOf)
{
    using Kind = GraphicsPath::OperationKind;
    QPainterPath result;
    result.setFillRule(Qt::OddEvenFill);
    for (GraphicsPath::Operation const& operation : path.getOperations()) {
        const QPointF end = placeOf(toQt(operation.end()));
        switch (operation.kind) {
        case Kind::Move:
            result.moveTo(end);
            break;
        case Kind::Line:
            result.lineTo(end);
            break;
        case Kind::Curve:
            result.cubicTo(placeOf(toQt(operation.points[1])), placeOf(toQt(operation.points[2])), end);
            break;
        case Kind::Close:
            result.closeSubpath();
        }
    }
    return result;
}

bool isUprightLine(QPointF const& a, QPointF const& b)
{
    return a.x() == b.x() || a.y() == b.y();
}

bool isUprightPath(GraphicsPath const& path)
{
    return !path.walkOperations([](GraphicsPath::Operation const& operation, int) {
        if (operation.kind == GraphicsPath::OperationKind::Move)
            return false;
        return operation.kind == GraphicsPath::OperationKind::Curve ||
               !isUprightLine(toQt(operation.points[0]), toQt(operation.end()));
    });
}

using Points = QVarLengthArray<QPointF, 64>;

constexpr qsizetype PointsInPiece = 128;
// Curves that go in pieces become lines, exact to that part of a pixel.
constexpr double CurvePrecision = 4;

// Of points that follow one another in a column only the first, lowest, highest and last show.
void dropPointsInColumns(double width, Points& line)
{
    const auto columnOf = [&](qsizetype i) { return std::floor(line[i].x() / width); };
    qsizetype kept = 0;
    for (qsizetype start = 0, end; start < line.size(); start = end) {
        const double column = columnOf(start);
        qsizetype low = start, high = start;
        for (end = start + 1; end < line.size() && columnOf(end) == column; ++end) {
            if (line[end].y() < line[low].y())
                low = end;
            if (line[end].y() > line[high].y())
                high = end;
        }
        qsizetype last = -1;
        for (const qsizetype i : {start, std::min(low, high), std::max(low, high), end - 1})
            if (i != last)
                line[kept++] = line[last = i];
    }
    line.resize(kept);
}

// Points nearer than this to the one before show nothing; the two ends stay.
void dropPointsWithin(double distance, Points& line)
{
    qsizetype kept = 1;
    for (qsizetype i = 1; i + 1 < line.size(); ++i)
        if (const QPointF way = line[i] - line[kept - 1];
            way.x() * way.x() + way.y() * way.y() >= distance * distance)
            line[kept++] = line[i];
    line[kept++] = line.last();
    line.resize(kept);
}

// The contours of one shape. Where they overlap, it has a hole.
using Contours = std::vector<std::vector<QPointF>>;

std::size_t pointCount(Contours const& shape)
{
    std::size_t count = 0;
    for (std::vector<QPointF> const& contour : shape)
        count += contour.size();
    return count;
}

enum class Side
{
    Left,
    Right
};

// What lies on one side of an upright line.
Contours sideOf(Contours const& shape, double x, Side side)
{
    const auto isThere = [&](QPointF const& point) {
        return side == Side::Left ? point.x() <= x : point.x() >= x;
    };
    Contours result;
    for (std::vector<QPointF> const& contour : shape) {
        std::vector<QPointF> part;
        QPointF last = contour.back();
        for (QPointF const& point : contour) {
            if (isThere(last) != isThere(point)) {
                const double share = (x - last.x()) / (point.x() - last.x());
                part.emplace_back(x, last.y() + share * (point.y() - last.y()));
            }
            if (isThere(point))
                part.push_back(point);
            last = point;
        }
        if (part.size() > 2)
            result.push_back(std::move(part));
    }
    return result;
}

// Fills upright strips of whole pixels: the painter's time grows with the square of the edges in a row.
void fillStrips(QPainter& painter, Contours const& shape, int left, int right, double scale,
                QColor const& color)
{
    constexpr int narrow = 16;
    if (shape.empty())
        return;
    if (right - left > narrow && pointCount(shape) > PointsInPiece) {
        const int middle = left + (right - left) / 2;
        fillStrips(painter, sideOf(shape, middle / scale, Side::Left), left, middle, scale, color);
        fillStrips(painter, sideOf(shape, middle / scale, Side::Right), middle, right, scale, color);
        return;
    }
    QPainterPath outline;
    outline.setFillRule(Qt::OddEvenFill);
    for (std::vector<QPointF> const& contour : shape) {
        outline.moveTo(contour[0]);
        for (QPointF const& point : contour)
            outline.lineTo(point);
        outline.closeSubpath();
    }
    painter.fillPath(outline, color);
}

void dropHiddenPoints(double pixel, Points& line)
{
    constexpr qsizetype noise = 10'000; // no smooth curve on a screen keeps as many
    dropPointsWithin(pixel / 2, line);
    if (line.size() > noise)
        dropPointsInColumns(pixel / 2, line);
}

// How many dashes and gaps the painter gets at once. Thousands of wide ones take it minutes.
constexpr double DashesTogether = 1000;

// Which part of the way from a to b is in the area, as shares of it.
std::pair<double, double> partWithin(QRectF const& area, QPointF const& a, QPointF const& b)
{
    double first = 0, last = 1;
    const auto cut = [&](double start, double end, double low, double high) {
        if (start == end) {
            last = start < low || start > high ? 0 : last;
            return;
        }
        const double atLow = (low - start) / (end - start), atHigh = (high - start) / (end - start);
        first = std::max(first, std::min(atLow, atHigh));
        last = std::min(last, std::max(atLow, atHigh));
    };
    cut(a.x(), b.x(), area.left(), area.right());
    cut(a.y(), b.y(), area.top(), area.bottom());
    return first < last ? std::pair(first, last) : std::pair(1.0, 1.0);
}

// Each dash that can be seen in the area as a line of its own.
template <class Stroke>
void forEachDash(std::span<QPointF const> line, QPen const& pen, QRectF const& area, Stroke const& stroke)
{
    const QList<qreal> pattern = pen.dashPattern();
    const double patternLength = std::accumulate(pattern.begin(), pattern.end(), 0.0) * pen.widthF();
    const auto isDash = [](qsizetype part) { return part % 2 == 0; };
    qsizetype part = 0;
    double rest = pattern[0] * pen.widthF();
    Points dash;
    dash.append(line[0]);
    for (std::size_t i = 1; i < line.size(); ++i) {
        const QPointF way = line[i] - line[i - 1];
        const double length = std::hypot(way.x(), way.y());
        const auto [firstSeen, lastSeen] = partWithin(area, line[i - 1], line[i]);
        double done = 0;
        const auto placeOf = [&](double distance) { return line[i - 1] + way * (distance / length); };
        // Behind whole patterns it goes on as before them.
        const auto leaveOutUpTo = [&](double distance) {
            const double patterns = std::floor((distance - done) / patternLength);
            if (patterns < 1)
                return;
            done += patterns * patternLength;
            dash.resize(1);
            dash[0] = placeOf(done);
        };
        leaveOutUpTo(firstSeen * length);
        while (length - done > rest && !DrawingLimit::isReached()) {
            done += rest;
            const QPointF place = placeOf(done);
            if (isDash(part)) {
                dash.append(place);
                stroke(dash);
            }
            dash.resize(1);
            dash[0] = place;
            part = (part + 1) % pattern.size();
            rest = pattern[part] * pen.widthF();
            if (done > lastSeen * length)
                leaveOutUpTo(length);
        }
        rest -= length - done;
        if (isDash(part))
            dash.append(line[i]);
    }
    if (dash.size() > 1)
        stroke(dash);
}

double lengthOf(std::span<QPointF const> line)
{
    double length = 0;
    for (std::size_t i = 1; i < line.size(); ++i)
        length += std::hypot(line[i].x() - line[i - 1].x(), line[i].y() - line[i - 1].y());
    return length;
}

// The end of a line, so much further on.
QPointF lengthened(QPointF const& before, QPointF const& end, double length)
{
    const QPointF way = end - before;
    const double distance = std::hypot(way.x(), way.y());
    return distance > 0 ? end + way * (length / distance) : end;
}

// Pieces share a segment, so that every corner is inside one of them.
void strokeSolid(QPainter& painter, QPen pen, Points line, bool isClosed)
{
    if (isClosed) {
        line.append(line[0]);
        line.append(line[1]);
    } else if (line.size() <= PointsInPiece) {
        painter.setPen(pen);
        painter.drawPolyline(line.data(), int(line.size()));
        return;
    } else if (pen.capStyle() == Qt::SquareCap) {
        line.first() = lengthened(line[1], line[0], pen.widthF() / 2);
        line.last() = lengthened(line[line.size() - 2], line.last(), pen.widthF() / 2);
    }
    if (isClosed || pen.capStyle() == Qt::SquareCap)
        pen.setCapStyle(Qt::FlatCap);
    painter.setPen(pen);
    for (qsizetype start = 0; start + 2 < line.size() && !DrawingLimit::isReached();
         start += PointsInPiece - 2)
        painter.drawPolyline(line.data() + start, int(std::min(PointsInPiece, line.size() - start)));
}

}

QPainter& SurfacePainter::painter() const
{
    return surface->painter();
}

void SurfacePainter::update(GraphicsState const& state, unsigned changes)
{
    if (!surface->claim(this))
        changes = StateEverything;
    if (changes == 0)
        return;
    if (changes & StateClip)
        updateClip(state);
    constexpr unsigned ofThePen = StateColor | StateOpacity | StateLineWidth | StateDashing | StateLineCap |
                                  StateLineJoin | StateMiterLimit;
    if (changes & ofThePen)
        updatePen(state);
    if (changes & StateAntialiasing)
        painter().setRenderHint(QPainter::Antialiasing,
                                state.antialiasing && alignment != PixelAlignment::WholePoints);
}

// A rectangular clip keeps whole device pixels, which the painter clips to for nothing.
void SurfacePainter::updateClip(GraphicsState const& state)
{
    QPainter& painter = this->painter();
    if (state.isClipRect()) {
        Rect const& bounds = state.clipBounds;
        if (bounds == LargeRect) {
            painter.setClipping(false);
            return;
        }
        const QTransform transform = painter.worldTransform();
        const QRectF device = transform.mapRect(
            QRectF(toQt(Point{bounds.left, bounds.top}), toQt(Point{bounds.right, bounds.bottom})));
        constexpr double farOff = 1 << 24;
        const QRectF everything(-farOff, -farOff, 2 * farOff, 2 * farOff);
        // A pixel of which only a part is inside belongs to it, but for what rounding leaves.
        constexpr double nothing = 1e-3;
        const QRectF inside = device & everything;
        painter.resetTransform();
        painter.setClipRect(inside.isEmpty()
                                ? QRect()
                                : inside.adjusted(nothing, nothing, -nothing, -nothing).toAlignedRect());
        painter.setWorldTransform(transform);
        return;
    }
    ClipPolygon clip;
    state.getClip(clip);
    QPainterPath outline;
    outline.moveTo(toQt(clip.getPoints()[0]));
    for (Point const& corner : clip.getPoints())
        outline.lineTo(toQt(corner));
    painter.setClipPath(outline);
}

void SurfacePainter::updatePen(GraphicsState const& state)
{
    color = toQt(TypedColorToRGBColor(state.color), state.opacity);
    double width = state.lineWidth;
    if (alignment == PixelAlignment::WholePoints && width > 0)
        width = std::max(1.0, std::floor(width + 0.5));
    constexpr Qt::PenCapStyle caps[] = {Qt::FlatCap, Qt::RoundCap, Qt::SquareCap};
    constexpr Qt::PenJoinStyle joins[] = {Qt::SvgMiterJoin, Qt::RoundJoin, Qt::BevelJoin};
    pen = QPen(color, width, Qt::SolidLine, caps[int(state.lineCap)], joins[int(state.lineJoin)]);
    pen.setMiterLimit(state.miterLimit);
    if (state.isDashed() && width > 0) {
        // The painter counts in pen widths and wants dashes and gaps in pairs.
        QList<qreal> pattern;
        std::vector<double> const& lengths = state.dashing;
        // It would leave dots out that have no length.
        constexpr double shortest = 0.001;
        for (int round = 0; round < 1 + int(lengths.size() % 2); ++round)
            for (double length : lengths)
                pattern.append(std::max(length / width, shortest));
        pen.setDashPattern(pattern);
    }
    painter().setPen(pen);
}

// An upright line would cover parts of the outer pixels. Its points move to where it covers whole ones; one
// of a point that lies between whole points belongs to the point behind it.
QPointF SurfacePainter::placeOfStroke(QPointF const& point) const
{
    const auto isOdd = [](double width) { return std::lround(width) % 2 == 1; };
    const double width = pen.widthF(), scale = surface->scale();
    const double edge = isOdd(std::max(width * scale, 1.0)) ? 0.5 : 0;
    const double wanted = width < 1 ? edge : isOdd(width) ? scale / 2 : 0;
    const double behind = std::max(std::floor(wanted - edge + 0.5) + edge - 0.5, 0.0);
    const auto nearest = [&](double place) {
        return (std::floor(place * scale - edge + behind + 0.5) + edge) / scale;
    };
    return {nearest(point.x()), nearest(point.y())};
}

// The pixels that the clip leaves.
QRect SurfacePainter::shownPixels() const
{
    const QRect all = surface->image()->rect();
    QPainter const& painter = this->painter();
    if (!painter.hasClipping())
        return all;
    return all & painter.worldTransform().mapRect(painter.clipBoundingRect()).toAlignedRect();
}

// The time for a wide line grows with the square of its points, and a dashed one is as many lines as dashes.
bool SurfacePainter::goesInPieces(qsizetype points, double length) const
{
    if (alignment == PixelAlignment::Exact || !surface->image())
        return false;
    if (!isDashed())
        return points > 2 * PointsInPiece && pen.widthF() * surface->scale() > 1;
    const QList<qreal> pattern = pen.dashPattern();
    const double patternLength = std::accumulate(pattern.begin(), pattern.end(), 0.0) * pen.widthF();
    return points > 2 * PointsInPiece || length * double(pattern.size()) > DashesTogether * patternLength;
}

void SurfacePainter::strokePieces(QPainter& painter, std::span<QPointF const> line, bool isClosed) const
{
    QPen piecePen = pen;
    piecePen.setColor(color.rgb());
    if (!isDashed()) {
        strokeSolid(painter, piecePen, {line.begin(), line.end()}, isClosed);
        return;
    }
    piecePen.setStyle(Qt::SolidLine);
    Points whole(line.begin(), line.end());
    if (isClosed)
        whole.append(line[0]);
    const double scale = surface->scale(), margin = pen.widthF() * std::max(pen.miterLimit(), 1.0);
    const QRectF shown = shownPixels();
    const QRectF area = QRectF(shown.topLeft() / scale, shown.size() / scale);
    forEachDash({whole.data(), std::size_t(whole.size())}, pen,
                area.adjusted(-margin, -margin, margin, margin),
                [&](Points const& dash) { strokeSolid(painter, piecePen, dash, false); });
}

// Translucent pieces would show where they overlap, so they are opaque on a layer that is laid over as a
// whole.
void SurfacePainter::strokeOnLayer(std::span<QPointF const> line, bool isClosed)
{
    QPainter& painter = this->painter();
    const double scale = surface->scale(), margin = pen.widthF() * std::max(pen.miterLimit(), 1.0);
    const auto [left, right] = std::ranges::minmax(line, {}, &QPointF::x);
    const auto [top, bottom] = std::ranges::minmax(line, {}, &QPointF::y);
    const QRectF extent(QPointF(left.x(), top.y()), QPointF(right.x(), bottom.y()));
    const QRectF pixels(extent.topLeft() * scale, extent.size() * scale);
    const double wider = margin * scale;
    const QRect area =
        shownPixels() &
        pixels.adjusted(-wider, -wider, wider, wider).intersected(surface->image()->rect()).toAlignedRect();
    if (area.isEmpty())
        return;
    QImage layer(area.size(), QImage::Format_ARGB32_Premultiplied);
    if (layer.isNull())
        return;
    layer.fill(Qt::transparent);
    {
        QPainter onLayer(&layer);
        onLayer.setRenderHints(painter.renderHints());
        onLayer.translate(-area.topLeft());
        onLayer.scale(scale, scale);
        strokePieces(onLayer, line, isClosed);
    }
    const QTransform transform = painter.worldTransform();
    painter.resetTransform();
    painter.setOpacity(color.alphaF());
    painter.drawImage(area.topLeft(), layer);
    painter.setOpacity(1);
    painter.setWorldTransform(transform);
}

// A line without any length is one end of the pen.
void SurfacePainter::strokePoint(QPointF const& point)
{
    const double width = pen.widthF();
    const QRectF end(point - QPointF(width, width) / 2, QSizeF(width, width));
    QPainterPath dot;
    if (pen.capStyle() == Qt::RoundCap)
        dot.addEllipse(end);
    else if (pen.capStyle() == Qt::SquareCap)
        dot.addRect(end);
    painter().fillPath(dot, color);
}

void SurfacePainter::strokeLine(std::span<QPointF const> line, bool isClosed)
{
    if (line.size() == 2 && line[0] == line[1]) {
        strokePoint(line[0]);
    } else if (goesInPieces(qsizetype(line.size()), isDashed() ? lengthOf(line) : 0)) {
        if (color.alpha() < 255) {
            strokeOnLayer(line, isClosed);
            return;
        }
        strokePieces(painter(), line, isClosed);
        painter().setPen(pen);
    } else if (isClosed) {
        QPainterPath outline(line[0]);
        for (QPointF const& point : line)
            outline.lineTo(point);
        outline.closeSubpath();
        painter().strokePath(outline, pen);
    } else if (line.size() == 2) {
        painter().drawLine(line[0], line[1]);
    } else {
        painter().drawPolyline(line.data(), int(line.size()));
    }
}

void SurfacePainter::strokeLines(GraphicsState const& state, std::span<Point const> points, bool close)
{
    Points line;
    line.reserve(qsizetype(points.size()));
    bool isUpright = true;
    for (Point const& point : points) {
        line.append(toQt(state.transform.mapFixPoint(point)));
        isUpright = isUpright && isUprightLine(line.last(), line[std::max<qsizetype>(line.size() - 2, 0)]);
    }
    if (alignment != PixelAlignment::Exact && isUpright)
        for (QPointF& point : line)
            point = placeOfStroke(point);
    if (alignment != PixelAlignment::Exact && line.size() > PointsInPiece)
        dropHiddenPoints(1 / surface->scale(), line);
    strokeLine({line.data(), std::size_t(line.size())}, close);
}

void SurfacePainter::fillOutline(QPainterPath const& outline, QColor const& fillColor)
{
    if (outline.elementCount() <= 2 * PointsInPiece || !surface->image()) {
        painter().fillPath(outline, fillColor);
        return;
    }
    const double scale = surface->scale(), precision = CurvePrecision * scale;
    Contours shape;
    for (QPolygonF const& contour : outline.toSubpathPolygons(QTransform::fromScale(precision, precision))) {
        std::vector<QPointF>& points = shape.emplace_back();
        for (QPointF const& point : contour)
            points.push_back(point / precision);
    }
    const QRect shown = shownPixels();
    const int left = shown.left(), right = shown.left() + shown.width();
    shape = sideOf(sideOf(shape, left / scale, Side::Right), right / scale, Side::Left);
    fillStrips(painter(), shape, left, right, scale, fillColor);
}

void SurfacePainter::drawPath(GraphicsPath const& path, PathPaint paint)
{
    if (Fills(paint))
        fillOutline(toQt(path, std::identity()), color);
    if (!Strokes(paint))
        return;
    const bool isAligned = alignment != PixelAlignment::Exact && isUprightPath(path);
    const QPainterPath outline =
        toQt(path, [&](QPointF const& point) { return isAligned ? placeOfStroke(point) : point; });
    if (outline.elementCount() > 1 && outline.controlPointRect().isNull()) {
        strokePoint(outline.elementAt(0));
        return;
    }
    if (!goesInPieces(outline.elementCount(), isDashed() ? outline.length() : 0)) {
        painter().strokePath(outline, pen);
        return;
    }
    const double precision = CurvePrecision * surface->scale();
    for (QPolygonF const& contour : outline.toSubpathPolygons(QTransform::fromScale(precision, precision))) {
        Points line;
        for (QPointF const& point : contour)
            line.append(point / precision);
        const bool isClosed = contour.size() > 2 && contour.isClosed();
        if (isClosed)
            line.removeLast();
        if (line.size() > 1)
            dropHiddenPoints(1 / surface->scale(), line);
        strokeLine({line.data(), std::size_t(line.size())}, isClosed);
    }
}

void SurfacePainter::fillPolygon(GraphicsState const& state, std::span<Point const> points,
                                 RGBColor const* fillColor)
{
    QPainterPath outline(toQt(state.transform.mapFixPoint(points[0])));
    for (Point const& point : points.subspan(1))
        outline.lineTo(toQt(state.transform.mapFixPoint(point)));
    outline.closeSubpath();
    outline.setFillRule(Qt::OddEvenFill);
    fillOutline(outline, fillColor ? toQt(*fillColor, state.opacity) : color);
}

void SurfacePainter::drawDots(GraphicsState const& state, std::span<Point const> centers, FixCoord size)
{
    Points points;
    points.reserve(qsizetype(centers.size()));
    for (Point const& center : centers)
        points.append(toQt(state.transform.mapFixPoint(center)));
    painter().setPen(QPen(color, FixCoordToPoints(size), Qt::SolidLine, Qt::RoundCap));
    // Translucent ones shine through one another.
    const qsizetype together = color.alpha() < 255 ? 1 : 1000;
    for (qsizetype start = 0; start < points.size(); start += together)
        painter().drawPoints(points.data() + start, int(std::min(together, points.size() - start)));
    painter().setPen(pen);
}

namespace {

// Of colours that are multiplied with their opacity.
std::uint32_t laidOver(std::uint32_t above, std::uint32_t below)
{
    const std::uint32_t rest = 255 - (above >> 24);
    const auto dimmed = [rest](std::uint32_t pairs) {
        const std::uint32_t product = pairs * rest;
        return ((product + (product >> 8 & 0xFF00FF) + 0x800080) >> 8) & 0xFF00FF;
    };
    return above + dimmed(below & 0xFF00FF) + (dimmed(below >> 8 & 0xFF00FF) << 8);
}

}

// One picture for each quarter of a pixel, across and down.
bool SurfacePainter::stampDots(GraphicsState const& state, std::span<Point const> centers, FixCoord size)
{
    constexpr int parts = 4;
    constexpr double largest = 32;
    QImage* const image = surface->image();
    const double scale = surface->scale();
    const double diameter = FixCoordToPoints(state.transform.mapLength(size)) * scale;
    const bool hasFormat = image && (image->format() == QImage::Format_ARGB32_Premultiplied ||
                                     image->format() == QImage::Format_RGB32);
    if (!hasFormat || alignment == PixelAlignment::WholePoints || !state.isClipRect() ||
        state.transform.hasLinearPart() || !(diameter > 0 && diameter <= largest))
        return false;
    const int width = int(std::ceil(diameter)) + 3, middle = width / 2;
    std::vector<QImage> stamps;
    for (int i = 0; i < parts * parts; ++i) {
        QImage& stamp = stamps.emplace_back(width, width, QImage::Format_ARGB32_Premultiplied);
        stamp.fill(Qt::transparent);
        QPainter onStamp(&stamp);
        onStamp.setRenderHints(painter().renderHints());
        QPainterPath dot;
        dot.addEllipse(QPointF(middle + double(i % parts) / parts, middle + double(i / parts) / parts),
                       diameter / 2, diameter / 2);
        onStamp.fillPath(dot, color);
    }
    const QRect shown = shownPixels();
    for (Point const& center : centers) {
        const Point device = state.transform.mapFixPoint(center);
        const auto place = [scale](FixCoord at) {
            return int(std::floor(FixCoordToPoints(at) * scale * parts + 0.5));
        };
        const int x = place(device.x), y = place(device.y);
        const int left = (x >> 2) - middle, top = (y >> 2) - middle;
        QImage const& stamp = stamps[std::size_t((y & 3) * parts + (x & 3))];
        const int first = std::max(left, shown.left()), end = std::min(left + width, shown.right() + 1);
        for (int row = std::max(top, shown.top()); row < std::min(top + width, shown.bottom() + 1); ++row) {
            auto* const pixels = reinterpret_cast<std::uint32_t*>(image->scanLine(row));
            auto const* const dot = reinterpret_cast<std::uint32_t const*>(stamp.constScanLine(row - top));
            for (int column = first; column < end; ++column)
                if (const std::uint32_t above = dot[column - left]; above != 0)
                    pixels[column] = laidOver(above, pixels[column]);
        }
    }
    return true;
}

void SurfacePainter::fillRect(GraphicsState const& state, FloatRect const& rect)
{
    const QRectF area(QPointF(rect.left, rect.top), QPointF(rect.right, rect.bottom));
    if (state.transform.isIdentity()) {
        painter().fillRect(area, color);
        return;
    }
    const QTransform transform = toQt(state.transform);
    if (state.transform.keepsAxes()) {
        painter().fillRect(transform.mapRect(area), color);
        return;
    }
    QPainterPath outline;
    outline.addPolygon(transform.map(QPolygonF(area)));
    painter().fillPath(outline, color);
}

void SurfacePainter::drawText(GraphicsState const& state, std::u16string_view characters, Point const& point)
{
    Transform2D const& transform = state.transform;
    if (!transform.hasLinearPart()) {
        PaintText(painter(), state.font, characters, transform.mapFixPoint(point));
        return;
    }
    const QTransform surfaceTransform = painter().worldTransform();
    painter().setWorldTransform(toQt(transform), true);
    PaintText(painter(), state.font, characters, point);
    painter().setWorldTransform(surfaceTransform);
}

// Pixels that become larger keep their edges. On the screen a picture begins with a whole pixel.
void SurfacePainter::drawBitmap(GraphicsState const& state, Bitmap& bitmap, FloatRect const& rect)
{
    if (!bitmap.pixels)
        return;
    QImage const& image = bitmap.pixels->image();
    Transform2D const& transform = state.transform;
    QRectF target(QPointF(rect.left, rect.top), QPointF(rect.right, rect.bottom));
    QPainter& painter = this->painter();
    const QTransform surfaceTransform = painter.worldTransform();
    if (transform.hasLinearPart()) {
        painter.setWorldTransform(toQt(transform), true);
    } else {
        target.translate(transform.tx, transform.ty);
        const double scale = surface->scale();
        if (alignment != PixelAlignment::Exact)
            target.moveTo(std::round(target.left() * scale) / scale,
                          std::round(target.top() * scale) / scale);
    }
    painter.setRenderHint(QPainter::SmoothPixmapTransform,
                          IsBitmapReduced(bitmap, state, rect, surface->scale()));
    painter.setOpacity(state.opacity);
    painter.drawImage(target, image);
    painter.setOpacity(1);
    painter.setWorldTransform(surfaceTransform);
}
