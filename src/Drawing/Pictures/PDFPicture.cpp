#include "Drawing/Pictures/PDFPicture.h"

#include "Drawing/NGraphics.h"
#include "Drawing/Pictures/PageDrawing.h"
#include "Images/NBitmap.h"

#include <cmath>
#include <QBuffer>
#include <QPdfDocument>
#include <QPdfSelection>

struct PDFPicture::Document
{
    QByteArray bytes;
    QBuffer buffer{&bytes};
    QPdfDocument pages{nullptr};

    std::string_view text() const { return {bytes.constData(), std::size_t(bytes.size())}; }
};

class PDFPicture::Run final : public PictureRun
{
public:
    Run(PDFPicture const& picture, QSize const& pixels, NGraphics& graphics, FloatRect const& place)
        : picture(&picture), pixels(pixels), graphics(graphics), place(place)
    {}

    bool goOn(double seconds) override
    {
        const bool isAwaited = seconds >= WholeRun;
        if (isFinished)
            return true;
        if (!drawing && !isAwaited && PageDrawing::areMany())
            return false;
        if (!drawing)
            drawing = std::make_unique<PageDrawing>(picture->document->text(), picture->page, pixels);
        if (!drawing->isOver(isAwaited ? seconds : 0))
            return false;
        if (const QImage image = drawing->image(); !image.isNull())
            graphics.drawBitmapF(NBitmap::create(image).get(), place);
        drawing.reset();
        return isFinished = true;
    }

private:
    const FERef<PDFPicture const> picture;
    const QSize pixels;
    NGraphics& graphics;
    const FloatRect place;
    std::unique_ptr<PageDrawing> drawing;
    bool isFinished = false;
};

namespace {

// How many pixels a length gets.
int pixelsFor(double length, double scale, NGraphics const& graphics)
{
    constexpr double longestSide = 8192;
    return int(std::lround(std::clamp(length * scale * graphics.getPixelDensity(), 1.0, longestSide)));
}

}

PDFPicture::PDFPicture(std::unique_ptr<Document> document, int page)
    : document(std::move(document)), page(page)
{}

PDFPicture::~PDFPicture() = default;

FERef<PDFPicture> PDFPicture::open(std::string_view text, int page)
{
    auto document = std::make_unique<Document>();
    document->bytes = QByteArray(text.data(), qsizetype(text.size()));
    document->buffer.open(QIODevice::ReadOnly);
    document->pages.load(&document->buffer);
    const int pages = document->pages.pageCount();
    if (document->pages.status() != QPdfDocument::Status::Ready || pages == 0)
        return nullptr;
    return FERef<PDFPicture>::adopt(new PDFPicture(std::move(document), std::clamp(page, 0, pages - 1)));
}

int PDFPicture::getPageCount() const
{
    return document->pages.pageCount();
}

std::u16string PDFPicture::getText() const
{
    return document->pages.getAllText(page).text().toStdU16String();
}

FloatPoint PDFPicture::size() const
{
    const QSizeF size = document->pages.pagePointSize(page);
    return {size.width(), size.height()};
}

std::unique_ptr<PictureRun> PDFPicture::draw(NGraphics& graphics, FloatRect const& place,
                                             sCellStyle const*) const
{
    double across, down;
    graphics.getState()->transform().scaleFactors(across, down);
    const QSize pixels(pixelsFor(place.right - place.left, across, graphics),
                       pixelsFor(place.bottom - place.top, down, graphics));
    return std::make_unique<Run>(*this, pixels, graphics, place);
}
