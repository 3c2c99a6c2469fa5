// The base of the back ends that write documents. Drawing belongs to pages: what is drawn outside of one
// leaves nothing.
#pragma once

#include "Drawing/BackEnds/DocumentText.h"
#include "Drawing/DrawnArea.h"
#include "Drawing/Graphics.h"

#include <memory>

class ByteArray;
struct TextStream;

class DocumentGraphics : public Graphics
{
public:
    // The document goes to the stream, or waits for getStreamData without one.
    explicit DocumentGraphics(DesktopWindow* window, TextStream* stream = nullptr);

    // What was drawn, in the coordinates of the page; EmptyRect when nothing was.
    Rect const& drawnBounds() const { return area.bounds(); }
    // The finished document; null when it went to a stream.
    std::unique_ptr<ByteArray> getStreamData();

    void startPage(Rect const& page, int index) override;
    void endPage(int index) override;
    void endDocument(int pages) override;
    // A page of a PDF document, which stays what it is; false, and nothing drawn, where that can't be. They
    // count from 0, and the size is in points.
    virtual bool includePage(std::string_view document, int page, FloatPoint const& size,
                             FloatRect const& place);
    void drawPoints(std::span<Point const> points, FixCoord size) override;
    Rect scrollRect(Rect const& rect, FixCoord dx, FixCoord dy) override;

protected:
    Rect const& pageRect() const { return page; }
    Rect shownArea() const override;
    // Notes what is drawn; false when nothing of it can be seen.
    bool beginElement(Rect const& rect);
    bool beginElement(std::span<Point const> points);
    bool beginElement(GraphicsPath const& path, bool stroked);
    bool beginText(std::u16string_view characters, Point const& point);

    DocumentText output;

private:
    bool isVisible() const;

    TextStream* stream;
    DrawnArea area;
    Rect page = EmptyRect;
    bool isInPage = false;
};
