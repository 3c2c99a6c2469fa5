// Text from and to word processors.
#include "Expressions/WriteExpr.h"
#include "Files/RTF/RTFReader.h"
#include "Files/RTF/RTFWriter.h"
#include "Support/Fixtures.h"
#include "Support/Fuzz.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>

namespace {

std::string cellsOf(std::string const& text)
{
    std::string cells;
    for (ExprRef const& cell : ReadRTFCells(text))
        cells += (cells.empty() ? "" : " ") + ExprToString(cell.get());
    return cells;
}

constexpr char Pixel[] =
    "{\\pict\\pngblip\\picwgoal400\\pichgoal200 "
    "89504e470d0a1a0a0000000d49484452000000010000000108060000001f15c4890000000d49444154789c63f8cfc0f01f0005"
    "0001ff89993d1d0000000049454e44ae426082}";

}

TEST(RichText, IsReadWithItsLook)
{
    test::loadDocuments();
    const struct
    {
        std::string text, cells;
    } cases[] = {
        {R"({\rtf1{\colortbl;\red0\green0\blue255;\red255\green255\blue0;}\cf1 a{\highlight2 b}{\cb1\uldb c}{\outl d}{\shad e}})",
         ""},
        {R"({\rtf1{\stylesheet{\s0 Normal;}{\s1\b Big;}{\*\cs2\additive\sbasedon1\i Small;}}\s1 a{\plain\cs2 b}})",
         ""},
        {R"({\rtf1\mac caf\'8e})", ""},
        {R"({\rtf1{\fonttbl{\f0\fcharset177 A;}{\f1\fcharset178 B;}{\f2\fcharset128 C;}}\f0\'f9{\f1\'d3}{\f2\'93\'fa})})",
         ""},
        {R"({\rtf1 {\u8364}5 euro})", ""},
        {R"({\rtf1 1\cell 2\cell\row 3})", ""},
        {"{\\rtf1 a\\par " + std::string(Pixel) + "\\par b " + Pixel + " c}", ""},
    };
    for (auto const& [text, cells] : cases)
        EXPECT_EQ(cellsOf(text), cells) << text;
}

TEST(RichText, SurvivesDamage)
{
    test::loadDocuments();
    const std::string deep =
        "{\\rtf1 " + std::string(100'000, '{') + "deep" + std::string(100'000, '}') + " end}";
    EXPECT_EQ(cellsOf(deep), R"(Cell[TextData[{"deep end"}], "Text"])");
    EXPECT_EQ(cellsOf("{\\rtf1 a{\\pict\\pngblip\\bin1000000000 abc"), R"(Cell[TextData[{"a"}], "Text"])");
    EXPECT_EQ(cellsOf("{\\rtf1 a\\trowd\\cellx10 b\\cell"), R"(Cell[TextData[{"a b\t"}], "Text"])");
    test::fuzz({"{\\rtf1\\ansi{\\fonttbl{\\f0\\fcharset128 C;}}\\f0 \\'93\\'fa\\u8364?" + std::string(Pixel) +
                "{\\b x}}"},
               2000, [](std::string const& text) { ReadRTF(text); });
}

TEST(RichText, GoesOutSoThatPeopleCanWorkWithIt)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[TextData[{"a ", StyleBox["b", FontWeight->"Bold", FontVariations->{"Shadow"->True}], StyleBox["c", "Emphasis"], Cell[BoxData[RowBox[{SuperscriptBox["x", "2"], "+", "1"}]]]}], "Text", CellFrame->True],
        Cell[BoxData[RowBox[{"y", "=", FractionBox["1", "2"]}]], "Input"])");
    const std::string written = WriteRTF(notebook->cells);
    EXPECT_EQ(written.substr(0, 3000), "");
    EXPECT_EQ(cellsOf(written), "");
}
