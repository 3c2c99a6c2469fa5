// What other programs get of cells, and what comes back from them.
#include "Export/ExportForms.h"
#include "Cells/CellOperations.h"
#include "Cells/Pictures/PictureContent.h"
#include "Drawing/Pictures/MovieFile.h"
#include "Drawing/PostScript/PostScriptConverter.h"
#include "Export/OfferedFlavors.h"
#include "Files/Version2/ReadVersion2.h"
#include "Images/Bitmap.h"
#include "Images/PixelAccess.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/UserInterrupt.h"
#include "Support/Fixtures.h"
#include "Support/NotebookScript.h"

#include <algorithm>
#include <array>
#include <gtest/gtest.h>
#include <sstream>

namespace {

constexpr char const* Formula = R"(Cell[BoxData[RowBox[{"a", "+", FractionBox["b", "c"]}]], "Input"])";

void copyAll(Notebook& notebook, Clipboard& copied)
{
    SelectAllCells(notebook);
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
    CellStyle* const before;
};

}

TEST(ExportForms, KeepLinesAsWideAsInTheWindow)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook("Cell[\"Many words that fill more than a single line\", \"Text\"]");
    FixCoord heightBefore = 0;
    for (const int width : {600, 200}) {
        WindowlessDisplay window(*notebook, width * FixCoordsPerPoint);
        Clipboard copied;
        copyAll(*notebook, copied);
        const Rect area = DrawnCells(copied.notebook(), {}).area();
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
    for (const ExchangeFormat flavor : {ExchangeFormat::PostScript, ExchangeFormat::Picture}) {
        ExchangedItem item;
        item.addFormat(flavor, RenderInExchangeFormat(copied, flavor));
        ApplicationClipboard().clear();
        PutSystemClipboard({{std::move(item)}});
        const LiveOwner<Notebook> other = test::makeNotebook("");
        test::runNotebookSteps(*other, "!Paste");
        ASSERT_EQ(other->cells.size(), 1) << int(flavor);
        EXPECT_EQ(ParseStringToExpr(WriteCellText(*other->cells.first())), ParseStringToExpr(Formula));
    }
}

TEST(ExportForms, ComeBackAsPictures)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[GraphicsData["PostScript", "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 9 9\n1 1 7 7 rectfill"], "Graphics"])");
    Clipboard copied;
    copyAll(*notebook, copied);
    for (const ExchangeFormat flavor :
         {ExchangeFormat::PDF, ExchangeFormat::PostScript, ExchangeFormat::SVG, ExchangeFormat::Picture}) {
        ExchangedItem item;
        item.addFormat(flavor, RenderInExchangeFormat(copied, flavor));
        ApplicationClipboard().clear();
        PutSystemClipboard({{std::move(item)}});
        const LiveOwner<Notebook> other = test::makeNotebook("");
        test::runNotebookSteps(*other, "!Paste");
        ASSERT_EQ(other->cells.size(), 1) << int(flavor);
        EXPECT_TRUE(IsGraphicAlone(*other->cells.first())) << int(flavor);
    }
}

