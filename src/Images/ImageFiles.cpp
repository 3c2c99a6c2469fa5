#include "Images/ImageFiles.h"

#include "Drawing/DrawingSurface.h"
#include "Foundation/ByteArray.h"

#include <algorithm>
#include <cmath>
#include <QBuffer>
#include <QColorSpace>
#include <QColorTransform>
#include <QImageReader>
#include <QImageWriter>
#include <QMimeDatabase>
#include <QPainter>
#include <set>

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

constexpr std::string_view ReadFormats[] = {"gif", "png", "jpeg", "tiff", "bmp", "webp",
                                            "pbm", "pgm", "ppm",  "xbm",  "xpm"};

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
constexpr double MostPixels = 1 << 26;

QSize fittingSize(QSize const& size, double mostPixels = MostPixels)
{
    constexpr double longestSide = PixelBuffer::LongestSide;
    const double pixels = double(size.width()) * size.height(),
                 longest = std::max(size.width(), size.height());
    const double scale = std::min({1.0, std::sqrt(mostPixels / pixels), longestSide / longest});
    const auto fitting = [scale](int side) { return std::max(int(side * scale), 1); };
    return scale < 1 ? QSize(fitting(size.width()), fitting(size.height())) : size;
}

// Many files name a profile that differs from the screen's in nothing but its dark end. Their pixels stay.
bool looksDifferent(QColorTransform const& transform)
{
    constexpr int smallest = 4;
    constexpr QRgb soft[] = {qRgb(200, 100, 100), qRgb(100, 200, 100), qRgb(100, 100, 200)};
    return std::ranges::any_of(soft, [&](QRgb color) {
        const QRgb shown = transform.map(color);
        return std::max({std::abs(qRed(shown) - qRed(color)), std::abs(qGreen(shown) - qGreen(color)),
                         std::abs(qBlue(shown) - qBlue(color))}) >= smallest;
    });
}

// Cameras and telephones write colours that screens do not have.
void useColorsOfScreen(QImage& image)
{
    const QColorSpace screen(QColorSpace::SRgb), own = image.colorSpace();
    if (!own.isValid())
        return;
    const QColorTransform transform = own.transformationToColorSpace(screen);
    if (looksDifferent(transform))
        image.applyColorTransform(transform);
    image.setColorSpace(QColorSpace());
}

// The toolkit calls a file opaque that has lost its end, with pixels that nobody has set.
void showThroughWhatIsMissing(QImage& image)
{
    constexpr int opaque = 255;
    if (image.format() != QImage::Format_RGB32)
        return;
    for (int y = 0; y < image.height(); ++y) {
        auto const* const row = reinterpret_cast<QRgb const*>(image.constScanLine(y));
        if (std::any_of(row, row + image.width(), [](QRgb pixel) { return qAlpha(pixel) != opaque; })) {
            image.reinterpretAsFormat(QImage::Format_ARGB32_Premultiplied);
            return;
        }
    }
}

QImage upright(QImage const& image, QImageIOHandler::Transformations turn)
{
    constexpr double quarter = 90;
    const QImage mirrored = image.mirrored(turn.testFlag(QImageIOHandler::TransformationMirror),
                                           turn.testFlag(QImageIOHandler::TransformationFlip));
    return turn.testFlag(QImageIOHandler::TransformationRotate90)
               ? mirrored.transformed(QTransform().rotate(quarter))
               : mirrored;
}

