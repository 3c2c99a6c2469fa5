#include "Drawing/Pictures/PDFPicture.h"

#include "Drawing/NGraphics.h"
#include "Foundation/Everlasting.h"
#include "Images/NBitmap.h"

#include <atomic>
#include <cmath>
#include <QBuffer>
#include <QCoreApplication>
#include <QImage>
#include <QPdfDocument>
#include <QPdfSelection>
#include <QThreadPool>

struct PDFPicture::Document
{
    QByteArray bytes;
    QBuffer buffer{&bytes};
    QPdfDocument pages{nullptr};
};

namespace {

// Pages that take for ever keep no others waiting.
QThreadPool& pageThreads()
{
    static Everlasting<QThreadPool> only;
    return *only;
}

// Shared with the thread that renders.
struct Rendering
{
    QImage image;
    std::atomic<bool> isDone = false;
};

class PDFRun final : public PictureRun
{
public:
    PDFRun(std::shared_ptr<Rendering const> rendering, NGraphics& graphics, FloatRect const& place)
        : rendering(std::move(rendering)), graphics(graphics), place(place)
    {}

    bool goOn(double seconds) override
    {
        if (!rendering)
            return true;
        if (seconds >= WholeRun)
            rendering->isDone.wait(false);
        else if (!rendering->isDone)
            return false;
        if (!rendering->image.isNull())
            graphics.drawBitmapF(NBitmap::create(rendering->image).get(), place);
        rendering.reset();
        return true;
    }

private:
    std::shared_ptr<Rendering const> rendering;
    NGraphics& graphics;
    const FloatRect place;
};

// How many pixels a length gets.
int pixelsFor(double length, double scale, NGraphics const& graphics)
{
    constexpr double longestSide = 8192;
    return int(std::lround(std::clamp(length * scale * graphics.getPixelDensity(), 1.0, longestSide)));
}

}

PDFPicture::PDFPicture(std::shared_ptr<Document> document, int page)
    : document(std::move(document)), page(page)
{}

PDFPicture::~PDFPicture() = default;

FERef<PDFPicture> PDFPicture::open(std::string_view text, int page)
{
    auto document = std::make_shared<Document>();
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
    const auto rendering = std::make_shared<Rendering>();
    pageThreads().start([rendering, pixels, page = page, document = document]() mutable {
        rendering->image = document->pages.render(page, pixels);
        rendering->isDone = true;
        rendering->isDone.notify_all();
        // The document belongs to the main thread, where it has to end too.
        QMetaObject::invokeMethod(
            qApp, [document = std::move(document)] {}, Qt::QueuedConnection);
    });
    return std::make_unique<PDFRun>(rendering, graphics, place);
}
