// A graphic that is drawn from the picture it keeps looks as the graphic itself does.
#include "Boxes/BoxWalks.h"
#include "Boxes/FormatPass.h"
#include "Drawing/Graphics.h"
#include "Images/BitmapDrawing.h"
#include "Images/BitmapText.h"
#include "Images/PixelAccess.h"
#include "Support/BoxText.h"

namespace {

constexpr Rect Page = {0, 0, PointsToFixCoord(120), PointsToFixCoord(120)};

CountedRef<Bitmap> drawn(Box& box, RGBColor const& ground = {0xFFFF, 0xFFFF, 0xFFFF})
{
    BitmapDrawing frames;
    EXPECT_TRUE(BeginDrawingToBitmap(frames, Page, false));
    frames.targetGraphics->setForeground(ground);
    frames.targetGraphics->paintRect(Page);
    DrawBox(*frames.targetGraphics, box, 0, box.ascent, {}, Page);
    EndDrawingToBitmap(frames);
    return std::move(frames.targetBitmap);
}

CountedRef<Bitmap> drawnTwice(std::string const& options, std::string const& settings,
                              RGBColor const& ground = {0xFFFF, 0xFFFF, 0xFFFF})
{
    BoxSlot box = test::boxFromText("StyleBox[GraphicsBox[{RGBColor[1, 0, 0], LineBox[{{0, 0}, {1, 1}}]}, "
                                    "ImageSize -> {100, 100}" +
                                    options + "], " + settings + "]");
    FormatBox(box, DefaultSheetStyle("Output"));
    drawn(*box, ground);
    return drawn(*box, ground);
}

int differentPixels(Bitmap const& a, Bitmap const& b)
{
    int count = 0;
    for (int y = 0; y < FixCoordToPoints(Page.bottom); ++y)
        for (int x = 0; x < FixCoordToPoints(Page.right); ++x)
            count += GetBitmapPixel(&a, x, y) != GetBitmapPixel(&b, x, y);
    return count;
}

TEST(KeptPicture, LooksAsTheGraphicDoes)
{
    for (RGBColor const& ground : {RGBColor{0xFFFF, 0xFFFF, 0xFFFF}, RGBColor{0xEEEE, 0xEEEE, 0xEEEE}}) {
        const CountedRef<Bitmap> direct = drawnTwice("", "CacheGraphics -> False", ground);
        EXPECT_EQ(differentPixels(*direct, *drawnTwice("", "CacheGraphics -> True", ground)), 0);
    }
}

TEST(KeptPicture, ComesFromTheFileUntilSomethingElseIsShown)
{
    const CountedRef<Bitmap> direct = drawnTwice("", "CacheGraphics -> False");
    BitmapDrawing grey;
    ASSERT_TRUE(BeginDrawingToBitmap(grey, {0, 0, PointsToFixCoord(100), PointsToFixCoord(100)}, false));
    EndDrawingToBitmap(grey);
    const TextStreamHandle text(OpenTextStream(true, nullptr, false, "w"));
    WriteBitmapStringForm(grey.targetBitmap.get(), text.get(), false);
    const std::string rule =
        ", ImageCache -> GraphicsData[\"Bitmap\", " + std::string(GetTextStreamText(text.get())) + "]";
    EXPECT_GT(differentPixels(*direct, *drawnTwice(rule, "CacheGraphics -> Automatic")), 50);
    EXPECT_EQ(differentPixels(*direct, *drawnTwice(", ImageCache -> 5", "CacheGraphics -> Automatic")), 0);
}

TEST(KeptPicture, GoesIntoFilesThatMayHoldIt)
{
    constexpr char source[] =
        "StyleBox[GraphicsBox[PointBox[{0, 0}], ImageSize -> {10, 10}], CacheGraphics -> ";
    const auto written = [](std::string const& text, bool holdsPictures) {
        BoxSlot box = test::boxFromText(text);
        FormatBox(box, DefaultSheetStyle("Output"));
        drawn(*box);
        const TextStreamHandle stream(OpenTextStream(true, nullptr, false, "w"));
        SetTextStreamWritesFileOutlineCache(stream.get(), holdsPictures);
        box->writeToTextStream(stream.get(), {});
        return std::string(GetTextStreamText(stream.get()));
    };
    const std::string file = written(source + std::string("True]"), true);
    EXPECT_NE(file.find("ImageCache->GraphicsData["), file.npos) << file;
    EXPECT_EQ(written(source + std::string("True]"), false).find("ImageCache"), file.npos);
    EXPECT_EQ(written(source + std::string("False]"), true).find("ImageCache"), file.npos);
    // It is read, shown, and written again.
    EXPECT_EQ(written(file, true), file);
}

}
