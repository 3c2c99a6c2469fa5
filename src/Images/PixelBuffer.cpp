#include "Images/PixelBuffer.h"

#include "Drawing/DrawingSurface.h"

#include <QImage>

namespace {

constexpr QImage::Format Grey = QImage::Format_Grayscale8;

QImage::Format colorFormat(bool hasAlpha)
{
    return hasAlpha ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32;
}

QImage emptyImage(int width, int height, QImage::Format format)
{
    const std::int64_t stride = format == Grey ? (std::int64_t(width) + 3) / 4 * 4 : std::int64_t(width) * 4;
    const bool isWithinBounds = width >= 1 && height >= 1 && width <= PixelBuffer::LongestSide &&
                                height <= PixelBuffer::LongestSide &&
                                stride * height <= PixelBuffer::MostBytes;
    return isWithinBounds ? QImage(width, height, format) : QImage();
}

// 16-bit components in 8 bits, as the painter reduces them.
int byteOf(std::uint16_t component)
{
    return component >> 8;
}

}

CountedRef<PixelBuffer> PixelBuffer::create(int width, int height, bool hasAlpha)
{
    return createOf(emptyImage(width, height, colorFormat(hasAlpha)));
}

CountedRef<PixelBuffer> PixelBuffer::createGrey(int width, int height)
{
    return createOf(emptyImage(width, height, Grey));
}

CountedRef<PixelBuffer> PixelBuffer::create(QImage const& image)
{
    const bool isGrey = image.depth() <= 8 && image.isGrayscale();
    return createOf(image.convertToFormat(isGrey ? Grey : colorFormat(image.hasAlphaChannel())));
}

CountedRef<PixelBuffer> PixelBuffer::createOf(QImage image)
{
    return image.isNull() ? nullptr : CountedRef<PixelBuffer>::adopt(new PixelBuffer(std::move(image)));
}

PixelBuffer::PixelBuffer(QImage image) : image_(std::make_unique<QImage>(std::move(image)))
{}

PixelBuffer::~PixelBuffer() = default;

void PixelBuffer::clear(RGBColor const& color, double alpha)
{
    image().fill(QColor(byteOf(color.red), byteOf(color.green), byteOf(color.blue),
                        qBound(0, qRound(alpha * 255), 255)));
}

int PixelBuffer::width() const
{
    return image_->width();
}

int PixelBuffer::height() const
{
    return image_->height();
}

bool PixelBuffer::is32Bit() const
{
    return image_->depth() == 32;
}

bool PixelBuffer::hasAlpha() const
{
    return image_->hasAlphaChannel();
}

std::size_t PixelBuffer::stride() const
{
    return std::size_t(image_->bytesPerLine());
}

const std::uint8_t* PixelBuffer::row(int y) const
{
    return image_->constScanLine(y);
}

std::uint8_t* PixelBuffer::row(int y)
{
    return image().scanLine(y);
}

DrawingSurface* PixelBuffer::drawingSurface()
{
    if (!surface_)
        surface_ = std::make_unique<DrawingSurface>(*image_);
    return surface_.get();
}

QImage const& PixelBuffer::image() const
{
    return *image_;
}

// An open painter holds its own view of the pixels.
QImage& PixelBuffer::image()
{
    if (surface_)
        surface_->flush();
    return *image_;
}
