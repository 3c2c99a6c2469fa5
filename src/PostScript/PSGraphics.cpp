#include "PostScript/PSGraphics.h"

#include "Drawing/Fonts/CharacterEncodings.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/Graphics.h"
#include "Foundation/ClipPolygon.h"
#include "PostScript/PSFonts.h"

#include <cmath>
#include <numbers>
#include <numeric>

namespace {

constexpr double DegreesPerRadian = 180 / std::numbers::pi;
// How far lines may lie beside the curves that they stand for, in points.
constexpr double Flatness = 1.0 / 32;
constexpr int MostPieces = 1000;

int piecesFor(double count)
{
    return count > 1 ? int(std::min(std::ceil(count), double(MostPieces))) : 1;
}

FloatPoint along(FloatPoint const& a, FloatPoint const& b, double part)
{
    return {a.x + (b.x - a.x) * part, a.y + (b.y - a.y) * part};
}

}

PSGraphics::PSGraphics(PSMemory& memory, Graphics* canvas, Settings const& settings, PSName const* font)
    : memory(memory), canvas(canvas), settings(settings)
{
    states.emplace_back().font = font;
}

// The path goes on behind the saved one, which nothing can change from here.
void PSGraphics::pushState()
{
    hasWorked = true;
    const std::size_t start = states.back().pathStart, length = currentPath().size();
    PSGraphicsState next = states.back();
    next.pathStart = path.size();
    next.hasClip = false;
    memory.add(states, next);
    memory.makeRoom(path, length);
    path.resize(path.size() + length);
    std::copy_n(path.begin() + long(start), length, path.end() - long(length));
}

void PSGraphics::popState()
{
    if (std::exchange(states.back().hasClip, false))
        canvas->grestore();
    if (states.size() == 1)
        return;
    path.resize(states.back().pathStart);
    states.pop_back();
}

void PSGraphics::finish()
{
    while (states.size() > 1)
        popState();
    popState();
}

FloatPoint PSGraphics::fromPage(Point const& point) const
{
    return states.back().ctm.inverseMapPoint({FixCoordToPoints(point.x), FixCoordToPoints(point.y)});
}

double PSGraphics::unit() const
{
    return std::hypot(states.back().ctm.a, states.back().ctm.b);
}

// Path.

void PSGraphics::newpath()
{
    path.resize(states.back().pathStart);
}

// A point that nothing was drawn from gives way.
void PSGraphics::moveTo(Point const& point)
{
    const std::size_t size = currentPath().size();
    if (size == 1 || (size > 1 && path[path.size() - 2].x == Break)) {
        path.back() = point;
        return;
    }
    if (size > 0)
        memory.add(path, BreakPoint);
    memory.add(path, point);
}

void PSGraphics::rlineto(FloatPoint const& way)
{
    FloatPoint mapped;
    states.back().ctm.mapVector(way, mapped);
    const Point from = path.back();
    memory.add(path, {BoundedFixCoord(std::int64_t(from.x) + PointsToFixCoord(mapped.x)),
                      BoundedFixCoord(std::int64_t(from.y) + PointsToFixCoord(mapped.y))});
}

void PSGraphics::curveto(std::span<FloatPoint const, 3> points)
{
    const FloatPoint start = fromPage(path.back());
    const auto bend = [this](FloatPoint const& a, FloatPoint const& b, FloatPoint const& c) {
        FloatPoint on;
        states.back().ctm.mapVector({a.x - 2 * b.x + c.x, a.y - 2 * b.y + c.y}, on);
        return std::hypot(on.x, on.y);
    };
    const double most = std::max(bend(start, points[0], points[1]), bend(points[0], points[1], points[2]));
    const int pieces = piecesFor(std::sqrt(0.75 * most / Flatness));
    for (int i = 1; i <= pieces; ++i) {
        const double t = double(i) / pieces;
        const FloatPoint a = along(start, points[0], t), b = along(points[0], points[1], t),
                         c = along(points[1], points[2], t);
        lineto(along(along(a, b, t), along(b, c, t), t));
    }
}

void PSGraphics::arc(FloatPoint const& center, double radius, double start, double end)
{
    if (end < start)
        end += 360 * std::ceil((start - end) / 360);
    const double largest =
        std::abs(radius) * std::max(unit(), std::hypot(states.back().ctm.c, states.back().ctm.d));
    const double widest = 2 * std::acos(1 - std::min(Flatness / std::max(largest, Flatness), 1.0));
    const double first = start / DegreesPerRadian, span = (end - start) / DegreesPerRadian;
    const int pieces = piecesFor(span / widest);
    for (int i = 0; i <= pieces; ++i) {
        const double angle = first + span * i / pieces;
        lineto({center.x + radius * std::cos(angle), center.y + radius * std::sin(angle)});
    }
}

