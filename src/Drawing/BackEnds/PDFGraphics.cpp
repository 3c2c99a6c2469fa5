#include "Drawing/BackEnds/PDFGraphics.h"

#include "Drawing/BackEnds/SurfacePainter.h"
#include "Drawing/DrawingSurface.h"
#include "Images/NBitmap.h"
#include "Platform/MacWindow.h"

#include <QBuffer>
#include <QPageSize>
#include <QPdfWriter>

namespace {

PostScriptRenderer& postScriptRenderer()
{
    static PostScriptRenderer renderer;
    return renderer;
}

// The program's own units, so that no coordinate is rounded.
constexpr int unitsToInch = 72 * FixCoordsPerPoint;

}

void SetPostScriptRenderer(PostScriptRenderer renderer)
{
    postScriptRenderer() = std::move(renderer);
}

struct PDFGraphics::Document
{
    Document() : writer((buffer.open(QIODevice::WriteOnly), &buffer)), surface(writer, FixCoordsPerPoint)
    {
        writer.setPdfVersion(QPagedPaintDevice::PdfVersion_1_4);
        writer.setResolution(unitsToInch);
        writer.setPageMargins(QMarginsF());
    }

    QBuffer buffer;
    QPdfWriter writer;
    DrawingSurface surface;
    SurfacePainter painter{surface, PixelAlignment::Exact};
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
        document = std::make_unique<Document>();
        if (getWindow())
            document->writer.setTitle(QString::fromStdString(getWindow()->getTitle().toUTF8()));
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
        output.put(std::string_view(bytes.constData(), std::size_t(bytes.size())));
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

void PDFGraphics::endPostScript()
{
    if (!postScriptRenderer() || program.empty())
        return;
    const FERef<NBitmap> picture = postScriptRenderer()(std::exchange(program, {}), pageRect());
    if (picture)
        drawBitmap(picture.get(), pageRect());
}

void PDFGraphics::drawText_(std::u16string_view characters, NPoint const& point)
{
    if (!beginText(characters, point))
        return;
    document->painter.update(*getState(), takeStateChanges());
    document->painter.drawText(*getState(), characters, point);
}

void PDFGraphics::paintRectF(FloatRect const& rect)
{
    if (!beginElement(FloatRectToNRect(rect)))
        return;
    document->painter.update(*getState(), takeStateChanges());
    document->painter.fillRect(*getState(), rect);
}

void PDFGraphics::fillPolygon(std::span<NPoint const> points, RGBColor const* color)
{
    if (!beginElement(points))
        return;
    document->painter.update(*getState(), takeStateChanges());
    document->painter.fillPolygon(*getState(), points, color);
}

void PDFGraphics::drawBitmapF(NBitmap* bitmap, FloatRect const& rect)
{
    if (!bitmap || !beginElement(FloatRectToNRect(rect)))
        return;
    document->painter.update(*getState(), takeStateChanges());
    document->painter.drawBitmap(*getState(), *bitmap, rect);
}

void PDFGraphics::drawPath_(NGConcretePath const& path, bool stroke, bool fill)
{
    if (!beginElement(path, stroke))
        return;
    document->painter.update(*getState(), takeStateChanges());
    document->painter.drawPath(path, stroke, fill);
}
