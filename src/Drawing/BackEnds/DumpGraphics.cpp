#include "Drawing/BackEnds/DumpGraphics.h"

#include "Drawing/ShadedTriangles.h"
#include "Foundation/ClipPolygon.h"
#include "Foundation/Text/UTF8.h"
#include "Images/Bitmap.h"
#include "Options/Font.h"

#include <cstring>

namespace {

// Whether people can read the character; the private ones look different everywhere.
bool isReadable(char16_t c)
{
    return (c >= ' ' && c < 0x7F) || (c > 0xA0 && c < 0xE000) || (c >= 0xF900 && c < 0xFFFE);
}

void putQuoted(DocumentText& output, std::u16string_view characters)
{
    std::u16string text;
    for (char16_t c : characters) {
        char escape[8];
        std::snprintf(escape, sizeof escape, "\\:%04x", unsigned(c));
        if (c == '"' || c == '\\')
            text += {u'\\', c};
        else if (isReadable(c))
            text += c;
        else
            text.append(escape, escape + std::strlen(escape));
    }
    output.put('"', ToUTF8(text), '"');
}

char const* nameOf(ButtonKind kind)
{
    constexpr char const* names[] = {
        "Automatic",     "None",         "Frameless",   "Framed",        "DialogBox",         "Palette",
        "FramedPalette", "Tab",          "ActiveTab",   "AbuttingRight", "AbuttingLeftRight", "AbuttingLeft",
        "DefaultButton", "CancelButton", "ColorSetter", "Popup",         "ActionMenu",        "InputField"};
    return names[int(kind) - 1];
}

void put(DocumentText& output, ButtonInfo const& info)
{
    output.put("button ", nameOf(info.kind), info.on ? " on" : "");
}

void put(DocumentText& output, CheckboxInfo const& info)
{
    output.put(info.radio ? "radio button " : "checkbox ", info.value == 0   ? "off"
                                                           : info.value == 1 ? "on"
                                                                             : "mixed");
}

void put(DocumentText& output, OpenerInfo const& info)
{
    output.put(info.open ? "opener open" : "opener closed");
}

void put(DocumentText& output, SliderInfo const& info)
{
    output.put(info.isVertical() ? "upright slider " : "slider ", info.value);
    if (info.kind == SliderKind::TwoDimensional)
        output.put(',', info.secondValue);
}

void put(DocumentText& output, ProgressBarInfo const& info)
{
    if (info.value < 0)
        output.put("progress unknown");
    else
        output.put("progress ", info.value);
}

void put(DocumentText& output, ControlInfo const&)
{
    output.put("panel");
}

}

void DumpGraphics::begin(std::string_view name)
{
    if (takeStateChanges() & StateClip) {
        std::string clip = clipText();
        if (clip != writtenClip)
            output.put("clip ", writtenClip = std::move(clip), '\n');
    }
    output.put(name);
}

std::string DumpGraphics::clipText() const
{
    GraphicsState const& state = *getState();
    Rect const& bounds = state.clipBounds;
    if (bounds == LargeRect)
        return noClip;
    DocumentText text;
    if (state.isClipRect()) {
        text.put(Point{bounds.left, bounds.top}, ' ', FixCoordToPoints(bounds.width()), 'x',
                 FixCoordToPoints(bounds.height()));
        return text.take();
    }
    ClipPolygon clip;
    state.getClip(clip);
    for (Point const& corner : clip.getPoints())
        text.put(text.view().empty() ? "" : " ", corner);
    return text.take();
}

void DumpGraphics::putRect(Rect const& rect)
{
    Transform2D const& transform = getState()->transform;
    if (!transform.keepsAxes()) {
        const Point corners[] = {{rect.left, rect.top},
                                 {rect.right, rect.top},
                                 {rect.right, rect.bottom},
                                 {rect.left, rect.bottom}};
        putPoints(corners);
        return;
    }
    Rect device = rect;
    if (!transform.isIdentity())
        Transform2D::mapRect(device, transform, rect);
    output.put(' ', Point{device.left, device.top}, ' ', FixCoordToPoints(device.width()), 'x',
               FixCoordToPoints(device.height()));
}

void DumpGraphics::putPoints(std::span<Point const> points)
{
    for (Point const& point : points)
        output.put(' ', getState()->transform.mapFixPoint(point));
}

void DumpGraphics::putAngles(double start, double end)
{
    if (start != 0 || end != 0)
        output.put(" from ", start, " to ", end);
}

void DumpGraphics::putColor(RGBColor const& color)
{
    char text[9];
    std::snprintf(text, sizeof text, " #%02x%02x%02x", color.red >> 8, color.green >> 8, color.blue >> 8);
    if (color != RGBColor{})
        output.put(text);
    if (getState()->opacity != 1)
        output.put(" opacity ", getState()->opacity);
}

void DumpGraphics::endFilled(RGBColor const* color)
{
    putColor(color ? *color : TypedColorToRGBColor(getState()->color));
    output.put('\n');
}

void DumpGraphics::endStroked()
{
    GraphicsState const& state = *getState();
    constexpr char const* caps[] = {" butt", " round", ""};
    constexpr char const* joins[] = {"", " round-joined", " bevelled"};
    if (state.lineWidth != 1)
        output.put(" width ", state.lineWidth);
    if (state.isDashed()) {
        output.put(" dashed");
        for (double length : state.dashing)
            output.put(' ', length);
    }
    output.put(caps[int(state.lineCap)], joins[int(state.lineJoin)]);
    endFilled();
}

