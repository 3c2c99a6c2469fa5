#include "Drawing/BackEnds/PDFGraphics.h"

#include "Drawing/BackEnds/EmbeddedPages.h"
#include "Drawing/BackEnds/SurfacePainter.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Fonts/Faces/DocumentGlyphs.h"
#include "Drawing/Pictures/PDFPicture.h"
#include "Drawing/PostScript/PostScriptConverter.h"
#include "Images/NBitmap.h"
#include "Platform/MacWindow.h"

#include <cmath>
#include <QBuffer>
#include <QPageSize>
#include <QPdfWriter>

namespace {

// The program's own units, so that no coordinate is rounded.
constexpr int pointsToInch = 72, unitsToInch = pointsToInch * FixCoordsPerPoint;

// Large, and hardly two neighbours have the same colour, as they have in drawings and screenshots.
bool isPhotograph(QImage const& image)
{
    constexpr int smallest = 250'000, tests = 64;
    constexpr double mostEqual = 0.3;
    if (image.hasAlphaChannel() || image.depth() != 32 || image.width() * double(image.height()) < smallest)
        return false;
    int equal = 0;
    for (int row = 0; row < tests; ++row)
        for (int column = 0; column < tests; ++column) {
            const int x = int((image.width() - 1) * double(column) / tests);
            const int y = int((image.height() - 1) * double(row) / tests);
            equal += image.pixel(x, y) == image.pixel(x + 1, y);
        }
    return equal < mostEqual * tests * tests;
}

// As fine as people see it on paper.
QImage reducedFor(QSizeF const& inches, QImage const& photograph)
{
    constexpr double pixelsToInch = 300;
    const QSize size = (inches * pixelsToInch).toSize().expandedTo({1, 1});
    return size.width() < photograph.width() && size.height() < photograph.height()
               ? photograph.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
               : photograph;
}

}

struct PDFGraphics::Document
{
    explicit Document(std::string const& title)
    {
        writer.setPdfVersion(QPagedPaintDevice::PdfVersion_1_4);
        writer.setResolution(unitsToInch);
        writer.setPageMargins(QMarginsF());
        writer.setTitle(QString::fromStdString(title));
    }

    static QBuffer& opened(QBuffer& buffer)
    {
        buffer.open(QIODevice::WriteOnly);
        return buffer;
    }

    QBuffer buffer;
    QPdfWriter writer{&opened(buffer)};
    DrawingSurface surface{writer, FixCoordsPerPoint};
    SurfacePainter painter{surface, PixelAlignment::Exact};
    DocumentGlyphs glyphs;
    EmbeddedPages embedded;
};

PDFGraphics::PDFGraphics(MacWindow* window, sNoteStream* stream) : ConversionGraphics(window, stream)
{}

PDFGraphics::~PDFGraphics() = default;

ColorMode PDFGraphics::colorMode(bool, bool vertexColors)
{
    return vertexColors ? ColorMode::Approximate : ColorMode::Draw;
}

void PDFGraphics::startPage(NRect const& page, int index)
{
    ConversionGraphics::startPage(page, index);
    const bool isFirst = !document;
    if (isFirst) {
        if (title.empty() && getWindow())
            title = getWindow()->getTitle().toUTF8();
        document = std::make_unique<Document>(title);
    }
    const QSizeF size(FixCoordToPoints(page.width()), FixCoordToPoints(page.height()));
    document->writer.setPageSize(QPageSize(size, QPageSize::Point, QString(), QPageSize::ExactMatch));
    if (!isFirst)
        document->writer.newPage();
    QPainter& painter = document->surface.painter();
    painter.setRenderHint(QPainter::LosslessImageRendering);
    painter.resetTransform();
    painter.scale(FixCoordsPerPoint, FixCoordsPerPoint);
    painter.translate(-FixCoordToPoints(page.left), -FixCoordToPoints(page.top));
}

void PDFGraphics::endDocument(int pages)
{
    if (document) {
        document->surface.flush();
        const QByteArray& bytes = document->buffer.data();
        std::string written(bytes.constData(), std::size_t(bytes.size()));
        written += document->glyphs.missingCharacters(written);
        output.put(written, document->embedded.update(written));
        document.reset();
    }
    ConversionGraphics::endDocument(pages);
}

