// Pictures of few colours, as another program reads them.
#include "Foundation/ByteArray.h"
#include "Images/GIFWriter.h"
#include "Images/ImageFiles.h"
#include "Images/PixelAccess.h"
#include "Images/PNGText.h"
#include "Images/RasterData.h"

#include <gtest/gtest.h>

namespace {

CountedRef<Bitmap> pictureOf(int width, int height, auto const& pixelAt)
{
    CountedRef<Bitmap> bitmap = Bitmap::create(width, height, false);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            SetBitmapPixel(bitmap.get(), std::uint32_t(x), std::uint32_t(y), 0xFF000000 | pixelAt(x, y));
    return bitmap;
}

int largestDifference(Bitmap const& a, Bitmap const& b)
{
    int largest = 0;
    for (std::uint32_t y = 0; y < std::uint32_t(a.pixels->height()); ++y)
        for (std::uint32_t x = 0; x < std::uint32_t(a.pixels->width()); ++x) {
            const std::uint32_t one = GetBitmapPixel(&a, x, y), other = GetBitmapPixel(&b, x, y);
            for (const int shift : {0, 8, 16})
                largest = std::max(largest, std::abs(int(one >> shift & 255) - int(other >> shift & 255)));
        }
    return largest;
}

CountedRef<Bitmap> readBack(std::string const& file)
{
    const ByteArray data(file);
    return ImportBitmapFromData(&data);
}

}

TEST(GIF, ComesBackAsItWas)
{
    const auto plain = [](int, int) { return 0x336699u; };
    const auto stripes = [](int x, int) { return x % 2 ? 0xFFFFFFu : 0u; };
    const auto few = [](int x, int y) { return std::uint32_t((x * 7 + y * 3) % 200 * 0x010203); };
    const auto many = [](int x, int y) { return std::uint32_t(x << 16 | y << 8 | ((x + y) / 2 & 255)); };
    for (const bool isInterlaced : {false, true}) {
        const auto difference = [&](int width, int height, auto const& pixelAt) {
            const CountedRef<Bitmap> bitmap = pictureOf(width, height, pixelAt);
            const CountedRef<Bitmap> read = readBack(WriteGIF(*bitmap, {isInterlaced}));
            return read && read->pixels->width() == width ? largestDifference(*bitmap, *read) : -1;
        };
        EXPECT_EQ(difference(1, 1, plain), 0);
        EXPECT_EQ(difference(5, 3, stripes), 0);
        EXPECT_EQ(difference(300, 200, few), 0) << "more codes than fit come and go";
        const int rounded = difference(250, 250, many);
        EXPECT_GT(rounded, 0);
        EXPECT_LT(rounded, 64);
    }
}

TEST(GIF, HasATransparentColour)
{
    const CountedRef<Bitmap> bitmap =
        pictureOf(4, 1, [](int x, int) { return x == 1 ? 0xFFFFFFu : 0x800000u; });
    const CountedRef<Bitmap> read = readBack(WriteGIF(*bitmap, {false, RGBColor{0xFFFF, 0xFFFF, 0xF000}}));
    ASSERT_TRUE(read);
    EXPECT_EQ(GetBitmapPixel(read.get(), 1, 0) >> 24, 0u);
    EXPECT_EQ(GetBitmapPixel(read.get(), 0, 0), 0xFF800000u);
}

TEST(GIF, ShowsNothingWhereItIsCutOff)
{
    const std::string file =
        WriteGIF(*pictureOf(300, 300, [](int x, int y) { return x * y % 200 * 0x010203u; }));
    const CountedRef<Bitmap> read = readBack(file.substr(0, file.size() / 2));
    ASSERT_TRUE(read);
    EXPECT_EQ(GetBitmapPixel(read.get(), 0, 0), 0xFF000000u);
    EXPECT_EQ(GetBitmapPixel(read.get(), 299, 299) >> 24, 0u);
}

TEST(PNGText, StandsBesideThePicture)
{
    const CountedRef<Bitmap> bitmap = pictureOf(3, 2, [](int x, int) { return std::uint32_t(x); });
    const std::string png(ExportBitmapToData(bitmap.get(), FileFormat::PNG)->text());
    const std::string text = "Cell[\"a  b\\nc\", \"Text\"]";
    const std::string carrying = AddTextToPNG(AddTextToPNG(png, "Other", "x"), "Cell", text);
    EXPECT_EQ(TextInPNG(carrying, "Cell"), text);
    EXPECT_EQ(TextInPNG(carrying, "Cel"), "");
    const ByteArray data(carrying);
    EXPECT_TRUE(ImportBitmapFromData(&data));
    for (std::size_t length = 0; length < carrying.size(); ++length)
        TextInPNG(std::string_view(carrying).substr(0, length), "Cell");
}

TEST(RasterData, ComesBackAsItWas)
{
    const CountedRef<Bitmap> bitmap =
        pictureOf(3, 2, [](int x, int y) { return std::uint32_t(x * 40 << 16 | y * 90 << 8 | 7); });
    const CountedRef<Bitmap> read = BitmapOfRasterData(*RasterDataPacket(*bitmap));
    ASSERT_TRUE(read);
    EXPECT_EQ(largestDifference(*bitmap, *read), 0);
}
