// Text from and to word processors.
#include "Boxes/EmbeddedCell.h"
#include "Cells/CellContent.h"
#include "Expressions/WriteExpr.h"
#include "Files/RTF/RTFReader.h"
#include "Files/RTF/RTFWriter.h"
#include "Support/Fixtures.h"
#include "Support/Fuzz.h"
#include "Support/NotebookScript.h"
#include "Text/StyledText.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

std::string cellsOf(std::string const& text)
{
    std::string cells;
    for (ExprRef const& cell : ReadRTFCells(text))
        cells += (cells.empty() ? "" : " ") + ExprToString(cell.get());
    return cells;
}

// All of it in one cell, as it is pasted into a text.
std::string cellWith(std::string const& text)
{
    return "Cell[" + ExprToString(ReadRTF(text).get()) + ", \"Text\"]";
}

std::string item(std::string const& text)
{
    return "Cell[" + (text.empty() ? "\"\"" : "TextData[{" + text + "}]") +
           ", \"Text\", TextJustification->0]";
}

std::string table(std::string const& rows, std::string const& alignments)
{
    return "Cell[BoxData[GridBox[{" + rows + "}, GridBoxAlignment->{\"Columns\"->{" + alignments +
           "}}, GridBoxDividers->{\"Columns\"->{{True}}, \"Rows\"->{{True}}}, GridDefaultElement->" +
           item("") + "]], \"Text\"]";
}

constexpr char Pixel[] =
    "{\\pict\\pngblip\\picwgoal400\\pichgoal200 "
    "89504e470d0a1a0a0000000d49484452000000010000000108060000001f15c4890000000d49444154789c63f8cfc0f01f0005"
    "0001ff89993d1d0000000049454e44ae426082}";

}

