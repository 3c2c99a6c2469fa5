// One page through every back end. The documents stand in build/test/drawing-page afterwards, to be looked
// at.
#include "DrawingPage.h"

#include "Drawing/BackEnds/DumpGraphics.h"
#include "Drawing/BackEnds/InputFormGraphics.h"
#include "Drawing/BackEnds/PDFGraphics.h"
#include "Drawing/BackEnds/SVGGraphics.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/PostScript/PostScriptGraphics.h"
#include "Foundation/ByteArray.h"
#include "Images/ImageFiles.h"
#include "Images/PixelAccess.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Desktop.h"
#include "Support/Fixtures.h"

#include <cstdlib>

namespace {

template <class Graphics, class... Arguments>
std::string document(Arguments... arguments)
{
    Graphics graphics(nullptr, arguments...);
    graphics.startDocument();
    graphics.startPage(DrawingPageRect, 1);
    DrawPage(graphics);
    graphics.endPage(1);
    graphics.endDocument(1);
    return std::string(graphics.getStreamData()->text());
}

CountedRef<Bitmap> picture()
{
    constexpr int density = 2;
    CountedRef<Bitmap> bitmap = Bitmap::create(480 * density, 640 * density, false);
    bitmap->pixels->drawingSurface()->setScale(density);
    const std::unique_ptr<Graphics> graphics =
        CreateGraphics(nullptr, bitmap->pixels->drawingSurface(), true);
    DrawPage(*graphics);
    graphics->flush();
    return bitmap;
}

// The mean brightness of squares of pixels, in which a hair's breadth and a viewer's taste in antialiasing do
// not show.
std::vector<int> coarse(Bitmap const& bitmap)
{
    constexpr int side = 16;
    const int columns = bitmap.pixels->width() / side, rows = bitmap.pixels->height() / side;
    std::vector<int> means;
    for (int square = 0; square < columns * rows; ++square) {
        int sum = 0;
        for (int i = 0; i < side * side; ++i) {
            const std::uint32_t pixel =
                GetBitmapPixel(&bitmap, std::uint32_t(square % columns * side + i % side),
                               std::uint32_t(square / columns * side + i / side));
            sum += int((pixel >> 16 & 0xFF) + (pixel >> 8 & 0xFF) + (pixel & 0xFF));
        }
        means.push_back(sum / (3 * side * side));
    }
    return means;
}

}

TEST(DrawingPage, isTheSameCallsAsEver)
{
    DumpGraphics dump;
    DrawPage(dump);
    test::expectDump(test::sourcePath("tests/Drawing/DrawingPage.h"), dump.getText());
}

TEST(DrawingPage, looksAlikeEverywhere)
{
    const test::TemporaryDirectory folder;
    const CountedRef<Bitmap> screen = picture();
    folder.write("page.png", EncodeImage(*screen, FileFormat::PNG)());
    folder.write("page.pdf", document<PDFGraphics>());
    folder.write("page.svg", document<SVGGraphics>());
    folder.write("page.eps", document<PostScriptGraphics>(PostScriptOutput::Picture));
    folder.write("page.txt", document<InputFormGraphics>(false));

    std::error_code notWritable;
    using enum std::filesystem::copy_options;
    std::filesystem::copy(folder.path(), test::programPath("../drawing-page"), recursive | overwrite_existing,
                          notWritable);

    const std::vector<int> expected = coarse(*screen);
    const std::pair<char const*, char const*> readers[] = {
        {"pdf.png", "pdftoppm -r 144 -png -singlefile page.pdf pdf"},
        {"svg.png", "rsvg-convert -w 960 -h 1280 -b white page.svg -o svg.png"},
        {"eps.png", "gs -q -dSAFER -dBATCH -dNOPAUSE -sDEVICE=png16m -dEPSCrop -r144 -dTextAlphaBits=4 "
                    "-dGraphicsAlphaBits=4 -sOutputFile=eps.png page.eps"}};
    for (auto const& [name, command] : readers) {
        ASSERT_EQ(std::system(("cd '" + folder.path() + "' && " + command).c_str()), 0) << command;
        const ByteArray file(test::readFile(folder / name));
        const CountedRef<Bitmap> other = ImportBitmapFromData(&file);
        ASSERT_TRUE(other) << name;
        const std::vector<int> means = coarse(*other);
        ASSERT_EQ(means.size(), expected.size()) << name;
        int different = 0;
        for (std::size_t i = 0; i < means.size(); ++i)
            different += std::abs(means[i] - expected[i]) > 24;
        // Without a line of text 40 differ, without the dashes 18.
        EXPECT_LE(different, 12) << name;
    }
}
