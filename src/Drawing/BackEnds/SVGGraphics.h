// Writes SVG documents. Shapes are written in the coordinates of the page; only text and pictures carry a
// transform. Letters are shapes too, defined once each: few readers have the fonts.
#pragma once

#include "Drawing/BackEnds/DocumentGraphics.h"

#include <map>
#include <string>
#include <tuple>

class PlatformFont;

class SVGGraphics final : public DocumentGraphics
{
public:
    using DocumentGraphics::DocumentGraphics;

    bool needsPictureOf(BlendedContent const& content) override;
    double getPixelDensity() const override;

    void startPage(Rect const& page, int index) override;
    void endPage(int index) override;
    void endDocument(int pages) override;
    void includeCommentText(std::string_view data, char const* name) override;

    void drawPoints(std::span<Point const> points, FixCoord size) override;
    void fillPolygon(std::span<Point const> points, RGBColor const* color) override;
    void frameAndFillPolygon(std::span<Point const> points, RGBColor const* color) override;

protected:
    void drawText_(std::u16string_view characters, Point const& point) override;
    void paintRect_(FloatRect const& rect) override;
    void drawBitmap_(Bitmap* bitmap, FloatRect const& rect) override;
    void drawPath_(GraphicsPath const& path, PathPaint paint) override;

private:
    // Elements stand in a group for their clip, which stays open until the clip changes.
    void openClipGroup();
    void closeClipGroup();

    void putFill(RGBColor const& color, double opacity);
    void putStroke();
    void putPolygon(std::span<Point const> points, RGBColor const* color, bool hasFrame);
    void putTransform(Transform2D const& transform);
    int letterOf(PlatformFont const& face, int code, GraphicsPath const& outline);

    // By their font, its size and their number in it.
    std::map<std::tuple<std::string, FixCoord, int>, int> letters;
    DocumentText letterShapes;
    std::size_t shapesPlace = 0;
    Rect groupClip = LargeRect;
    bool isGroupOpen = false;
    int clipCount = 0;
};
