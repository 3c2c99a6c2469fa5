#include "Drawing/BackEnds/ConversionGraphics.h"

#include "Drawing/Fonts/TextDrawing.h"
#include "Foundation/Assertions.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/NData.h"
#include "Foundation/Streams/NoteStream.h"
#include "Foundation/TextResourceNames.h"
#include "Options/NoteFont.h"

#include <algorithm>
#include <limits>

ConversionGraphics::ConversionGraphics(MacWindow* window, sNoteStream* stream)
    : NGraphics(window), stream(stream)
{}

std::unique_ptr<NData> ConversionGraphics::getStreamData()
{
    if (!FEAssert(!stream))
        return nullptr;
    const std::string document = output.take();
    if (document.size() > std::size_t(std::numeric_limits<int>::max())) {
        ReportError(TextResource::outOfMemory);
        return std::make_unique<NData>();
    }
    return std::make_unique<NData>(document.data(), int(document.size()));
}

void ConversionGraphics::startPage(NRect const& newPage, int)
{
    page = newPage;
    isInPage = true;
    forgetStateTaken();
}

void ConversionGraphics::endPage(int)
{
    isInPage = false;
}

void ConversionGraphics::endDocument(int)
{
    if (!stream)
        return;
    const std::string document = output.take();
    WriteBytesToNoteStreamRaw(stream, document.data(), int(document.size()));
}

bool ConversionGraphics::includePage(std::string_view, int, FloatPoint const&, FloatRect const&)
{
    return false;
}

// A dot is a line without length and with round ends. Many are one path, unless they shine through one
// another.
void ConversionGraphics::drawPoints(std::span<NPoint const> points, FixCoord size)
{
    constexpr std::size_t mostInPath = 1000;
    const std::size_t together = getState()->getOpacity() < 1 ? 1 : mostInPath;
    gsave();
    setLineWidth(size);
    setLineCap(LineCap::Round);
    setDashing({});
    for (std::size_t start = 0; start < points.size(); start += together) {
        for (NPoint const& point : points.subspan(start, std::min(together, points.size() - start))) {
            moveTo(point);
            lineTo(point);
        }
        drawPath(true, false);
    }
    grestore();
}

// Whoever shows the document antialiases, and seams would show between triangles that only touch. Translucent
// ones must not overlap.
void ConversionGraphics::fillTriangleMesh(std::span<NPoint const, 3> points,
                                          std::span<RGBColor const, 3> colors,
                                          std::span<float const, 3> alphas)
{
    const bool isOpaque = getState()->getOpacity() == 1 && alphas[0] == 1 && alphas[1] == 1 && alphas[2] == 1;
    fillShadedTriangle(points, colors, alphas, isOpaque ? FixCoordsPerPoint / 2 : 0);
}

NRect ConversionGraphics::scrollRect(NRect const&, FixCoord, FixCoord)
{
    return EmptyRect;
}

bool ConversionGraphics::isVisible() const
{
    return isInPage && !getState()->isClippedAway();
}

bool ConversionGraphics::beginElement(NRect const& rect)
{
    return isVisible() && area.add(*getState(), rect);
}

bool ConversionGraphics::beginElement(std::span<NPoint const> points)
{
    return !points.empty() && beginElement(BoundsOfPoints(points));
}

bool ConversionGraphics::beginElement(NGConcretePath const& path, bool stroked)
{
    return isVisible() && !path.isEmpty() && area.addPath(*getState(), path, stroked);
}

bool ConversionGraphics::beginText(std::u16string_view characters, NPoint const& point)
{
    sNoteFont* font = getState()->getFont();
    return font && !characters.empty() && isVisible() &&
           area.addText(*getState(), GetUnicodeTextBounds(font, characters), textPlacement(point));
}
