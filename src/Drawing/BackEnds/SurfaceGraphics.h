// Draws on the surface of a window, a bitmap or a printed page. With whole points it has the look of old
// screens: nothing is antialiased, and lines and text keep to the pixels of magnification 1.
#pragma once

#include "Drawing/DrawnArea.h"
#include "Drawing/Graphics.h"

#include <memory>

class DrawingSurface;
class SurfacePainter;

class SurfaceGraphics : public Graphics
{
public:
    SurfaceGraphics(DesktopWindow* window, DrawingSurface& surface, bool wholePoints = false);
    ~SurfaceGraphics() override;

    bool keepsToWholePoints() const;
    bool hasPixels() const override;
    double getPixelDensity() const override;

    // Has the window show what was drawn since the last time.
    void flush() override;

    void polyLine(std::span<Point const> points) override;
    void drawPoints(std::span<Point const> points, FixCoord size) override;
    void framePolygon(std::span<Point const> points) override;
    void fillPolygon(std::span<Point const> points, RGBColor const* color) override;

    void drawControl(ControlInfo const& info) override;
    Point controlSize(ControlInfo const& info) override;

    void highlightRect(Rect const& rect, RoundSides round) override;

    Rect scrollRect(Rect const& rect, FixCoord dx, FixCoord dy) override;

protected:
    Rect shownArea() const override;
    void drawText_(std::u16string_view characters, Point const& point) override;
    void paintRect_(FloatRect const& rect) override;
    void drawBitmap_(Bitmap* bitmap, FloatRect const& rect) override;
    void drawPath_(GraphicsPath const& path, PathPaint paint) override;
    bool togglePolygon_(std::span<Point const> points, RGBColor const& mask) override;

private:
    // Answers false where there are no pixels of 32 bits.
    template <class Change>
    bool changePixels(std::span<Point const> points, Change&& change);
    // The painter with the present state; null when nothing can be seen.
    SurfacePainter* readyPainter();
    // The same for an element with these bounds.
    SurfacePainter* beginElement(Rect const& rect);
    void strokeLines(std::span<Point const> points, bool isClosed);

    // Calls draw(style, painter); false when the control has to be drawn with the interface's own shapes.
    template <class Draw>
    bool drawInStyle(ControlInfo const& info, Draw&& draw);

    std::unique_ptr<SurfacePainter> painter;
    DrawnArea touched;
};
