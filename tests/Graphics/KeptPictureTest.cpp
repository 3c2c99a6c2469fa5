// A graphic that is drawn from the picture it keeps looks as the graphic itself does.
#include "Boxes/FormatInfo.h"
#include "Boxes/Traversal.h"
#include "Drawing/NGraphics.h"
#include "Images/BitmapText.h"
#include "Images/OffscreenWorld.h"
#include "Images/PixelAccess.h"
#include "Support/BoxText.h"

namespace {

constexpr NRect Page = {0, 0, PointsToFixCoord(120), PointsToFixCoord(120)};

FERef<NBitmap> drawn(Box& box, RGBColor const& ground = {0xFFFF, 0xFFFF, 0xFFFF})
{
    OffscreenWorld world;
    EXPECT_TRUE(BeginDrawingToBitmap(world, Page, false));
    world.targetGraphics->setForeground(ground);
    world.targetGraphics->paintRect(Page);
    DrawBox(*world.targetGraphics, box, 0, box.ascent, {}, Page);
    EndDrawingToBitmap(world);
    return std::move(world.targetBitmap);
}

FERef<NBitmap> drawnTwice(std::string const& options, std::string const& settings,
                          RGBColor const& ground = {0xFFFF, 0xFFFF, 0xFFFF})
{
    BoxSlot box = test::boxFromText("StyleBox[GraphicsBox[{RGBColor[1, 0, 0], LineBox[{{0, 0}, {1, 1}}]}, "
                                    "ImageSize -> {100, 100}" +
                                    options + "], " + settings + "]");
    FormatBox(box, DefaultSheetStyle("Output"));
    drawn(*box, ground);
    return drawn(*box, ground);
}

int differentPixels(NBitmap const& a, NBitmap const& b)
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
        const FERef<NBitmap> direct = drawnTwice("", "CacheGraphics -> False", ground);
        EXPECT_EQ(differentPixels(*direct, *drawnTwice("", "CacheGraphics -> True", ground)), 0);
    }
}

TEST(KeptPicture, ComesFromTheFileUntilSomethingElseIsShown)
{
    const FERef<NBitmap> direct = drawnTwice("", "CacheGraphics -> False");
    OffscreenWorld grey;
    ASSERT_TRUE(BeginDrawingToBitmap(grey, {0, 0, PointsToFixCoord(100), PointsToFixCoord(100)}, false));
    EndDrawingToBitmap(grey);
    const NoteStreamHandle text(OpenNoteStream(true, nullptr, false, "w"));
    WriteBitmapStringForm(grey.targetBitmap.get(), text.get(), true, false);
    const std::string rule =
        ", ImageCache -> GraphicsData[\"Bitmap\", " + std::string(GetNoteStreamText(text.get())) + "]";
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
        const NoteStreamHandle stream(OpenNoteStream(true, nullptr, false, "w"));
        SetNoteStreamClientFlag(stream.get(), holdsPictures);
        box->writeToNoteStream(stream.get(), {});
        return std::string(GetNoteStreamText(stream.get()));
    };
    const std::string file = written(source + std::string("True]"), true);
    EXPECT_NE(file.find("ImageCache->GraphicsData["), file.npos) << file;
    EXPECT_EQ(written(source + std::string("True]"), false).find("ImageCache"), file.npos);
    EXPECT_EQ(written(source + std::string("False]"), true).find("ImageCache"), file.npos);
    // It is read, shown, and written again.
    EXPECT_EQ(written(file, true), file);
}

}