void PSGraphics::closepath()
{
    if (isPathEmpty())
        return;
    std::size_t start = path.size() - 1;
    while (start > states.back().pathStart && path[start - 1].x != Break)
        --start;
    if (start + 1 == path.size() || path[start] != path.back())
        memory.add(path, Point(path[start]));
}

FloatPoint PSGraphics::currentpoint(std::string_view operation) const
{
    if (isPathEmpty())
        pserror(operation, PSError::NoCurrentPoint);
    return fromPage(path.back());
}

template <class Visit>
void PSGraphics::forEachContour(Visit visit) const
{
    std::span<Point const> rest = currentPath();
    while (!rest.empty()) {
        const auto end = std::ranges::find(rest, Break, &Point::x);
        visit(std::span(rest.begin(), end));
        rest = end == rest.end() ? std::span<Point const>() : std::span(end + 1, rest.end());
    }
}

double PSGraphics::pathLength() const
{
    double length = 0;
    forEachContour([&](std::span<Point const> points) {
        for (std::size_t i = 1; i < points.size(); ++i)
            length += PointDistance(points[i - 1], points[i]);
    });
    return unit() > 0 ? length / unit() : 0;
}

// Marks.

RGBColor PSGraphics::color() const
{
    constexpr double most = 65535;
    const auto component = [this](std::size_t i) {
        const double value = states.back().color[i];
        return std::uint16_t(value > 0 ? std::min(value, 1.0) * most : 0);
    };
    return {component(0), component(1), component(2)};
}

RGBColor PSGraphics::fillColor() const
{
    constexpr std::uint16_t most = 0xFFFF;
    return settings.fillsAreas ? color() : RGBColor{most, most, most};
}

// Seen at an angle, surfaces consist of many small polygons side by side. Smooth edges would show between
// them.
void PSGraphics::fill()
{
    hasWorked = true;
    if (canvas) {
        const RGBColor color = fillColor();
        canvas->setAntialiasing(false);
        forEachContour([&](std::span<Point const> points) { canvas->fillPolygon(points, &color); });
    }
    newpath();
}

void PSGraphics::usePen()
{
    PSGraphicsState const& state = states.back();
    constexpr FixCoord thinnest = 1;
    const FixCoord width = settings.hasThickness ? PointsToFixCoord(state.lineWidth * unit()) : thinnest;
    canvas->setAntialiasing(true);
    canvas->setForeground(color());
    canvas->setLineWidth(std::max(width, thinnest));
    canvas->setLineCap(state.cap);
    canvas->setLineJoin(state.join);
    canvas->setMiterLimit(state.miterLimit);
}

void PSGraphics::strokeContour(std::span<Point const> points)
{
    constexpr FixCoord widestPoint = 2;
    const bool isClosed = points.size() > 1 && points.front() == points.back();
    if (isClosed && points.size() > 3) {
        canvas->framePolygon(points.first(points.size() - 1));
    } else if (const FixCoord width = canvas->getState()->userLineWidth();
               isClosed && points.size() == 2 && width > widestPoint) {
        const Point corner{points[0].x - width / 2, points[0].y - width / 2};
        canvas->paintOval({corner.x, corner.y, corner.x + width, corner.y + width});
    } else if (points.size() > 1) {
        canvas->polyLine(points);
    }
}

// Each dash is a line of its own, around corners too.
void PSGraphics::strokeDashes(std::span<Point const> points, double offset, int& dashesLeft)
{
    const std::span<double const> lengths = states.back().dashes;
    std::size_t index = 0;
    double left = lengths[0] * unit() - offset;
    const auto advance = [&] {
        index = (index + 1) % (2 * lengths.size());
        left += lengths[index % lengths.size()] * unit();
    };
    while (left < 0)
        advance();

    dash.assign(1, points[0]);
    const auto finishDash = [&] {
        if (index % 2 != 0)
            return;
        canvas->polyLine(dash);
        --dashesLeft;
    };
    for (std::size_t i = 1; i < points.size(); ++i) {
        const Point from = points[i - 1], to = points[i];
        const double length = PointDistance(from, to);
        left -= length;
        while (left < 0 && dashesLeft > 0) {
            const double part = 1 + left / length;
            dash.push_back({from.x + FixCoord(std::lround(part * (double(to.x) - from.x))),
                            from.y + FixCoord(std::lround(part * (double(to.y) - from.y)))});
            finishDash();
            dash.erase(dash.begin(), dash.end() - 1);
            advance();
        }
        dash.push_back(to);
    }
    finishDash();
}

