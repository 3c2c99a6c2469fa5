// What is done with shapes by all who have to do with them: drawing, measuring.
#pragma once

#include "Drawing/ShadedTriangles.h"
#include "Graphics/ShapeVisitor.h"

class CoordinateFrames;
class Graphics;
struct CellStyle;
enum class StyleOption : std::uint32_t;

// Thickness, EdgeThickness or PointSize of a style in drawing coordinates.
double StyleLengthIn(CoordinateFrames const& frames, CellStyle const* style, StyleOption option);

// Whether areas are filled, and whether they have an outline.
bool HasFace(CellStyle const* style);
bool HasEdge(CellStyle const* style);
// An area with that outline, as far as the style shows either.
void ShowArea(std::span<FloatPoint const> corners, CellStyle const* style, ShapeVisitor& visitor);
FloatPoint PointOfEllipse(ShapeEllipse const& ellipse, double angle);
// By its outline, for visitors to whom it is one area or line among others.
void ShowEllipseAsPoints(ShapeEllipse const& ellipse, ShapePart part, ShapeVisitor& visitor);

// Draws in the look of a style.
class ShapePainter final : public ShapeVisitor
{
public:
    // Where areas adjoin, smooth edges would let shine through what is behind.
    ShapePainter(Graphics& graphics, CoordinateFrames const& frames, CellStyle const* style,
                 bool areasAdjoin = false)
        : graphics(graphics), frames(frames), style(style), areasAdjoin(areasAdjoin)
    {}
    ~ShapePainter() override { drawSurface(); }

    double finest() const override;
    void line(std::span<FloatPoint const> points, bool isClosed, ShapePart part,
              PointColors const& colors) override;
    void area(std::span<FloatPoint const> points, PointColors const& colors) override;
    void dots(std::span<FloatPoint const> centers, PointColors const& colors) override;
    void ellipse(ShapeEllipse const& ellipse, ShapePart part) override;
    // What belongs to a line has its colour.
    void areaOfLine(std::span<FloatPoint const> corners);

private:
    void takeLook(ShapePart part);
    void drawSurface();

    Graphics& graphics;
    CoordinateFrames const& frames;
    CellStyle const* const style;
    bool const areasAdjoin;
    std::vector<ShadedCorner> surface; // of the areas so far, which are shaded together
};

// The rectangle around a shape with its lines, in the graphic's coordinates.
class ShapeExtent final : public ShapeVisitor
{
public:
    ShapeExtent(CoordinateFrames const& frames, CellStyle const* style) : frames(frames), style(style) {}

    // EmptyRect when there was no shape.
    Rect rect() const;

    double finest() const override { return OnlyBounds; }
    void line(std::span<FloatPoint const> points, bool isClosed, ShapePart part,
              PointColors const& colors) override;
    void area(std::span<FloatPoint const> points, PointColors const& colors) override;
    void dots(std::span<FloatPoint const> centers, PointColors const& colors) override;
    void ellipse(ShapeEllipse const& ellipse, ShapePart part) override;

private:
    void add(std::span<FloatPoint const> points, double around);

    CoordinateFrames const& frames;
    CellStyle const* const style;
    FloatRect found = {CoordinateLimit, -CoordinateLimit, -CoordinateLimit, CoordinateLimit};
};
