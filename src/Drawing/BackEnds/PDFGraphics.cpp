#include "Drawing/BackEnds/PDFGraphics.h"

#include "Drawing/BackEnds/EmbeddedPages.h"
#include "Drawing/BackEnds/PDFUpdate.h"
#include "Drawing/BackEnds/ShadedPage.h"
#include "Drawing/BackEnds/SurfacePainter.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Fonts/Faces/DocumentGlyphs.h"
#include "Drawing/Pictures/PDFPicture.h"
#include "Drawing/PostScript/PostScriptConverter.h"
#include "Images/Bitmap.h"
#include "Platform/DesktopWindow.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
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

struct PageObjects
{
    int page, links;
    double height;
};

std::vector<PageObjects> pagesOf(std::string_view document)
{
    constexpr std::string_view start = "\n/Type /Page\n";
    std::vector<PageObjects> pages;
    for (std::size_t at = 0; (at = document.find(start, at)) != document.npos; at += start.size()) {
        const std::string_view page = document.substr(at, document.find("endobj", at) - at);
        const std::string box(PDFValueOf(page, "/MediaBox"));
        const std::size_t object = document.rfind('\n', document.rfind(" 0 obj", at));
        PageObjects found{PDFNumberAt(document, object), PDFNumberAt(PDFValueOf(page, "/Annots"), 0), 0};
        if (std::sscanf(box.c_str(), "[0 0 %*f %lf", &found.height) == 1 && found.links > 0)
            pages.push_back(found);
    }
    return pages;
}

std::string quoted(std::string_view address)
{
    std::string text = "(";
    for (const char character : address)
        text.append(character == '(' || character == ')' || character == '\\' ? "\\" : "") += character;
    return text + ")";
}

// What has to stand behind the document.
std::string updateFor(std::string_view document, std::vector<PDFLink> const& links)
{
    PDFUpdate update(document);
    if (links.empty() || !update.isPossible())
        return {};
    const std::vector<PageObjects> pages = pagesOf(document);
    std::vector<std::string> onPages(pages.size());
    for (PDFLink const& link : links) {
        if (std::size_t(std::max(link.page, link.toPage)) >= pages.size())
            continue;
        PageObjects const &from = pages[std::size_t(link.page)], &to = pages[std::size_t(link.toPage)];
        char area[128], place[64];
        std::snprintf(area, sizeof area, "/Rect[%.2f %.2f %.2f %.2f]", link.area.left,
                      from.height - link.area.bottom, link.area.right, from.height - link.area.top);
        std::snprintf(place, sizeof place, "/Dest[%d 0 R/XYZ null %.2f null]", to.page,
                      to.height - link.toTop);
        const int number = update.newNumber();
        update.add(number,
                   "\n<</Type/Annot/Subtype/Link/Border[0 0 0]" + std::string(area) +
                       (link.address.empty() ? place : "/A<</S/URI/URI" + quoted(link.address) + ">>") +
                       ">>");
        onPages[std::size_t(link.page)] += std::to_string(number) + " 0 R ";
    }
    for (std::size_t i = 0; i < pages.size(); ++i)
        if (!onPages[i].empty())
            update.add(pages[i].links, "\n[" + onPages[i] + "]");
    return update.finish();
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

PDFGraphics::PDFGraphics(DesktopWindow* window, TextStream* stream) : DocumentGraphics(window, stream)
{}

PDFGraphics::~PDFGraphics() = default;

bool PDFGraphics::needsPictureOf(BlendedContent const&)
{
    return false;
}

void PDFGraphics::startPage(Rect const& page, int index)
{
    DocumentGraphics::startPage(page, index);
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
        written += document->embedded.update(written);
        output.put(written, updateFor(written, links));
        document.reset();
    }
    DocumentGraphics::endDocument(pages);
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
    Transform2D const& transform = getState()->transform;
    DocumentText picture;
    picture.put("%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 ", std::ceil(width), ' ', std::ceil(height),
                "\n%%EndComments\n[1 0 0 -1 ", -FixCoordToPoints(pageRect().left), ' ',
                height + FixCoordToPoints(pageRect().top), "] concat\n[", transform.a, ' ', transform.b, ' ',
                transform.c, ' ', transform.d, ' ', transform.tx, ' ', transform.ty, "] concat\n", drawing,
                "showpage\n");
    const ConvertedPostScript converted = ConvertPostScriptToPDF(picture.view());
    const CountedRef<PDFPicture> page = PDFPicture::open(converted.pdf);
    if (!page) {
        ReportFailure(converted);
        return;
    }
    gsave();
    setTransform(Transform2D());
    DrawPicture(*page, *this, RectToFloatRect(pageRect()));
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
    drawBitmapF(Bitmap::create(standIn).get(), place);
    return true;
}