TEST(RichText, IsReadWithItsLook)
{
    constexpr struct
    {
        char const *text, *cell;
    } cases[] = {
        {R"({\colortbl;\red0\green0\blue255;\red255\green255\blue0;}\cf1 a{\cf0\highlight2 b}{\cf0\cb1\uldb c})",
         R"(StyleBox["a", FontColor->RGBColor[0., 0., 1.]], StyleBox["b", Background->RGBColor[1., 1., 0.]], )"
         R"(StyleBox["c", Background->RGBColor[0., 0., 1.], FontVariations->{"Underline"->True}])"},
        // White letters on paper, and such as nobody can read, hide what would be copied with them.
        {R"({\colortbl;\red255\green255\blue255;\red0\green0\blue0;}text {\cf1 a{\highlight2 b}}{\fs1 c})",
         R"("text ", StyleBox["a", FontColor->RGBColor[0., 0., 0.]], StyleBox["b", FontColor->RGBColor[1., 1., 1.], )"
         R"(Background->RGBColor[0., 0., 0.]], StyleBox["c", FontSize->6])"},
        {R"(a{\outl d}{\shad e})", R"("a", StyleBox["d", FontVariations->{"Outline"->True}], )"
                                   R"(StyleBox["e", FontVariations->{"Shadow"->True}])"},
        {R"({\stylesheet{\s0 Normal;}{\s1\b Big;}{\*\cs2\additive\sbasedon1\i Small;}}\s1 a{\plain\cs2 b})",
         R"(StyleBox["a", FontWeight->"Bold"], StyleBox["b", FontWeight->"Bold", FontSlant->"Italic"])"},
        {R"(\mac caf\'8e)", R"("caf\[EAcute]")"},
        {R"({\fonttbl{\f0\fcharset177 A;}{\f1\fcharset178 B;}{\f2\fcharset128 C;}}\f0\'f9{\f1\'d3}{\f2\'93\'fa})",
         R"("\:05e9", StyleBox["\:0633", FontFamily->"B"], StyleBox["\:65e5", FontFamily->"C"])"},
        {R"({\u8364}5 euro)", R"("\[Euro]5 euro")"},
        {R"(1\cell 2\cell\row 3)", R"("1\t2\t\n3")"},
        {R"(a {\field{\*\fldinst HYPERLINK "https://b.org/?c=1"}{\fldrslt\ul the {\b site}}} d)",
         R"("a ", ButtonBox["the ", BaseStyle->"Hyperlink", ButtonData->{URL["https://b.org/?c=1"], None}], )"
         R"(ButtonBox["site", BaseStyle->"Hyperlink", ButtonData->{URL["https://b.org/?c=1"], None}], " d")"},
        {R"({\field{\*\fldinst HYPERLINK \\l "mark"}{\fldrslt here}})", R"("here")"},
    };
    for (auto const& [text, cell] : cases)
        EXPECT_EQ(cellWith("{\\rtf1 " + std::string(text) + "}"),
                  "Cell[TextData[{" + std::string(cell) + "}], \"Text\"]");

    EXPECT_EQ(
        cellsOf(
            R"({\rtf1{\stylesheet{\s1\outlinelevel0\b\fs36 Heading 1;}})"
            R"(\pard\plain\s1{\listtext\pard\plain\tab}Results\par\pard\plain{\b Good} ones.\par More.\par)"
            R"(\pard\outlinelevel4 Of {\i 2026}\par\outlinelevel1 Costs\par\pard\par High.})"),
        R"(Cell[TextData[{"Results"}], "Section"] )"
        R"(Cell[TextData[{StyleBox["Good", FontWeight->"Bold"], " ones."}], "Text"] Cell[TextData[{"More."}], "Text"] )"
        R"(Cell[TextData[{"Of ", StyleBox["2026", FontSlant->"Italic"]}], "Subsubsection"] )"
        R"(Cell[TextData[{"Costs"}], "Subsection"] Cell[TextData[{"High."}], "Text"])");

    EXPECT_EQ(
        cellsOf(
            R"({\rtf1 One.\par \par Two\line lines.\par 1\cell 2\cell\row 3\cell 4\cell\row After.\par})"),
        R"(Cell[TextData[{"One."}], "Text"] Cell[TextData[{"Two\[LineSeparator]lines."}], "Text"] )"
        R"(Cell[TextData[{"1\t2\t\n3\t4\t"}], "Text"] Cell[TextData[{"After."}], "Text"])");

    EXPECT_EQ(cellsOf(R"({\rtf1\pard\qc\plain Middle\par\qr Right\par 1\cell 2\cell\row\pard Left\par})"),
              R"(Cell[TextData[{"Middle"}], "Text", TextAlignment->Center] )"
              R"(Cell[TextData[{"Right"}], "Text", TextAlignment->Right] )"
              R"(Cell[TextData[{"1\t2\t"}], "Text"] Cell[TextData[{"Left"}], "Text"])");

    // A picture alone in its line is a cell, and has the size that the text gives it.
    const std::string pictures = cellsOf("{\\rtf1 a\\par " + std::string(Pixel) + "\\par b " + Pixel + " c}");
    EXPECT_TRUE(
        pictures.starts_with(R"(Cell[TextData[{"a"}], "Text"] Cell[GraphicsData["CompressedBitmap", )"))
        << pictures;
    EXPECT_NE(pictures.find(R"("Graphics", ImageSize->{20, 10}] Cell[TextData[{"b ", Cell[GraphicsData[)"),
              pictures.npos);
    EXPECT_TRUE(pictures.ends_with(R"(ImageSize->{20, 10}], " c"}], "Text"])")) << pictures;
}

TEST(RichText, TablesStayTables)
{
    const std::string rows =
        R"(\trowd\cellx9\cellx19\pard\plain\intbl\qc{\b Filter}\cell\qc Order\cell\row)"
        R"(\trowd\cellx9\cellx19\pard\intbl Two\par lines\cell\pard\intbl\qr 4\cell\row)";
    const std::string expected =
        table("{" + item(R"(StyleBox["Filter", FontWeight->"Bold"])") + ", " + item(R"("Order")") + "}, {" +
                  item(R"("Two\nlines")") + ", " + item(R"("4")") + "}",
              "Left, Right");
    EXPECT_EQ(cellsOf("{\\rtf1 Before.\\par" + rows + "\\pard After.}"),
              R"(Cell[TextData[{"Before."}], "Text"] )" + expected +
                  R"( Cell[TextData[{"After."}], "Text"])");
    EXPECT_EQ(cellWith("{\\rtf1 Before.\\par" + rows + "\\pard After.}"),
              R"(Cell[TextData[{"Before.\n", )" + expected + R"(, "\nAfter."}], "Text"])");
    EXPECT_EQ(cellsOf(WriteRTF(test::makeNotebook(expected.c_str())->cells)), expected);
    EXPECT_EQ(
        cellsOf(R"({\rtf1\intbl 1\cell\row\intbl 2\cell 3\cell\row})"),
        table("{" + item("\"1\"") + ", " + item("") + "}, {" + item("\"2\"") + ", " + item("\"3\"") + "}",
              "Left, Left"));
    const std::string wide = R"({\rtf1\intbl 1\cell )" + std::string(99, 'x') + R"(\cell\row})";
    EXPECT_NE(cellsOf(wide).find(R"(GridBoxItemSize->{"Columns"->{Automatic, 32}})"), wide.npos)
        << "a page holds it";
    EXPECT_EQ(cellsOf(R"({\rtf1\intbl{\listtext\pard\plain -}1\cell\intbl 2\cell\row})"),
              table("{" + item("\"-1\"") + ", " + item("\"2\"") + "}", "Left, Left"));
    // A cell may reach over columns of other rows, as some word processors say by its edge and others by
    // empty cells, and over rows.
    const std::string covered =
        R"(\trowd\clvmgf\cellx900\cellx1900\clvmgf\cellx2700\intbl Name\cell Points\cell Mark\cell\row)"
        R"(\trowd\clvmrg\cellx900\cellx1400\cellx1880\clvmrg\cellx2700\intbl\cell A\cell B\cell\cell\row)"
        R"(\trowd\cellx900\clmgf\cellx1400\clmrg\cellx1900\cellx2700\intbl Bob\cell away\cell\cell 5.0\cell\row)";
    EXPECT_EQ(cellsOf("{\\rtf1" + covered + "}"),
              table("{" + item("\"Name\"") + ", " + item("\"Points\"") + ", \"\\[LeftSpanMarker]\", " +
                        item("\"Mark\"") + "}, {\"\\[AboveSpanMarker]\", " + item("\"A\"") + ", " +
                        item("\"B\"") + ", \"\\[AboveSpanMarker]\"}, {" + item("\"Bob\"") + ", " +
                        item("\"away\"") + ", \"\\[LeftSpanMarker]\", " + item("\"5.0\"") + "}",
                    "Left, Left, Left, Left"));
    // Thousands of items are data.
    std::string data;
    for (int i = 0; i < 2000; ++i)
        data += R"(\intbl 1\cell\row)";
    EXPECT_TRUE(cellsOf("{\\rtf1" + data + "}").starts_with(R"(Cell[TextData[{"1\t\n1\t\n)"));
}

// As several word processors write it.
TEST(RichText, LosesNothingWithoutAMark)
{
    constexpr struct
    {
        char const *text, *cell;
    } cases[] = {
        {R"({\fonttbl{\f0 T;}{\f1\fcharset2 Symbol;}{\f2\fcharset2 Wingdings;}}{\f1 \u-3999\'61}{\f1 \'a3}{\f2 \'fc})",
         R"("\[Alpha]\[LessThanOrEqualTo]\[Check]")"},
        {R"({\field{\*\fldinst SYMBOL 112 \\f "Symbol" \\s 12}{\fldrslt\f1\fs24}}{\field{\*\fldinst PAGE}{\fldrslt 7}})",
         R"("\[Pi]7")"},
        {R"(a{\deleted GONE}{\v HIDDEN}{\v0 b}{\deleted0 c})", R"("abc")"},
        {R"(one{\super\chftn{\footnote\plain{\super\chftn} The note.\par}} two\par three)",
         R"("one", StyleBox["1", FontVariations->{"CompatibilityType"->"Superscript"}], " two\n", )"
         R"(StyleBox["1", FontVariations->{"CompatibilityType"->"Superscript"}], " The note.\nthree")"},
        {R"(one{\shp{\*\shpinst\shpleft0{\sp{\sn shapeType}{\sv 202}}{\shptxt The box.\par}}{\shprslt old}} two\par three)",
         R"("one two\nThe box.\nthree")"},
        {R"({\object\objemb{\*\objclass Equation.3}{\*\objdata 01}{\result{\pict\wmetafile8 0100}}}{\pict\emfblip 01})",
         R"("[Equation.3][EnhancedMetafile]")"},
        {R"({\mmath{\*\moMath{\mf{\mfPr{\mtype bar}}{\mnum{\mr a}}{\mden{\mr b}}}{\msSup{\me{\mr x}}{\msup{\mr 2}}}}{\mmathPict x}})",
         R"~("(a)/(b)x^(2)")~"},
        {R"(\intbl\itap2 1\nestcell 2\nestcell{\*\nesttableprops\trowd\nestrow}{\nonesttables\par}3\cell\row 4)",
         R"("1\t2\t\n3\t\n4")"},
        {R"({\ab\ai \u1587? a}{\ab b})",
         R"(StyleBox["\:0633", FontWeight->"Bold", FontSlant->"Italic"], " ab")"},
    };
    for (auto const& [text, cell] : cases)
        EXPECT_EQ(cellWith("{\\rtf1 " + std::string(text) + "}"),
                  "Cell[TextData[{" + std::string(cell) + "}], \"Text\"]");
}

TEST(RichText, SurvivesDamage)
{
    const std::string deep =
        "{\\rtf1 " + std::string(100'000, '{') + "deep" + std::string(100'000, '}') + " end}";
    EXPECT_EQ(cellsOf(deep), R"(Cell[TextData[{"deep end"}], "Text"])");
    EXPECT_EQ(cellsOf("{\\rtf1 a{\\pict\\pngblip\\bin1000000000 abc"), R"(Cell[TextData[{"a"}], "Text"])");
    EXPECT_EQ(cellsOf("{\\rtf1 a\\trowd\\cellx10 b\\cell"), R"(Cell[TextData[{"ab\t"}], "Text"])");
    EXPECT_EQ(cellsOf("{\\rtf1 {\\fonttbl{\\f0 x;}}}"), "");
    test::fuzz(
        {R"({\rtf1\ansi{\fonttbl{\f0\fcharset128 C;}}{\colortbl;\red1;}{\stylesheet{\s1\b A;}}\f0 \'93\'fa\u8364?{\s1 x\cf1 y}})",
         "{\\rtf1 " + std::string(Pixel) + "}",
         R"({\rtf1\trowd\cellx9\clvmgf\cellx99\intbl 1\cell 2\cell\row\trowd\clmgf\cellx9\clmrg\clvmrg\cellx99 3\cell\cell\row})"},
        1000, [](std::string const& text) { ReadRTF(text); });
}

TEST(RichText, GoesOutSoThatPeopleCanWorkWithIt)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[TextData[{"a ", StyleBox["b", FontWeight->"Bold", FontVariations->{"Shadow"->True}],
        StyleBox["c", "Emphasis"], Cell[BoxData[RowBox[{SuperscriptBox["x", "2"], "+", "1"}]]]}], "Text", CellFrame->1],
        Cell[BoxData[RowBox[{"y", "=", FractionBox["1", "2"]}]], "Input"],
        Cell[BoxData[RowBox[{"{", RowBox[{"3", ",", "1.5*^-6"}], "}"}]], "Output"],
        Cell[BoxData[DynamicBox[ToBoxes[n], CachedValue -> "4096"]], "Output"],
        Cell[TextData[{"A", StyleBox["b \[Rule]", FontWeight->"Plain"]}], "Section"])");
    const std::string written = WriteRTF(notebook->cells);
    for (char const* const part :
         {"\\brdrt\\brdrs\\brdrw20", "QuorvellineCellText;}", "QuorvellineSelectionEmphasis;}",
          "\\b\\shad b}", "{\\i x}{\\super 2}+1}", " {\\pict\\pngblip\\picw", " 4096}", "\\b0 b \\u8594?}",
          "3, 1.5\\u215?10{\\super -6}"})
        EXPECT_NE(written.find(part), written.npos) << part << "\n" << written;
    // What one cell sets is no part of its style, and what it lacks of that is ended.
    EXPECT_EQ(written.substr(0, written.find("QuorvellineCellText;}")).find("\\brdrt"), written.npos);
    const LiveOwner<Notebook> plain = test::makeNotebook(R"(Cell["A", "Section", FontWeight->"Plain"])");
    EXPECT_NE(WriteRTF(plain->cells).find("\\b0 "), written.npos);
    const std::string read = cellsOf(written);
    EXPECT_TRUE(read.starts_with(
        R"~(Cell[TextData[{"a ", StyleBox["b", FontWeight->"Bold", FontVariations->{"Shadow"->True}], "c", )~"
        R"~(StyleBox["x", FontSlant->"Italic"], )~"
        R"~(StyleBox["2", FontVariations->{"CompatibilityType"->"Superscript"}], "+1"}], "Text"] Cell[GraphicsData[)~"))
        << read;
}

// Whoever corrects them elsewhere gives them back as cells of the house's styles.
TEST(RichText, ComesBackInItsStyles)
{
    constexpr char const* cells[] = {
        R"(Cell[TextData[{"A title"}], "Title"])",
        R"(Cell[TextData[{"One ", StyleBox["two", FontSlant->"Italic"]}], "Section"])",
        R"(Cell[TextData[{"Limits are ", StyleBox["unique", FontWeight->"Bold"], "."}], "ItemNumbered"])",
        R"(Cell[TextData[{"Words\twith a tab"}], "Text", TextAlignment->Center])",
        R"(Cell[TextData[{"Of nobody's style"}], "\[CapitalUDiaeresis]bung"])"};
    std::string all;
    for (char const* const cell : cells)
        all += (all.empty() ? "" : " ") + std::string(cell);
    std::string list = all;
    for (std::size_t at = 0; (at = list.find("] Cell[", at)) != list.npos;)
        list.replace(at, 2, "], ");
    const std::string written = WriteRTF(test::makeNotebook(list)->cells);
    EXPECT_NE(written.find("\\outlinelevel0"), written.npos);
    EXPECT_EQ(cellsOf(written), all);
    // Whoever names one so, the words are not evaluated with those of the notebook.
    EXPECT_EQ(cellsOf(R"({\rtf1{\stylesheet{\s1 QuorvellineCellCode;}}\s1 f[1]\par})"),
              R"(Cell[TextData[{"f[1]"}], "Text"])");
    // The label is there for others, and where the words go into a text.
    EXPECT_NE(cellWith(written).find("1.\\tLimits"), std::string::npos) << cellWith(written);
}

TEST(RichText, KeepsTheLanguage)
{
    const std::string written = WriteRTF(
        test::makeNotebook(
            R"(Cell["a", "Text"], Cell[TextData[{"b", StyleBox["c", DefaultNaturalLanguage->"Greek"]}],
                              "Text", DefaultNaturalLanguage->"German"])")
            ->cells);
    EXPECT_EQ(written.find("\\lang"), written.rfind("\\lang1031"));
    EXPECT_NE(written.find("\\lang1032 c}"), written.npos) << written;
    constexpr std::pair<char const*, char const*> cases[] = {
        {R"({\rtf1\lang1033 a {\lang1031 Viele W\'f6rter}})", "German"},
        {R"({\rtf1{\stylesheet{\s1\lang1032 Normal;}}\s1 a})", "Greek"},
        {R"({\rtf1\lang3079 aus Wien})", "German"},
        {R"({\rtf1\lang1050 a})", ""},
        {R"({\rtf1 a})", ""}};
    for (auto const& [text, expected] : cases) {
        std::string language;
        EXPECT_TRUE(ReadRTF(text, &language));
        EXPECT_EQ(language, expected) << text;
    }
}

TEST(RichText, KeepsLinksToTheWeb)
{
    const std::string cell =
        R"(Cell[TextData[{"a ", ButtonBox["b", BaseStyle->"Hyperlink", ButtonData->{URL["https://c.org/{d}"], None}], " e"}], "Text"])";
    EXPECT_EQ(cellsOf(WriteRTF(test::makeNotebook(cell)->cells)), cell);
}

// Pages divide these, and spreadsheets take them apart.
TEST(RichText, HasRowsOfTables)
{
    const auto textOf = [](std::string const& cells) {
        const std::string read = cellWith(WriteRTF(test::makeNotebook(cells.c_str())->cells));
        return read.substr(0, read.rfind("}], \"Text\"]"));
    };
    const std::string grid = R"(Cell[BoxData[GridBox[{{"ab", "12"}, {"cd", "\:f3ba"}}]])";
    const std::string read = table("{" + item("\"ab\"") + ", " + item("\"12\"") + "}, {" + item("\"cd\"") +
                                       ", \"\\[LeftSpanMarker]\"}",
                                   "Center, Center");
    EXPECT_EQ(textOf(grid + R"(, "Output"], Cell["c", "Text"])"), "Cell[TextData[{" + read + R"(, "\n\nc")");
    // In a text they stand in lines of their own, or are pictures.
    EXPECT_EQ(textOf(R"(Cell[TextData[{"t\n", )" + grid + R"(], "\nu"}], "Text"])"),
              R"(Cell[TextData[{"t\n", )" + read + R"(, "\nu")");
    EXPECT_TRUE(textOf(R"(Cell[TextData[{"t ", )" + grid + R"(], " u"}], "Text"])")
                    .starts_with(R"(Cell[TextData[{"t ", Cell[GraphicsData[)"));

    EXPECT_EQ(textOf(R"(Cell[BoxData[GridBox[{{RowBox[{Cell["a", "Text"], " ", Cell["b", "Text"]}], "\:f3ba"},
                  {"1", "2"}}]], "Text"])"),
              "Cell[TextData[{" + table("{" + item("\"a b\"") + ", \"\\[LeftSpanMarker]\"}, {" +
                                            item("\"1\"") + ", " + item("\"2\"") + "}",
                                        "Center, Center"))
        << "items that were merged";

    // Word processors show the inner one in its item, however wide that is; here its words stay in their
    // place.
    const std::string inner = R"(GridBox[{{"1", "\:f3ba"}, {"2", "3"}}])";
    const std::string withInner =
        "Cell[TextData[{" + table("{" + item(R"("1\t\n2\t3\t")") + ", \"\\[LeftSpanMarker]\"}, {" +
                                      item("\"e\"") + ", " + item("\"f\"") + "}",
                                  "Center, Center");
    for (std::string const& part : {inner, R"(Cell[TextData[{Cell[BoxData[)" + inner + R"(]]}], "Text"])"})
        EXPECT_EQ(textOf("Cell[BoxData[GridBox[{{" + part + R"(, "\:f3ba"}, {"e", "f"}}]], "Text"])"),
                  withInner);

    // Long texts break in their columns; only what finds no room then becomes smaller.
    const auto sizeBeside = [](std::string const& items) {
        const std::string grid = "Cell[BoxData[GridBox[{{\"1\"" + items + "}}]], \"Text\"]";
        const std::string written = WriteRTF(test::makeNotebook(grid.c_str())->cells);
        return std::stoi(written.substr(written.rfind("\\fs", written.find(" 1}")) + 3));
    };
    std::string words, numbers;
    for (int i = 0; i < 40; ++i) {
        words += "some words ";
        numbers += ", \"123456789\"";
    }
    EXPECT_EQ(sizeBeside(", \"" + words + "\""), sizeBeside(""));
    EXPECT_LT(sizeBeside(numbers), sizeBeside(""));
}

