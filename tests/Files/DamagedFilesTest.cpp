// Notebooks that came to harm, or that somebody has edited by hand, open with all that can be read.
#include "Support/Fuzz.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>

namespace {

constexpr char Whole[] = R"(Notebook[{
Cell[CellGroupData[{
Cell["A title", "Section", CellTags->"t"],
Cell[CellGroupData[{Cell[BoxData[RowBox[{"a", "+", FractionBox["b", "c"]}]], "Input", CellLabel->"In[1]:="],
Cell[BoxData["\[Alpha]"], "Output"]}, Open  ]]}, Closed]],
Cell[TextData[{"Some ", StyleBox["text", FontWeight->"Bold"], Cell[BoxData["x"]]}], "Text"]
}, WindowSize->{600, 700}, StyleDefinitions->"Default.nb"])";

std::string readAndWrite(std::string text, bool copiesStored = false)
{
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    if (!ReadNotebookText(*notebook, FERef<StoredText>::make(std::move(text))))
        return {};
    PutFileOptions options;
    options.copiesStored = copiesStored;
    return WriteNotebookText(*notebook, options);
}

}

TEST(DamagedFiles, OpenWithAllThatCanBeRead)
{
    constexpr struct
    {
        std::string_view text;
        int cells;
    } cases[] = {
        {"", -1},
        {"Notebook", -1},
        {"Notebook[{}]", 0},
        {"\xEF\xBB\xBFNotebook[{Cell[\"one\"]}]", 1},
        {"Cell[\"one\"]", 1},
        {"{Cell[\"one\"], \"two\"}", 2},
        {"(* Notebook[{ *) Notebook[{Cell[\"one\", \"Text\"], Cell[\"two", 2},
        {"Notebook[{Cell[BoxData[RowBox[{\"a\"], \"Input\"], Cell[\"two\"]}]", 1}, // a brace is missing
        {"Notebook[{Cell[CellGroupData[{}, Open]], Cell[\"one\"]}]", 1},
        {"Notebook[{Cell[CellGroupData[{Cell[\"one\"], Cell[\"two\"]", 2},
        {"Notebook[{Cell[\"one\"]]], Cell[\"two\"]}]", 2},
        {"Notebook[{Cell[\"a\\\"], \\\"b\", \"Text\"],,, Cell[\"two\"]}, Option->]", 2},
    };
    test::loadDocuments();
    for (auto const& [text, cells] : cases) {
        const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        const bool isRead = ReadNotebookText(*notebook, FERef<StoredText>::make(std::string(text)));
        EXPECT_EQ(isRead ? notebook->cells.size() : -1, cells) << text;
    }
}

TEST(DamagedFiles, LoseNoOptionButTheDamagedOne)
{
    test::loadDocuments();
    const std::string written = readAndWrite(R"(Notebook[{
Cell["a", "Text", CellTags->"tag", Broken->, FontSize->30],
Cell[CellGroupData[{Cell["b", "Section"], Cell["c", "Text"]}, Open], Other->1, Name->"group"]
}, WindowTitle->"mine", Broken->, Magnification->2, Cut->{1, )");
    for (char const* const option : {"CellTags->\"tag\"", "FontSize->30", "Name->\"group\"", "Other->1",
                                     "WindowTitle->\"mine\"", "Magnification->2"})
        EXPECT_NE(written.find(option), written.npos) << option;
}

TEST(DamagedFiles, AreReadWhateverHappenedToThem)
{
    test::loadDocuments();
    const std::string written = readAndWrite(Whole);
    EXPECT_NE(written.find("NotebookFileOutline"), written.npos);
    test::fuzz({Whole, written}, 400, [](std::string const& text) { readAndWrite(text); });
}

TEST(DamagedFiles, AreWholeOnceTheyWereSaved)
{
    test::loadDocuments();
    test::fuzz({Whole, readAndWrite(Whole)}, 400, [](std::string const& text) {
        const std::string saved = readAndWrite(text, true);
        const std::string again = readAndWrite(saved, true);
        EXPECT_EQ(readAndWrite(again, true), again) << text;
    });
}

TEST(DamagedFiles, NestAsDeepAsTheyLike)
{
    test::loadDocuments();
    std::string groups = "Notebook[{", boxes = "Notebook[{Cell[BoxData[";
    for (int i = 0; i < 100'000; ++i) {
        groups += "Cell[CellGroupData[{Cell[\"a\"],";
        boxes += "RowBox[{";
    }
    EXPECT_FALSE(readAndWrite(boxes).empty());
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    EXPECT_TRUE(ReadNotebookText(*notebook, FERef<StoredText>::make(groups)));
    EXPECT_EQ(notebook->cells.size(), 100'000);
}
