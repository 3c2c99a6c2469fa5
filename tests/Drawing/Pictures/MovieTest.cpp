#include "Drawing/Pictures/MovieFile.h"
#include "Drawing/Pictures/MoviePicture.h"
#include "Drawing/Pictures/MoviePlayer.h"
#include "Images/PixelAccess.h"
#include "Support/Fuzz.h"

#include <chrono>
#include <gtest/gtest.h>

namespace {

constexpr RGBColor Colors[] = {{0xFFFF, 0, 0}, {0, 0xFFFF, 0}, {0, 0, 0xFFFF}};

std::string threeColors(int width = 64, int height = 48)
{
    std::vector<CountedRef<Bitmap>> frames;
    for (RGBColor const& color : Colors) {
        frames.push_back(Bitmap::create(width, height, false));
        frames.back()->pixels->clear(color, 1);
    }
    return WriteMovie(frames, 2);
}

void expectColors(int width, int height)
{
    const std::string bytes = threeColors(width, height);
    EXPECT_EQ(MovieSize(bytes), (FloatPoint{double(width), double(height)}));
    const CountedRef<Picture> movie = OpenMovie(bytes);
    ASSERT_TRUE(movie);
    const std::unique_ptr<MoviePlayer> player = movie->play();
    for (int i : {0, 1, 2, 0}) {
        const auto shows = [&](CountedRef<Bitmap> const& frame) {
            return frame && (GetBitmapPixel(frame.get(), width - 1, height - 1) >> (16 - 8 * i) & 0xFF) > 128;
        };
        // The first player looks for its parts in the whole system, and a busy machine can show the last
        // picture until somebody asks again.
        CountedRef<Bitmap> frame;
        for (int tries = 0; tries < 30 && !shows(frame); ++tries) {
            player->seek(i * 0.5 + 0.1);
            const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(1);
            while (!shows(frame) && std::chrono::steady_clock::now() < end)
                frame = player->frame();
        }
        ASSERT_TRUE(frame) << i;
        const std::uint32_t pixel = GetBitmapPixel(frame.get(), width - 1, height - 1);
        for (int part = 0; part < 3; ++part)
            EXPECT_EQ((pixel >> (16 - 8 * part) & 0xFF) > 128, part == i) << i << " " << std::hex << pixel;
        EXPECT_NEAR(player->nextFrameTime(), i == 2 ? -1 : (i + 1) * 0.5, 0.02);
    }
    EXPECT_NEAR(player->duration(), 1.5, 0.01);
}

TEST(Movies, ShowThePicturesThatTheyWereWrittenFrom)
{
    expectColors(64, 48);
    expectColors(63, 47); // a decoder works on pairs of rows and columns
}

TEST(Movies, SurviveDamage)
{
    test::fuzz({threeColors()}, 3000, [](std::string const& bytes) { MovieSize(bytes); });
    EXPECT_EQ(MovieSize(""), FloatPoint{});
    EXPECT_FALSE(OpenMovie("no movie"));
}

}
