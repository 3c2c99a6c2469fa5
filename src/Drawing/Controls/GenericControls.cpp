// The look of controls that is the same everywhere: in documents, on paper, in tests, and wherever the
// desktop's style cannot draw, as under a rotation. It is made of the interface's own shapes.
#include "Drawing/Graphics.h"
#include "Options/TypedColor.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr FixCoord point = FixCoordsPerPoint;
constexpr RGBColor white{0xFFFF, 0xFFFF, 0xFFFF};
constexpr RGBColor frameGray{0x7373, 0x7373, 0x7373};
constexpr RGBColor faceGray{0xEEEE, 0xEEEE, 0xEEEE};
constexpr RGBColor markGray{0x3333, 0x3333, 0x3333};
constexpr RGBColor accent{0x3A3A, 0x7A7A, 0xC8C8};

Rect insetBy(Rect rect, FixCoord amount)
{
    InsetRect(rect, amount, amount);
    return rect;
}

RGBColor shade(RGBColor const& color, double factor)
{
    const auto scaled = [&](std::uint16_t part) { return std::uint16_t(std::min(part * factor, 65535.0)); };
    return {scaled(color.red), scaled(color.green), scaled(color.blue)};
}

RGBColor faceColor(ControlInfo const& info, RGBColor const& plain = faceGray)
{
    const RGBColor color = info.background() ? *info.background() : plain;
    if (info.pressed)
        return shade(color, 0.8);
    return info.hover ? shade(color, 1.05) : color;
}

// A filled shape with a frame of one point that lies inside its bounds.
class Painter
{
public:
    Painter(Graphics& graphics, ControlInfo const& info) : graphics(graphics), info(info)
    {
        graphics.gsave();
        graphics.setLineWidth(point);
        graphics.setDashing({});
        graphics.setLineJoin(LineJoin::Miter);
        graphics.setLineCap(LineCap::Butt);
        graphics.setOpacity(1);
    }
    ~Painter() { graphics.grestore(); }

    void box(Rect const& bounds, RGBColor const& face, FixCoord corner)
    {
        drawRounded(bounds, face, corner, PathPaint::Fill);
        drawRounded(insetBy(bounds, point / 2), frameColor(), corner, PathPaint::Stroke);
    }
    // From the first corner to the last, where it stays open.
    void openBox(std::span<Point const, 4> corners, RGBColor const& face, FixCoord corner)
    {
        for (const PathPaint paint : {PathPaint::Fill, PathPaint::Stroke}) {
            graphics.setForeground(paint == PathPaint::Fill ? face : frameColor());
            graphics.newPath(corners[0]);
            graphics.arcTo(corners[1], corners[2], corner);
            graphics.arcTo(corners[2], corners[3], corner);
            graphics.lineTo(corners[3]);
            graphics.drawPath(paint);
        }
    }
    void disk(Rect const& bounds, RGBColor const& face)
    {
        graphics.setForeground(face);
        graphics.paintOval(bounds);
        graphics.setForeground(frameColor());
        graphics.frameOval(insetBy(bounds, point / 2));
    }
    // Marks are half as strong while the control is disabled.
    void beginMark(RGBColor const& color = markGray)
    {
        graphics.setForeground(color);
        graphics.setOpacity(info.enabled ? 1 : 0.5);
    }
    // Fractions of the bounds.
    void polygon(Rect const& bounds, std::span<FloatPoint const> corners)
    {
        InlineArray<8, Point> points;
        for (FloatPoint const& corner : corners)
            points.add({bounds.left + FixCoord(bounds.width() * corner.x),
                        bounds.top + FixCoord(bounds.height() * corner.y)});
        graphics.fillPolygon(points, nullptr);
    }

private:
    RGBColor frameColor() const { return info.focused ? accent : frameGray; }
    void drawRounded(Rect const& bounds, RGBColor const& color, FixCoord corner, PathPaint paint)
    {
        graphics.setForeground(color);
        graphics.newPath({});
        graphics.addRoundRect(bounds, 2 * corner, 2 * corner);
        graphics.drawPath(paint);
    }

