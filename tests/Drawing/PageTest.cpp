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
#include "Drawing/ShadedTriangles.h"
#include "Foundation/ByteArray.h"
#include "Images/ImageFiles.h"
#include "Images/PixelAccess.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Desktop.h"
#include "Support/Fixtures.h"

#include <cmath>
#include <cstdlib>

namespace {

using Drawing = void(Graphics&);

template <class BackEnd, class... Arguments>
std::string document(Drawing& draw, Arguments... arguments)
{
    BackEnd graphics(nullptr, arguments...);
    graphics.startDocument();
    graphics.startPage(DrawingPageRect, 1);
    draw(graphics);
    graphics.endPage(1);
    graphics.endDocument(1);
    return std::string(graphics.getStreamData()->text());
}

CountedRef<Bitmap> picture(Drawing& draw)
{
    constexpr int density = 2;
    CountedRef<Bitmap> bitmap = Bitmap::create(480 * density, 640 * density, false);
    bitmap->pixels->drawingSurface()->setScale(density);
    const std::unique_ptr<Graphics> graphics =
        CreateGraphics(nullptr, bitmap->pixels->drawingSurface(), true);
    draw(*graphics);
    graphics->flush();
    return bitmap;
}

// What other programs make of page.pdf and its like.
constexpr std::pair<char const*, char const*> readers[] = {
    {"pdf.png", "pdftoppm -r 144 -png -singlefile page.pdf pdf"},
    {"svg.png", "rsvg-convert -w 960 -h 1280 -b white page.svg -o svg.png"},
    {"eps.png", "gs -q -dSAFER -dBATCH -dNOPAUSE -sDEVICE=png16m -dEPSCrop -r144 -dTextAlphaBits=4 "
                "-dGraphicsAlphaBits=4 -sOutputFile=eps.png page.eps"}};

void writeDocuments(test::TemporaryDirectory const& folder, Drawing& draw)
{
    folder.write("page.pdf", document<PDFGraphics>(draw));
    folder.write("page.svg", document<SVGGraphics>(draw));
    folder.write("page.eps", document<PostScriptGraphics>(draw, PostScriptOutput::Picture));
}

CountedRef<Bitmap> pictureOf(test::TemporaryDirectory const& folder,
                             std::pair<char const*, char const*> const& reader)
{
    auto const& [name, command] = reader;
    EXPECT_EQ(std::system(("cd '" + folder.path() + "' && " + command).c_str()), 0) << command;
    const ByteArray file(test::readFile(folder / name));
    return ImportBitmapFromData(&file);
}

// Triangles of many sizes between two colours, neither of them light.
void drawSurface(Graphics& graphics)
{
    constexpr int count = 14;
    std::vector<ShadedCorner> corners;
    const auto add = [&](int i, int j) {
        const double x = double(i) / count, y = double(j) / count, shade = 0.5 + 0.5 * std::sin(9 * x * y);
        corners.push_back({{PointsToFixCoord(40 + 371 * x * std::sqrt(x)), PointsToFixCoord(40 + 533 * y)},
                           {std::uint16_t(40'000 * shade), 0, std::uint16_t(40'000 * (1 - shade))}});
    };
    for (int i = 0; i < count; ++i)
        for (int j = 0; j < count; ++j)
            for (auto const& [right, down] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 0}, {1, 1}, {0, 1}})
                add(i + right, j + down);
    graphics.shadeTriangles(corners);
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
    const CountedRef<Bitmap> screen = picture(DrawPage);
    folder.write("page.png", EncodeImage(*screen, FileFormat::PNG)());
    writeDocuments(folder, DrawPage);
    folder.write("page.txt", document<InputFormGraphics>(DrawPage, false));

    std::error_code notWritable;
    using enum std::filesystem::copy_options;
    std::filesystem::copy(folder.path(), test::programPath("../drawing-page"), recursive | overwrite_existing,
                          notWritable);

    const std::vector<int> expected = coarse(*screen);
    for (auto const& reader : readers) {
        char const* const name = reader.first;
        const CountedRef<Bitmap> other = pictureOf(folder, reader);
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

// The ground shows nowhere between triangles, and the colours are those of the screen.
TEST(ShadedTriangles, areOneSurfaceEverywhere)
{
    const test::TemporaryDirectory folder;
    writeDocuments(folder, drawSurface);
    const CountedRef<Bitmap> screen = picture(drawSurface);
    const auto part = [](Bitmap const& bitmap, int x, int y, int shift) {
        return int(GetBitmapPixel(&bitmap, std::uint32_t(x), std::uint32_t(y)) >> shift & 0xFF);
    };
    const auto expectSurface = [&](Bitmap const& shown, char const* name) {
        int light = 0, different = 0;
        for (int y = 84; y < 2 * (40 + 533) - 4; ++y)
            for (int x = 84; x < 2 * (40 + 371) - 4; ++x) {
                light += part(shown, x, y, 8) > 8;
                different += std::abs(part(shown, x, y, 16) - part(*screen, x, y, 16)) > 8;
            }
        EXPECT_EQ(light, 0) << name;
        EXPECT_LT(different, 100) << name;
    };
    expectSurface(*screen, "screen");
    for (auto const& reader : readers)
        if (const CountedRef<Bitmap> shown = pictureOf(folder, reader))
            expectSurface(*shown, reader.first);
    EXPECT_LT(std::filesystem::file_size(folder / "page.pdf"), 30'000u);
}
