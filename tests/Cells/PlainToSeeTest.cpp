// What is taken over from others as plain to see shows all that a kernel would get of it.
#include "Boxes/HarmlessContent.h"
#include "Cells/Layout/CellLayout.h"
#include "Drawing/BackEnds/SurfaceGraphics.h"
#include "Drawing/DrawingSurface.h"
#include "Expressions/ParseExpr.h"
#include "Images/Bitmap.h"
#include "Notebook/View/CellDrawing.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>

namespace {

constexpr int width = 1000, height = 700; // of a window

CountedRef<Bitmap> windowWith(std::string const& formula)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook("Cell[BoxData[" + formula + "], \"Input\"]");
    Cell& cell = *notebook->cells.first();
    LayoutCell(cell);
    CountedRef<Bitmap> picture = Bitmap::create(width, height, true);
    SurfaceGraphics graphics(nullptr, *picture->pixels->drawingSurface());
    DrawCellOnPaper(graphics, cell, {}, LargeRect);
    return picture;
}

int differences(Bitmap const& left, Bitmap const& right)
{
    int count = 0;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            count += std::memcmp(left.pixels->row(y) + 4 * x, right.pixels->row(y) + 4 * x, 4) != 0;
    return count;
}

class RandomFormula
{
public:
    explicit RandomFormula(unsigned seed) : random(seed) {}

    // With `#` where the call stands, in one of its boxes.
    std::string boxes(int depth, bool holdsCall)
    {
        if (depth == 0)
            return holdsCall ? "\"#\"" : word();
        const bool isFirst = random() % 2;
        const std::string first = boxes(depth - 1, holdsCall && isFirst),
                          second = boxes(depth - 1, holdsCall && !isFirst);
        constexpr char const* shapes[] = {"RowBox[{@, @}]",
                                          "RowBox[{@, @}]",
                                          "FractionBox[@, @*]",
                                          "SuperscriptBox[@, @*]",
                                          "UnderscriptBox[@, @*]",
                                          "GridBox[{{@}, {@}}*]",
                                          "GridBox[{{@, \"1\"}, {\"1\", @}}*]",
                                          "RowBox[{StyleBox[@*], @}]",
                                          "RowBox[{@, FormBox[@, TraditionalForm*]}]",
                                          "RowBox[{@, PaneBox[@*]}]",
                                          "InterpretationBox[@, @]",
                                          "TooltipBox[@, @]",
                                          "TagBox[@, @]"};
        std::string written;
        for (char const* sign = shapes[random() % std::size(shapes)]; *sign; ++sign)
            if (*sign == '@')
                written += written.find('\1') == written.npos ? '\1' + first : second;
            else
                written += *sign == '*' ? option() : std::string(1, *sign);
        std::erase(written, '\1');
        return written;
    }

private:
    std::string word() { return random() % 2 ? "\"x\"" : "\"+\""; }
    std::string option()
    {
        constexpr char const* options[] = {", FontSize -> 0.01",       ", FontColor -> GrayLevel[1]",
                                           ", ShowContents -> False",  ", BaseStyle -> {FontSize -> 0.01}",
                                           ", ImageSize -> {1, 1}",    ", FontWeight -> \"Bold\"",
                                           ", FontSlant -> \"Italic\""};
        const std::size_t choice = random() % (2 * std::size(options));
        return choice < std::size(options) ? options[choice] : "";
    }

    std::mt19937 random;
};

std::string with(std::string formula, std::string_view call)
{
    return formula.replace(formula.find('#'), 1, call);
}

}

TEST(PlainToSee, IsWhatShowsInAWindow)
{
    int taken = 0;
    for (unsigned seed = 0; seed < 300; ++seed) {
        const std::string formula = RandomFormula(seed).boxes(1 + int(seed % 4), true);
        const std::string call = with(formula, "Run[1]"), other = with(formula, "Quit@8");
        const ExprRef boxes = ParseStringToExpr("BoxData[" + call + "]");
        if (!IsPlainToSee(*boxes))
            continue;
        ++taken;
        constexpr int fewest = 20; // pixels of six small letters
        EXPECT_GE(differences(*windowWith(call), *windowWith(other)), fewest)
            << "seed " << seed << ": " << call;
    }
    EXPECT_GT(taken, 20);
}
