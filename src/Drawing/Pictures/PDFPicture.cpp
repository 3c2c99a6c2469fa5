#include "Drawing/Pictures/PDFPicture.h"

#include "Drawing/BackEnds/DocumentGraphics.h"
#include "Drawing/Graphics.h"
#include "Drawing/Pictures/PDFRequest.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Images/Bitmap.h"
#include "Resources/TextResources.h"

#include <cmath>

class PDFPicture::Run final : public PictureRun
{
public:
    Run(PDFPicture const& picture, QSize const& pixels, Graphics& graphics, FloatRect const& place)
        : picture(&picture), pixels(pixels), graphics(graphics), place(place)
    {}

    bool drawFor(double seconds) override
    {
        const bool isAwaited = seconds >= WholeRun;
        if (isFinished)
            return true;
        if (auto* const other = dynamic_cast<DocumentGraphics*>(&graphics);
            other && other->includePage(picture->document, picture->page, picture->pageSize, place))
            return isFinished = true;
        if (!drawing && !isAwaited && PDFRequest::areMany())
            return false;
        if (!drawing)
            drawing = std::make_unique<PDFRequest>(
                picture->document, PDFQuestion{PDFQuestion::Picture, picture->page, pixels.width(),
                                               pixels.height(), longestDrawing});
        if (!drawing->isOver(isAwaited ? seconds : 0))
            return false;
        const QImage image = drawing->image();
        isEmpty = image.isNull();
        if (!isEmpty)
            graphics.drawBitmapF(Bitmap::create(image).get(), place);
        drawing.reset();
        return isFinished = true;
    }
    void drawPlaceholder() const override
    {
        const std::string line[] = {String(GetTextResourceString(TextResource::pdfPlaceholder)).toUTF8()};
        DrawPicturePlaceholder(graphics, place, line);
    }

private:
    bool hasNothing() const override { return isEmpty; }

    const CountedRef<PDFPicture const> picture;
    const QSize pixels;
    Graphics& graphics;
    const FloatRect place;
    std::unique_ptr<PDFRequest> drawing;
    bool isFinished = false, isEmpty = false;
};

namespace {

// How many pixels a length gets.
int pixelsFor(double length, double scale, Graphics const& graphics)
{
    constexpr double longestSide = 8192;
    return int(std::lround(std::clamp(length * scale * graphics.getPixelDensity(), 1.0, longestSide)));
}

}

PDFPicture::PDFPicture(std::string_view document, int page, int pageCount, FloatPoint const& size)
    : document(document), page(page), pageCount(pageCount), pageSize(size)
{}

CountedRef<PDFPicture> PDFPicture::open(std::string_view document, int page)
{
    const PDFAnswer answer = PDFRequest(document, {.page = page}).await();
    if (answer.pageCount <= 0)
        return nullptr;
    return CountedRef<PDFPicture>::adopt(new PDFPicture(document, std::clamp(page, 0, answer.pageCount - 1),
                                                        answer.pageCount, {answer.width, answer.height}));
}

std::u16string PDFPicture::getText() const
{
    PDFRequest reading(document, {PDFQuestion::Text, page});
    reading.await();
    return reading.text();
}

std::unique_ptr<PictureRun> PDFPicture::draw(Graphics& graphics, FloatRect const& place,
                                             CellStyle const*) const
{
    double across, down;
    graphics.getState()->transform.scaleFactors(across, down);
    const QSize pixels(pixelsFor(place.right - place.left, across, graphics),
                       pixelsFor(place.bottom - place.top, down, graphics));
    return std::make_unique<Run>(*this, pixels, graphics, place);
}
