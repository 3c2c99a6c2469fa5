#include "Boxes/Inspection/PageFile.h"

#include "Drawing/BackEnds/DumpGraphics.h"
#include "Drawing/BackEnds/PDFGraphics.h"
#include "Drawing/BackEnds/SVGGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Port.h"
#include "Foundation/NData.h"
#include "Images/ImageFiles.h"

#include <fstream>

namespace {

using Drawing = std::function<void(NGraphics&)>;

constexpr int PixelsPerPoint = 2;

template <class Document>
std::string document(NRect const& page, Drawing const& draw)
{
    Document graphics(nullptr);
    graphics.startDocument();
    graphics.startPage(page, 1);
    draw(graphics);
    graphics.endPage(1);
    graphics.endDocument(1);
    return std::string(graphics.getStreamData()->text());
}

std::string drawingCalls(Drawing const& draw)
{
    DumpGraphics graphics;
    draw(graphics);
    return graphics.takeText();
}

bool writePicture(std::string const& path, NRect const& page, Drawing const& draw)
{
    const FERef<NBitmap> bitmap = NBitmap::create(int(FixCoordToPoints(page.right)) * PixelsPerPoint,
                                                  int(FixCoordToPoints(page.bottom)) * PixelsPerPoint, false);
    if (!bitmap)
        return false;
    bitmap->pixels->getGWorld()->setScale(PixelsPerPoint);
    const std::unique_ptr<NGraphics> graphics = CreateGraphics(nullptr, bitmap->pixels->getGWorld(), true);
    draw(*graphics);
    graphics->flush();
    return ExportBitmapToFile(bitmap.get(), path.c_str(), ImageFormat::PNG);
}

}

bool DrawPageToFile(std::string const& path, NRect const& page, Drawing const& draw)
{
    if (path.ends_with(".png"))
        return writePicture(path, page, draw);
    std::ofstream file(path, std::ios::binary);
    if (path.ends_with(".pdf"))
        file << document<PDFGraphics>(page, draw);
    else if (path.ends_with(".svg"))
        file << document<SVGGraphics>(page, draw);
    else
        file << drawingCalls(draw);
    return file.good();
}
