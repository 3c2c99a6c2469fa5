#include "Images/ImageFiles.h"

#include "Foundation/NData.h"

#include <QBuffer>
#include <QFile>
#include <QImageReader>
#include <QImageWriter>

namespace {

// How the toolkit calls the formats; null for none.
const char* nameOf(ImageFormat format)
{
    switch (format) {
    case ImageFormat::GIF:
        return "gif";
    case ImageFormat::PNG:
        return "png";
    case ImageFormat::JPEG:
        return "jpeg";
    case ImageFormat::TIFF:
        return "tiff";
    }
    return nullptr;
}

// The size is known before a pixel is made, and what is too large is refused then.
FERef<NBitmap> readImage(QIODevice& device, ImageFormat format)
{
    const char* const name = nameOf(format);
    if (!name)
        return nullptr;
    QImageReader reader(&device, name);
    reader.setAutoTransform(true);
    const QSize size = reader.size();
    if (size.width() > MacBitmap::LongestSide || size.height() > MacBitmap::LongestSide)
        return nullptr;
    const QImage image = reader.read();
    if (image.isNull())
        return nullptr;
    // Grey ones too have pixels of 32 bits, as whoever takes them apart expects.
    return NBitmap::create(image.convertToFormat(image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied
                                                                         : QImage::Format_RGB32));
}

bool writeImage(const NBitmap* bitmap, QIODevice& device, ImageFormat format)
{
    const char* const name = nameOf(format);
    return name && bitmap && bitmap->pixels && QImageWriter(&device, name).write(bitmap->pixels->image());
}

}

FERef<NBitmap> ImportBitmapFromData(const NData* data, ImageFormat format)
{
    if (!data)
        return nullptr;
    QByteArray bytes = QByteArray::fromRawData(data->data(), data->getSize());
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::ReadOnly);
    return readImage(buffer, format);
}

FERef<NBitmap> ImportBitmapFromFile(const char* path, ImageFormat format)
{
    QFile file(QString::fromUtf8(path));
    return file.open(QIODevice::ReadOnly) ? readImage(file, format) : nullptr;
}

std::unique_ptr<NData> ExportBitmapToData(const NBitmap* bitmap, ImageFormat format)
{
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    if (!writeImage(bitmap, buffer, format))
        return nullptr;
    return std::make_unique<NData>(bytes.constData(), int(bytes.size()));
}

bool ExportBitmapToFile(const NBitmap* bitmap, const char* path, ImageFormat format)
{
    QFile file(QString::fromUtf8(path));
    return file.open(QIODevice::WriteOnly) && writeImage(bitmap, file, format);
}
