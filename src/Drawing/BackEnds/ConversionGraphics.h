// The base of the back ends that write documents. Drawing belongs to pages: what is drawn outside of one
// leaves nothing.
#pragma once

#include "Drawing/BackEnds/DocumentText.h"
#include "Drawing/DrawnArea.h"
#include "Drawing/NGraphics.h"

#include <memory>

class NData;
struct sNoteStream;

class ConversionGraphics : public NGraphics
{
public:
    // The document goes to the stream, or waits for getStreamData without one.
    explicit ConversionGraphics(MacWindow* window, sNoteStream* stream = nullptr);

    // What was drawn, in the coordinates of the page; EmptyRect when nothing was.
    NRect const& drawnBounds() const { return area.bounds(); }
    // The finished document; null when it went to a stream.
    std::unique_ptr<NData> getStreamData();

    void startPage(NRect const& page, int index) override;
    void endPage(int index) override;
    void endDocument(int pages) override;
    // A page of a PDF document, which stays what it is; false, and nothing drawn, where that can't be. They
    // count from 0, and the size is in points.
    virtual bool includePage(std::string_view document, int page, FloatPoint const& size,
                             FloatRect const& place);
    void drawPoints(std::span<NPoint const> points, FixCoord size) override;
    void fillTriangleMesh(std::span<NPoint const, 3> points, std::span<RGBColor const, 3> colors,
                          std::span<float const, 3> alphas) override;
    NRect scrollRect(NRect const& rect, FixCoord dx, FixCoord dy) override;

protected:
    NRect const& pageRect() const { return page; }
    // Notes what is drawn; false when nothing of it can be seen.
    bool beginElement(NRect const& rect);
    bool beginElement(std::span<NPoint const> points);
    bool beginElement(NGConcretePath const& path, bool stroked);
    bool beginText(std::u16string_view characters, NPoint const& point);

    DocumentText output;

private:
    bool isVisible() const;

    sNoteStream* stream;
    DrawnArea area;
    NRect page = EmptyRect;
    bool isInPage = false;
};
