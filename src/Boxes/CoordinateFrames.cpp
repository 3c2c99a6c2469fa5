#include "Boxes/CoordinateFrames.h"

#include "Drawing/Graphics.h"
#include "Expressions/BuiltinSymbols.h"
#include "Foundation/ClipPolygon.h"
#include "Options/CellStyle.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// `last` after `first`.
Transform2D compose(Transform2D const& last, Transform2D const& first)
{
    return Transform2D::multiply(last, first);
}

void updateDeviceUnits(CoordinateFrame& frame)
{
    Transform2D const& device = frame.device;
    frame.deviceUnitX = frame.deviceUnitY = 1;
    if (!device.hasLinearPart())
        return;
    const double x = std::hypot(device.a, device.b), y = std::hypot(device.c, device.d);
    const double sine = std::abs(device.a / x * (device.d / y) - device.b / x * (device.c / y));
    const double skew = sine == 0 ? 1 : sine;
    const double unitX = 1 / (x * skew), unitY = 1 / (y * skew);
    // There is none where the surroundings show nothing, or too much.
    if (std::isfinite(unitX) && std::isfinite(unitY)) {
        frame.deviceUnitX = unitX;
        frame.deviceUnitY = unitY;
    }
}

void updateInverses(CoordinateFrame& frame)
{
    std::ranges::transform(frame.kinds, frame.inverseKinds.begin(), &Transform2D::inverse);
    frame.plainLocal = compose(frame.device.inverse(), frame.kind(CoordinateKind::Plain));
}

CoordinateFrame frameOf(GraphicPlacement const& graphic, Transform2D const& outer)
{
    const double descent = FixCoordToPoints(graphic.descent);
    const double magnification = graphic.magnification;

    CoordinateFrame frame;
    frame.device = outer;
    frame.device.translate(FixCoordToPoints(graphic.x), FixCoordToPoints(graphic.y));
    updateDeviceUnits(frame);
    Transform2D const& device = frame.device;
    const double xLength = std::hypot(device.a, device.b), yLength = std::hypot(device.c, device.d);
    const auto setKind = [&](CoordinateKind kind, Transform2D const& transform) {
        frame.kinds[std::size_t(kind)] = transform;
    };

    // Offsets keep their size where the surroundings are scaled, and turn with them.
    setKind(CoordinateKind::Offset,
            compose(device, {magnification / xLength, 0, 0, -magnification / yLength, 0, descent}));
    const auto& plot = graphic.plot;
    const Transform2D plainLocal = {magnification * graphic.xScale,
                                    0,
                                    0,
                                    -magnification * graphic.yScale,
                                    plot.left + magnification * graphic.xOffset,
                                    plot.bottom - magnification * graphic.yOffset};
    const Transform2D plain = compose(device, plainLocal);
    setKind(CoordinateKind::Plain, plain);
    setKind(CoordinateKind::Scaled,
            compose(plain, {graphic.xMax - graphic.xMin, 0, 0, graphic.yMax - graphic.yMin, graphic.xMin,
                            graphic.yMin}));
    setKind(CoordinateKind::ImageScaled,
            compose(device, {plot.right - plot.left, 0, 0, plot.top - plot.bottom, plot.left, plot.bottom}));
    updateInverses(frame);
    return frame;
}

FloatPoint sum(FloatPoint a, FloatPoint b)
{
    return {a.x + b.x, a.y + b.y};
}

FloatPoint mapped(Transform2D const& transform, double x, double y)
{
    FloatPoint out;
    transform.mapXY(x, y, out.x, out.y);
    return out;
}

FloatPoint mappedVector(Transform2D const& transform, double const vector[])
{
    FloatPoint out;
    transform.mapVector(vector[0], vector[1], out.x, out.y);
    return out;
}

Point rounded(FloatPoint point)
{
    return {PointsToFixCoord(point.x), PointsToFixCoord(point.y)};
}

CoordinateKind scaledKind(GraphicCoordinate const& coordinate)
{
    return coordinate.has(CoordinatePart::ImageScaled) ? CoordinateKind::ImageScaled : CoordinateKind::Scaled;
}

