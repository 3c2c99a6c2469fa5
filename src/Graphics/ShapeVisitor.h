// What a primitive looks like, piece by piece, in drawing coordinates: points, y down, the same that
// CoordinateFrames gives. Coordinates are finite.
#pragma once

#include "Foundation/Geometry.h"

#include <limits>
#include <numbers>
#include <span>

// What of the primitive's style a piece takes: colour, opacity, thickness, dashes.
enum class ShapePart : std::uint8_t
{
    Line,
    Face,
    Edge
};

// Blended from point to point; as many as there are points, or none.
struct PointColors
{
    std::span<RGBColor const> colors;
    std::span<float const> opacities;
};

// An ellipse, or a part of one: center + cos t · first + sin t · second.
struct ShapeEllipse
{
    FloatPoint center, first, second;
    double start = 0, end = 2 * std::numbers::pi;

    bool isWhole() const { return end - start >= 2 * std::numbers::pi; }
};

class ShapeVisitor
{
public:
    virtual ~ShapeVisitor() = default;

    // What it tells apart, in drawing coordinates; 0 is everything. Whoever only measures needs the points
    // furthest out.
    static constexpr double OnlyBounds = std::numeric_limits<double>::infinity();
    virtual double finest() const { return 0; }

    // One without length is a dot.
    virtual void line(std::span<FloatPoint const> points, bool isClosed, ShapePart part,
                      PointColors const& colors = {}) = 0;
    virtual void area(std::span<FloatPoint const> points, PointColors const& colors = {}) = 0;
    // As large as the style's PointSize.
    virtual void dots(std::span<FloatPoint const> centers, PointColors const& colors = {}) = 0;
    // An arc as a line or an edge, a sector as a face.
    virtual void ellipse(ShapeEllipse const& ellipse, ShapePart part) = 0;
};

// The length of a style in drawing coordinates: Thickness, EdgeThickness or PointSize.
