// Whole bitmaps: in the raster format, as text, in other programs' formats, and drawn into.
#include "Images/BitmapDrawing.h"
#include "Images/BitmapText.h"
#include "Images/ImageFiles.h"
#include "Images/PixelAccess.h"
#include "Images/QGF.h"
#include "Support/Fuzz.h"

#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingCalls.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Streams/TextStream.h"

#include <gtest/gtest.h>
#include <sstream>

namespace {

using Bytes = std::vector<std::uint8_t>;

Bytes written(const Bitmap& bitmap)
{
    Bytes bytes;
    EXPECT_TRUE(WriteQGF(
        [&](std::span<const std::uint8_t> block) { bytes.insert(bytes.end(), block.begin(), block.end()); },
        &bitmap));
    return bytes;
}

CountedRef<Bitmap> readBack(std::span<const std::uint8_t> bytes)
{
    QGFReader reader([bytes](std::span<std::uint8_t> room) mutable {
        const std::size_t size = std::min(room.size(), bytes.size());
        std::copy_n(bytes.begin(), size, room.begin());
        bytes = bytes.subspan(size);
        return size;
    });
    reader.read(PixelBuffer::LongestSide);
    return reader.takeBitmap();
}

// A few opaque and translucent pixels; colours are multiplied by alpha.
CountedRef<Bitmap> sample(bool alpha)
{
    CountedRef<Bitmap> bitmap = Bitmap::create(5, 3, alpha);
    SetBitmapPixel(bitmap.get(), 0, 0, 0xFF102030);
    SetBitmapPixel(bitmap.get(), 4, 2, alpha ? 0x80402010 : 0xFF402010);
    return bitmap;
}

std::vector<std::uint32_t> pixelsOf(const Bitmap& bitmap)
{
    std::vector<std::uint32_t> pixels;
    for (int y = 0; y < bitmap.pixels->height(); ++y)
        for (int x = 0; x < bitmap.pixels->width(); ++x)
            pixels.push_back(GetBitmapPixel(&bitmap, std::uint32_t(x), std::uint32_t(y)));
    return pixels;
}

// The header of a file, and what may follow it.
Bytes header(std::initializer_list<std::uint8_t> rest)
{
    const std::string_view magic = "Quorvelline Graphics Format\x03\x01";
    Bytes bytes(magic.begin(), magic.end());
    bytes.insert(bytes.end(), rest);
    return bytes;
}

}

TEST(Bitmap, HasWholePixelsAndAtLeastOne)
{
    const auto bitmap = CountedRef<Bitmap>::make(Rect{0, 0, 100, 50}, false, Bitmap::Kind::DrawingTarget);
    EXPECT_EQ(7, bitmap->pixels->width());
    EXPECT_EQ(4, bitmap->pixels->height());
    EXPECT_EQ(0xFFFFFFFF, GetBitmapPixel(bitmap.get(), 6, 3));
    EXPECT_EQ(1, Bitmap::create(EmptyRect, true)->pixels->width());
    EXPECT_FALSE(Bitmap::create(40000, 10, true));
    EXPECT_FALSE(Bitmap::create(32000, 32000, true));
    EXPECT_FALSE(NewPlaceholderBitmap()->pixels);
}

TEST(Bitmap, KeepsItsPixelsInTheRasterFormat)
{
    for (const bool alpha : {false, true}) {
        const CountedRef<Bitmap> bitmap = sample(alpha);
        const Bytes bytes = written(*bitmap);
        EXPECT_EQ(header({0, 0, 0, 5, 0, 0, 0, 3, 32, 0, std::uint8_t(alpha ? 4 : 3), 1, 0, 0, 255, 0, 0}),
                  Bytes(bytes.begin(), bytes.begin() + 46));
        const CountedRef<Bitmap> back = readBack(bytes);
        ASSERT_TRUE(back);
        EXPECT_EQ(alpha, BitmapHasAlpha(back.get()));
        EXPECT_EQ(pixelsOf(*bitmap), pixelsOf(*back));
        EXPECT_EQ((Rect{0, 0, 80, 48}), back->bounds);
    }
}

