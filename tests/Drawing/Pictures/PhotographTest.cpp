// Photographs as notebooks keep them. Whoever reads PDF sees what this program sees, which looks at the file
// in the page itself.
#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Graphics.h"
#include "Drawing/Pictures/PDFPicture.h"
#include "Drawing/Pictures/PictureFormats.h"
#include "Images/ImageFiles.h"
#include "Images/Photographs.h"
#include "Images/PixelAccess.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <QBuffer>
#include <QColorSpace>
#include <QImage>
#include <QPainter>

namespace {

constexpr int Width = 48, Height = 32;

// Another colour in each quarter, and a note of how the camera was held.
std::string photographOf(QImage::Format format, QColorSpace const& colors, int turn)
{
    QImage image(Width, Height, QImage::Format_RGB32);
    QPainter painter(&image);
    const QColor quarters[] = {{200, 40, 40}, {40, 200, 40}, {40, 40, 200}, {230, 230, 230}};
    for (int i = 0; i < 4; ++i)
        painter.fillRect(i % 2 * Width / 2, i / 2 * Height / 2, Width / 2, Height / 2, quarters[i]);
    painter.end();
    image.convertTo(format);
    image.setColorSpace(colors);
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, "jpeg", 100);
    std::string note("\xFF\xE1\0\x22"
                     "Exif\0\0MM\0*\0\0\0\x8\0\x1\x1\x12\0\x3\0\0\0\x1\0\0\0\0\0\0\0\0",
                     36);
    note[29] = char(turn);
    return bytes.toStdString().insert(2, note);
}

QImage shown(Picture const& picture, Point const& size)
{
    const CountedRef<Bitmap> bitmap = Bitmap::create(size.x, size.y, false);
    const std::unique_ptr<Graphics> graphics =
        CreateGraphics(nullptr, bitmap->pixels->drawingSurface(), false);
    EXPECT_TRUE(DrawPicture(picture, *graphics, {0, double(size.x), double(size.y), 0}));
    graphics->flush();
    return bitmap->pixels->image().copy();
}

}

TEST(Photographs, LookTheSameToEverybody)
{
    const std::tuple<QImage::Format, QColorSpace> kinds[] = {
        {QImage::Format_RGB32, QColorSpace()},
        {QImage::Format_Grayscale8, QColorSpace()},
        {QImage::Format_RGB32, QColorSpace(QColorSpace::AdobeRgb)}};
    for (auto const& [format, colors] : kinds)
        for (int turn = 1; turn <= 8; ++turn) {
            SCOPED_TRACE(testing::Message() << "format " << format << ", turn " << turn);
            const std::string file = photographOf(format, colors, turn);
            const Point size = turn < 5 ? Point{Width, Height} : Point{Height, Width};
            const std::string page = PageOfPhotograph(file, {double(size.x), double(size.y)});
            EXPECT_EQ(PhotographInPage(page), file);
            EXPECT_LT(page.size(), file.size() * 5 / 4 + 2000);
            const CountedRef<Picture> own = OpenPicture(FindPictureFormat("PDF"), page);
            const CountedRef<PDFPicture> ofOthers = PDFPicture::open(page);
            ASSERT_TRUE(own && ofOthers);
            EXPECT_EQ(own->size(), ofOthers->size());
            const QImage here = shown(*own, size), there = shown(*ofOthers, size);
            for (const int x : {size.x / 4, size.x * 3 / 4})
                for (const int y : {size.y / 4, size.y * 3 / 4}) {
                    const QColor a = here.pixelColor(x, y), b = there.pixelColor(x, y);
                    EXPECT_LE(std::abs(a.red() - b.red()) + std::abs(a.green() - b.green()) +
                                  std::abs(a.blue() - b.blue()),
                              12)
                        << a.name().toStdString() << " and " << b.name().toStdString() << " at " << x << ", "
                        << y;
                }
        }
}

TEST(Photographs, AreNoneWherePDFLacksTheirKindOrTheyCameToHarm)
{
    const std::string file = photographOf(QImage::Format_RGB32, QColorSpace(), 6);
    std::string arithmetic = file;
    arithmetic[arithmetic.find("\xFF\xC0") + 1] = '\xC9';
    EXPECT_TRUE(IsPhotograph(file));
    EXPECT_FALSE(IsPhotograph(arithmetic));
    EXPECT_FALSE(IsPhotograph("\x89PNG\r\n"));
    const std::string page = PageOfPhotograph(file, {1, 1});
    for (std::size_t length = 0; length < 700; ++length) {
        IsPhotograph(file.substr(0, length));
        EXPECT_EQ(PhotographInPage(page.substr(0, length)), "");
    }
}
