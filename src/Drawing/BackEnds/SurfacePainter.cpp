#include "Drawing/BackEnds/SurfacePainter.h"

#include "Drawing/BitmapPixels.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Fonts/PaintText.h"
#include "Drawing/NGPath.h"
#include "Foundation/NPolygon.h"

#include <cmath>
#include <QImage>
#include <QPainterPath>
#include <QVarLengthArray>

namespace {

QPointF toQt(NPoint const& point)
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
QPainterPath toQt(NGConcretePath const& path, QPointF const& shift)
{
    using Kind = NGConcretePath::OperationKind;
    QPainterPath result;
    result.setFillRule(Qt::OddEvenFill);
    for (NGConcretePath::Operation const& operation : path.getOperations()) {
        const QPointF end = toQt(operation.end()) + shift;
        switch (operation.kind) {
        case Kind::Move:
            result.moveTo(end);
            break;
        case Kind::Line:
            result.lineTo(end);
            break;
        case Kind::Curve:
            result.cubicTo(toQt(operation.points[1]) + shift, toQt(operation.points[2]) + shift, end);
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

bool isUprightPath(NGConcretePath const& path)
{
    return !path.walkOperations([](NGConcretePath::Operation const& operation, int) {
        if (operation.kind == NGConcretePath::OperationKind::Move)
            return false;
        return operation.kind == NGConcretePath::OperationKind::Curve ||
               !isUprightLine(toQt(operation.points[0]), toQt(operation.end()));
    });
}

using Points = QVarLengthArray<QPointF, 64>;

}

QPainter& SurfacePainter::painter() const
{
    return surface->painter();
}

void SurfacePainter::update(NGState const& state, unsigned changes)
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
                                state.getAntialiasing() && alignment != PixelAlignment::WholePoints);
}

// A rectangular clip keeps whole device pixels, which the painter clips to for nothing.
void SurfacePainter::updateClip(NGState const& state)
{
    QPainter& painter = this->painter();
    if (state.isClipRect()) {
        NRect const& bounds = state.getClipBounds();
        if (bounds == LargeNRect) {
            painter.setClipping(false);
            return;
        }
        const QTransform transform = painter.worldTransform();
        const QRectF device = transform.mapRect(
            QRectF(toQt(NPoint{bounds.left, bounds.top}), toQt(NPoint{bounds.right, bounds.bottom})));
        constexpr double farOff = 1 << 24;
        const QRectF everything(-farOff, -farOff, 2 * farOff, 2 * farOff);
        painter.resetTransform();
        painter.setClipRect((device & everything).toRect());
        painter.setWorldTransform(transform);
        return;
    }
    NPolygon clip;
    state.getClip(clip);
    QPainterPath outline;
    outline.moveTo(toQt(clip.getPoints()[0]));
    for (NPoint const& corner : clip.getPoints())
        outline.lineTo(toQt(corner));
    painter.setClipPath(outline);
}

void SurfacePainter::updatePen(NGState const& state)
{
    color = toQt(TypedColorToRGBColor(state.getColor()), state.getOpacity());
    double width = state.getDeviceLineWidth();
    if (alignment == PixelAlignment::WholePoints && width > 0)
        width = std::max(1.0, std::floor(width + 0.5));
    constexpr Qt::PenCapStyle caps[] = {Qt::FlatCap, Qt::RoundCap, Qt::SquareCap};
    constexpr Qt::PenJoinStyle joins[] = {Qt::SvgMiterJoin, Qt::RoundJoin, Qt::BevelJoin};
    pen = QPen(color, width, Qt::SolidLine, caps[int(state.getLineCap())], joins[int(state.getLineJoin())]);
    pen.setMiterLimit(state.getMiterLimit());
    if (state.isDashed() && width > 0) {
        // The painter counts in pen widths and wants dashes and gaps in pairs.
        QList<qreal> pattern;
        NArray<double> const& lengths = state.getDeviceDashing();
        for (int round = 0; round < 1 + lengths.getSize() % 2; ++round)
            for (double length : lengths)
                pattern.append(length / width);
        pen.setDashPattern(pattern);
    }
    painter().setPen(pen);
}

// On pixels an upright line between whole points would cover half of two rows; it belongs to the one behind
// it.
QPointF SurfacePainter::strokeShift(bool isUpright) const
{
    return alignment != PixelAlignment::Exact && isUpright ? QPointF(0.5, 0.5) : QPointF();
}

void SurfacePainter::strokeLines(NGState const& state, std::span<NPoint const> points, bool close)
{
    Points line;
    line.reserve(qsizetype(points.size()));
    bool isUpright = true;
    for (NPoint const& point : points) {
        line.append(toQt(state.transform().mapFixPoint(point)));
        isUpright = isUpright && isUprightLine(line.last(), line[std::max<qsizetype>(line.size() - 2, 0)]);
    }
    if (const QPointF shift = strokeShift(isUpright); !shift.isNull())
        for (QPointF& point : line)
            point += shift;
    if (close) {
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

void SurfacePainter::drawPath(NGConcretePath const& path, bool stroke, bool fill)
{
    if (fill)
        painter().fillPath(toQt(path, {}), color);
    if (stroke)
        painter().strokePath(toQt(path, strokeShift(isUprightPath(path))), pen);
}

void SurfacePainter::fillPolygon(NGState const& state, std::span<NPoint const> points,
                                 RGBColor const* fillColor)
{
    QPainterPath outline(toQt(state.transform().mapFixPoint(points[0])));
    for (NPoint const& point : points.subspan(1))
        outline.lineTo(toQt(state.transform().mapFixPoint(point)));
    outline.closeSubpath();
    outline.setFillRule(Qt::OddEvenFill);
    painter().fillPath(outline, fillColor ? toQt(*fillColor, state.getOpacity()) : color);
}

void SurfacePainter::fillRect(NGState const& state, FloatRect const& rect)
{
    const QRectF area(QPointF(rect.left, rect.top), QPointF(rect.right, rect.bottom));
    if (state.transform().isIdentity()) {
        painter().fillRect(area, color);
        return;
    }
    const QTransform transform = toQt(state.transform());
    if (state.transform().keepsAxes()) {
        painter().fillRect(transform.mapRect(area), color);
        return;
    }
    QPainterPath outline;
    outline.addPolygon(transform.map(QPolygonF(area)));
    painter().fillPath(outline, color);
}

void SurfacePainter::drawText(NGState const& state, std::u16string_view characters, NPoint const& point)
{
    Transform2D const& transform = state.transform();
    if (!transform.hasLinearPart()) {
        PaintText(painter(), state.getFont(), characters, transform.mapFixPoint(point));
        return;
    }
    const QTransform surfaceTransform = painter().worldTransform();
    painter().setWorldTransform(toQt(transform), true);
    PaintText(painter(), state.getFont(), characters, point);
    painter().setWorldTransform(surfaceTransform);
}

// Pixels that become larger keep their edges. On the screen a picture begins with a whole pixel.
void SurfacePainter::drawBitmap(NGState const& state, NBitmap& bitmap, FloatRect const& rect)
{
    if (!bitmap.pixels)
        return;
    QImage const& image = bitmap.pixels->image();
    Transform2D const& transform = state.transform();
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
    painter.setOpacity(state.getOpacity());
    painter.drawImage(target, image);
    painter.setOpacity(1);
    painter.setWorldTransform(surfaceTransform);
}
