// Notebooks of version 2.
#include "Files/ReadNotebook.h"
#include "Files/Version2/ConvertVersion2.h"
#include "Files/Version2/ReadVersion2.h"
#include "Files/Version2/WriteVersion2.h"
#include "Foundation/ProgramState.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Fixtures.h"
#include "Support/Fuzz.h"
#include "Support/NotebookScript.h"

#include <filesystem>
#include <gtest/gtest.h>

namespace {

constexpr char Sample[] = "(*^\n::[\tfrontEndVersion = \"Some 2.2\";]\n"
                          ":[font = section; startGroup]\nA title\n"
                          ":[font = smalltext]\nna\x95ve\nlines\n"
                          ":[font = input; startGroup]\n1 + 1\n"
                          ":[font = output; endGroup; endGroup]\n;[o]\n2\n^*)";

std::string cellsOf(std::string const& file)
{
    const std::string text = NotebookTextOfVersion2(file);
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    return !text.empty() &&
                   ReadNotebookText(*notebook, CountedRef<StoredText>::make(text), ContentOrigin::ofUser())
               ? test::cellsText(*notebook)
               : "none";
}

std::string written(Notebook const& notebook)
{
    return WriteVersion2(notebook.cells, [](Cell&) { return std::string(); });
}

}

TEST(OldNotebooks, AreReadAsCells)
{
    EXPECT_EQ(cellsOf(Sample), R"(    Cell["A title", "Section"]
      Cell["na\:00efve\nlines", "SmallText"]
      Cell["1 + 1", "Input"]
        Cell[OutputFormData["", "2"], "Output"]
)");
    // Of whatever machine.
    std::string pairs = Sample, returns = Sample;
    for (std::size_t at = 0; (at = pairs.find('\n', at)) != pairs.npos; at += 2)
        pairs.insert(at, "\r");
    std::ranges::replace(returns, '\n', '\r');
    EXPECT_EQ(cellsOf(pairs), cellsOf(Sample));
    EXPECT_EQ(cellsOf(returns), cellsOf(Sample));

    constexpr struct
    {
        char const *records, *cells;
    } cases[] = {
        {":[font = text]\nab\n;[s]\n2:0,0;1,1;2,0;\n2:0,1,0,Times,0,12,0,0,0;0,1,0,Times,1,12,65535,0,0;\n",
         R"(    Cell[TextData[{StyleBox["a", FontFamily->"Times", FontSize->12], StyleBox["b", FontFamily->"Times", FontSize->12, FontWeight->"Bold", FontColor->RGBColor[1.000000, 0.000000, 0.000000]]}], "Text"]
)"},
        {":[font = postscript; PostScript; pictureLeft = 60; pictureWidth = F200; pictureHeight = "
         "100.5]\n0\n",
         "    Cell[GraphicsData[\"PostScript\", \"0\"], \"Graphics\", ImageMargins->{{60, 0}, {0, 0}}, "
         "ImageSize->{200, 100}]\n"},
        // Styles and places that are not there.
        {":[font = text]\nab\n;[s]\n2:0,0;9,7;2,0;\n1:0,1,0,Times,0,12,0,0,0;\n",
         "    Cell[\"ab\", \"Text\"]\n"},
        {":[font = text]\nab\n;[s]\n2000000000:0,", "    Cell[\"ab\", \"Text\"]\n"},
        {":[font = text; endGroup; endGroup]\na\n:[font = text; startGroup; startGroup]\nb\n",
         "    Cell[\"a\", \"Text\"]\n    Cell[\"b\", \"Text\"]\n"},
        {":[font = postscript; PostScript]\n0 0 moveto\n",
         "    Cell[GraphicsData[\"PostScript\", \"0 0 moveto\"], \"Graphics\"]\n"},
        {":[unknown = 1]\n", "    Cell[\"\", \"Input\"]\n"},
    };
    for (auto const& [records, cells] : cases)
        EXPECT_EQ(cellsOf("(*^\n" + std::string(records) + "^*)"), cells);
    EXPECT_EQ(NotebookTextOfVersion2("(*^ nothing"), "");
    EXPECT_EQ(NotebookTextOfVersion2("Notebook[{}]"), "");
    test::fuzz({Sample, "(*^\n" + std::string(cases[0].records)}, 1000,
               [](std::string const& text) { NotebookTextOfVersion2(text); });
}