// Dark on white, and as large as on paper.
TEST(ExportForms, AreTheSameWhateverTheWindowIsLike)
{
    constexpr char const* cells =
        R"(Cell[TextData[{"Words ", StyleBox["black", FontColor -> GrayLevel[0]], " ", Cell[BoxData[FractionBox["a", "b"]]]}], "Text"],
           Cell[BoxData[GraphicsBox[{DiskBox[{0, 0}]}, ImageSize -> 90]], "Output"])";
    const auto formsFrom = [&](char const* window, std::string const& ofNotebooks = {}) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(cells);
        notebook->setStyleDefinitions(
            ParseStringToExpr("Notebook[{Cell[StyleData[StyleDefinitions -> \"Default.nb\"]]" + ofNotebooks +
                              "}]")
                .get());
        const ExprRef options = ParseStringToExpr(window);
        ExprObject const* const list = options.get();
        notebook->setOwnStyle(ReadCellStyleFromExprs({&list, 1}, notebook->ownStyle()));
        Clipboard copied;
        copyAll(*notebook, copied);
        std::vector<std::string> forms;
        for (const ExchangeFormat flavor :
             {ExchangeFormat::RichText, ExchangeFormat::SVG, ExchangeFormat::Picture, ExchangeFormat::TIFF})
            forms.push_back(RenderInExchangeFormat(copied, flavor).value_or("none"));
        SelectNotebookStart(*notebook);
        test::runNotebookSteps(*notebook, "Down Shift-Right*5");
        EXPECT_TRUE(CopySelection(*notebook, copied) && copied.holdsPiece());
        forms.push_back(RenderInExchangeFormat(copied, ExchangeFormat::RichText).value_or("none"));
        return forms;
    };
    const std::vector<std::string> usual = formsFrom("{}");
    EXPECT_NE(usual.front().find("\\fs24"), std::string::npos);
    EXPECT_NE(usual.back().find("Words"), std::string::npos) << usual.back();
    for (char const* const window : {"{ScreenStyleEnvironment -> \"Dark\"}", "{Magnification -> 2}",
                                     "{ScreenStyleEnvironment -> \"Presentation\"}"})
        EXPECT_TRUE(formsFrom(window) == usual) << window;
    EXPECT_TRUE(formsFrom("{}", R"(, Cell[StyleData["Notebook"], Magnification -> 1.7],
                                     Cell[StyleData["Notebook", "Printout"], Magnification -> 1])") == usual);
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
    EXPECT_EQ(RenderInExchangeFormat(copied, ExchangeFormat::Text),
              "In[1]:=\none two\nthree four\n--\nOut[1]=\nfive");
    const std::vector<ExchangeFormat> flavors = ExchangeFormatsOf(copied);
    ASSERT_GE(flavors.size(), 2u);
    EXPECT_EQ(flavors[1], ExchangeFormat::RichText);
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
        EXPECT_TRUE(form->make(copied, ExportUse::File)) << name;
    }
    EXPECT_FALSE(FindExportForm("Metafile"));
    // Other programs know it by its version behind an empty head.
    const std::optional<std::string> picture = FindExportForm("PICT")->make(copied, ExportUse::File);
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->substr(512 + 10, 4), std::string_view("\0\x11\x02\xFF", 4));
}

TEST(ExportForms, GiveOldProgramsThePicturesAsPrograms)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell[BoxData[GraphicsBox[DiskBox[{0, 0}]]], "Output"],)"
                           R"(Cell[GraphicsData["PostScript", "%!\n0 0 9 9 rectfill"], "Graphics"])");
    Clipboard copied;
    copyAll(*notebook, copied);
    const std::optional<RenderedForm> old = RenderForm(copied, ClipboardFormat::V20Notebook, ExportUse::File);
    ASSERT_TRUE(old);
    const std::string cells = NotebookTextOfVersion2(old->data);
    EXPECT_NE(cells.find(R"(Cell[GraphicsData["PostScript", "%!PS-Adobe)"), cells.npos) << cells;
    EXPECT_NE(cells.find(R"(Cell[GraphicsData["PostScript", "%!\n0 0 9 9 rectfill"])"), cells.npos) << cells;
}

