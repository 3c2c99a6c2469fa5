// Draws on the surface of a window, a bitmap or a printed page. With whole points it has the look of old
// screens: nothing is antialiased, and lines and text keep to the pixels of magnification 1.
#pragma once

#include "Drawing/DrawnArea.h"
#include "Drawing/NGraphics.h"

#include <memory>

class DrawingSurface;
class SurfacePainter;

class QuartzGraphics : public NGraphics
{
public:
    QuartzGraphics(MacWindow* window, DrawingSurface& surface, bool wholePoints = false);
    ~QuartzGraphics() override;

    bool keepsToWholePoints() const;
    bool hasPixels() const override;
    double getPixelDensity() const override;

    // Has the window show what was drawn since the last time.
    void flush() override;

    void polyLine(std::span<NPoint const> points) override;
    void drawPoints(std::span<NPoint const> points, FixCoord size) override;
    void framePolygon(std::span<NPoint const> points) override;
    void fillPolygon(std::span<NPoint const> points, RGBColor const* color) override;

    void drawControl(ControlInfo const& info) override;
    NPoint controlSize(ControlInfo const& info) override;

    void highlightRect(NRect const& rect, bool frame, bool roundTop, bool roundBottom) override;

    NRect scrollRect(NRect const& rect, FixCoord dx, FixCoord dy) override;

protected:
    void drawText_(std::u16string_view characters, NPoint const& point) override;
    void paintRect_(FloatRect const& rect) override;
    void drawBitmap_(NBitmap* bitmap, FloatRect const& rect) override;
    void drawPath_(NGConcretePath const& path, bool stroke, bool fill) override;
    bool togglePolygon_(std::span<NPoint const> points, RGBColor const& mask) override;

private:
    // Answers false where there are no pixels of 32 bits.
    template <class Change>
    bool changePixels(std::span<NPoint const> points, Change&& change);
    // The painter with the present state; null when nothing can be seen.
    SurfacePainter* readyPainter();
    // The same for an element with these bounds.
    SurfacePainter* beginElement(NRect const& rect);
    void strokeLines(std::span<NPoint const> points, bool isClosed);

    // Calls draw(style, painter); false when the control has to be drawn with the interface's own shapes.
    template <class Draw>
    bool drawInStyle(ControlInfo const& info, Draw&& draw);

    std::unique_ptr<SurfacePainter> painter;
    DrawnArea touched;
};