TEST(OldNotebooks, OpenInAFileBesideThem)
{
    NoDialogMode = true;
    const test::TemporaryDirectory folder;
    const std::string old = folder.write("a.qa", Sample);
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*notebook, old));
    EXPECT_EQ(notebook->filePath, folder / "a.nb");
    EXPECT_EQ(notebook->cells.size(), 4);
    EXPECT_EQ(test::readFile(old), Sample);

    // What has been done there since stays.
    folder.write("a.nb", "Notebook[{}]");
    ASSERT_TRUE(ReadNotebookFile(*notebook, old));
    EXPECT_TRUE(notebook->cells.isEmpty());
    EXPECT_EQ(ConvertVersion2Notebook(old, old, {}), folder / "a.nb");
    EXPECT_EQ(test::readFile(old), Sample);
    const std::string drawn =
        folder.write("c.qa", "(*^\n:[font = postscript; PostScript]\n0 0 moveto 1 1 lineto stroke\n^*)");
    for (const bool keepsLooks : {false, true}) {
        const std::string text =
            test::readFile(ConvertVersion2Notebook(drawn, {}, {.keepsLooks = keepsLooks}));
        EXPECT_EQ(text.find("ImageCache->") != text.npos, keepsLooks);
    }
    EXPECT_EQ(ConvertVersion2Notebook(folder.write("b.qa", "no notebook"), {}, {}), "");
    EXPECT_FALSE(std::filesystem::exists(folder / "b.nb"));
}

TEST(OldNotebooks, KeepTheLookOfTheirText)
{
    const std::string text =
        R"(    Cell[TextData[{"a\n", StyleBox["\:03b1b", FontWeight->"Bold"], "\n :[c ", )"
        R"(StyleBox["d", FontSize->20, FontVariations->{"Underline"->True}], )"
        R"(Cell[BoxData["\:f7c1\:f7c9\:f7c8OverscriptBox[\"a\",\:0001\"b\"]\:f7c0"]]}], "Text"])"
        "\n";
    const LiveOwner<Notebook> notebook = test::makeNotebook(text);
    EXPECT_EQ(cellsOf(written(*notebook)), text);
}

TEST(OldNotebooks, AreWrittenSoThatTheyReadBack)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[CellGroupData[{Cell["A", "Section"], Cell["b \[Alpha]", "SmallText"], Cell[BoxData["1+1"], "Input"]}, Open]], Cell["\n:[c\n", "Text"])");
    const std::string file = written(*notebook);
    EXPECT_TRUE(file.ends_with(
        ":[font = section; startGroup]\nA\n:[font = smalltext]\nb \\[Alpha]\n:[font = input]\n1 + 1\n"
        ":[font = text; endGroup]\n\n :[c\n\n^*)\n"))
        << file;
    EXPECT_EQ(cellsOf(file), R"(    Cell["A", "Section"]
      Cell["b \:03b1", "SmallText"]
      Cell["1 + 1", "Input"]
      Cell["\n :[c\n", "Text"]
)");
}

// Programs write down how long their data is.
TEST(OldNotebooks, KeepTheLengthOfPostScript)
{
    const std::string program = "%!PS\n/data 5 def\n:[ab\n;[c\nshowpage";
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["x", "Text"])");
    const std::string text = WriteVersion2(notebook->cells, [&](Cell&) { return program; });
    const std::size_t start = text.find("%!PS"), end = text.find("showpage", start);
    EXPECT_EQ(end - start, program.find("showpage")) << text;
    EXPECT_EQ(text.find("\n:[ab"), text.npos);
}