QImage decode(QImageReader& reader, double mostPixels = MostPixels)
{
    if (!isKnown(reader))
        return {};
    reader.setAutoTransform(false); // a turned image forgets what its colours are
    const QSize size = reader.size(), fitting = size.isValid() ? fittingSize(size, mostPixels) : size;
    reader.setScaledSize(fitting == size ? QSize() : fitting);
    // Some decoders leave what a file lacks as it was in memory, where anything may have stood.
    QImage image = fitting == size ? QImage(size, reader.imageFormat()) : QImage();
    std::fill_n(image.bits(), image.sizeInBytes(), std::uint8_t(0));
    if (!reader.read(&image) || fittingSize(image.size()) != image.size())
        return {};
    if (fitting != size) {
        const double scale = double(fitting.width()) / size.width();
        image.setDotsPerMeterX(int(std::lround(image.dotsPerMeterX() * scale)));
        image.setDotsPerMeterY(int(std::lround(image.dotsPerMeterY() * scale)));
    }
    showThroughWhatIsMissing(image);
    // Grey ones too have pixels of 32 bits, as whoever takes them apart expects.
    image.convertTo(image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
    useColorsOfScreen(image);
    return upright(image, reader.transformation());
}

// The directories of a TIFF, but for those of smaller copies and masks. Empty for other formats.
std::vector<int> pagesOfTIFF(std::string_view bytes)
{
    using namespace std::string_view_literals;
    constexpr std::uint32_t kindOfPicture = 254, copyOrMask = 1 | 4;
    constexpr std::size_t entrySize = 12, mostPages = 4096;
    const bool isBigEndian = bytes.starts_with("MM\0*"sv);
    if (!isBigEndian && !bytes.starts_with("II*\0"sv))
        return {};
    const auto number = [&](std::size_t at, std::size_t size) {
        std::uint32_t value = 0;
        for (std::size_t i = 0; i < size && at + size <= bytes.size(); ++i)
            value = value << 8 | std::uint8_t(bytes[isBigEndian ? at + i : at + size - 1 - i]);
        return value;
    };
    std::vector<int> pages;
    std::set<std::size_t> known;
    for (std::size_t at = number(4, 4); at != 0 && known.size() < mostPages && known.insert(at).second;) {
        // Entries are sorted, and none comes before this one.
        const std::size_t first = at + 2;
        if (number(first, 2) != kindOfPicture || !(number(first + 8, 4) & copyOrMask))
            pages.push_back(int(known.size()) - 1);
        at = number(first + number(at, 2) * entrySize, 4);
    }
    return pages;
}

CountedRef<Bitmap> bitmapOf(QImage const& image)
{
    return image.isNull() ? nullptr : Bitmap::create(image);
}

QImage overWhite(QImage const& image)
{
    QImage paper(image.size(), QImage::Format_RGB32);
    paper.fill(Qt::white);
    QPainter(&paper).drawImage(0, 0, image);
    return paper;
}

// For files, with its density.
QImage imageOf(Bitmap const& bitmap)
{
    QImage image = bitmap.pixels->image();
    if (const double scale = bitmap.pixels->drawingSurface()->scale(); scale != 1) {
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
    constexpr std::string_view beginnings[] = {"\x89PNG", "GIF8", "\xFF\xD8\xFF", "II*\0"sv, "MM\0*"sv,
                                               "BM",      "RIFF", "P1",           "P2",      "P3",
                                               "P4",      "P5",   "P6",           "#define", "/* XPM */"};
    return std::ranges::any_of(beginnings, [&](auto start) { return bytes.starts_with(start); }) &&
           withReader(bytes,
                      [](QImageReader const& reader) { return isKnown(reader) && reader.size().isValid(); });
}

bool IsNameOfImage(std::string const& path)
{
    return QMimeDatabase()
        .mimeTypeForFile(QString::fromStdString(path), QMimeDatabase::MatchExtension)
        .name()
        .startsWith(QLatin1String("image/"));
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
    return PixelsOfImage(bytes) > PixelBuffer::MostBytes / bytesPerPixel;
}

std::function<CountedRef<Bitmap>()> DecodeImage(std::string_view bytes)
{
    return [image = withReader(bytes, [](QImageReader& reader) { return decode(reader); })] {
        return bitmapOf(image);
    };
}

bool HasSeveralPages(std::string_view bytes)
{
    return pagesOfTIFF(bytes).size() > 1;
}

std::function<std::vector<CountedRef<Bitmap>>()> DecodePages(std::string_view bytes,
                                                             std::function<bool()> const& isStopped)
{
    constexpr double pixelsOfAll = 1 << 28;
    const std::vector<int> pages = pagesOfTIFF(bytes);
    std::vector<QImage> images;
    withReader(bytes, [&](QImageReader& reader) {
        for (const int page : pages) {
            if (isStopped())
                break;
            images.push_back(reader.jumpToImage(page)
                                 ? decode(reader, std::min(MostPixels, pixelsOfAll / double(pages.size())))
                                 : QImage());
        }
        return true;
    });
    return [images = std::move(images)] {
        std::vector<CountedRef<Bitmap>> bitmaps;
        std::ranges::transform(images, std::back_inserter(bitmaps), bitmapOf);
        return bitmaps;
    };
}

double PixelsPerPoint(Bitmap const& bitmap)
{
    constexpr double ofScreens = 96.0 / 72;
    const double density = bitmap.pixels->image().dotsPerMeterX() / PointsPerMeter;
    return density > ofScreens + 0.01 ? density : 1;
}

CountedRef<Bitmap> ImportBitmapFromData(const ByteArray* data)
{
    return data ? DecodeImage(data->text())() : nullptr;
}

std::function<std::string()> EncodeImage(Bitmap const& bitmap, FileFormat format)
{
    return [image = imageOf(bitmap), format] {
        QByteArray bytes;
        QBuffer buffer(&bytes);
        buffer.open(QIODevice::WriteOnly);
        return writeImage(image, buffer, format) ? bytes.toStdString() : std::string();
    };
}

std::unique_ptr<ByteArray> ExportBitmapToData(const Bitmap* bitmap, FileFormat format)
{
    const std::string bytes = bitmap && bitmap->pixels ? EncodeImage(*bitmap, format)() : std::string();
    return bytes.empty() ? nullptr : std::make_unique<ByteArray>(bytes);
}