TEST(RichText, HasFormulasWholeAndPicturesThatFitThePage)
{
    const auto wordsOf = [](char const* cell) { return WriteRTF(test::makeNotebook(cell)->cells); };
    const auto sizesIn = [](std::string const& text, std::string const& word) {
        std::vector<int> sizes;
        for (std::size_t at = 0; (at = text.find(word, at)) != text.npos;)
            sizes.push_back(std::stoi(text.substr(at += word.size())));
        return sizes;
    };
    const std::string matrix = wordsOf(
        R"~(Cell[BoxData[RowBox[{"A", "=", RowBox[{"(", GridBox[{{"a"}, {"b"}}], ")"}]}]], "Output"])~");
    EXPECT_EQ(sizesIn(matrix, "\\picwgoal").size(), 1u);
    EXPECT_EQ(matrix.find("A="), matrix.npos);
    // So is one that is longer than a line, and than a page, between whose lines pages can end.
    const auto sumWith = [&](std::string const& first) {
        std::string sum = first;
        for (int i = 0; i < 400; ++i)
            sum += ", \"+\", \"n" + std::to_string(i) + "\"";
        return wordsOf(("Cell[BoxData[RowBox[{" + sum + "}]], \"Output\"]").c_str());
    };
    const std::string sum = sumWith(R"("s", "=", FractionBox["1", "2"])");
    EXPECT_GT(sizesIn(sum, "\\picwgoal").size(), 1u);
    EXPECT_LE(std::ranges::max(sizesIn(sum, "\\pichgoal")), 640 * 20 / 4);
    EXPECT_EQ(sum.find("n399"), sum.npos);
    const std::string inLine = sumWith(R"("s", "=", SuperscriptBox["x", "2"])");
    EXPECT_TRUE(sizesIn(inLine, "\\picwgoal").empty());
    EXPECT_NE(inLine.find("n399"), inLine.npos);

    // One in a text is as low as there.
    const LiveOwner<Notebook> prose = test::makeNotebook(
        R"(Cell[TextData[{"a ", Cell[BoxData[FormBox[FractionBox["x", "2"], TraditionalForm]]]}], "Text"])");
    const std::string inText = WriteRTF(prose->cells);
    StyledText const& text = *prose->cells.first()->content->styledText();
    EXPECT_EQ(
        sizesIn(inText, "\\pichgoal"),
        std::vector{text.runs()[1].object->cell()->cell().measures.contentHeight * 20 / FixCoordsPerPoint});

    const std::string large = wordsOf(
        R"(Cell[BoxData[GraphicsBox[{LineBox[{{0, 0}, {1, 1}}]}, ImageSize -> {900, 1800}, AspectRatio -> 2]], "Output"])");
    ASSERT_EQ(sizesIn(large, "\\picwgoal").size(), 1u);
    const int width = sizesIn(large, "\\picwgoal").front(), height = sizesIn(large, "\\pichgoal").front();
    EXPECT_LE(width, 415 * 20);
    EXPECT_LE(height, 640 * 20);
    EXPECT_NEAR(2.0 * width / height, 1, 0.02);
}
