// Notebooks that came to harm, or that somebody has edited by hand, open with all that can be read.
#include "Files/ReadCell.h"
#include "Files/WholeNotebooks.h"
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
    if (!ReadNotebookText(*notebook, CountedRef<StoredText>::make(std::move(text)), ContentOrigin::ofUser()))
        return {};
    WritingOptions options;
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
    for (auto const& [text, cells] : cases) {
        const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        const ReadResult result = ReadNotebookText(*notebook, CountedRef<StoredText>::make(std::string(text)),
                                                   ContentOrigin::ofUser());
        EXPECT_EQ(result ? notebook->cells.size() : -1, cells) << text;
    }
}

TEST(DamagedFiles, LoseNoOptionButTheDamagedOne)
{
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
    const std::string written = readAndWrite(Whole);
    EXPECT_NE(written.find("NotebookFileOutline"), written.npos);
    test::fuzz({Whole, written}, 400, [](std::string const& text) { readAndWrite(text); });
}

TEST(DamagedFiles, AreWholeOnceTheyWereSaved)
{
    test::fuzz({Whole, readAndWrite(Whole)}, 400, [](std::string const& text) {
        const std::string saved = readAndWrite(text, true);
        const std::string again = readAndWrite(saved, true);
        EXPECT_EQ(readAndWrite(again, true), again) << text;
    });
}

// Merging, mailing and editing by hand make such files.
TEST(DamagedFiles, LoseNoWordToOneCharacter)
{
    int words = 0;
    const auto word = [](int number) { return "word" + std::to_string(100 + number); };
    const auto next = [&] { return '"' + word(words++) + '"'; };
    std::string whole = "Notebook[{";
    for (int section = 0; section < 2; ++section) {
        whole += section ? ",\n\n" : "\n\n";
        whole += "Cell[CellGroupData[{\nCell[" + next() + ", \"Section\"],\n\n";
        whole += "Cell[CellGroupData[{\nCell[BoxData[RowBox[{" + next() + ", \"+\", ";
        whole += next() + "}]], \"Input\"],\n\nCell[BoxData[" + next() + "], \"Output\"]\n}, Open  ]],\n\n";
        whole += "Cell[TextData[{" + next() + ", StyleBox[";
        whole += next() + ", FontWeight->\"Bold\"]}], \"Text\"]\n}, Open  ]]";
    }
    whole += "\n}, WindowSize->{600, 700}]\n";
    const auto check = [&](std::string const& text, std::size_t place) {
        const std::string saved = readAndWrite(text, true);
        const std::string_view cells = std::string_view(saved).substr(0, saved.find("(*CellTagsOutline"));
        for (int i = 0; !saved.empty() && i < words; ++i)
            EXPECT_NE(cells.find(word(i)), cells.npos) << word(i) << " at " << place << "\n" << text;
    };
    for (std::size_t i = 0; i < whole.size(); ++i) {
        if (std::string_view("[]{}\",").find(whole[i]) != std::string_view::npos)
            check(std::string(whole).erase(i, 1), i);
        for (const char character : std::string_view(whole[i] == '\n' ? "]})\"[{(" : ""))
            check(std::string(whole).insert(i, 1, character), i);
    }
}

// Merging leaves some out, and others twice.
TEST(DamagedFiles, LoseNothingToTheEndsOfGroups)
{
    constexpr std::string_view end = "\n}, Open  ]]";
    const std::string whole = "Notebook[{\n\nCell[CellGroupData[{\nCell[\"a\", \"Title\"],\n\n"
                              "Cell[CellGroupData[{\nCell[\"b\", \"Section\"],\n\nCell[\"c\", \"Text\"]" +
                              std::string(end) + ",\n\nCell[CellGroupData[{\nCell[\"d\", \"Section\"],\n\n" +
                              "Cell[\"e\", \"Text\"]" + std::string(end) + std::string(end) +
                              "\n},\nMagnification->2,\nStyleDefinitions->\"Textbook.nb\"\n]\n";
    const std::string expected = readAndWrite(whole);
    EXPECT_NE(expected.find("Textbook.nb"), expected.npos);
    for (std::size_t place = whole.find(end); place != whole.npos; place = whole.find(end, place + 1)) {
        const std::string fewer = std::string(whole).erase(place, end.size()),
                          more = std::string(whole).insert(place, end);
        for (std::string const& text : {fewer, more}) {
            EXPECT_EQ(readAndWrite(text), expected) << text;
            EXPECT_TRUE(HoldsWholeNotebook(text)) << text;
        }
    }
    // Whoever takes both versions of a conflict may have the end twice.
    const std::string twice =
        std::string(whole).insert(whole.find("Cell[\"c\""), "},\nWindowSize->{600, 500},\n");
    EXPECT_NE(readAndWrite(twice).find("Textbook.nb"), std::string::npos);
    EXPECT_TRUE(HoldsWholeNotebook(twice));
}

// Lines are broken between tokens, too, where no blank offers a better place.
TEST(StoredCells, OfEveryLengthComeBack)
{
    for (int length = 1; length <= 250; ++length) {
        const std::string token(std::size_t(length), '7');
        const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        const std::string cells = "Notebook[{Cell[BoxData[\"" + token + "\"], \"Input\"], Cell[\"" + token +
                                  "\", \"Text\"], Cell[BoxData[\"" + token + "\"], \"Output\"]}]";
        const std::string written = readAndWrite(cells);
        ReadNotebookText(*notebook, CountedRef<StoredText>::make(written), ContentOrigin::ofUser());
        for (Cell& cell : notebook->cells) {
            LoadStoredCell(cell);
            EXPECT_TRUE(cell.isNative) << length;
            EXPECT_TRUE(cell.styleName) << length;
        }
    }
}

TEST(StoredCells, WithManyTagsTakeNoSquareOfThem)
{
    std::string tags = "\"t\"";
    for (int i = 0; i < 2000; ++i)
        tags += ", \"t" + std::to_string(i) + '"';
    EXPECT_LT(readAndWrite("Notebook[{Cell[\"a\", \"Text\", CellTags->{" + tags + "}]}]").size(), 1'000'000);
}

TEST(DamagedFiles, NestAsDeepAsTheyLike)
{
    std::string groups = "Notebook[{", boxes = "Notebook[{Cell[BoxData[";
    for (int i = 0; i < 100'000; ++i) {
        groups += "Cell[CellGroupData[{Cell[\"a\"],";
        boxes += "RowBox[{";
    }
    EXPECT_FALSE(readAndWrite(boxes).empty());
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    EXPECT_TRUE(ReadNotebookText(*notebook, CountedRef<StoredText>::make(groups), ContentOrigin::ofUser()));
    EXPECT_EQ(notebook->cells.size(), 100'000);
}