TEST(ExportForms, GiveOldProgramsEveryPictureInItsSize)
{
    constexpr char picture[] =
        R"(GraphicsData["PostScript", "%!PS\n%%BoundingBox: 0 0 90 30\n0 0 9 9 rectfill"])";
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        "Cell[CellGroupData[{Cell[\"A\", \"Section\"], Cell[" + std::string(picture) +
        ", \"Graphics\"], Cell[TextData[{\"a\", Cell[" + picture + "], \"b\"}], \"Text\"]}, Open]]");
    Clipboard copied;
    copyAll(*notebook, copied);
    const std::optional<RenderedForm> old = RenderForm(copied, ClipboardFormat::V20Notebook, ExportUse::File);
    ASSERT_TRUE(old);
    std::vector<std::string> headers;
    for (std::istringstream lines(old->data); std::getline(lines, headers.emplace_back());)
        if (!headers.back().starts_with(":["))
            headers.pop_back();
    headers.pop_back();
    const std::string place =
        "; PostScript; pictureLeft = 0; pictureTop = 0; pictureWidth = 90; pictureHeight = 30";
    EXPECT_EQ(headers,
              (std::vector<std::string>{":[font = section; startGroup]", ":[font = postscript" + place + "]",
                                        ":[font = text]", ":[font = postscript" + place + "; endGroup]"}));
}

TEST(ExportForms, EndLinesOfTextsAsOtherProgramsDo)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell["a\[LineSeparator]b\[ParagraphSeparator]c", "Text"])");
    Clipboard copied;
    copyAll(*notebook, copied);
    EXPECT_EQ(RenderForm(copied, ClipboardFormat::PlainText, ExportUse::File)->data, "a\nb\nc");
}

// A part could be taken for the whole.
TEST(ExportForms, AreNothingOnceTheUserStopsThem)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(std::string(Formula) + "," + Formula);
    Clipboard copied;
    copyAll(*notebook, copied);
    using enum ClipboardFormat;
    for (const ClipboardFormat format : {RTF, PDF, EPS, SVG, PICT}) {
        RequestUserInterrupt();
        EXPECT_FALSE(RenderForm(copied, format)) << int(format);
        EXPECT_TRUE(RenderForm(copied, format)) << int(format);
    }
    RequestUserInterrupt();
    EXPECT_FALSE(RenderInExchangeFormat(copied, ExchangeFormat::RichText));
    EXPECT_TRUE(RenderInExchangeFormat(copied, ExchangeFormat::RichText));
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
    const CountedRef<Bitmap> bitmap = DrawnCells(*notebook, {.hasAlpha = true}).bitmap();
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