TEST(Bitmap, RefusesHeadersThatCannotBe)
{
    const Bytes good = header({0, 0, 0, 1, 0, 0, 0, 1, 8, 0, 1, 0, 7, 0, 0, 0, 1, 9, 0, 255, 5, 0, 0, 0});
    ASSERT_TRUE(readBack(good));
    EXPECT_EQ(std::vector{0xFF050505u}, pixelsOf(*readBack(good)));
    const struct
    {
        const char* what;
        std::size_t at;
        std::uint8_t value;
    } faults[] = {
        {"magic", 3, 'x'},
        {"version", 28, 2},
        {"huge width", 29, 255},
        {"no depth", 37, 0},
        {"depth above 32", 37, 33},
        {"components", 39, 5},
        {"extension past the end", 42, 255},
        {"zero mask", 48, 0},
    };
    for (auto const& fault : faults) {
        Bytes bad = good;
        bad[fault.at] = fault.value;
        EXPECT_FALSE(readBack(bad)) << fault.what;
    }
    // A palette that is larger than its depth allows, or longer than the data.
    EXPECT_FALSE(readBack(header({0, 0, 0, 1, 0, 0, 0, 1, 1, 1, 1, 0, 0, 0, 0, 0, 3, 1, 2, 3, 0, 0, 0, 0})));
    EXPECT_FALSE(readBack(header({0, 0, 0, 1, 0, 0, 0, 1, 32, 1, 3, 0, 0, 255, 255, 255, 255, 1, 2, 3})));
    EXPECT_FALSE(readBack({}));
}

// A few bytes must not cost gigabytes.
TEST(Bitmap, BelievesNoSizeWithoutPixels)
{
    for (const std::uint8_t isRunLength : {0, 1}) {
        Bytes huge = header({0, 0, 63, 255, 0, 0, 63, 255, 8, 0, 1, isRunLength, 0, 255});
        EXPECT_FALSE(readBack(huge));
        huge.insert(huge.end(), {0, 1});
        EXPECT_FALSE(readBack(huge));
    }
    Bytes palette = header({0, 0, 0, 1, 0, 0, 0, 1, 32, 1, 3, 0, 0, 0, 1, 0, 1});
    palette.resize(palette.size() + 0x10001 * 3 + 4);
    EXPECT_FALSE(readBack(palette));
}

TEST(Bitmap, ReadsDamagedImagesWithoutHarm)
{
    const Bytes good = written(*sample(true));
    test::fuzz({std::string(good.begin(), good.end())}, 3000, [](std::string const& text) {
        Bytes bytes(text.begin(), text.end());
        // Sizes that only cost memory are another test's business.
        for (const std::size_t at : {29, 30, 33, 34})
            if (at < bytes.size())
                bytes[at] = 0;
        const CountedRef<Bitmap> bitmap = readBack(bytes);
        EXPECT_TRUE(!bitmap || bitmap->pixels);
    });
}

TEST(Bitmap, IsTextInNotebooks)
{
    const CountedRef<Bitmap> bitmap = sample(true);
    const std::unique_ptr<ByteArray> text = BitmapToText(bitmap.get(), 20, false);
    std::istringstream lines{std::string(text->text())};
    for (std::string line; std::getline(lines, line);)
        EXPECT_LE(line.size(), 24u);
    const std::unique_ptr<ByteArray> shorter = BitmapToText(bitmap.get(), 20, true);
    ASSERT_TRUE(BitmapFromText(shorter->text(), true));
    EXPECT_EQ(pixelsOf(*bitmap), pixelsOf(*BitmapFromText(shorter->text(), true)));
    const CountedRef<Bitmap> back = BitmapFromText(text->text(), false);
    ASSERT_TRUE(back);
    EXPECT_EQ(pixelsOf(*bitmap), pixelsOf(*back));
    EXPECT_FALSE(BitmapFromText("no image", false));

    TextStream* const stream = OpenTextStream(true, nullptr, false, "w");
    SetTextStreamLineWidth(stream, 60);
    SetTextStreamIndentLevel(stream, 3);
    WriteBitmapStringForm(bitmap.get(), stream, false);
    EXPECT_EQ(60, GetTextStreamLineWidth(stream));
    EXPECT_EQ(3, GetTextStreamIndentLevel(stream));
    const std::unique_ptr<ByteArray> quoted = CloseTextStream(stream);
    EXPECT_TRUE(quoted->text().starts_with("\"\\<\\\n")) << quoted->text();
    EXPECT_TRUE(quoted->text().ends_with("\\\n\\>\"")) << quoted->text();
}