// The point whose x is given in the first's coordinates and whose y in the second's.
FloatPoint mixedPoint(double x, Transform2D const& a, double y, Transform2D const& b)
{
    // a (x, u) and b (v, y) are the same point.
    const double denominator = a.c * b.b - a.d * b.a;
    const double dx = b.c * y + b.tx - a.a * x - a.tx, dy = b.d * y + b.ty - a.b * x - a.ty;
    const double u = denominator == 0 ? 0 : (dx * b.b - dy * b.a) / denominator;
    return mapped(a, x, u);
}

}

CoordinateFrame const& CoordinateFrames::frame() const
{
    static CoordinateFrame const identity;
    return frames.empty() ? identity : frames.back();
}

void CoordinateFrames::addFrame(CoordinateFrame frame)
{
    frames.push_back(std::move(frame));
    applyTransformToGraphics();
}

void CoordinateFrames::pushGraphic(GraphicPlacement const& graphic)
{
    addFrame(frameOf(graphic, frame().device));
}

void CoordinateFrames::pushPlainTransform(Transform2D const& transform)
{
    CoordinateFrame inner = frame();
    Transform2D const& plain = inner.kind(CoordinateKind::Plain);
    const Transform2D onSurface = compose(plain, compose(transform, plain.inverse()));
    inner.device = compose(onSurface, inner.device);
    updateDeviceUnits(inner);
    for (const CoordinateKind kind :
         {CoordinateKind::Plain, CoordinateKind::Scaled, CoordinateKind::ImageScaled})
        inner.kinds[std::size_t(kind)] = compose(onSurface, inner.kind(kind));
    Transform2D turned = onSurface;
    turned.normalizeAxes();
    Transform2D& offset = inner.kinds[std::size_t(CoordinateKind::Offset)];
    offset = compose(turned, offset);
    updateInverses(inner);
    addFrame(std::move(inner));
}

void CoordinateFrames::pushTransform(Transform2D const& transform)
{
    pushTransformPair(transform, {});
}

void CoordinateFrames::pushTransformPair(Transform2D const& first, Transform2D const& last)
{
    CoordinateFrame inner = frame();
    inner.device = compose(last, compose(inner.device, first));
    updateDeviceUnits(inner);
    addFrame(std::move(inner));
}

void CoordinateFrames::popFrame()
{
    frames.pop_back();
    applyTransformToGraphics();
}

void CoordinateFrames::captureGraphicsTransform(Graphics& drawnOn)
{
    graphics = &drawnOn;
    baseTransform = drawnOn.getState()->transform;
}

void CoordinateFrames::pushTransformUse(bool followsFrame)
{
    transformUses.push_back(followsFrame);
    applyTransformToGraphics();
}

void CoordinateFrames::popFrameTransform()
{
    transformUses.pop_back();
    applyTransformToGraphics();
}

void CoordinateFrames::applyTransformToGraphics() const
{
    if (!graphics)
        return;
    const bool followsFrame = transformUses.empty() || transformUses.back();
    graphics->setTransform(followsFrame ? compose(baseTransform, frame().device) : baseTransform);
}

FloatPoint CoordinateFrames::pointToDrawing(GraphicCoordinate const& coordinate) const
{
    CoordinateFrame const& here = frame();
    FloatPoint point;
    const bool isOffsetAlone = coordinate.parts == std::uint8_t(CoordinatePart::Offset);
    const bool hasPlain = coordinate.parts == 0 || coordinate.has(CoordinatePart::Plain) || isOffsetAlone;
    if (hasPlain)
        point = mapped(here.kind(CoordinateKind::Plain), coordinate.plain[0], coordinate.plain[1]);
    if (coordinate.has(CoordinatePart::Scaled)) {
        Transform2D const& scaled = here.kind(scaledKind(coordinate));
        point = hasPlain ? sum(point, mappedVector(scaled, coordinate.scaled))
                         : mapped(scaled, coordinate.scaled[0], coordinate.scaled[1]);
    }
    if (coordinate.has(CoordinatePart::Offset))
        point = sum(point, mappedVector(here.kind(CoordinateKind::Offset), coordinate.offset));
    return point;
}

