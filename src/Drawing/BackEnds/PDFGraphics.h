// Writes PDF documents: what is drawn on a page lands exactly where it is, fonts are embedded, and text can
// be searched.
#pragma once

#include "Drawing/BackEnds/DocumentGraphics.h"

#include <string>

class SurfacePainter;

// Places on pages, counted from 0, in points from their upper left corner.
struct PDFLink
{
    int page = 0;
    FloatRect area;
    std::string address; // on the web; without one the link leads to a page
    int toPage = 0;
    double toTop = 0;
};

class PDFGraphics final : public DocumentGraphics
{
public:
    explicit PDFGraphics(DesktopWindow* window, TextStream* stream = nullptr);
    ~PDFGraphics() override;

    // Of the document, in the place of its window's.
    void setTitle(std::string newTitle) { title = std::move(newTitle); }

    void setLinks(std::vector<PDFLink> newLinks) { links = std::move(newLinks); }

    bool needsPictureOf(BlendedContent const& content) override;

    void startPage(Rect const& page, int index) override;
    void endDocument(int pages) override;
    // The program between the two becomes a picture that covers the page.
    void startPostScript() override;
    void sendPostScript(std::string_view text) override;
    void endPostScript() override;

    bool includePage(std::string_view other, int page, FloatPoint const& size,
                     FloatRect const& place) override;

    void drawPoints(std::span<Point const> points, FixCoord size) override;
    void fillPolygon(std::span<Point const> points, RGBColor const* color) override;
    void shadeTriangles(std::span<ShadedCorner const> corners) override;

protected:
    void drawText_(std::u16string_view characters, Point const& point) override;
    void paintRect_(FloatRect const& rect) override;
    void drawBitmap_(Bitmap* bitmap, FloatRect const& rect) override;
    void drawPath_(GraphicsPath const& path, PathPaint paint) override;

private:
    struct Document;

    // With the present state.
    SurfacePainter& readyPainter();

    std::unique_ptr<Document> document;
    std::string program, title;
    std::vector<PDFLink> links;
};