    Graphics& graphics;
    ControlInfo const& info;
};

constexpr std::array<FloatPoint, 3> triangleRight{{{0.2, 0.075}, {0.2, 0.925}, {1.0, 0.5}}};
constexpr std::array<FloatPoint, 3> triangleDown{{{0.075, 0.2}, {0.925, 0.2}, {0.5, 1.0}}};

FixCoord bySize(ControlInfo const& info, std::array<int, 4> const& points)
{
    return points[std::size_t(info.sizeClass)] * point;
}

// The square of this side in the middle of the bounds.
Rect squareInside(Rect const& bounds, FixCoord side)
{
    const FixCoord left = bounds.left + (bounds.width() - side) / 2;
    const FixCoord top = bounds.top + (bounds.height() - side) / 2;
    return {left, top, left + side, top + side};
}

// How far a button's frame lies outside its content.
Rect frameMargins(ButtonKind kind)
{
    constexpr FixCoord arrow = 12 * point;
    switch (kind) {
    case ButtonKind::Automatic:
    case ButtonKind::None:
    case ButtonKind::Frameless:
        return {};
    case ButtonKind::Tab:
    case ButtonKind::ActiveTab:
        return {2 * point, 2 * point, 2 * point, 2 * point};
    case ButtonKind::Popup:
    case ButtonKind::ActionMenu:
        return {4 * point, 4 * point, 4 * point + arrow, 4 * point};
    default:
        return {4 * point, 4 * point, 4 * point, 4 * point};
    }
}

// Open towards the pane, whose frame only the selected tab covers.
void drawTab(Painter& painter, ButtonInfo const& info)
{
    const bool isActive = info.kind == ButtonKind::ActiveTab;
    const Rect edge = insetBy(info.bounds, point / 2);
    const FixCoord hidden = isActive ? 0 : point; // behind the frame
    const Rect base{info.bounds.left + hidden, info.bounds.top + hidden, info.bounds.right - hidden,
                    info.bounds.bottom - hidden};
    std::array<Point, 4> corners;
    switch (info.side) {
    case TabSide::Top:
        corners = {{{edge.left, base.bottom},
                    {edge.left, edge.top},
                    {edge.right, edge.top},
                    {edge.right, base.bottom}}};
        break;
    case TabSide::Bottom:
        corners = {{{edge.left, base.top},
                    {edge.left, edge.bottom},
                    {edge.right, edge.bottom},
                    {edge.right, base.top}}};
        break;
    case TabSide::Left:
        corners = {{{base.right, edge.top},
                    {edge.left, edge.top},
                    {edge.left, edge.bottom},
                    {base.right, edge.bottom}}};
        break;
    case TabSide::Right:
        corners = {{{base.left, edge.top},
                    {edge.right, edge.top},
                    {edge.right, edge.bottom},
                    {base.left, edge.bottom}}};
    }
    painter.openBox(corners, isActive ? faceColor(info, white) : shade(faceColor(info), 0.94), 3 * point);
}

double clampedFraction(double value)
{
    return value > 0 ? std::min(value, 1.0) : 0.0;
}

void draw(Graphics& graphics, ButtonInfo const& info)
{
    const Rect margins = frameMargins(info.kind);
    if (margins == Rect{})
        return;
    Painter painter(graphics, info);
    switch (info.kind) {
    case ButtonKind::Tab:
    case ButtonKind::ActiveTab:
        drawTab(painter, info);
        return;
    case ButtonKind::Framed:
    case ButtonKind::InputField:
        painter.box(info.bounds, faceColor(info, white), 0);
        return;
    case ButtonKind::Palette:
    case ButtonKind::FramedPalette:
        painter.box(info.bounds, faceColor(info), 0);
        return;
    case ButtonKind::DefaultButton:
        painter.box(info.bounds, faceColor(info, {0xD0D0, 0xE2E2, 0xF8F8}), 3 * point);
        return;
    default:
        painter.box(info.bounds, info.on ? shade(faceColor(info), 0.85) : faceColor(info), 3 * point);
    }
    if (info.kind != ButtonKind::Popup && info.kind != ButtonKind::ActionMenu)
        return;
    Rect right = info.bounds;
    right.left = right.right - margins.right;
    painter.beginMark();
    painter.polygon(squareInside(right, 6 * point), triangleDown);
}

