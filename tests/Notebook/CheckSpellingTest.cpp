// Going through a notebook by its misspelled words, and what users decide about them.
#include "Notebook/CheckSpelling.h"
#include "Foundation/TextResourceNames.h"

#include "Notebook/ReplaceInNotebook.h"
#include "Notebook/SpellingSettings.h"
#include "Options/StyleOptionNumbers.h"
#include "Support/NotebookScript.h"
#include "Text/Spelling/Spelling.h"

namespace {

// What comes up from the selection on, each word with the cell that it stands in.
std::string found(Notebook& notebook)
{
    std::string words;
    SpellingRound round;
    while (const std::optional<FoundMisspelling> next = SelectNextMisspelling(notebook, round)) {
        EXPECT_TRUE(next->isSelected());
        words += std::to_string(notebook.cells.indexOf(*next->cell)) + ":" + ToUTF8(next->word) + " ";
    }
    return words;
}

std::optional<FoundMisspelling> next(Notebook& notebook)
{
    SpellingRound round;
    return SelectNextMisspelling(notebook, round);
}

std::string foundFromStart(Notebook& notebook)
{
    SelectNotebookStart(notebook);
    return found(notebook);
}

}

TEST(CheckSpelling, GoesFromWordToWord)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell["The intgral is fine.", "Text"], Cell[BoxData["intgral"], "Input"],
           Cell[TextData[{"a ", StyleBox["qui", FontWeight->"Bold"], "kk ", Cell["qwrt"], " fox"}], "Text"],
           Cell["the the ennd", "Text"])");
    EXPECT_EQ(foundFromStart(*notebook), "0:intgral 2:quikk 3:the 3:ennd ");
    // Whoever begins in the middle hears of what stands before it, too, and once of each.
    SelectContent(*notebook, *notebook->cells.at(2), 8, 8);
    EXPECT_EQ(found(*notebook), "3:the 3:ennd 0:intgral 2:quikk ");
    SelectContent(*notebook, *notebook->cells.last(), 12, 12);
    EXPECT_EQ(found(*notebook), "0:intgral 2:quikk 3:the 3:ennd ");
    // A caret within a word begins with that.
    SelectContent(*notebook, *notebook->cells.first(), 8, 8);
    EXPECT_EQ(next(*notebook)->word, u"intgral");
    EXPECT_EQ(notebook->selection.content->range().start, 4);
    // In a long notebook it comes after several calls, between which keys are answered.
    std::string sound;
    for (int i = 0; i < 3000; ++i)
        sound += "Cell[\"These words are right, all of them.\", \"Text\"],";
    const LiveOwner<Notebook> longer = test::makeNotebook(sound + "Cell[\"intgral\", \"Text\"]");
    SpellingRound round;
    std::optional<FoundMisspelling> last;
    int calls = 0;
    do {
        last = SelectNextMisspelling(*longer, round);
        ++calls;
    } while (round.next);
    ASSERT_TRUE(last);
    EXPECT_EQ(last->word, u"intgral");
    EXPECT_GT(calls, 2);
    // Both of two that are the same are selected.
    SelectContent(*notebook, *notebook->cells.last(), 0, 0);
    ASSERT_TRUE(next(*notebook));
    EXPECT_EQ(notebook->selection.content->range().start, 0);
    EXPECT_EQ(ListMisspellings(*notebook),
              (std::set<std::u16string>{u"ennd", u"intgral", u"quikk", u"qwrt"}));
}

TEST(CheckSpelling, LeavesClosedWhatWasClosed)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell["fine", "Text"], Cell["qwrt", "Text", CellOpen->False],
           Cell[CellGroupData[{Cell["Solutions", "Section"], Cell["qwrt", "Text"], Cell["ennd", "Text"]},
                              Closed]], Cell["intgral", "Text", Editable->False])");
    const auto shown = [&] {
        std::string words;
        for (Cell const& cell : notebook->cells)
            words += cell.isHidden ? "hidden " : cell.isOn(StyleOption::CellOpen) ? "open " : "closed ";
        return words;
    };
    EXPECT_EQ(shown(), "open closed open hidden hidden hidden ");
    EXPECT_EQ(foundFromStart(*notebook), "1:qwrt 3:qwrt 4:ennd 5:intgral ");
    EXPECT_EQ(shown(), "open closed open hidden hidden hidden ");
    // Whoever stops there sees what he has come to.
    SelectNotebookStart(*notebook);
    ASSERT_TRUE(next(*notebook));
    EXPECT_TRUE(notebook->selection.anchorCell->isOn(StyleOption::CellOpen));
    EXPECT_TRUE(ReplaceSelectedText(*notebook, u"quart"));
    SelectContent(*notebook, *notebook->cells.last(), 0, 7);
    EXPECT_FALSE(ReplaceSelectedText(*notebook, u"integral"));
}

TEST(CheckSpelling, KnowsWhatUsersHaveDecided)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell["qwrt NASE qwrt", "Text"], Cell["qwrt NASE", "Text"])");
    const auto selectFirst = [&] { SelectContent(*notebook, *notebook->cells.first(), 0, 0); };
    EXPECT_EQ(foundFromStart(*notebook), "0:qwrt 0:NASE 0:qwrt 1:qwrt 1:NASE ");
    selectFirst();
    AcceptWord(*notebook, OptionScope::SelectionCell, u"qwrt");
    EXPECT_EQ(foundFromStart(*notebook), "0:NASE 1:qwrt 1:NASE ");
    selectFirst();
    StopReporting(*notebook, OptionScope::NotebookDefault, TextResource::spellingAllCapitals);
    EXPECT_EQ(foundFromStart(*notebook), "1:qwrt ");
    EXPECT_TRUE(notebook->isModified());

    RememberReplacement(u"qwrt", u"qwerty");
    SelectNotebookStart(*notebook);
    const std::optional<FoundMisspelling> again = next(*notebook);
    ASSERT_TRUE(again);
    EXPECT_EQ(SpellingSuggest(again->language, again->word, again->lists).front(), u"qwerty");
    AcceptWord(*notebook, OptionScope::NotebookDefault, u"qwrt");
    EXPECT_EQ(foundFromStart(*notebook), "");
}