void PSGraphics::stroke()
{
    // What a stroke with more dashes than this shows is no pattern, and nobody waits for it.
    constexpr int mostDashes = 20'000;
    hasWorked = true;
    if (canvas && settings.drawsLines) {
        usePen();
        PSGraphicsState const& state = states.back();
        const double pattern = 2 * unit() * std::accumulate(state.dashes.begin(), state.dashes.end(), 0.0);
        const bool isDashed = pattern >= 2 * FixCoordToPoints(1);
        double offset = isDashed ? std::fmod(state.dashOffset * unit(), pattern) : 0;
        offset += offset < 0 ? pattern : 0;
        int dashesLeft = mostDashes;
        forEachContour([&](std::span<Point const> points) {
            if (isDashed && points.size() > 1)
                strokeDashes(points, offset, dashesLeft);
            else
                strokeContour(points);
        });
    }
    newpath();
}

void PSGraphics::fillAndFrame()
{
    if (canvas) {
        const std::vector<Point> outline(currentPath().begin(), currentPath().end());
        fill();
        memory.makeRoom(path, outline.size());
        path.insert(path.end(), outline.begin(), outline.end());
        stroke();
    }
    newpath();
}

// Only outlines without dents can clip.
void PSGraphics::clip()
{
    closepath();
    const std::span<Point const> points = currentPath();
    if (canvas && points.size() > 3 && std::ranges::find(points, Break, &Point::x) == points.end()) {
        ClipPolygon outline;
        outline.setPoints(points.first(points.size() - 1), Transform2D());
        if (outline.isConvex()) {
            if (!std::exchange(states.back().hasClip, true))
                canvas->gsave();
            if (outline.isRect())
                canvas->clipToRect(outline.getBounds(), true);
            else
                canvas->clipToConvexPolygon(outline, true);
        }
    }
    newpath();
}

// In the unit square, with the first row on top.
void PSGraphics::drawBitmap(CountedRef<Bitmap> const& bitmap)
{
    hasWorked = true;
    if (!canvas)
        return;
    Transform2D square = states.back().ctm;
    square.translate(0, 1);
    square.scale(1, -1);
    canvas->setOpacity(1);
    if (square.b == 0 && square.c == 0 && square.a > 0 && square.d > 0) {
        canvas->drawBitmapF(bitmap.get(), {square.tx, square.tx + square.a, square.ty + square.d, square.ty});
        return;
    }
    canvas->gsave();
    canvas->concatTransform(square);
    canvas->drawBitmapF(bitmap.get(), {0, 1, 1, 0});
    canvas->grestore();
}

// Text.

Font* PSGraphics::font()
{
    constexpr double largest = 10'000;
    // What a font record takes with its measures.
    constexpr std::size_t fontMemory = 16 * 1024;
    PSGraphicsState const& state = states.back();
    const double size = std::min(std::abs(state.fontSize) * state.ctm.lengthScale(), largest);
    Font*& font = fonts[{state.font, PointsToFixCoord(size)}];
    if (!font) {
        memory.count(fontMemory);
        font = SetFontSize(PostScriptFont(state.font->text), PointsToFixCoord(size));
    }
    return font;
}

std::u16string PSGraphics::characters(std::string_view text) const
{
    PSGraphicsState const& state = states.back();
    char const* const encoding = state.encoding ? state.encoding : PostScriptFontEncoding(state.font->text);
    return FontEncoding::named(encoding).decodeText(text);
}

PSTextBox PSGraphics::measure(std::string_view text)
{
    if (text.empty())
        return {};
    hasWorked = true;
    Font* const font = this->font();
    FixCoord ascent, descent;
    GetFontAscentDescent(font, ascent, descent);
    Transform2D const& ctm = states.back().ctm;
    const double across = std::max(unit(), 1e-9), up = std::max(std::hypot(ctm.c, ctm.d), 1e-9);
    return {0, -FixCoordToPoints(descent) / up,
            FixCoordToPoints(GetWidthOfString(font, characters(text))) / across,
            FixCoordToPoints(ascent) / up};
}

void PSGraphics::show(std::string_view text)
{
    const FloatPoint start = fromPage(path.back());
    show(text, start, 0);
    moveTo(toPage({start.x + measure(text).right, start.y}));
}

void PSGraphics::show(std::string_view text, FloatPoint const& start, double degrees)
{
    hasWorked = true;
    if (!canvas)
        return;
    canvas->gsave();
    canvas->setAntialiasing(true);
    canvas->setFont(font());
    canvas->setForeground(color());
    canvas->setOpacity(1);
    Transform2D const& ctm = states.back().ctm;
    Point place = toPage(start);
    if (const double angle = std::atan2(ctm.b, ctm.a) - degrees / DegreesPerRadian; angle != 0) {
        Transform2D turned;
        turned.translate(FixCoordToPoints(place.x), FixCoordToPoints(place.y));
        turned.rotate(angle);
        canvas->concatTransform(turned);
        place = {};
    }
    canvas->drawUnicodeTextAtPoint(characters(text), place);
    canvas->grestore();
}
