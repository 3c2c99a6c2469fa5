#include "Drawing/BackEnds/DocumentGraphics.h"

#include "Drawing/Fonts/TextDrawing.h"
#include "Foundation/Assertions.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/TextResourceNames.h"
#include "Options/Font.h"

#include <algorithm>
#include <limits>

DocumentGraphics::DocumentGraphics(DesktopWindow* window, TextStream* stream)
    : Graphics(window), stream(stream)
{}

std::unique_ptr<ByteArray> DocumentGraphics::getStreamData()
{
    if (!CheckThat(!stream))
        return nullptr;
    const std::string document = output.take();
    if (document.size() > std::size_t(std::numeric_limits<int>::max())) {
        ReportError(TextResource::outOfMemory);
        return std::make_unique<ByteArray>();
    }
    return std::make_unique<ByteArray>(document.data(), int(document.size()));
}

void DocumentGraphics::startPage(Rect const& newPage, int)
{
    page = newPage;
    isInPage = true;
    forgetStateTaken();
}

void DocumentGraphics::endPage(int)
{
    isInPage = false;
}

void DocumentGraphics::endDocument(int)
{
    if (!stream)
        return;
    const std::string document = output.take();
    WriteRawBytesToTextStream(stream, document.data(), int(document.size()));
}

bool DocumentGraphics::includePage(std::string_view, int, FloatPoint const&, FloatRect const&)
{
    return false;
}

// A dot is a line without length and with round ends. Many are one path, unless they shine through one
// another.
void DocumentGraphics::drawPoints(std::span<Point const> points, FixCoord size)
{
    constexpr std::size_t mostInPath = 1000;
    const std::size_t together = getState()->opacity < 1 ? 1 : mostInPath;
    gsave();
    setLineWidth(size);
    setLineCap(LineCap::Round);
    setDashing({});
    for (std::size_t start = 0; start < points.size(); start += together) {
        for (Point const& point : points.subspan(start, std::min(together, points.size() - start))) {
            moveTo(point);
            lineTo(point);
        }
        drawPath(PathPaint::Stroke);
    }
    grestore();
}

Rect DocumentGraphics::scrollRect(Rect const&, FixCoord, FixCoord)
{
    return EmptyRect;
}

Rect DocumentGraphics::shownArea() const
{
    Rect shown;
    return IntersectRects(page, getState()->clipBounds, shown) ? shown : EmptyRect;
}

bool DocumentGraphics::isVisible() const
{
    return isInPage && !getState()->isClippedAway();
}

bool DocumentGraphics::beginElement(Rect const& rect)
{
    return isVisible() && area.add(*getState(), rect);
}

bool DocumentGraphics::beginElement(std::span<Point const> points)
{
    return !points.empty() && beginElement(BoundsOfPoints(points));
}

bool DocumentGraphics::beginElement(GraphicsPath const& path, bool stroked)
{
    return isVisible() && !path.isEmpty() && area.addPath(*getState(), path, stroked);
}

bool DocumentGraphics::beginText(std::u16string_view characters, Point const& point)
{
    Font* font = getState()->font;
    return font && !characters.empty() && isVisible() &&
           area.addText(*getState(), GetUnicodeTextBounds(font, characters), textPlacement(point));
}
