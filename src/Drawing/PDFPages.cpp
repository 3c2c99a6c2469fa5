#include "Drawing/PDFPages.h"

#include "Drawing/NGraphics.h"
#include "Images/NBitmap.h"

#include <cmath>
#include <QBuffer>
#include <QImage>
#include <QPdfDocument>
#include <QPdfSelection>

struct PDFPages::Document
{
    QByteArray bytes;
    QBuffer buffer{&bytes};
    QPdfDocument pages{nullptr};
};

PDFPages::PDFPages(std::unique_ptr<Document> document) : document(std::move(document))
{}

PDFPages::~PDFPages() = default;

std::unique_ptr<PDFPages> PDFPages::open(std::string_view text)
{
    auto document = std::make_unique<Document>();
    document->bytes = QByteArray(text.data(), qsizetype(text.size()));
    document->buffer.open(QIODevice::ReadOnly);
    document->pages.load(&document->buffer);
    if (document->pages.status() != QPdfDocument::Status::Ready || document->pages.pageCount() == 0)
        return nullptr;
    return std::unique_ptr<PDFPages>(new PDFPages(std::move(document)));
}

int PDFPages::getPageCount() const
{
    return document->pages.pageCount();
}

FloatPoint PDFPages::getPageSize(int page) const
{
    const QSizeF size = document->pages.pagePointSize(page);
    return {size.width(), size.height()};
}

std::u16string PDFPages::getText(int page) const
{
    return document->pages.getAllText(page).text().toStdU16String();
}

FERef<NBitmap> PDFPages::render(int page, int width, int height) const
{
    const int longer = std::max(width, height);
    if (page < 0 || page >= getPageCount() || std::min(width, height) < 1 || longer > MacBitmap::LongestSide)
        return {};
    const QImage image = document->pages.render(page, QSize(width, height));
    return image.isNull() ? FERef<NBitmap>() : NBitmap::create(image);
}

bool PDFPages::draw(NGraphics& graphics, int page, NRect const& bounds) const
{
    double sx, sy;
    graphics.getState()->transform().scaleFactors(sx, sy);
    constexpr double longestSide = 8192;
    const auto pixels = [&](FixCoord length, double scale) {
        const double wanted = FixCoordToPoints(length) * scale * graphics.getPixelDensity();
        return int(std::lround(std::clamp(wanted, 0.0, longestSide)));
    };
    const FERef<NBitmap> picture = render(page, pixels(bounds.width(), sx), pixels(bounds.height(), sy));
    if (!picture)
        return false;
    graphics.drawBitmap(picture.get(), bounds);
    return true;
}
