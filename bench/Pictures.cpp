// bench on canvas
// Pictures from old notebooks and other programs.
#include "Bench.h"

#include "Drawing/CurrentGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/Graphics.h"
#include "Foundation/TextResourceNames.h"
#include "Images/Bitmap.h"
#include "PostScript/PostScriptPicture.h"
#include "Resources/TextResources.h"
#include "Support/Desktop.h"

#include <cmath>
#include <cstdlib>

namespace {

// A hill of small polygons, each with a colour of its own.
std::string surface(int side)
{
    std::string text = "%!\n%%Creator: Quorvelline\n%%AspectRatio: 1\nQuorPictureStart\n"
                       "[[0 0 0 0] [1 1 0 0]] Qscale\n";
    const auto height = [side](int x, int y) {
        const double u = 2.0 * x / side - 1, v = 2.0 * y / side - 1;
        return 0.2 + 0.5 * y / side + 0.25 * std::exp(-4 * (u * u + v * v));
    };
    char line[200];
    for (int y = side; y-- > 0;)
        for (int x = 0; x < side; ++x) {
            const double left = double(x) / side, right = double(x + 1) / side;
            std::snprintf(line, sizeof line,
                          "%.4f %.4f %.4f r\n%.6f %.6f %.6f %.6f %.6f %.6f %.6f %.6f Qtetra\n", left,
                          height(x, y), 1 - left, left, height(x, y), right, height(x + 1, y), right,
                          height(x + 1, y + 1), left, height(x, y + 1));
            text += line;
        }
    return text + "QuorPictureEnd\n";
}

}

int main()
{
    constexpr int side = 316, width = 600, height = 600;
    test::loadFonts();
    const std::string text = surface(side);
    const CountedRef<Bitmap> bitmap = Bitmap::create(width, height, false);
    const std::unique_ptr<Graphics> graphics =
        CreateGraphics(nullptr, bitmap->pixels->drawingSurface(), true);
    const double ours = bench::bestOf(10, [&] {
        DrawPicture(*OpenPostScriptPicture(text), *graphics, {0, width, height, 0});
    });

    const std::string program = test::programPath("../surface.ps");
    std::ofstream file(program);
    for (const TextResource definitions :
         {TextResource::KernelPostScriptDefinitions, TextResource::FrontEndPostScriptDefinitions})
        file << GetTextResourceString(definitions, TextResourceForm::Raw);
    file << text << "showpage\n";
    file.close();
    const double reference = bench::bestOf(10, [&] {
        const std::string command = "gs -q -dSAFER -dBATCH -dNOPAUSE -sDEVICE=ppmraw -r72 -g600x600 "
                                    "-sOutputFile=/dev/null " +
                                    program;
        if (std::system(command.c_str()) != 0)
            std::abort();
    });
    bench::printLine("a surface of 100,000 polygons / Ghostscript", bench::durationText(ours),
                     bench::durationText(reference), ours / reference, 1);
}
