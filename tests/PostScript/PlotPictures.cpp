#include "PlotPictures.h"

#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Graphics.h"
#include "Drawing/Pictures/Picture.h"
#include "Foundation/ByteArray.h"
#include "Foundation/TextResourceNames.h"
#include "Images/ImageFiles.h"
#include "Images/PixelAccess.h"
#include "PostScript/PlotPicture.h"
#include "Resources/FileFormats.h"
#include "Resources/TemporaryDirectory.h"
#include "Resources/TextResources.h"
#include "Support/Folders.h"

#include <cstdio>
#include <cstdlib>

namespace test {

std::string plotText(std::string const& body)
{
    return "%!\n%%Creator: Quorvelline\nQuorPictureStart\n" + body + "\nQuorPictureEnd\n";
}

CountedRef<Bitmap> drawnHere(std::string const& text, int width, int height)
{
    CountedRef<Bitmap> bitmap = Bitmap::create(width * PictureDensity, height * PictureDensity, false);
    bitmap->pixels->drawingSurface()->setScale(PictureDensity);
    const std::unique_ptr<Graphics> graphics =
        CreateGraphics(nullptr, bitmap->pixels->drawingSurface(), true);
    DrawPicture(*OpenPlotPicture(text), *graphics, {0, double(width), double(height), 0});
    graphics->flush();
    return bitmap;
}

CountedRef<Bitmap> drawnByGhostscript(std::string const& text, int width, int height)
{
    const TemporaryDirectory folder;
    const std::string program = folder / "plot.ps", picture = folder / "plot.png";
    std::ofstream file(program, std::ios::binary);
    for (const TextResource definitions :
         {TextResource::KernelPostScriptDefinitions, TextResource::FrontEndPostScriptDefinitions})
        file << GetTextResourceString(definitions, TextResourceForm::Raw);
    file << text << "showpage\n";
    file.close();
    const std::string command =
        "gs -q -dSAFER -dBATCH -dNOPAUSE -dTextAlphaBits=4 -dGraphicsAlphaBits=4 -sDEVICE=png16m -r" +
        std::to_string(72 * PictureDensity) + " -g" + std::to_string(width * PictureDensity) + "x" +
        std::to_string(height * PictureDensity) + " -sOutputFile=" + picture + " " + program;
    if (std::system(command.c_str()) != 0)
        return nullptr;
    std::ifstream written(picture, std::ios::binary);
    const std::string bytes(std::istreambuf_iterator<char>(written), {});
    const ByteArray data(bytes);
    return ImportBitmapFromData(&data);
}

int differenceOf(Bitmap const& a, Bitmap const& b)
{
    constexpr int side = 12;
    const int columns = a.pixels->width() / side, rows = a.pixels->height() / side;
    int most = 0;
    for (int square = 0; square < columns * rows; ++square) {
        int difference = 0;
        for (int i = 0; i < side * side; ++i) {
            const int x = square % columns * side + i % side, y = square / columns * side + i / side;
            const std::uint32_t pixelA = GetBitmapPixel(&a, std::uint32_t(x), std::uint32_t(y));
            const std::uint32_t pixelB = GetBitmapPixel(&b, std::uint32_t(x), std::uint32_t(y));
            for (int shift = 0; shift < 24; shift += 8)
                difference += int(pixelA >> shift & 0xFF) - int(pixelB >> shift & 0xFF);
        }
        most = std::max(most, std::abs(difference) / (3 * side * side));
    }
    return most;
}

void keepPicture(std::string const& name, Bitmap const& bitmap)
{
    const std::unique_ptr<ByteArray> data = ExportBitmapToData(&bitmap, FileFormat::PNG);
    std::ofstream(programPath("../" + name + ".png"), std::ios::binary) << data->text();
}

}