TEST(Bitmap, GoesThroughOtherFormats)
{
    for (const FileFormat format : {FileFormat::PNG, FileFormat::TIFF}) {
        const std::unique_ptr<ByteArray> data = ExportBitmapToData(sample(true).get(), format);
        ASSERT_TRUE(data) << int(format);
        const CountedRef<Bitmap> back = ImportBitmapFromData(data.get());
        ASSERT_TRUE(back);
        EXPECT_EQ(0xFF102030, GetBitmapPixel(back.get(), 0, 0));
        EXPECT_NEAR(0x40, GetBitmapPixel(back.get(), 4, 2) >> 16 & 0xFF, 1);
    }
    EXPECT_TRUE(ImportBitmapFromData(ExportBitmapToData(sample(false).get(), FileFormat::JPEG).get()));
    EXPECT_FALSE(ExportBitmapToData(sample(false).get(), FileFormat::PDF));

    // Grey pictures are no exception.
    const CountedRef<Bitmap> grey = Bitmap::create(PixelBuffer::createGrey(4, 4));
    grey->pixels->clear({0x8080, 0x8080, 0x8080}, 1);
    for (const FileFormat format : {FileFormat::PNG, FileFormat::JPEG}) {
        const CountedRef<Bitmap> back = ImportBitmapFromData(ExportBitmapToData(grey.get(), format).get());
        ASSERT_TRUE(back);
        EXPECT_EQ(0xFF808080, GetBitmapPixel(back.get(), 1, 1));
    }

    std::vector<std::string> files;
    for (const FileFormat format :
         {FileFormat::PNG, FileFormat::JPEG, FileFormat::TIFF, FileFormat::WindowsBitmap})
        files.emplace_back(ExportBitmapToData(sample(true).get(), format)->text());
    test::fuzz(files, 1200, [](std::string const& text) {
        const ByteArray data(text);
        ImportBitmapFromData(&data);
    });
}

TEST(Bitmap, IsReadFromTheTextOfAProgram)
{
    const std::string texts[] = {"#define a_width 2\n#define a_height 1\nstatic char a_bits[] = {\n0x02};\n",
                                 "/* XPM */\nstatic char* a[] = {\n\"2 1 2 1\",\n\"  c #FFFFFF\",\n"
                                 "\"x c #000000\",\n\" x\"};\n"};
    for (std::string const& text : texts) {
        EXPECT_TRUE(IsImageData(text));
        const ByteArray data(text);
        const CountedRef<Bitmap> read = ImportBitmapFromData(&data);
        ASSERT_TRUE(read) << text;
        EXPECT_EQ(GetBitmapPixel(read.get(), 0, 0), 0xFFFFFFFF) << text;
        EXPECT_EQ(GetBitmapPixel(read.get(), 1, 0), 0xFF000000) << text;
    }
    EXPECT_FALSE(IsImageData("#define WIDTH 2\n#define HEIGHT 1\nint main() {}\n"));
    test::fuzz({texts[0], texts[1]}, 400, [](std::string const& text) {
        const ByteArray data(text);
        ImportBitmapFromData(&data);
    });
}

// Not what stood in memory before.
TEST(Bitmap, IsClearWhereItsFileIsCutOff)
{
    const std::unique_ptr<ByteArray> whole =
        ExportBitmapToData(Bitmap::create(64, 64, false).get(), FileFormat::WindowsBitmap);
    const ByteArray half(whole->text().substr(0, whole->text().size() / 2));
    const CountedRef<Bitmap> read = ImportBitmapFromData(&half);
    ASSERT_TRUE(read);
    EXPECT_EQ(GetBitmapPixel(read.get(), 0, 63) >> 24, 0xFFu); // it begins below
    EXPECT_EQ(GetBitmapPixel(read.get(), 0, 0), 0u);
}

TEST(Bitmap, LiesOnWhiteWhereAFormatKnowsNoOpacity)
{
    const CountedRef<Bitmap> clear = Bitmap::create(8, 8, true);
    const CountedRef<Bitmap> read =
        ImportBitmapFromData(ExportBitmapToData(clear.get(), FileFormat::JPEG).get());
    ASSERT_TRUE(read);
    EXPECT_EQ(GetBitmapPixel(read.get(), 4, 4) & 0xFFFFFF, 0xFFFFFFu);
}

TEST(Bitmap, IsDrawnIntoAtItsOwnPlace)
{
    BitmapDrawing drawing;
    ASSERT_TRUE(BeginDrawingToBitmap(drawing, {160, 320, 320, 480}, false));
    Graphics& graphics = *drawing.targetGraphics;
    graphics.setForeground({65535, 0, 0});
    graphics.paintRect(Rect{160, 320, 176, 336});
    EndDrawingToBitmap(drawing);
    EXPECT_EQ(0xFFFF0000, GetBitmapPixel(drawing.targetBitmap.get(), 0, 0));
    EXPECT_EQ(0xFFFFFFFF, GetBitmapPixel(drawing.targetBitmap.get(), 5, 5));
    EXPECT_FALSE(BeginDrawingToBitmap(drawing, {0, 0, 16375 * 16, 16}, false));
}
