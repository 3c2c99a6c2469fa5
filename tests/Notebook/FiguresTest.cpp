// Figures as in papers and textbooks: whatever the page is like, their texts can be read, and nothing of them
// is cut off.
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CoordinateFrames.h"
#include "Cells/CellContent.h"
#include "Cells/Layout/CellLayout.h"
#include "Drawing/BackEnds/DumpGraphics.h"
#include "Drawing/BackEnds/SurfaceGraphics.h"
#include "Drawing/BitmapPixels.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/LegibleText.h"
#include "Editing/SelectionStyles.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Graphics/GraphicRoot.h"
#include "Images/Bitmap.h"
#include "Notebook/View/CellDrawing.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Support/BoxText.h"
#include "Support/FirstBox.h"
#include "Support/Fixtures.h"
#include "Support/Folders.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>

namespace {

constexpr int density = 2;

LiveOwner<Notebook> figuresOn(char const* environment)
{
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ReadNotebookText(
        *notebook,
        CountedRef<StoredText>::make(test::readFile(test::sourcePath("tests/Notebook/figures.nb"))),
        ContentOrigin::ofUser());
    notebook->setOwnStyle(SetCellStyleExpr(notebook->ownStyle(), StyleOption::ScreenStyleEnvironment,
                                           MakeStringExpr(environment).get(), true));
    return notebook;
}

// Where the box shows in its cell.
Rect placeOf(Box const& box)
{
    CoordinateFrames world;
    const Point origin = BoxComputeRootOffset(&box, world);
    const Rect area = box.boundingRect(origin.x, origin.y);
    return world.keepsPlaces() ? area : world.rectToDrawing(area);
}

// As the cell shows them.
CountedRef<Bitmap> pictureOf(BoxDataBox& root, Cell& cell)
{
    const Rect whole = placeOf(root);
    const auto pixels = [](FixCoord length) { return (length / FixCoordsPerPoint + 1) * density; };
    CountedRef<Bitmap> picture = Bitmap::create(pixels(whole.right), pixels(whole.bottom), true);
    picture->pixels->drawingSurface()->setScale(density);
    SurfaceGraphics graphics(nullptr, *picture->pixels->drawingSurface());
    TypedColor const& page = cell.notebook().style()->font->background;
    graphics.setForeground(page.isColor() ? TypedColorToRGBColor(page) : RGBColor{0xFFFF, 0xFFFF, 0xFFFF});
    graphics.paintRect(Rect{0, 0, whole.right, whole.bottom});
    const LegibleTextScope legible(HasDarkLook(cell.notebook()));
    DrawBox(graphics, root, 0, 0, Place(cell), LargeRect);
    return picture;
}

// Between its darkest pixel and its lightest.
bool hasContrast(Bitmap const& picture, Rect const& area)
{
    RGBColor darkest = {0xFFFF, 0xFFFF, 0xFFFF}, lightest = {};
    const auto sum = [](RGBColor const& color) { return int(color.red) + 2 * color.green + color.blue; };
    const auto pixel = [](FixCoord place, int count) {
        return std::clamp(place * density / FixCoordsPerPoint, 0, count);
    };
    const int width = picture.pixels->width(), height = picture.pixels->height();
    for (int y = pixel(area.top, height); y < pixel(area.bottom, height); ++y)
        for (int x = pixel(area.left, width); x < pixel(area.right, width); ++x) {
            const std::uint32_t bits = reinterpret_cast<std::uint32_t const*>(picture.pixels->row(y))[x];
            const auto part = [bits](int shift) { return std::uint16_t((bits >> shift & 0xFF) * 0x101); };
            const RGBColor color = {part(16), part(8), part(0)};
            darkest = sum(color) < sum(darkest) ? color : darkest;
            lightest = sum(color) > sum(lightest) ? color : lightest;
        }
    return IsSeenOn(darkest, lightest);
}

}

TEST(Figures, LetShapesShowAroundTheTextsOnThem)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[BoxData[GraphicsBox[{RectangleBox[{0, 0}, {20, 20}], InsetBox[Cell["yes", "Text"], {10, 10}],
        InsetBox[Cell[BoxData["x"]], {5, 5}]}, ImageSize -> 100]], "Text"])");
    Cell& cell = *notebook->cells.first();
    LayoutCell(cell);
    DumpGraphics calls;
    DrawCellOnPaper(calls, cell, {}, LargeRect);
    const std::string_view drawn = calls.getText();
    EXPECT_NE(drawn.find("\"yes\""), drawn.npos) << drawn;
    EXPECT_EQ(drawn.find("paint", drawn.find("polygon")), drawn.npos) << drawn;
}

TEST(Figures, HaveFormulasWithTheLettersOfThoseInTexts)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell[BoxData[GraphicsBox[{}, ImageSize->{200, 100}]], "Text"])");
    notebook->setStyleDefinitions(
        ParseStringToExpr(R"(Notebook[{Cell[StyleData[StyleDefinitions->"Default.nb"]]}])").get());
    test::runNotebookSteps(*notebook, "!DrawingTool:PlaceQuor @1:100,50 \"F\"");
    Cell& cell = *notebook->cells.first();
    LayoutCell(cell);
    const CellScope scope(cell);
    EXPECT_TRUE(HasItalicLetters(*scope.shown().boxTree())) << test::cellsText(*notebook);
}

TEST(Figures, CanBeReadOnAnyPage)
{
    for (char const* const environment : {"Working", "Dark"}) {
        const LiveOwner<Notebook> notebook = figuresOn(environment);
        int textCount = 0;
        for (Cell& cell : notebook->cells) {
            LayoutCell(cell);
            const CellScope scope(cell);
            BoxDataBox* const root = scope.shown().boxTree();
            if (!root)
                continue;
            const CountedRef<Bitmap> picture = pictureOf(*root, cell);
            for (Box* box = root; box; box = test::nextBox(box)) {
                GraphicElement const* const text = AsGraphicElement(box);
                if (!text || !text->isText() || text->isHidden() || text->boundingRect() == EmptyRect)
                    continue;
                const Rect place = placeOf(*text);
                Box const* const graphic = FindEnclosingGraphic(box->parent);
                const std::string what = std::string(environment) + ": " + test::boxText(*text);
                const Rect whole = placeOf(*graphic);
                Rect both = whole;
                both.unionWith(place);
                EXPECT_EQ(both, whole) << what;
                EXPECT_TRUE(hasContrast(*picture, place)) << what;
                ++textCount;
            }
        }
        EXPECT_GT(textCount, 200);
    }
}