void draw(Graphics& graphics, CheckboxInfo const& info)
{
    Painter painter(graphics, info);
    const Rect box = squareInside(info.bounds, std::min(info.bounds.width(), info.bounds.height()));
    const FixCoord side = box.width();
    if (info.radio)
        painter.disk(box, faceColor(info, white));
    else
        painter.box(box, faceColor(info, white), 2 * point);
    if (info.value == 0)
        return;
    painter.beginMark();
    if (info.value != 1) {
        const FixCoord middle = box.top + side / 2;
        graphics.paintRect({box.left + side / 4, middle - point, box.right - side / 4, middle + point});
    } else if (info.radio) {
        graphics.paintOval(insetBy(box, side * 5 / 16));
    } else {
        graphics.setLineWidth(side / 7);
        const std::array<Point, 3> tick{{{box.left + side / 4, box.top + side / 2},
                                         {box.left + side * 7 / 16, box.top + side * 11 / 16},
                                         {box.left + side * 3 / 4, box.top + side / 4}}};
        graphics.polyLine(tick);
    }
}

void draw(Graphics& graphics, OpenerInfo const& info)
{
    Painter painter(graphics, info);
    painter.beginMark(info.pressed ? shade(frameGray, 0.55) : frameGray);
    painter.polygon(info.bounds, info.open ? triangleDown : triangleRight);
}

// The thumb moves between the ends of the bounds; an upright slider has its start below.
void draw(Graphics& graphics, SliderInfo const& info)
{
    Painter painter(graphics, info);
    const auto [thumbWidth, thumbHeight] = graphics.controlSize(info);
    Rect const& bounds = info.bounds;
    const bool isPad = info.kind == SliderKind::TwoDimensional;
    const bool isVertical = info.isVertical();
    const double upright = clampedFraction(isPad ? info.secondValue : info.value);
    const double across = clampedFraction(info.value);

    Rect thumb = squareInside(bounds, thumbWidth);
    if (isPad || isVertical) {
        thumb.top = bounds.top + FixCoord((bounds.height() - thumbHeight) * (1 - upright));
        thumb.bottom = thumb.top + thumbHeight;
    }
    if (isPad || !isVertical) {
        thumb.left = bounds.left + FixCoord((bounds.width() - thumbWidth) * across);
        thumb.right = thumb.left + thumbWidth;
    }

    if (isPad) {
        painter.box(bounds, faceColor(info, white), 2 * point);
    } else {
        constexpr FixCoord halfTrack = 2 * point;
        Rect track = bounds;
        if (isVertical) {
            track.left = (bounds.left + bounds.right) / 2 - halfTrack;
            track.right = track.left + 2 * halfTrack;
        } else {
            track.top = (bounds.top + bounds.bottom) / 2 - halfTrack;
            track.bottom = track.top + 2 * halfTrack;
        }
        painter.box(track, shade(faceGray, 0.9), halfTrack);
    }
    painter.disk(insetBy(thumb, point), info.enabled ? faceColor(info, white) : faceGray);
    DrawSliderOutOfRangeMarker(graphics, bounds, isPad ? info.secondValue : info.value, isPad || isVertical);
    if (isPad)
        DrawSliderOutOfRangeMarker(graphics, bounds, info.value, false);
}

void draw(Graphics& graphics, ProgressBarInfo const& info)
{
    Painter painter(graphics, info);
    painter.box(info.bounds, faceColor(info, white), 3 * point);
    Rect bar = insetBy(info.bounds, 2 * point);
    if (bar.isEmpty())
        return;
    if (info.value < 0) {
        // A piece of a quarter runs along while the end is unknown.
        const double phase = clampedFraction(info.phase - std::floor(info.phase));
        const FixCoord piece = bar.width() / 4;
        bar.left += FixCoord((bar.width() - piece) * phase);
        bar.right = bar.left + piece;
    } else {
        bar.right = bar.left + FixCoord(bar.width() * clampedFraction(info.value));
    }
    painter.beginMark(accent);
    graphics.paintRect(bar);
}