void PDFGraphics::startPostScript()
{
    program.clear();
}

void PDFGraphics::sendPostScript(std::string_view text)
{
    program.append(text).append("\n");
}

// The program draws in points from the upper left corner of the page, under the state's transform.
void PDFGraphics::endPostScript()
{
    const std::string drawing = std::exchange(program, {});
    const double width = FixCoordToPoints(pageRect().width()), height = FixCoordToPoints(pageRect().height());
    Transform2D const& transform = getState()->transform();
    DocumentText picture;
    picture.put("%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 ", std::ceil(width), ' ', std::ceil(height),
                "\n%%EndComments\n[1 0 0 -1 ", -FixCoordToPoints(pageRect().left), ' ',
                height + FixCoordToPoints(pageRect().top), "] concat\n[", transform.a, ' ', transform.b, ' ',
                transform.c, ' ', transform.d, ' ', transform.tx, ' ', transform.ty, "] concat\n", drawing,
                "showpage\n");
    const ConvertedPostScript converted = ConvertPostScriptToPDF(picture.view());
    const FERef<PDFPicture> page = PDFPicture::open(converted.pdf);
    if (!page) {
        ReportFailure(converted);
        return;
    }
    gsave();
    setTransform(Transform2D());
    DrawPicture(*page, *this, NRectToFloatRect(pageRect()));
    grestore();
}

bool PDFGraphics::includePage(std::string_view other, int page, FloatPoint const&, FloatRect const& place)
{
    if (!document)
        return false;
    const int pages[] = {page + 1};
    const QImage standIn = document->embedded.standInFor(SeparatePDFPages(other, pages).front());
    if (standIn.isNull())
        return false;
    drawBitmapF(NBitmap::create(standIn).get(), place);
    return true;
}

SurfacePainter& PDFGraphics::readyPainter()
{
    document->painter.update(*getState(), takeStateChanges());
    return document->painter;
}

void PDFGraphics::drawText_(std::u16string_view characters, NPoint const& point)
{
    if (!beginText(characters, point))
        return;
    const DocumentGlyphs::Scope noted(document->glyphs);
    readyPainter().drawText(*getState(), characters, point);
}

void PDFGraphics::paintRect_(FloatRect const& rect)
{
    if (beginElement(FloatRectToNRect(rect)))
        readyPainter().fillRect(*getState(), rect);
}

void PDFGraphics::drawPoints(std::span<NPoint const> points, FixCoord size)
{
    if (getState()->transform().hasLinearPart())
        return NGraphics::drawPoints(points, size);
    NRect around = points.empty() ? EmptyRect : BoundsOfPoints(points);
    InsetNRect(around, -size / 2, -size / 2);
    if (beginElement(around))
        readyPainter().drawDots(*getState(), points, size);
}

void PDFGraphics::fillPolygon(std::span<NPoint const> points, RGBColor const* color)
{
    if (beginElement(points))
        readyPainter().fillPolygon(*getState(), points, color);
}

void PDFGraphics::drawBitmap_(NBitmap* bitmap, FloatRect const& rect)
{
    if (!bitmap || !bitmap->pixels || !beginElement(FloatRectToNRect(rect)))
        return;
    if (!isPhotograph(bitmap->pixels->image()))
        return readyPainter().drawBitmap(*getState(), *bitmap, rect);
    const double scale = getState()->transform().lengthScale() / pointsToInch;
    const QSizeF inches = QSizeF(rect.right - rect.left, rect.bottom - rect.top) * scale;
    const FERef<NBitmap> reduced = NBitmap::create(reducedFor(inches, bitmap->pixels->image()));
    // The toolkit writes it as a photograph then.
    QPainter& painter = document->surface.painter();
    painter.setRenderHint(QPainter::LosslessImageRendering, false);
    readyPainter().drawBitmap(*getState(), *reduced, rect);
    painter.setRenderHint(QPainter::LosslessImageRendering);
}

void PDFGraphics::drawPath_(NGConcretePath const& path, bool stroke, bool fill)
{
    if (beginElement(path, stroke))
        readyPainter().drawPath(path, stroke, fill);
}
