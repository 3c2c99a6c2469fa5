// One level of a drawing object's graphics state: pen, colour, font, clip and transform.
#pragma once

#include "Foundation/Geometry.h"
#include "Foundation/Transform2D.h"
#include "Options/TypedColor.h"

#include <vector>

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

// What a back end has not yet taken over.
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

// A list that hardly any state has: each save copies the state, and copying an empty list costs a look at it.
template <typename Item>
class SparseList : public std::vector<Item>
{
public:
    SparseList() = default;
    SparseList(SparseList const&) = default;
    SparseList& operator=(SparseList const& other)
    {
        if (!this->empty() || !other.empty())
            std::vector<Item>::operator=(other);
        return *this;
    }
};

struct GraphicsState
{
    // Lengths are kept in device points, so a later change of the transform leaves the pen as it looks.
    double lineWidth = 1;
    SparseList<double> dashing; // none for solid lines
    LineCap lineCap = LineCap::Square;
    LineJoin lineJoin = LineJoin::Miter;
    double miterLimit = 10;
    bool antialiasing = true;
    Font* font = nullptr;
    double opacity = 1;
    TypedColor color{RGBColor{}};

    // From user space to the device: the product of all levels' transforms.
    Transform2D transform;

    // The clip, always convex, is in device coordinates: the rectangle around it, and its corners where it is
    // no rectangle.
    Rect clipBounds = LargeRect;
    SparseList<Point> clipCorners;

    bool isDashed() const { return !dashing.empty(); }
    // Device units to a user unit.
    double lengthScale() const;
    FixCoord userLineWidth() const { return PointsToFixCoord(lineWidth / lengthScale()); }

    bool isClipRect() const { return clipCorners.empty(); }
    bool isClippedAway() const { return clipBounds.isEmpty(); }
    void getClip(ClipPolygon& out) const;
    void setClipRect(Rect const& deviceRect);
    void narrowClip(ClipPolygon const& deviceShape);
};
