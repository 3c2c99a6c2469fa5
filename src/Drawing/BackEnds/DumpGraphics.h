// Writes every drawing call as a line of text, for tests to compare and people to read:
//
//     clip 0,0 200x100
//     text 12,30 "f(x)" TeX Gyre Pagella 12 italic #0000ff
//     paint 10,34 48x1
//     line 0,0 5,5 10,0 width 2
//
// Places are points in device coordinates. Whatever is as usual (black, opaque, a solid pen of one point) is
// not said.
#pragma once

#include "Drawing/BackEnds/DocumentText.h"
#include "Drawing/Graphics.h"

class DumpGraphics final : public Graphics
{
public:
    using Graphics::Graphics;

    std::string const& getText() const { return output.view(); }
    std::string takeText() { return output.take(); }

    bool needsPictureOf(BlendedContent const&) override { return false; }
    void startPage(Rect const& page, int index) override;
    void endPage(int index) override;
    void sendPostScript(std::string_view text) override;

    void polyLine(std::span<Point const> points) override;
    void framePolygon(std::span<Point const> points) override;
    void frameRect(Rect const& rect) override;
    void frameOval(Rect const& oval, double start, double end) override;
    void paintOval(Rect const& oval, double start, double end) override;
    void fillPolygon(std::span<Point const> points, RGBColor const* color) override;
    void shadeTriangles(std::span<ShadedCorner const> corners) override;
    void eraseRect(Rect const& rect, int kind) override;
    void highlightRect(Rect const& rect, RoundSides round) override;
    void highlightFrame(Rect const& rect) override;

    void drawControl(ControlInfo const& info) override;

    Rect scrollRect(Rect const& rect, FixCoord dx, FixCoord dy) override;

protected:
    void drawText_(std::u16string_view characters, Point const& point) override;
    void paintRect_(FloatRect const& rect) override;
    void drawBitmap_(Bitmap* bitmap, FloatRect const& rect) override;
    void drawPath_(GraphicsPath const& path, PathPaint paint) override;
    bool togglePolygon_(std::span<Point const> points, RGBColor const& mask) override;

private:
    // Begins a line with the call's name, behind the clip when it has changed.
    void begin(std::string_view name);
    std::string clipText() const;
    void putRect(Rect const& rect);
    void putPoints(std::span<Point const> points);
    void putAngles(double start, double end);
    void putColor(RGBColor const& color);
    void endFilled(RGBColor const* color = nullptr);
    void endStroked();

    static constexpr char const* noClip = "off";

    DocumentText output;
    std::string writtenClip = noClip;
};
