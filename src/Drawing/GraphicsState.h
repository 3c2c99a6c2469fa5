// One level of a drawing object's graphics state: pen, colour, font, clip and transform.
#pragma once

#include "Containers/Array.h"
#include "Foundation/Geometry.h"
#include "Foundation/Transform2D.h"
#include "Options/TypedColor.h"

#include <memory>

class ClipPolygon;
struct Font;

enum class LineCap : uint8_t
{
    Butt,
    Round,
    Square
};
enum class LineJoin : uint8_t
{
    Miter,
    Round,
    Bevel
};

// What a level changed, and what a back end has not yet taken over.
enum StateAttribute : unsigned
{
    StateLineWidth = 0x1,
    StateFont = 0x2,
    StateOpacity = 0x4,
    StateColor = 0x8,
    StateDashing = 0x10,
    StateLineCap = 0x20,
    StateLineJoin = 0x40,
    StateMiterLimit = 0x80,
    StateAntialiasing = 0x100,
    StateClip = 0x200,
    StateTransform = 0x400,
    StateEverything = 0xFFFFFFFF
};

// A drawing object's levels stay linked after they are popped, so that pushing one again allocates nothing.
class GraphicsState
{
public:
    GraphicsState() = default;
    ~GraphicsState();
    GraphicsState(GraphicsState const&) = delete;
    GraphicsState& operator=(GraphicsState const&) = delete;

    // What this level changed.
    unsigned changedAttributes() const { return which; }

    // In user space. Lengths are kept in device points, so a later change of the transform leaves the pen as
    // it looks.
    FixCoord getLineWidth() const { return PointsToFixCoord(lineWidth / lengthScale()); }
    double getDeviceLineWidth() const { return lineWidth; }
    bool isDashed() const { return !dashing.isEmpty(); }
    Array<double> const& getDeviceDashing() const { return dashing; }

    Font* getFont() const { return font; }
    double getOpacity() const { return opacity; }
    TypedColor const& getColor() const { return color; }
    LineCap getLineCap() const { return lineCap; }
    LineJoin getLineJoin() const { return lineJoin; }
    double getMiterLimit() const { return miterLimit; }
    bool getAntialiasing() const { return antialiasing; }

    // From user space to the device: the product of all levels' transforms.
    Transform2D const& transform() const { return cumulative; }
    Transform2D const& inverseTransform() const;

    // The clip, always convex, is in device coordinates: the rectangle around it, whether it is just that,
    // and whether it hides everything.
    Rect const& getClipBounds() const { return clipBounds; }
    bool isClipRect() const { return clip.isEmpty(); }
    bool isClippedAway() const { return clipBounds.isEmpty(); }
    // Its corners.
    void getClip(ClipPolygon& out) const;

private:
    friend class Graphics;

    void copyFrom(GraphicsState const& below);
    void setClipRect(Rect const& deviceRect);
    void narrowClip(ClipPolygon const& deviceShape);
    // Device units to a user unit.
    double lengthScale() const;

    GraphicsState* saved = nullptr;
    std::unique_ptr<GraphicsState> next;
    unsigned which = 0;

    double lineWidth = 1;
    InlineArray<8, double> dashing;
    LineCap lineCap = LineCap::Square;
    LineJoin lineJoin = LineJoin::Miter;
    bool antialiasing = true;
    Font* font = nullptr;
    double opacity = 1;
    double miterLimit = 10;
    TypedColor color{RGBColor{}};

    Rect clipBounds = LargeRect;
    // The corners of a clip that is no rectangle.
    Array<Point> clip;

    Transform2D cumulative;
    mutable Transform2D inverse;
    mutable bool inverseIsStale = false;
};
