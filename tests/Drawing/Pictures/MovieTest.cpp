#include "Drawing/Pictures/MovieFile.h"
#include "Drawing/Pictures/MoviePicture.h"
#include "Drawing/Pictures/MoviePlayer.h"
#include "Images/PixelAccess.h"
#include "Support/Desktop.h"
#include "Support/Fuzz.h"

#include <gtest/gtest.h>

namespace {

constexpr RGBColor Colors[] = {{0xFFFF, 0, 0}, {0, 0xFFFF, 0}, {0, 0, 0xFFFF}};

std::string threeColors()
{
    std::vector<FERef<NBitmap>> frames;
    for (RGBColor const& color : Colors) {
        frames.push_back(NBitmap::create(64, 48, false));
        frames.back()->pixels->clear(color, 1);
    }
    return WriteMovie(frames, 2);
}

TEST(Movies, ShowThePicturesThatTheyWereWrittenFrom)
{
    test::desktop();
    const std::string bytes = threeColors();
    EXPECT_EQ(MovieSize(bytes), (FloatPoint{64, 48}));
    const FERef<Picture> movie = OpenMovie(bytes);
    ASSERT_TRUE(movie);
    const std::unique_ptr<MoviePlayer> player = movie->play();
    // The first player looks for its parts in the whole system, which a busy machine takes long for.
    for (int tries = 0; tries < 20 && !player->frame(); ++tries) {
    }
    for (int i : {0, 1, 2, 0}) {
        player->seek(i * 0.5 + 0.1);
        const auto shows = [&](FERef<NBitmap> const& frame) {
            return frame && (GetBitmapPixel(frame.get(), 20, 20) >> (16 - 8 * i) & 0xFF) > 128;
        };
        FERef<NBitmap> frame = player->frame();
        for (int tries = 0; tries < 20 && !shows(frame);
             ++tries) // a busy machine shows the last one for a while
            frame = player->frame();
        ASSERT_TRUE(frame) << i;
        const std::uint32_t pixel = GetBitmapPixel(frame.get(), 20, 20);
        for (int part = 0; part < 3; ++part)
            EXPECT_EQ((pixel >> (16 - 8 * part) & 0xFF) > 128, part == i) << i << " " << std::hex << pixel;
        EXPECT_NEAR(player->nextFrameTime(), i == 2 ? -1 : (i + 1) * 0.5, 0.02);
    }
    EXPECT_NEAR(player->duration(), 1.5, 0.01);
}

TEST(Movies, SurviveDamage)
{
    test::fuzz({threeColors()}, 3000, [](std::string const& bytes) { MovieSize(bytes); });
    EXPECT_EQ(MovieSize(""), FloatPoint{});
    EXPECT_FALSE(OpenMovie("no movie"));
}

}