FloatPoint CoordinateFrames::vectorToDrawing(GraphicCoordinate const& coordinate) const
{
    CoordinateFrame const& here = frame();
    FloatPoint vector;
    if (coordinate.parts == 0 || coordinate.has(CoordinatePart::Plain))
        vector = mappedVector(here.kind(CoordinateKind::Plain), coordinate.plain);
    if (coordinate.has(CoordinatePart::Scaled))
        vector = sum(vector, mappedVector(here.kind(scaledKind(coordinate)), coordinate.scaled));
    if (coordinate.has(CoordinatePart::Offset))
        vector = sum(vector, mappedVector(here.kind(CoordinateKind::Offset), coordinate.offset));
    return vector;
}

Point CoordinateFrames::plainToLocal(double x, double y) const
{
    return rounded(mapped(frame().plainLocal, x, y));
}

FloatPoint CoordinateFrames::mixedPointToDrawing(double x, CoordinateKind xKind, double y,
                                                 CoordinateKind yKind) const
{
    return xKind == yKind ? mapped(frame().kind(xKind), x, y)
                          : mixedPoint(x, frame().kind(xKind), y, frame().kind(yKind));
}

void CoordinateFrames::applyDashing(CellStyle const* style, StyleOption option) const
{
    constexpr std::pair<Symbol, double> namedLengths[] = {{Symbol::Automatic, 8},
                                                          {Symbol::Tiny, 2},
                                                          {Symbol::Small, 4},
                                                          {Symbol::Medium, 8},
                                                          {Symbol::Large, 16}};
    ExprObject const* dashes = GetCellStyleExpr(style, option);
    const bool areAbsolute = dashes->isCallOf(Symbol::Absolute, 1) && dashes->part(1)->isList();
    if (areAbsolute)
        dashes = dashes->part(1);

    std::vector<FixCoord> lengths;
    bool isValid = true;
    std::int64_t sum = 0;
    const auto add = [&](double length, CoordinateKind kind) {
        double x = 0, y = 0;
        frame().kind(kind).mapVector(length, 0, x, y);
        lengths.push_back(PointsToFixCoord(std::hypot(x, y)));
        sum += lengths.back();
    };
    const auto addDash = [&](ExprObject const* dash) {
        const bool isAbsolute = areAbsolute || dash->isCallOf(Symbol::Absolute, 1);
        ExprObject const* const number = dash->isCallOf(Symbol::Absolute, 1) ? dash->part(1) : dash;
        const auto named = std::ranges::find_if(
            namedLengths, [dash](auto const& each) { return dash == BuiltinSymbol(each.first); });
        if (named != std::end(namedLengths))
            add(named->second, CoordinateKind::Offset);
        else if (!number->isNumber())
            isValid = false;
        else if (isAbsolute)
            add(number->realValue(), CoordinateKind::Offset);
        else if (number->realValue() > 0)
            add(number->realValue(), CoordinateKind::Scaled);
        else
            add(1, CoordinateKind::Offset);
    };
    if (dashes->isList())
        for (int i = 1; i <= dashes->length(); ++i)
            addDash(dashes->part(i));
    else
        addDash(dashes);
    if (!isValid || sum <= 0)
        lengths.clear();
    // Square ends would fill the gaps. Without them there would be no dots.
    const bool hasDots = std::ranges::find(lengths, 0) != lengths.end();
    graphics->setLineCap(lengths.empty() || hasDots ? LineCap::Square : LineCap::Butt);
    graphics->setDashing(lengths);
}

Rect CoordinateFrames::rectToDrawing(Rect const& local) const
{
    if (keepsPlaces())
        return local;
    Rect mappedRect;
    Transform2D::mapRect(mappedRect, frame().device, local);
    return mappedRect;
}

void CoordinateFrames::clipToRect(Rect const& local, bool intersect) const
{
    Transform2D const& device = frame().device;
    if (device.keepsAxes()) {
        graphics->clipToRect(rectToDrawing(local), intersect);
        return;
    }
    ClipPolygon outline;
    outline.setRect(local, device);
    graphics->clipToConvexPolygon(outline, intersect);
}
