#include "Images/ImageFiles.h"

#include "Drawing/DrawingSurface.h"
#include "Foundation/NData.h"

#include <algorithm>
#include <cmath>
#include <QBuffer>
#include <QImageReader>
#include <QImageWriter>
#include <QPainter>

namespace {

constexpr double PointsPerMeter = 72 / 0.0254;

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

constexpr std::string_view ReadFormats[] = {"gif", "png", "jpeg", "tiff", "bmp", "webp", "pbm", "pgm", "ppm"};

bool isKnown(QImageReader const& reader)
{
    return std::ranges::count(ReadFormats, std::string_view(reader.format())) > 0;
}

// For questions about pictures in memory.
template <class Answer>
auto withReader(std::string_view bytes, Answer const& answer)
{
    QByteArray data = QByteArray::fromRawData(bytes.data(), qsizetype(bytes.size()));
    QBuffer buffer(&data);
    buffer.open(QIODevice::ReadOnly);
    QImageReader reader(&buffer);
    return answer(reader);
}

// What notebooks can store.
QSize fittingSize(QSize const& size)
{
    constexpr double mostPixels = 1 << 26, longestSide = MacBitmap::LongestSide;
    const double pixels = double(size.width()) * size.height(),
                 longest = std::max(size.width(), size.height());
    const double scale = std::min({1.0, std::sqrt(mostPixels / pixels), longestSide / longest});
    const auto fitting = [scale](int side) { return std::max(int(side * scale), 1); };
    return scale < 1 ? QSize(fitting(size.width()), fitting(size.height())) : size;
}

QImage decode(QImageReader& reader)
{
    if (!isKnown(reader))
        return {};
    reader.setAutoTransform(true);
    if (const QSize size = reader.size(); size.isValid() && fittingSize(size) != size)
        reader.setScaledSize(fittingSize(size));
    const QImage image = reader.read();
    if (image.isNull() || fittingSize(image.size()) != image.size())
        return {};
    // Grey ones too have pixels of 32 bits, as whoever takes them apart expects.
    return image.convertToFormat(image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied
                                                         : QImage::Format_RGB32);
}

FERef<NBitmap> bitmapOf(QImage const& image)
{
    return image.isNull() ? nullptr : NBitmap::create(image);
}

QImage overWhite(QImage const& image)
{
    QImage paper(image.size(), QImage::Format_RGB32);
    paper.fill(Qt::white);
    QPainter(&paper).drawImage(0, 0, image);
    return paper;
}

// For files, with its density.
QImage imageOf(NBitmap const& bitmap)
{
    QImage image = bitmap.pixels->image();
    if (const double scale = bitmap.pixels->getGWorld()->scale(); scale != 1) {
        image.setDotsPerMeterX(int(std::lround(scale * PointsPerMeter)));
        image.setDotsPerMeterY(image.dotsPerMeterX());
    }
    return image;
}

bool writeImage(QImage const& image, QIODevice& device, FileFormat format)
{
    const char* const name = nameOf(format);
    if (!name || image.isNull())
        return false;
    const bool losesOpacity = format == FileFormat::JPEG && image.hasAlphaChannel();
    return QImageWriter(&device, name).write(losesOpacity ? overWhite(image) : image);
}

}

bool IsImageData(std::string_view bytes)
{
    using namespace std::string_view_literals;
    // Some begin like words, so the rest must make sense, too.
    constexpr std::string_view beginnings[] = {"\x89PNG", "GIF8", "\xFF\xD8\xFF", "II*\0"sv, "MM\0*"sv, "BM",
                                               "RIFF",    "P1",   "P2",           "P3",      "P4",      "P5",
                                               "P6"};
    return std::ranges::any_of(beginnings, [&](auto start) { return bytes.starts_with(start); }) &&
           withReader(bytes,
                      [](QImageReader const& reader) { return isKnown(reader) && reader.size().isValid(); });
}

std::int64_t PixelsOfImage(std::string_view bytes)
{
    return withReader(bytes, [](QImageReader const& reader) {
        const QSize size = isKnown(reader) ? reader.size() : QSize();
        return size.isValid() ? std::int64_t(size.width()) * size.height() : 0;
    });
}

bool IsTooLargeImage(std::string_view bytes)
{
    constexpr std::int64_t bytesPerPixel = 4;
    return PixelsOfImage(bytes) > MacBitmap::MostBytes / bytesPerPixel;
}

std::function<FERef<NBitmap>()> DecodeImage(std::string_view bytes)
{
    return [image = withReader(bytes, decode)] { return bitmapOf(image); };
}

double PixelsPerPoint(NBitmap const& bitmap)
{
    constexpr double ofScreens = 96.0 / 72;
    const double density = bitmap.pixels->image().dotsPerMeterX() / PointsPerMeter;
    return density > ofScreens + 0.01 ? density : 1;
}

FERef<NBitmap> ImportBitmapFromData(const NData* data)
{
    return data ? bitmapOf(withReader(data->text(), decode)) : nullptr;
}

std::function<std::string()> EncodeImage(NBitmap const& bitmap, FileFormat format)
{
    return [image = imageOf(bitmap), format] {
        QByteArray bytes;
        QBuffer buffer(&bytes);
        buffer.open(QIODevice::WriteOnly);
        return writeImage(image, buffer, format) ? bytes.toStdString() : std::string();
    };
}

std::unique_ptr<NData> ExportBitmapToData(const NBitmap* bitmap, FileFormat format)
{
    const std::string bytes = bitmap && bitmap->pixels ? EncodeImage(*bitmap, format)() : std::string();
    return bytes.empty() ? nullptr : std::make_unique<NData>(bytes);
}