// Nobody who pastes into a mail wants to read code of boxes.
TEST(ExportForms, GivePeopleWords)
{
    constexpr struct
    {
        char const *cell, *text;
    } cases[] = {
        {R"~(Cell[BoxData[RowBox[{SubscriptBox["b", "n"], "=", FractionBox["2", "L"], SubsuperscriptBox["∫", "0", "L"],
            RowBox[{"f", "(", "x", ")"}], SqrtBox[RowBox[{"x", "+", "1"}]]}]], "Output"])~",
         "b_n=2/L ∫_0^L f(x) √(x+1)"},
        {R"~(Cell[BoxData[RowBox[{UnderoverscriptBox["∑", RowBox[{"n", "=", "1"}], "∞"], SuperscriptBox["x",
            RowBox[{"-", "n"}]], OverscriptBox["y", "^"], SuperscriptBox["f", "′"]}]], "Output"])~",
         "∑_(n=1)^∞ x^(-n) y\u0302f′"},
        {R"~(Cell[BoxData[RowBox[{SqrtBox["x"], "+", SubscriptBox["a", "1"]}]], "Input"])~",
         "Sqrt[x]+Subscript[a, 1]"},
        {R"~(Cell[BoxData[RowBox[{RowBox[{"c", "/", FractionBox["a", "2"]}], "+", RowBox[{"2", "^", FractionBox["a", "2"]}],
            "+", RowBox[{FractionBox["a", "2"], "!"}], "+", RowBox[{SuperscriptBox["x", "2"], "^", "3"}]}]], "Input"])~",
         "c/(a/2)+2^(a/2)+(a/2)!+(x^2)^3"},
        {R"~(Cell[BoxData[RowBox[{RowBox[{FractionBox["a", "2"], "/", SuperscriptBox["x", "2"]}], "-",
            RowBox[{"3", "*", FractionBox["b", "2"]}], "+", RowBox[{"2", "^", SuperscriptBox["x", "2"]}]}]], "Input"])~",
         "a/2/x^2-3*b/2+2^x^2"},
        {R"~(Cell[BoxData[RowBox[{FractionBox["1", RowBox[{"2", "a"}]], "+", SuperscriptBox["x", RowBox[{"2", "a"}]], "+",
            FractionBox["3", RowBox[{"a", RowBox[{"(", "b", ")"}]}]], "+", RowBox[{"x", SqrtBox["2"]}], "+",
            RowBox[{"3", FractionBox["x", "2"]}], "+", RowBox[{"3", FractionBox["1", "2"]}]}]], "Input"])~",
         "1/(2a)+x^(2a)+3/(a(b))+x Sqrt[2]+3x/2+3 1/2"},
        {R"~(Cell[BoxData[RowBox[{RadicalBox[SuperscriptBox["x", "2"], "3"], "+", SuperscriptBox[RadicalBox["x", "3"], "2"], "+",
            SuperscriptBox[SuperscriptBox["x", "2"], "3"], "+", SuperscriptBox["x", SuperscriptBox["2", "3"]]}]], "Input"])~",
         "(x^2)^(1/3)+(x^(1/3))^2+(x^2)^3+x^(2^3)"},
        {R"~(Cell[BoxData[RowBox[{SuperscriptBox[RowBox[{SuperscriptBox[RowBox[{SubscriptBox["k", "1"], "[", "A", "]"}], "2"],
            "[", "B", "]"}], "2"], "+", SuperscriptBox[SuperscriptBox["x", RowBox[{"(", "a", ")"}]], "2"]}]], "DisplayFormula"])~",
         "k_1[A]^2[B]^2+(x^((a)))^2"},
        {R"~(Cell[BoxData[RowBox[{SuperscriptBox[SqrtBox["x"], "2"], "+", SqrtBox[SuperscriptBox["x", "2"]], "+",
            FractionBox["1", RowBox[{"f", "(", "x", ")"}]]}]], "Output"])~",
         "(√x)^2+√(x^2)+1/f(x)"},
        {R"~(Cell[BoxData[RowBox[{FractionBox["1", RowBox[{"k", "[", "A", "]"}]], "+", SqrtBox[RowBox[{"a", "(", "b", ")"}]], "+",
            FractionBox[RowBox[{"k", "[", "A", "]"}], RowBox[{SuperscriptBox["sin", "2"], "(", "x", ")"}]], "+",
            FractionBox["1", RowBox[{SubscriptBox["k", "1"], "(", "a", ")"}]]}]], "DisplayFormula"])~",
         "1/(k[A])+√(a(b))+k[A]/sin^2(x)+1/(k_1(a))"},
        {R"~(Cell[BoxData[FractionBox["1", RowBox[{"k", "[", "A", "]"}]]], "Input"])~", "1/k[A]"},
        {R"~(Cell[BoxData[RowBox[{RowBox[{SqrtBox["a"], "!"}], "+", RadicalBox[RowBox[{"k", "[", "A", "]"}], "3"], "+",
            RowBox[{FractionBox["a", "b"], "(", "c", ")"}], "+", RowBox[{"2", SqrtBox["a"]}]}]], "DisplayFormula"])~",
         "(√a)!+(k[A])^(1/3)+a/b (c)+2√a"},
        {R"~(Cell[BoxData[GridBox[{{"1", "2"}, {FractionBox["a", "b"], "4"}}]], "Output"])~", "1\t2\na/b\t4"},
        {R"~(Cell[BoxData[GridBox[{{"1", "\:f3ba"}, {"3", "4"}}]], "Output"])~", "1\t\n3\t4"},
        {R"~(Cell[BoxData[RowBox[{"{", GraphicsBox[{CircleBox[{0, 0}]}], ",", SliderBox[0.5], ",", FrameBox["q"],
            "}"}]], "Output"])~",
         "{,,q}"},
        {R"~(Cell["\:e141 \:e372", "Text"])~", "𝒜 𝕣"},
        {R"~(Cell["one", "Item"], Cell["two", "ItemNumbered"], Cell["three", "ItemNumbered"],
            Cell[BoxData["x"], "DisplayFormulaNumbered"])~",
         "• one\n\n1. two\n\n2. three\n\nx (1)"},
    };
    for (auto const& [cell, text] : cases) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(cell);
        Clipboard copied;
        copyAll(*notebook, copied);
        EXPECT_EQ(RenderInExchangeFormat(copied, ExchangeFormat::Text), text);
    }
}