void DumpGraphics::startPage(Rect const& page, int index)
{
    output.put("page ", index, ' ', FixCoordToPoints(page.width()), 'x', FixCoordToPoints(page.height()),
               '\n');
}

void DumpGraphics::endPage(int index)
{
    output.put("end of page ", index, '\n');
}

void DumpGraphics::sendPostScript(std::string_view text)
{
    output.put("postscript ", text, '\n');
}

void DumpGraphics::drawText_(std::u16string_view characters, Point const& point)
{
    Font const* font = getState()->font;
    begin(hasTextCharacters(font) ? "text" : "glyphs");
    putPoints({&point, 1});
    if (hasTextCharacters(font))
        putQuoted(output.put(' '), characters);
    else
        for (char16_t code : characters)
            output.put(' ', int(code));
    output.put(' ', GetFontFamily(font), ' ',
               FixCoordToPoints(GetFontSize(font)) * GetFontMagnificationRatio(font));
    if (IsBoldFontWeight(GetFontWeight(font)))
        output.put(" bold");
    if (GetFontSlant(font) != PlainFontSlant)
        output.put(" italic");
    if (GetFontRotationAngle(font) != 0)
        output.put(" turned ", GetFontRotationAngle(font) / 16.0);
    Transform2D const& transform = getState()->transform;
    if (transform.hasLinearPart())
        output.put(" under ", transform.a, ' ', transform.b, ' ', transform.c, ' ', transform.d);
    endFilled();
}

void DumpGraphics::polyLine(std::span<Point const> points)
{
    begin("line");
    putPoints(points);
    endStroked();
}

void DumpGraphics::framePolygon(std::span<Point const> points)
{
    begin("outline");
    putPoints(points);
    endStroked();
}

void DumpGraphics::frameRect(Rect const& rect)
{
    begin("frame");
    putRect(rect);
    endStroked();
}

void DumpGraphics::frameOval(Rect const& oval, double start, double end)
{
    begin("frame oval");
    putRect(oval);
    putAngles(start, end);
    endStroked();
}

void DumpGraphics::paintRect_(FloatRect const& rect)
{
    begin("paint");
    putRect(FloatRectToRect(rect));
    endFilled();
}

void DumpGraphics::paintOval(Rect const& oval, double start, double end)
{
    begin("paint oval");
    putRect(oval);
    putAngles(start, end);
    endFilled();
}

void DumpGraphics::fillPolygon(std::span<Point const> points, RGBColor const* color)
{
    begin("polygon");
    putPoints(points);
    endFilled(color);
}

void DumpGraphics::shadeTriangles(std::span<ShadedCorner const> corners)
{
    for (std::size_t i = 0; i < corners.size(); ++i) {
        auto const& [point, color, opacity] = corners[i];
        if (i % 3 == 0)
            begin("shaded");
        putPoints({&point, 1});
        putColor(color);
        if (opacity != 1)
            output.put('/', double(opacity));
        if (i % 3 == 2)
            output.put('\n');
    }
}

void DumpGraphics::eraseRect(Rect const& rect, int)
{
    begin("erase");
    putRect(rect);
    output.put('\n');
}

void DumpGraphics::highlightRect(Rect const& rect, RoundSides round)
{
    begin("highlight");
    putRect(rect);
    output.put(round.top ? " round-topped" : "", round.bottom ? " round-bottomed" : "", '\n');
}

void DumpGraphics::highlightFrame(Rect const& rect)
{
    begin("highlight");
    putRect(rect);
    output.put(" frame\n");
}

bool DumpGraphics::togglePolygon_(std::span<Point const> points, RGBColor const&)
{
    begin("invert");
    putPoints(points);
    output.put('\n');
    return true;
}

void DumpGraphics::drawPath_(GraphicsPath const& path, PathPaint paint)
{
    begin(paint == PathPaint::FillAndStroke ? "fill and stroke path "
          : paint == PathPaint::Stroke      ? "stroke path "
                                            : "fill path ");
    output.putPath(path);
    if (Strokes(paint))
        endStroked();
    else
        endFilled();
}

void DumpGraphics::drawControl(ControlInfo const& info)
{
    begin("");
    VisitControl(info, [this](auto const& control) { put(output, control); });
    putRect(info.bounds);
    output.put(info.enabled ? "" : " disabled", info.pressed ? " pressed" : "", info.hover ? " hot" : "",
               info.focused ? " focused" : "");
    if (info.background())
        putColor(*info.background());
    output.put('\n');
}

void DumpGraphics::drawBitmap_(Bitmap* bitmap, FloatRect const& rect)
{
    begin("image");
    putRect(FloatRectToRect(rect));
    if (bitmap && bitmap->pixels)
        output.put(" of ", bitmap->pixels->width(), 'x', bitmap->pixels->height(), " pixels");
    output.put('\n');
}

Rect DumpGraphics::scrollRect(Rect const& rect, FixCoord dx, FixCoord dy)
{
    begin("scroll");
    putRect(rect);
    output.put(" by ", Point{dx, dy}, '\n');
    return rect;
}