void draw(Graphics& graphics, PanelInfo const& info)
{
    Painter painter(graphics, info);
    painter.box(info.bounds,
                info.background() ? *info.background() : graphics.windowBackgroundColor(info.windowFrame),
                3 * point);
}

void draw(Graphics& graphics, TabPaneInfo const& info)
{
    Painter(graphics, info).box(info.bounds, info.background() ? *info.background() : white, 3 * point);
}

Point square(FixCoord side)
{
    return {side, side};
}

Point sizeOf(CheckboxInfo const& info)
{
    return square(bySize(info, {13, 13, 11, 9}));
}

Point sizeOf(OpenerInfo const& info)
{
    return square(bySize(info, {12, 10, 8, 6}));
}

Point sizeOf(SliderInfo const& info)
{
    return square(bySize(info, {18, 16, 12, 10}));
}

Point sizeOf(ProgressBarInfo const&)
{
    return {160 * point, 12 * point};
}

// Others are as large as their content wants.
Point sizeOf(ControlInfo const&)
{
    return {};
}

}

bool ButtonFrameInvertsWhenPressed(TypedColor const* background, ButtonKind kind)
{
    if (kind == ButtonKind::None || kind == ButtonKind::Frameless)
        return true;
    return background && background->isColor();
}

void DrawSliderOutOfRangeMarker(Graphics& graphics, Rect const& track, double value, bool vertical)
{
    constexpr double tolerance = 0.000001;
    const bool isAbove = value > 1 + tolerance;
    const bool isBelow = value < -tolerance;
    if (!isBelow && !isAbove)
        return;
    constexpr FixCoord size = 4 * point;
    const FixCoord middleX = (track.left + track.right) / 2, middleY = (track.top + track.bottom) / 2;
    const bool atStart = vertical ? isAbove : isBelow;
    const FixCoord outward = atStart ? -size : size;
    std::array<Point, 3> triangle;
    if (vertical) {
        const FixCoord end = atStart ? track.top + size : track.bottom - size;
        triangle = {{{middleX - size / 2, end}, {middleX + size / 2, end}, {middleX, end + outward}}};
    } else {
        const FixCoord end = atStart ? track.left + size : track.right - size;
        triangle = {{{end, middleY - size / 2}, {end, middleY + size / 2}, {end + outward, middleY}}};
    }
    constexpr RGBColor red{0xFFFF, 0, 0};
    graphics.fillPolygon(triangle, &red);
}

void Graphics::drawControl(ControlInfo const& info)
{
    VisitControl(info, [this](auto const& control) { draw(*this, control); });
}

Point Graphics::controlSize(ControlInfo const& info)
{
    Point size;
    VisitControl(info, [&](auto const& control) { size = sizeOf(control); });
    return {FixCoord(size.x * info.magnification), FixCoord(size.y * info.magnification)};
}

Rect Graphics::buttonFrameRectFromContent(ButtonInfo const& info)
{
    const Rect margins = frameMargins(info.kind);
    return {info.bounds.left - margins.left, info.bounds.top - margins.top, info.bounds.right + margins.right,
            info.bounds.bottom + margins.bottom};
}

Rect Graphics::buttonContentRectFromFrame(ButtonInfo const& info)
{
    const Rect margins = frameMargins(info.kind);
    return {info.bounds.left + margins.left, info.bounds.top + margins.top, info.bounds.right - margins.right,
            info.bounds.bottom - margins.bottom};
}

void Graphics::layOutPanel(PanelInfo& info)
{
    info.bounds = insetBy(info.content, -2 * point);
    info.outer = info.bounds;
    if (!info.hasTitle)
        return;
    const FixCoord width = info.title.width(), height = info.title.height();
    info.title.left = info.content.left;
    info.title.top = info.bounds.top - height / 2;
    info.title.right = info.title.left + width;
    info.title.bottom = info.title.top + height;
    UniteRects(info.outer, info.bounds, info.title);
}
