#include "Images/ImageFiles.h"

#include "Foundation/NData.h"

#include <QBuffer>
#include <QFile>
#include <QImageReader>
#include <QImageWriter>
#include <QPainter>
#include <QSaveFile>

namespace {

// How the toolkit calls the formats; null for none.
const char* nameOf(FileFormat format)
{
    switch (format) {
    case FileFormat::GIF:
        return "gif";
    case FileFormat::PNG:
        return "png";
    case FileFormat::JPEG:
        return "jpeg";
    case FileFormat::TIFF:
        return "tiff";
    case FileFormat::WindowsBitmap:
        return "bmp";
    default:
        return nullptr;
    }
}

// The size is known before a pixel is made, and what is too large is refused then.
FERef<NBitmap> readImage(QIODevice& device, FileFormat format)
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

QImage overWhite(QImage const& image)
{
    QImage paper(image.size(), QImage::Format_RGB32);
    paper.fill(Qt::white);
    QPainter(&paper).drawImage(0, 0, image);
    return paper;
}

bool writeImage(const NBitmap* bitmap, QIODevice& device, FileFormat format)
{
    const char* const name = nameOf(format);
    if (!name || !bitmap || !bitmap->pixels)
        return false;
    QImage const& image = bitmap->pixels->image();
    const bool losesOpacity = format == FileFormat::JPEG && image.hasAlphaChannel();
    return QImageWriter(&device, name).write(losesOpacity ? overWhite(image) : image);
}

}

bool IsImageFormat(FileFormat format)
{
    return nameOf(format) != nullptr;
}

FERef<NBitmap> ImportBitmapFromData(const NData* data, FileFormat format)
{
    if (!data)
        return nullptr;
    QByteArray bytes = QByteArray::fromRawData(data->data(), data->getSize());
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::ReadOnly);
    return readImage(buffer, format);
}

FERef<NBitmap> ImportBitmapFromFile(const char* path, FileFormat format)
{
    QFile file(QString::fromUtf8(path));
    return file.open(QIODevice::ReadOnly) ? readImage(file, format) : nullptr;
}

std::unique_ptr<NData> ExportBitmapToData(const NBitmap* bitmap, FileFormat format)
{
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    if (!writeImage(bitmap, buffer, format))
        return nullptr;
    return std::make_unique<NData>(bytes.constData(), int(bytes.size()));
}

bool ExportBitmapToFile(const NBitmap* bitmap, const char* path, FileFormat format)
{
    // What was there stays until the new picture is complete.
    QSaveFile file(QString::fromUtf8(path));
    return file.open(QIODevice::WriteOnly) && writeImage(bitmap, file, format) && file.commit();
}
