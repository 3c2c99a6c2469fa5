// The graphics state, sessions and documents.
#include "Drawing/NGraphics.h"

#include "Drawing/LegibleText.h"
#include "Foundation/Assertions.h"
#include "Foundation/NPolygon.h"
#include "Options/NoteFont.h"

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

NGraphics::NGraphics(MacWindow* window) : window(window)
{}

NGraphics::~NGraphics() = default;

ColorMode NGraphics::colorMode(bool opacity, bool vertexColors)
{
    return opacity || vertexColors ? ColorMode::Rasterize : ColorMode::Draw;
}

double NGraphics::getPixelDensity() const
{
    constexpr double paper = 600.0 / 72;
    return paper;
}

void NGraphics::endDocument(int)
{}
void NGraphics::startPage(NRect const&, int)
{}
void NGraphics::endPage(int)
{}
void NGraphics::sendPostScript(std::string_view)
{}
void NGraphics::includeCommentText(std::string_view, char const*)
{}

void NGraphics::changed(StateAttribute which)
{
    state->which |= which;
    stateChanges |= which;
}

template <class Value>
void NGraphics::change(Value& attribute, Value const& value, StateAttribute which)
{
    if (attribute == value)
        return;
    attribute = value;
    changed(which);
}

void NGraphics::gsave()
{
    if (!state->next) {
        state->next = std::make_unique<NGState>();
        state->next->saved = state;
    }
    state->next->copyFrom(*state);
    state = state->next.get();
}

void NGraphics::grestore()
{
    if (!FEAssert(state->saved != nullptr))
        return;
    stateChanges |= state->which;
    state = state->saved;
}

void NGraphics::clipToRect(NRect const& rect, bool intersect)
{
    if (!state->cumulative.keepsAxes()) {
        NPolygon polygon;
        polygon.setRect(rect, Transform2D());
        clipToConvexPolygon(polygon, intersect);
        return;
    }
    NRect device = rect;
    if (!state->cumulative.isIdentity())
        Transform2D::mapRect(device, state->cumulative, rect);
    if (rect.isEmpty())
        device = EmptyRect;
    if (intersect && !state->isClipRect()) {
        NPolygon shape;
        shape.setRect(device, Transform2D());
        state->narrowClip(shape);
    } else {
        if (intersect)
            SectNRect(device, state->clipBounds, device);
        state->setClipRect(device);
    }
    changed(StateClip);
}

void NGraphics::clipToConvexPolygon(NPolygon const& polygon, bool intersect)
{
    NPolygon device;
    device.setPoints(polygon.getPoints(), state->cumulative);
    if (!intersect)
        state->setClipRect(UnboundedNRect);
    state->narrowClip(device);
    changed(StateClip);
}

void NGraphics::setLineWidth(FixCoord width)
{
    change(state->lineWidth, std::abs(FixCoordToPoints(width)) * state->lengthScale(), StateLineWidth);
}

void NGraphics::setFont(sNoteFont* font)
{
    change(state->font, font, StateFont);
    if (!font)
        return;
    setForeground(ShownFontColor(font));
    setOpacity(GetNoteFontOpacity(font));
}

void NGraphics::setOpacity(double opacity)
{
    change(state->opacity, opacity > 0 ? std::min(opacity, 1.0) : 0.0, StateOpacity);
}

void NGraphics::setForeground(RGBColor const& color)
{
    if (TypedColorToRGBColor(state->color) != color)
        setColor(TypedColor(color));
}

void NGraphics::setColor(TypedColor const& color)
{
    change(state->color, color, StateColor);
}

// Lengths that are all zero would never end a dash.
void NGraphics::setDashing(std::span<FixCoord const> lengths)
{
    NStaticArray<8, double> device;
    const double scale = state->lengthScale();
    double total = 0;
    for (FixCoord length : lengths) {
        const double deviceLength = std::abs(FixCoordToPoints(length)) * scale;
        device.add(deviceLength);
        total += deviceLength;
    }
    if (total == 0)
        device.removeAll();
    if (device.isEqual(state->dashing))
        return;
    state->dashing.removeAll();
    state->dashing.addAll(device);
    changed(StateDashing);
}

void NGraphics::setLineCap(LineCap cap)
{
    change(state->lineCap, cap, StateLineCap);
}

void NGraphics::setLineJoin(LineJoin join)
{
    change(state->lineJoin, join, StateLineJoin);
}

void NGraphics::setMiterLimit(double limit)
{
    constexpr double most = 1000; // documents can't tell of an endless one
    change(state->miterLimit, limit >= 1 ? std::min(limit, most) : 1.0, StateMiterLimit);
}

void NGraphics::setAntialiasing(bool on)
{
    change(state->antialiasing, on, StateAntialiasing);
}

void NGraphics::concatTransform(Transform2D const& transform)
{
    if (!transform.isIdentity())
        setTransform(Transform2D::multiply(state->cumulative, transform));
}

// Content whose place is no number is drawn nowhere.
void NGraphics::setTransform(Transform2D const& transform)
{
    if (!isFinite(transform)) {
        state->setClipRect(EmptyRect);
        changed(StateClip);
        return;
    }
    state->cumulative = transform;
    state->inverseIsStale = true;
    changed(StateTransform);
}