SurfacePainter& PDFGraphics::readyPainter()
{
    document->painter.update(*getState(), takeStateChanges());
    return document->painter;
}

void PDFGraphics::drawText_(std::u16string_view characters, Point const& point)
{
    if (!beginText(characters, point))
        return;
    const DocumentGlyphs::Scope noted(document->glyphs);
    readyPainter().drawText(*getState(), characters, point);
}

void PDFGraphics::paintRect_(FloatRect const& rect)
{
    if (beginElement(FloatRectToRect(rect)))
        readyPainter().fillRect(*getState(), rect);
}

void PDFGraphics::drawPoints(std::span<Point const> points, FixCoord size)
{
    if (getState()->transform.hasLinearPart())
        return Graphics::drawPoints(points, size);
    Rect around = points.empty() ? EmptyRect : BoundsOfPoints(points);
    InsetRect(around, -size / 2, -size / 2);
    if (beginElement(around))
        readyPainter().drawDots(*getState(), points, size);
}

void PDFGraphics::fillPolygon(std::span<Point const> points, RGBColor const* color)
{
    if (beginElement(points))
        readyPainter().fillPolygon(*getState(), points, color);
}

// Readers shade opaque ones themselves.
void PDFGraphics::shadeTriangles(std::span<ShadedCorner const> corners)
{
    const std::vector<ShadedCorner> onPage = TrianglesOnDevice(corners, *getState());
    const Rect bounds = BoundsOfTriangles(onPage);
    // Where lines lie between the triangles, each is a surface of its own.
    constexpr std::size_t mostSurfaces = 1000;
    if (!AreOpaque(onPage) || bounds.isEmpty() || !document || document->embedded.count() >= mostSurfaces)
        return Graphics::shadeTriangles(corners);
    const QImage standIn = document->embedded.standInFor(ShadedPage(onPage));
    gsave();
    setTransform(Transform2D());
    drawBitmapF(Bitmap::create(standIn).get(), RectToFloatRect(bounds));
    grestore();
}

void PDFGraphics::drawBitmap_(Bitmap* bitmap, FloatRect const& rect)
{
    if (!bitmap || !bitmap->pixels || !beginElement(FloatRectToRect(rect)))
        return;
    if (!isPhotograph(bitmap->pixels->image()))
        return readyPainter().drawBitmap(*getState(), *bitmap, rect);
    const double scale = getState()->transform.lengthScale() / pointsToInch;
    const QSizeF inches = QSizeF(rect.right - rect.left, rect.bottom - rect.top) * scale;
    const CountedRef<Bitmap> reduced = Bitmap::create(reducedFor(inches, bitmap->pixels->image()));
    // The toolkit writes it as a photograph then.
    QPainter& painter = document->surface.painter();
    painter.setRenderHint(QPainter::LosslessImageRendering, false);
    readyPainter().drawBitmap(*getState(), *reduced, rect);
    painter.setRenderHint(QPainter::LosslessImageRendering);
}

void PDFGraphics::drawPath_(GraphicsPath const& path, PathPaint paint)
{
    if (beginElement(path, Strokes(paint)))
        readyPainter().drawPath(path, paint);
}