// Also when those before them stay behind, and in a copy of what was copied.
TEST(ExportForms, KeepTheNumbersOfCells)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell["a", "ItemNumbered"], Cell["b", "ItemNumbered"], Cell["c", "ItemNumbered"], Cell["d", "ItemNumbered"])");
    Clipboard copied, again;
    copied.setCells({notebook->cells.at(1), notebook->cells.at(3)});
    EXPECT_EQ(RenderInExchangeFormat(copied, ExchangeFormat::Text), "2. b\n\n4. d");
    again.setCopyOf(copied);
    EXPECT_EQ(RenderInExchangeFormat(again, ExchangeFormat::Text), "2. b\n\n4. d");
    again.setCells({copied.cells().last()});
    EXPECT_EQ(RenderInExchangeFormat(again, ExchangeFormat::Text), "4. d");
}

// They go into somebody's sentence.
TEST(ExportForms, GiveWordsOfAListWithoutItsBullet)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell["incomprehensibility and more", "Item"])");
    Clipboard copied;
    copyAll(*notebook, copied);
    constexpr char const* bullet = "\\u8226";
    EXPECT_NE(RenderInExchangeFormat(copied, ExchangeFormat::RichText).value_or("").find(bullet),
              std::string::npos);
    test::runNotebookSteps(*notebook, "@1:120,10*2");
    ASSERT_TRUE(CopySelection(*notebook, copied));
    const std::string rich = RenderInExchangeFormat(copied, ExchangeFormat::RichText).value_or("");
    EXPECT_NE(rich.find("incomprehensibility"), rich.npos) << rich;
    EXPECT_EQ(rich.find(bullet), rich.npos) << rich;
}

TEST(ExportForms, GiveReadersOnlyWhatShows)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["a", "Text"],
        Cell["b", "Text", CellOpen->False], Cell[CellGroupData[{Cell["c", "Section"], Cell["d", "Text"]}, Closed]])");
    Clipboard copied;
    copyAll(*notebook, copied);
    EXPECT_EQ(RenderInExchangeFormat(copied, ExchangeFormat::Text), "a\n\nc");
    EXPECT_EQ(RenderInExchangeFormat(copied, ExchangeFormat::RichText).value_or("").find(" b}"),
              std::string::npos);
    EXPECT_NE(RenderInExchangeFormat(copied, ExchangeFormat::Cells).value_or("").find("\"b\""),
              std::string::npos);
}

