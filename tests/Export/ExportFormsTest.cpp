// What other programs get of cells, and what comes back from them.
#include "Export/ExportForms.h"
#include "Cells/CellOperations.h"
#include "Drawing/Pictures/MovieFile.h"
#include "Drawing/PostScript/PostScriptConverter.h"
#include "Export/OfferedFlavors.h"
#include "Images/NBitmap.h"
#include "Images/PixelAccess.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/StyleRules.h"
#include "Support/Fixtures.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>

namespace {

constexpr char const* Formula = R"(Cell[BoxData[RowBox[{"a", "+", FractionBox["b", "c"]}]], "Input"])";

void copyAll(Notebook& notebook, Clipboard& copied)
{
    NoteSelectAllCells(notebook);
    ASSERT_TRUE(CopySelection(notebook, copied));
}

// For as long as it lives.
class GlobalOptions
{
public:
    explicit GlobalOptions(char const* rules) : before(GetGlobalCellStyle())
    {
        const ExprRef options = ParseStringToExpr(rules);
        ExprObject const* const list = options.get();
        ApplyGlobalOptionChanges(ReadCellStyleFromExprs({&list, 1}, before));
    }
    ~GlobalOptions() { ApplyGlobalOptionChanges(before); }

private:
    sCellStyle* const before;
};

}

TEST(ExportForms, KeepLinesAsWideAsInTheWindow)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook("Cell[\"Many words that fill more than a single line\", \"Text\"]");
    FixCoord heightBefore = 0;
    for (const int width : {600, 200}) {
        SheetDisplay window(*notebook, width * FixCoordsPerPoint);
        Clipboard copied;
        copyAll(*notebook, copied);
        const NRect area = DrawnCells(copied.notebook(), {}).area();
        EXPECT_LT(area.width(), width * FixCoordsPerPoint);
        EXPECT_GT(area.height(), heightBefore);
        heightBefore = area.height();
    }
}

TEST(ExportForms, CarryTheCellAlong)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(Formula);
    Clipboard copied;
    copyAll(*notebook, copied);
    for (const Flavor flavor : {Flavor::PostScript, Flavor::Picture}) {
        MacDragItem item;
        item.addFlavor(flavor, RenderFlavor(copied, flavor));
        ApplicationClipboard().clear();
        PutSystemScrap({{std::move(item)}});
        const LiveOwner<Notebook> other = test::makeNotebook("");
        test::runNotebookSteps(*other, "!Paste");
        ASSERT_EQ(other->cells.size(), 1) << int(flavor);
        EXPECT_EQ(ParseStringToExpr(WriteCellText(*other->cells.first())), ParseStringToExpr(Formula));
    }
}

TEST(ExportForms, AreDarkOnWhiteOnADarkDesktop)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook("Cell[\"Words\", \"Text\"]");
    const auto drawn = [&] {
        Clipboard copied;
        copyAll(*notebook, copied);
        return RenderFlavor(copied, Flavor::Picture);
    };
    const std::optional<std::string> light = drawn();
    const GlobalOptions dark("ScreenStyleEnvironment -> \"Dark\"");
    EXPECT_EQ(drawn(), light);
}

TEST(ExportForms, FollowTheUsersOptions)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell["one two three four", "Text", CellLabel -> "In[1]:="],
                              Cell["five", "Text", CellLabel -> "Out[1]="])");
    Clipboard copied;
    copyAll(*notebook, copied);
    const GlobalOptions options("ExportMultipleCellsOptions -> {FormatType -> \"RTF\", PageWidth -> 10, "
                                "IncludeCellLabels -> True, CellBreaks -> \"\\n--\\n\"}");
    EXPECT_EQ(RenderFlavor(copied, Flavor::Text), "In[1]:=\none two\nthree four\n--\nOut[1]=\nfive");
    const std::vector<Flavor> flavors = FlavorsOf(copied);
    ASSERT_GE(flavors.size(), 2u);
    EXPECT_EQ(flavors[1], Flavor::RichText);
}

// Each is there, and none is empty.
TEST(ExportForms, AreAllMade)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(Formula);
    Clipboard copied;
    copyAll(*notebook, copied);
    for (SavedForm const& form : SavedForms())
        EXPECT_TRUE(RenderForm(copied, form.format, ExportUse::File)) << int(form.format);
    const std::optional<RenderedForm> film = RenderForm(copied, ClipboardFormat::QuickTime);
    ASSERT_TRUE(film);
    EXPECT_GT(MovieSize(film->data).x, 10);
    for (char const* const name :
         {"PostScript", "PostScript2", "InputForm", "GIF", "PPM", "PGM", "Bitmap", "QGF"}) {
        ExportForm const* const form = FindExportForm(name);
        ASSERT_TRUE(form) << name;
        EXPECT_FALSE(form->make(copied, ExportUse::File).empty()) << name;
    }
    EXPECT_FALSE(FindExportForm("Metafile"));
}

TEST(ExportForms, KeepPicturesInTheirOwnLanguage)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[GraphicsData["PostScript", "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 9 9\n1 1 7 7 rectfill"], "Graphics"])");
    Clipboard copied;
    copyAll(*notebook, copied);
    const std::string text = RenderForm(copied, ClipboardFormat::EPS)->data;
    EXPECT_NE(text.find("1 1 7 7 rectfill"), text.npos);
    EXPECT_FALSE(ConvertPostScriptToPDF(text).pdf.empty());
}

TEST(ExportForms, LetWhatIsBehindThemShowThrough)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(Formula);
    const FERef<NBitmap> bitmap = DrawnCells(*notebook, {.hasAlpha = true}).bitmap();
    ASSERT_TRUE(bitmap);
    std::uint32_t most = 0;
    for (int x = 0; x < bitmap->pixels->width(); ++x)
        most = std::max(most, GetBitmapPixel(bitmap.get(), std::uint32_t(x),
                                             std::uint32_t(bitmap->pixels->height() / 2)) >>
                                  24);
    EXPECT_EQ(GetBitmapPixel(bitmap.get(), 0, 0) >> 24, 0u);
    EXPECT_GT(most, 200u);
}

TEST(ExportForms, KnowTheAreasOfAnnotations)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[BoxData[RowBox[{"a", "+", TagBox["b", Annotation[#, "here", "Area"]&]}]], "Input"])");
    Clipboard copied;
    copyAll(*notebook, copied);
    const DrawnCells drawn(copied.notebook(), {});
    const DrawnCells::Ink ink = drawn.ink();
    ASSERT_EQ(ink.regions.size(), 1u);
    const ExprRef sides = ink.regions.front()->part(2);
    EXPECT_GT(sides->partReal(1, 1), 10);
    EXPECT_LE(sides->partReal(1, 2), FixCoordToPoints(drawn.area().right) + 1);
    EXPECT_GE(sides->partReal(2, 2), -1);
}
