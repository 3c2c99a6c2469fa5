// One level of a drawing object's graphics state: pen, colour, font, clip and transform.
#pragma once

#include "Containers/NArray.h"
#include "Foundation/Geometry.h"
#include "Foundation/Transform2D.h"
#include "Options/TypedColor.h"

#include <memory>

class NPolygon;
struct sNoteFont;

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
class NGState
{
public:
    NGState() = default;
    ~NGState();
    NGState(NGState const&) = delete;
    NGState& operator=(NGState const&) = delete;

    // What this level changed.
    unsigned getWhich() const { return which; }

    // In user space. Lengths are kept in device points, so a later change of the transform leaves the pen as
    // it looks.
    FixCoord getLineWidth() const { return PointsToFixCoord(lineWidth / lengthScale()); }
    double getDeviceLineWidth() const { return lineWidth; }
    bool isDashed() const { return !dashing.isEmpty(); }
    NArray<double> const& getDeviceDashing() const { return dashing; }

    sNoteFont* getFont() const { return font; }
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
    NRect const& getClipBounds() const { return clipBounds; }
    bool isClipRect() const { return clip.isEmpty(); }
    bool isClippedAway() const { return clipBounds.isEmpty(); }
    // Its corners.
    void getClip(NPolygon& out) const;

private:
    friend class NGraphics;

    void copyFrom(NGState const& below);
    void setClipRect(NRect const& deviceRect);
    void narrowClip(NPolygon const& deviceShape);
    // Device units to a user unit.
    double lengthScale() const;

    NGState* saved = nullptr;
    std::unique_ptr<NGState> next;
    unsigned which = 0;

    double lineWidth = 1;
    NStaticArray<8, double> dashing;
    LineCap lineCap = LineCap::Square;
    LineJoin lineJoin = LineJoin::Miter;
    bool antialiasing = true;
    sNoteFont* font = nullptr;
    double opacity = 1;
    double miterLimit = 10;
    TypedColor color{RGBColor{}};

    NRect clipBounds = LargeNRect;
    // The corners of a clip that is no rectangle.
    NArray<NPoint> clip;

    Transform2D cumulative;
    mutable Transform2D inverse;
    mutable bool inverseIsStale = false;
};
