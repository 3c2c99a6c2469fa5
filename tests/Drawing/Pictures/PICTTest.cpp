#include "Drawing/Pictures/PICTPicture.h"

#include "Drawing/BackEnds/DumpGraphics.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Pictures/PICTFile.h"
#include "Images/PixelAccess.h"
#include "Support/Fuzz.h"
#include "Support/Patience.h"

#include <cstdio>
#include <gtest/gtest.h>

namespace {

// "0011 02FF" as bytes; letters in quotes stand for themselves.
std::string bytes(std::string_view text)
{
    std::string result;
    std::string digits;
    bool isQuoted = false;
    for (const char c : text) {
        if (c == '"') {
            isQuoted = !isQuoted;
        } else if (isQuoted) {
            result += c;
        } else if (c != ' ') {
            digits += c;
            if (digits.size() == 2) {
                result += char(std::stoi(digits, nullptr, 16));
                digits.clear();
            }
        }
    }
    return result;
}

constexpr std::string_view Head = "0000 0000 0000 0064 00C8 0011 02FF 0C00 "
                                  "000000000000000000000000000000000000000000000000 ";

std::string drawn(std::string_view operations)
{
    DumpGraphics graphics;
    const CountedRef<Picture> picture = OpenPICT(bytes(std::string(Head) + std::string(operations) + "00FF"));
    if (!picture)
        return "no picture";
    EXPECT_EQ(picture->size(), (FloatPoint{200, 100}));
    DrawPicture(*picture, graphics, {0, 400, 200, 0});
    return graphics.takeText();
}

constexpr std::string_view Shapes[] = {
    // A line with a pen of 3 by 3, and on from its end.
    "0007 0003 0003 0020 000A 000A 0014 0014 0023 0500 ",
    // Painted, erased and framed rectangles, the last the same again in red.
    "0031 0000 0000 000A 0014 0032 0000 0000 0005 0005 001A FFFF 0000 0000 0038 ",
    // An open polygon, framed; an arc; a round rectangle whose ovals are too wide.
    "0070 0016 0000 0000 0014 0014 0000 0000 0000 0014 0014 0014 "
    "0061 0000 0000 0014 0014 0000 005A 000B 0064 0064 0041 0000 0000 0014 0014 ",
    // A region that is a step, painted.
    "0081 0022 0000 0000 0014 0014 0000 0000 0014 7FFF 000A 000A 0014 7FFF 0014 0000 000A 7FFF 7FFF ",
    // Text of 24 points, bold, after a name for the font, and a comment with cells.
    "002C 0008 0080 05 \"Times\" 0003 0080 0004 0100 000D 0018 0028 0032 000A 02 \"ab\" 00 "
    "00A1 01F4 0004 \"Cell\" ",
    // 2 by 2 pixels of 1 bit, twice as large; 2 by 1 of 32.
    "0090 0001 0000 0000 0002 0002 0000 0000 0002 0002 0000 0000 0004 0004 0000 80 40 "
    "009A 000000FF 8008 0000 0000 0001 0002 0000 0004 00000000 00480000 00480000 0010 0020 0003 0008 "
    "00000000 00000000 00000000 0000 0000 0001 0002 0000 0000 0001 0002 0000 07 05 FF 00 00 FF 00 00 ",
    // More pixels asked for than there are; -1 colours in each, which nobody can tell.
    "0090 0001 0001 0001 0002 0002 0000 0000 0003 0003 0000 0000 0003 0003 0000 80 "
    "009A 000000FF 8008 0000 0000 0001 0002 0000 0004 00000000 00480000 00480000 0010 0020 FFFF 0008 "
    "00000000 00000000 00000000 0000 0000 0001 0002 0000 0000 0001 0002 0000 07 05 FF 00 00 FF 00 00 ",
};

TEST(PICT, IsDrawnInItsRectangle)
{
    std::string dump;
    for (const std::string_view shapes : Shapes)
        dump += drawn(shapes) + "\n";
    EXPECT_EQ(dump, R"(line 23,23 43,43 width 6
line 43,43 53,43 width 6

paint 0,0 40x20
paint 0,0 10x10 #ffffff
frame 1,1 8x8 width 2 #ff0000

line 1,1 41,1 41,41 width 2
paint oval 0,0 40x40 from 0 to 90
fill path M 40,20 C 40,8.954 31.046,0 20,0 C 8.954,0 0,8.954 0,20 C 0,31.046 8.954,40 20,40 C 31.046,40 40,31.046 40,20 Z

paint 0,0 40x20
paint 0,20 20x20

text 20,100 "ab" Times 24 bold under 2 0 0 2

image 0,0 8x8 of 2x2 pixels
image 0,0 4x2 of 2x1 pixels

image 2,2 2x2 of 1x1 pixels

)");
    EXPECT_EQ(CellsInPICT(bytes(std::string(Head) + std::string(Shapes[4]) + "00FF")), "Cell");
    EXPECT_FALSE(OpenPICT("no picture at all"));
    EXPECT_TRUE(OpenPICT(std::string(512, '\0') + bytes(std::string(Head) + "00FF"))) << "a file has a head";
}

TEST(PICT, IsWrittenWithItsPixelsAndItsCell)
{
    const std::string cell(40'000, 'x');
    for (const int width : {1, 2, 300, 4500}) {
        const CountedRef<Bitmap> bitmap = Bitmap::create(width, 3, false);
        for (int x = 0; x < width; ++x)
            SetBitmapPixel(bitmap.get(), std::uint32_t(x), 1,
                           0xFF000000 | std::uint32_t(x / 5 % 2 ? 0xC08040 : x));
        const std::string written = WritePICT(*bitmap, 1, {cell, "showpage"});
        EXPECT_EQ(CellsInPICT(written), cell);
        const CountedRef<Picture> picture = OpenPICT(written);
        ASSERT_TRUE(picture) << width;
        EXPECT_EQ(picture->size(), (FloatPoint{double(width), 3}));
        const CountedRef<Bitmap> back = Bitmap::create(width, 3, false);
        const std::unique_ptr<Graphics> graphics =
            CreateGraphics(nullptr, back->pixels->drawingSurface(), false);
        DrawPicture(*picture, *graphics, {0, double(width), 3, 0});
        graphics->flush();
        for (int x = 0; x < width; ++x)
            ASSERT_EQ(GetBitmapPixel(back.get(), std::uint32_t(x), 1),
                      GetBitmapPixel(bitmap.get(), std::uint32_t(x), 1))
                << x << " of " << width;
    }
}

// A region of a few kilobytes, in which each row repeats thousands of edges, and rectangles without end.
TEST(PICT, HoldsUpNobody)
{
    std::string region = "0081 3E84 0000 0000 7D00 7D00 0000 ";
    char number[8];
    for (int x = 0; x < 2000; ++x)
        region += (std::snprintf(number, sizeof number, "%04X ", 2 * x), number);
    region += "7FFF ";
    for (int y = 1; y <= 2997; ++y)
        region += (std::snprintf(number, sizeof number, "%04X ", y), std::string(number) + "7FFF ");
    const std::string bomb = bytes(region + "7FFF ");
    std::string picture = bytes(Head);
    for (int i = 0; i < 100; ++i)
        picture += bomb;
    picture += bytes("0031 0000 0000 2710 2710 ");
    const std::string same = bytes("0039");
    for (int i = 0; i < 1'000'000; ++i)
        picture += same;
    const CountedRef<Picture> opened = OpenPICT(picture);
    ASSERT_TRUE(opened);
    const CountedRef<Bitmap> bitmap = Bitmap::create(500, 500, false);
    const std::unique_ptr<Graphics> graphics =
        CreateGraphics(nullptr, bitmap->pixels->drawingSurface(), false);
    const double seconds = test::secondsOfWork([&] {
        const std::unique_ptr<PictureRun> run = opened->draw(*graphics, {0, 500, 500, 0}, nullptr);
        EXPECT_FALSE(run->goOn(0.01));
    });
    EXPECT_LT(seconds, 3);
}

TEST(PICT, SurvivesDamage)
{
    std::vector<std::string> samples;
    for (const std::string_view shapes : Shapes)
        samples.push_back(bytes(std::string(Head) + std::string(shapes) + "00FF"));
    const CountedRef<Bitmap> bitmap = Bitmap::create(20, 3, false);
    samples.push_back(WritePICT(*bitmap, 1, {}));
    test::fuzz(samples, 5000, [](std::string const& text) {
        DumpGraphics graphics;
        if (const CountedRef<Picture> picture = OpenPICT(text))
            DrawPicture(*picture, graphics, {0, 100, 100, 0});
    });
}

}
