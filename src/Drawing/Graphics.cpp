// The graphics state, sessions and documents.
#include "Drawing/Graphics.h"

#include "Drawing/LegibleText.h"
#include "Foundation/Assertions.h"
#include "Foundation/ClipPolygon.h"
#include "Options/Font.h"

#include <cmath>

namespace {

bool isFinite(Transform2D const& transform)
{
    for (double value : {transform.a, transform.b, transform.c, transform.d, transform.tx, transform.ty})
        if (!std::isfinite(value))
            return false;
    return true;
}

}

Graphics::Graphics(DesktopWindow* window) : window(window)
{}

Graphics::~Graphics() = default;

bool Graphics::needsPictureOf(BlendedContent const& content)
{
    return content.isTranslucent || content.hasBlendedColors;
}

double Graphics::getPixelDensity() const
{
    constexpr double paper = 600.0 / 72;
    return paper;
}

void Graphics::endDocument(int)
{}
void Graphics::startPage(Rect const&, int)
{}
void Graphics::endPage(int)
{}
void Graphics::sendPostScript(std::string_view)
{}
void Graphics::includeCommentText(std::string_view, char const*)
{}

// Levels go one by one: a deep stack must not make a deep recursion.
Graphics::Level::~Level()
{
    while (above)
        above = std::move(above->above);
}

void Graphics::changed(StateAttribute which)
{
    level->changes |= which;
    stateChanges |= which;
}

template <class Value>
void Graphics::change(Value& attribute, Value const& value, StateAttribute which)
{
    if (attribute == value)
        return;
    attribute = value;
    changed(which);
}

void Graphics::gsave()
{
    if (!level->above) {
        level->above = std::make_unique<Level>();
        level->above->below = level;
    }
    level = level->above.get();
    level->changes = 0;
    level->state = *state;
    state = &level->state;
}

void Graphics::grestore()
{
    if (!CheckThat(level->below != nullptr))
        return;
    stateChanges |= level->changes;
    level = level->below;
    state = &level->state;
}

void Graphics::clipToRect(Rect const& rect, bool intersect)
{
    if (!state->transform.keepsAxes()) {
        ClipPolygon polygon;
        polygon.setRect(rect, Transform2D());
        clipToConvexPolygon(polygon, intersect);
        return;
    }
    Rect device = rect;
    if (!state->transform.isIdentity())
        Transform2D::mapRect(device, state->transform, rect);
    if (rect.isEmpty())
        device = EmptyRect;
    if (intersect && !state->isClipRect()) {
        ClipPolygon shape;
        shape.setRect(device, Transform2D());
        state->narrowClip(shape);
    } else {
        if (intersect)
            IntersectRects(device, state->clipBounds, device);
        state->setClipRect(device);
    }
    changed(StateClip);
}

void Graphics::clipToConvexPolygon(ClipPolygon const& polygon, bool intersect)
{
    ClipPolygon device;
    device.setPoints(polygon.getPoints(), state->transform);
    if (!intersect)
        state->setClipRect(UnboundedRect);
    state->narrowClip(device);
    changed(StateClip);
}

void Graphics::setLineWidth(FixCoord width)
{
    change(state->lineWidth, std::abs(FixCoordToPoints(width)) * state->lengthScale(), StateLineWidth);
}

void Graphics::setFont(Font* font)
{
    change(state->font, font, StateFont);
    if (!font)
        return;
    setForeground(ShownFontColor(font));
    setOpacity(GetFontOpacity(font));
}

void Graphics::setOpacity(double opacity)
{
    change(state->opacity, opacity > 0 ? std::min(opacity, 1.0) : 0.0, StateOpacity);
}

void Graphics::setForeground(RGBColor const& color)
{
    if (TypedColorToRGBColor(state->color) != color)
        setColor(TypedColor(color));
}

void Graphics::setColor(TypedColor const& color)
{
    change(state->color, color, StateColor);
}

// Lengths that are all zero would never end a dash.
void Graphics::setDashing(std::span<FixCoord const> lengths)
{
    SparseList<double> device;
    const double scale = state->lengthScale();
    double total = 0;
    for (FixCoord length : lengths) {
        const double deviceLength = std::abs(FixCoordToPoints(length)) * scale;
        device.push_back(deviceLength);
        total += deviceLength;
    }
    if (total == 0)
        device.clear();
    change(state->dashing, device, StateDashing);
}

void Graphics::setLineCap(LineCap cap)
{
    change(state->lineCap, cap, StateLineCap);
}

void Graphics::setLineJoin(LineJoin join)
{
    change(state->lineJoin, join, StateLineJoin);
}

void Graphics::setMiterLimit(double limit)
{
    constexpr double most = 1000; // documents can't tell of an endless one
    change(state->miterLimit, limit >= 1 ? std::min(limit, most) : 1.0, StateMiterLimit);
}

void Graphics::setAntialiasing(bool on)
{
    change(state->antialiasing, on, StateAntialiasing);
}

void Graphics::concatTransform(Transform2D const& transform)
{
    if (!transform.isIdentity())
        setTransform(Transform2D::multiply(state->transform, transform));
}

// Content whose place is no number is drawn nowhere.
void Graphics::setTransform(Transform2D const& transform)
{
    if (!isFinite(transform)) {
        state->setClipRect(EmptyRect);
        changed(StateClip);
        return;
    }
    state->transform = transform;
    changed(StateTransform);
}
