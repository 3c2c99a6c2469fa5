// Draws nothing, and tells which area the drawing would have touched.
#pragma once

#include "Drawing/DrawnArea.h"
#include "Drawing/NGraphics.h"

class RectangleGraphics : public NGraphics
{
public:
    using NGraphics::NGraphics;

    // In device coordinates; EmptyRect while nothing was drawn.
    NRect const& getBounds() const { return area.bounds(); }
    void resetBounds() { area.reset(); }

    ColorMode colorMode(bool, bool) override { return ColorMode::Draw; }
    void polyLine(std::span<NPoint const> points) override;
    void framePolygon(std::span<NPoint const> points) override;
    void paintOval(NRect const& oval, double start, double end) override;
    void fillPolygon(std::span<NPoint const> points, RGBColor const* color) override;
    void fillTriangleMesh(std::span<NPoint const, 3> points, std::span<RGBColor const, 3> colors,
                          std::span<float const, 3> alphas) override;
    NRect scrollRect(NRect const& rect, FixCoord dx, FixCoord dy) override;

protected:
    void drawText_(std::u16string_view characters, NPoint const& point) override;
    void paintRect_(FloatRect const& rect) override;
    void drawBitmap_(NBitmap* bitmap, FloatRect const& rect) override;
    void drawPath_(NGConcretePath const& path, bool stroke, bool fill) override;
    bool togglePolygon_(std::span<NPoint const> points, RGBColor const& mask) override;

private:
    DrawnArea area;
};

// Swallows everything.
class NullGraphics final : public NGraphics
{
public:
    using NGraphics::NGraphics;

    void fillPolygon(std::span<NPoint const> points, RGBColor const* color) override;

protected:
    void drawText_(std::u16string_view characters, NPoint const& point) override;
    void drawBitmap_(NBitmap* bitmap, FloatRect const& rect) override;
    void drawPath_(NGConcretePath const& path, bool stroke, bool fill) override;
};
