// Writes what is drawn as one expression of graphics primitives, or of their boxes, for people to read and
// the kernel to evaluate.
#pragma once

#include "Drawing/BackEnds/DocumentGraphics.h"

#include <optional>

class InputFormGraphics final : public DocumentGraphics
{
public:
    explicit InputFormGraphics(DesktopWindow* window, bool boxForms);

    void startPage(Rect const& page, int index) override;
    void endPage(int index) override;

    void frameOval(Rect const& oval, double start, double end) override;
    void paintOval(Rect const& oval, double start, double end) override;
    void fillPolygon(std::span<Point const> points, RGBColor const* color) override;
    void shadeTriangles(std::span<ShadedCorner const> corners) override;

protected:
    void drawText_(std::u16string_view characters, Point const& point) override;
    void drawBitmap_(Bitmap* bitmap, FloatRect const& rect) override;
    void drawPath_(GraphicsPath const& path, PathPaint paint) override;

private:
    // The names of a primitive among primitives and among boxes.
    struct Head
    {
        char const* name;
        char const* box;
    };
    static const Head graphics, line, polygon, disk, circle, raster, text;

    void beginPrimitive(Head const& head);
    void putColorDirective(RGBColor const& color, double opacity);
    void putThickness();
    void putNumber(double number);
    void putPlace(Point const& devicePoint);
    void putPlaces(std::span<Point const> devicePoints);
    // Whether the clip leaves all of what lies there on the device.
    bool isWhole(Rect const& deviceRect) const;
    bool drawWholeOval(Head const& head, Rect const& oval, double start, double end, bool stroked);

    bool boxForms;
    bool isFirst = true;
    // What the last directives said.
    std::optional<RGBColor> writtenColor;
    double writtenOpacity = 1;
    double writtenThickness = -1;
};