TEST(ExportForms, GiveWordProcessorsThePicturesOfGraphics)
{
    const auto flavorsOf = [](char const* cells, std::string& rich) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(cells);
        Clipboard copied;
        copyAll(*notebook, copied);
        rich = RenderInExchangeFormat(copied, ExchangeFormat::RichText).value_or("");
        return ExchangeFormatsOf(copied);
    };
    std::string rich;
    constexpr char const* graphic = R"(Cell[BoxData[GraphicsBox[{CircleBox[{0, 0}]}]], "Output"])";
    const std::vector<ExchangeFormat> alone = flavorsOf(graphic, rich);
    EXPECT_NE(rich.find("\\pict"), rich.npos);
    EXPECT_EQ(std::ranges::count(alone, ExchangeFormat::Text), 0);
    flavorsOf((std::string(R"(Cell[BoxData["plot"], "Input"],)") + graphic).c_str(), rich);
    EXPECT_NE(rich.find("plot"), rich.npos);
    EXPECT_NE(rich.find("\\pict"), rich.npos);
    flavorsOf(Formula, rich);
    EXPECT_EQ(rich.find("\\pict"), rich.npos);

    // What is selected in one is one, too.
    const LiveOwner<Notebook> drawing = test::makeNotebook(
        "Cell[BoxData[GraphicsBox[{DiskBox[{1, 1}], InsetBox[\"a\", {5, 1}]}, ImageSize -> {200, 100}, "
        "PlotRange -> {{0, 8}, {0, 4}}]], \"Text\"]");
    test::runNotebookSteps(*drawing, "@1:95,70 @1:95,70 !SelectAll");
    Clipboard elements;
    EXPECT_TRUE(CopySelection(*drawing, elements));
    EXPECT_EQ(ExchangeFormatsOf(elements), alone);
    EXPECT_GT(RenderInExchangeFormat(elements, ExchangeFormat::Picture).value_or("").size(), 500u);
}

// As large there as on paper.
TEST(ExportForms, SayHowLargePicturesAre)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(Formula);
    Clipboard copied;
    copyAll(*notebook, copied);
    const std::optional<std::string> picture = RenderInExchangeFormat(copied, ExchangeFormat::Picture);
    ASSERT_TRUE(picture);
    const CellOwner read = MakePictureCell(FileFormat::PNG, *picture, *notebook);
    const Point size = GetCellStylePoint(read->ownStyle(), StyleOption::ImageSize);
    const DrawnCells printed(copied.notebook(), {.look = DocumentLook::Paper});
    EXPECT_NEAR(FixCoordToPoints(size.x), FixCoordToPoints(printed.area().width()), 1.5);
}

TEST(ExportForms, FillPicturesWithThePagesColour)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["a", "Item"], Cell["b", "Text"])");
    notebook->setOwnStyle(
        ReadCellStyleFromExprs(std::array{static_cast<ExprObject const*>(
                                   ParseStringToExpr("Background -> RGBColor[1, 1, 0]").get())},
                               notebook->ownStyle()));
    const CountedRef<Bitmap> bitmap = DrawnCells(*notebook, {}).bitmap();
    ASSERT_TRUE(bitmap);
    for (int x = 0; x < bitmap->pixels->width(); ++x)
        for (int y = 0; y < bitmap->pixels->height(); ++y)
            ASSERT_LT(GetBitmapPixel(bitmap.get(), std::uint32_t(x), std::uint32_t(y)) & 0xFF, 64u)
                << x << ' ' << y;
}

TEST(ExportForms, AreAsWideAsWhatStandsInTheText)
{
    for (char const* const alignment : {"Left", "Center", "Right"})
        for (char const* const justification : {"0", "1"}) {
            const std::string place =
                std::string("TextAlignment -> ") + alignment + ", TextJustification -> " + justification;
            const LiveOwner<Notebook> notebook = test::makeNotebook(
                R"(Cell[TextData[{Cell[BoxData[GraphicsBox[{RGBColor[1, 0, 0], RectangleBox[{0, 0}]},
                   ImageSize -> 20]]]}], "Text", )" +
                place + "]");
            const CountedRef<Bitmap> bitmap = DrawnCells(*notebook, {}).bitmap();
            ASSERT_TRUE(bitmap);
            const int width = bitmap->pixels->width(), middle = bitmap->pixels->height() / 2;
            int red = 0;
            for (int x = 0; x < width; ++x)
                red +=
                    int(GetBitmapPixel(bitmap.get(), std::uint32_t(x), std::uint32_t(middle)) == 0xFFFF0000);
            EXPECT_GT(red, 10) << place;
            if (alignment == std::string_view("Left"))
                EXPECT_LT(width, 40) << place;
        }
}
