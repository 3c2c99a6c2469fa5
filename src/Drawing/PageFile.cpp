#include "Drawing/PageFile.h"

#include "Drawing/BackEnds/DumpGraphics.h"
#include "Drawing/BackEnds/PDFGraphics.h"
#include "Drawing/BackEnds/SVGGraphics.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Files/FileCalls.h"
#include "Images/ImageFiles.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <cstdio>
#include <cstring>

namespace {

using Drawing = std::function<void(Graphics&)>;

// On a large page pixels are larger, so that a picture takes a second or two, and not all memory.
double pixelsPerPoint(Rect const& page, double usual)
{
    constexpr double mostPixels = 16e6;
    const double area = FixCoordToPoints(page.right) * FixCoordToPoints(page.bottom);
    return area > 0 ? std::min(usual, std::sqrt(mostPixels / area)) : usual;
}

template <class Document>
std::string document(Rect const& page, Drawing const& draw)
{
    Document graphics(nullptr);
    return DrawDocument(graphics, page, draw);
}

std::string drawingCalls(Drawing const& draw)
{
    DumpGraphics graphics;
    draw(graphics);
    return graphics.takeText();
}

}

std::function<std::string()> DrawPicture(Rect const& page, Drawing const& draw, PictureQuality const& quality)
{
    const double scale = pixelsPerPoint(page, quality.pixelsPerPoint);
    const auto pixels = [scale](FixCoord length) { return int(std::ceil(FixCoordToPoints(length) * scale)); };
    const CountedRef<Bitmap> bitmap =
        Bitmap::create(pixels(page.right), pixels(page.bottom), !quality.hasGround);
    if (!bitmap)
        return nullptr;
    if (!quality.hasGround)
        bitmap->pixels->clear({}, 0);
    bitmap->pixels->drawingSurface()->setScale(scale);
    const std::unique_ptr<Graphics> graphics =
        CreateGraphics(nullptr, bitmap->pixels->drawingSurface(), true);
    draw(*graphics);
    graphics->flush();
    return EncodeImage(*bitmap, FileFormat::PNG);
}

std::string DrawDocument(DocumentGraphics& graphics, Rect const& page, Drawing const& draw)
{
    graphics.startDocument();
    graphics.startPage(page, 1);
    draw(graphics);
    graphics.endPage(1);
    graphics.endDocument(1);
    return std::string(graphics.getStreamData()->text());
}

std::string DrawPage(FileFormat format, Rect const& page, Drawing const& draw)
{
    switch (format) {
    case FileFormat::PNG: {
        const std::function<std::string()> picture = DrawPicture(page, draw);
        return picture ? picture() : std::string();
    }
    case FileFormat::PDF:
        return document<PDFGraphics>(page, draw);
    case FileFormat::SVG:
        return document<SVGGraphics>(page, draw);
    default:
        return drawingCalls(draw);
    }
}

bool DrawPageToFile(std::string const& path, Rect const& page, Drawing const& draw)
{
    const FileFormat format = FileFormatFromName(path);
    const bool isKnown = format == FileFormat::PNG || format == FileFormat::PDF ||
                         format == FileFormat::SVG || path.ends_with(".calls");
    errno = EINVAL;
    const std::string drawn = isKnown ? DrawPage(format, page, draw) : std::string();
    if (!drawn.empty() && ReplaceFile(path.c_str(), drawn))
        return true;
    std::fprintf(stderr, "%s could not be written: %s\n", path.c_str(),
                 isKnown ? std::strerror(errno) : "no form has that ending");
    return false;
}
