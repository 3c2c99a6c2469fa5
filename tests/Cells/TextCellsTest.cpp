#include "Boxes/NoKernels.h"
#include "Cells/CellOperations.h"
#include "Cells/CellStyles.h"
#include "Cells/ConvertCell.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/ReleasedPress.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Options/CommandNumbers.h"
#include "Support/NotebookScript.h"
#include "Text/StyledText.h"

#include <algorithm>
#include <random>

namespace {

std::string textOf(Cell& cell)
{
    WritingOptions options;
    options.copiesStored = false;
    options.lineWidth = -1;
    return WriteCellText(cell, options);
}

// What a click makes the program do.
class Actions final : public NoKernels
{
public:
    Actions() { SetEvaluationServices(this); }
    ~Actions() { SetEvaluationServices(nullptr); }

    void runAction(EvaluationContext const&, ExprObject const* action, CodeAuthor author,
                   ActionMethod const&) const override
    {
        carriedOut = (author == CodeAuthor::Document ? "asked: " : "") + action->debugPrint();
    }
    void whenTrusted(EvaluationContext const&, ExprObject const*, std::function<void()> act) const override
    {
        act();
    }

    mutable std::string carriedOut;
};

std::string clickAtStart(std::string_view text)
{
    const Actions actions;
    const LiveOwner<Notebook> notebook =
        test::makeNotebook("Cell[TextData[" + std::string(text) + "], \"Text\"]");
    Cell& cell = *notebook->cells.first();
    LayoutCell(cell);
    const Rect content = cell.frame.content;
    const Point place = {content.left + 2 * FixCoordsPerPoint, content.top + 6 * FixCoordsPerPoint};
    {
        const std::unique_ptr<ContentPress> press = PressInContent(*notebook, cell, place, 1, false);
        EXPECT_TRUE(press);
        const CellScope scope(cell);
        ReleaseContentPress(*press, place);
    }
    return actions.carriedOut;
}

}

TEST(TextCells, ActWhenTheirLinksAreClicked)
{
    EXPECT_EQ(clickAtStart(R"({ButtonBox["there", ButtonFunction->f, ButtonData->"d"], " and"})"),
              R"(asked: Function[f]["d", "d"])");
    EXPECT_EQ(clickAtStart(R"({ButtonBox["there", ButtonFunction->(g&), ButtonSource->ButtonContents]})"),
              R"(asked: Function[g]["there", Automatic])");
    EXPECT_EQ(clickAtStart(R"({CounterBox["Section", "a tag"], " and"})"),
              "FrontEndExecute[List[FrontEnd`NotebookLocate[\"a tag\"]]]");
    // Who goes to a place is not asked, but one request is all that he asks for.
    const auto clickOn = [](std::string const& requests) {
        return clickAtStart("{ButtonBox[\"there\", ButtonFunction :> FrontEndExecute[" + requests + "]]}");
    };
    const std::string locate = "FrontEnd`NotebookLocate[{URL[\"a.nb\"], tag}]";
    EXPECT_EQ(clickOn('{' + locate + '}'),
              R"(FrontEndExecute[List[FrontEnd`NotebookLocate[List[URL["a.nb"], "tag"]]]])");
    EXPECT_TRUE(clickOn('{' + locate + ", Run[1]}").starts_with("asked: "));
    EXPECT_TRUE(clickOn('{' + locate + "}, Run[1]").starts_with("asked: "));
    EXPECT_TRUE(clickOn("{FrontEnd`NotebookLocate[{\"a.nb\", Run[1]}]}").starts_with("asked: "));
    EXPECT_EQ(clickAtStart(R"({"plain ", ButtonBox["there", ButtonFunction->f]})"), "");
}

TEST(TextCells, FollowLinksByReturnWhereNobodyWrites)
{
    for (const std::string editable : {"False", "True"}) {
        const Actions actions;
        const LiveOwner<Notebook> notebook = test::makeNotebook(
            R"(Cell[TextData[{"a ", ButtonBox["there", ButtonFunction->f]}], "Text", Editable->)" + editable +
            ']');
        const auto pressReturnAt = [&](int start, int end) {
            actions.carriedOut.clear();
            SelectContent(*notebook, *notebook->cells.first(), start, end);
            DoEditingCommand(*notebook, CommandOrOption::Linebreak);
            return actions.carriedOut;
        };
        const bool follows = editable == "False";
        EXPECT_EQ(pressReturnAt(0, 0), "");
        EXPECT_EQ(pressReturnAt(4, 4).empty(), !follows) << "with the caret in it";
        EXPECT_EQ(pressReturnAt(2, 7).empty(), !follows) << "selected by Tab";
    }
}

TEST(TextCells, SpeakWhatTheCaretPasses)
{
    const Actions actions;
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["one two", "Text", SpeechNavigation->True,
                                  SpeechNavigationOptions->{"Motion"->True}])");
    LayoutCell(*notebook->cells.first());
    SelectContent(*notebook, *notebook->cells.first(), 0, 0);
    DoEditingCommand(*notebook, CommandOrOption::MoveNextWord);
    EXPECT_EQ(actions.carriedOut, "Speak[\"one\"]");
}

TEST(TextCells, AreShownAsTheirTextAndMadeOfItAgain)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[TextData[{"a ", StyleBox["b", "Code"]}], "Text", Background->GrayLevel[0.5]])");
    Cell& cell = *notebook->cells.first();
    const std::string before = textOf(cell);
    ShowCellAsText(cell, true);
    // In files it stays what it shows.
    EXPECT_TRUE(textOf(cell).starts_with("Cell[RawData["));
    LayoutCell(cell);
    SelectContent(*notebook, cell, 0, 0);

    TypeTextAtSelection(*notebook, u"[");
    ShowCellAsText(cell, false);
    EXPECT_FALSE(cell.isNative);
    DoEditingCommand(*notebook, CommandOrOption::DeletePrevious);

    ShowCellAsText(cell, false);
    EXPECT_TRUE(cell.isNative);
    EXPECT_EQ(textOf(cell), before);
}

TEST(TextCells, ShowCharactersOrTheirNames)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell["an \\[Alpha] or \\[Alpha]", "Text"], Cell["an \[Alpha] b", "Text"])");
    Cell &written = *notebook->cells.first(), &cell = *notebook->cells.last();
    const auto lengthAs = [&](Cell& shown, bool isCharacter) {
        SetOwnCellStyle(shown,
                        SetCellStyleBool(shown.ownStyle(), StyleOption::ShowSpecialCharacters, isCharacter));
        LayoutCell(shown);
        return CellScope(shown).shown().length();
    };
    // What somebody has written by name stays so.
    EXPECT_EQ(lengthAs(written, true), 23);
    SelectContent(*notebook, cell, 5, 5);
    EXPECT_EQ(lengthAs(cell, false), 13);
    EXPECT_EQ(notebook->selection.content->range().start, 12);
    EXPECT_EQ(lengthAs(cell, true), 6);
    EXPECT_EQ(notebook->selection.content->range().start, 5);
}

// Each counter shows what it is at its place, and only what says so itself counts.
TEST(TextCells, HoldWhatIsTypedWhereOtherProgramsReadThem)
{
    const std::string mark = ToUTF8(std::u16string(1, AliasDelimiterCharacter));
    const std::string otherLanguage =
        R"(TraditionalFunctionNotation->True, CommonDefaultFormatTypes->{"Input"->TextForm}])";
    const struct
    {
        std::string cell;
        Notebook::FileKind file;
        char const* text;
    } cases[] = {
        {R"(Cell["", "Input", )" + otherLanguage, Notebook::FileKind::Notebook, "a -> \\.41 \u03B1"},
        {R"(Cell["", "Text", )" + otherLanguage, Notebook::FileKind::Notebook, "a \uF522 A \u03B1"},
        {R"(Cell["", "Text"])", Notebook::FileKind::Text, "a -> \\.41 \u03B1"},
    };
    for (auto const& [cell, file, text] : cases) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(cell);
        notebook->fileKind = file;
        EXPECT_EQ(test::runNotebookSteps(*notebook, "Right \"a -> \\.41 " + mark + "alpha" + mark + "\""),
                  "");
        EXPECT_EQ(ToUTF8(TextOfCell(*notebook->cells.first(), TextUse::Reading)), text) << cell;
    }
    // What was typed before the kernel was chosen.
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[BoxData[RowBox[{"f", " ", "\[Rule]", " ", "int"}]], "Input", )" + otherLanguage);
    const std::unique_ptr<CellContent> text = ContentInForm(*notebook->cells.first(), CellType::Text);
    EXPECT_EQ(ToUTF8(text->asText(TextUse::Reading)), "f -> int");
}

TEST(TextCells, KeepTheValueOfFormulasAmongCode)
{
    const auto textOfInput = [](std::string_view parts, char const* style) {
        const LiveOwner<Notebook> notebook =
            test::makeNotebook("Cell[TextData[{" + std::string(parts) + "}], \"" + style + "\"]");
        return ToUTF8(TextOfCell(*notebook->cells.first(), TextUse::Input));
    };
    constexpr char half[] = R"("a/", Cell[BoxData[FractionBox["1", "2"]]])";
    EXPECT_EQ(textOfInput(half, "Input"), "a/(1/2)");
    EXPECT_EQ(textOfInput(half, "Text"), "a/1/2") << "words are read";
    EXPECT_EQ(textOfInput(R"("9-", Cell[BoxData[RowBox[{FractionBox[RowBox[{"-", "5"}], "3"], "/", "a"}]]])",
                          "Input"),
              "9- -5/3/a");
}

TEST(TextCells, CountWithinThemselves)
{
    constexpr struct
    {
        char const *cells, *text;
    } cases[] = {
        {R"~(Cell[TextData[{"first", Cell[TextData[{"(", CounterBox["Note"], ")"}], InlineCounterIncrements->"Note"],
             " second", Cell[TextData[{"(", CounterBox["Note"], ")"}], InlineCounterIncrements->"Note"],
             " end ", CounterBox["Note"]}], "Text"])~",
         "first(1) second(2) end 2"},
        {R"~(Cell["a", "Text", InlineCounterIncrements->"N"],
             Cell[TextData[{StyleBox["b ", InlineCounterIncrements->"N"], CounterBox["N"], " c ",
                            CounterBox["N"]}], "Text"])~",
         "b 1 c 1"},
        {R"~(Cell["One", "Section"], Cell[TextData[{"Section ", CounterBox["Section"]}], "Text"])~",
         "Section 1"},
        // A function that nobody knows leaves the number.
        {R"~(Cell["One", "Section"], Cell[TextData[{CounterBox["Section", CounterFunction :> FrontEnd`CapitalRoman],
             " ", CounterBox["Section", CounterFunction :> FrontEnd`SmallLetter], " ",
             CounterBox["Section", CounterFunction :> Unknown], " ",
             CounterBox["Section", CounterFunction :> (Unknown[#] &)]}], "Text"])~",
         "I a 1 1"},
    };
    for (auto const& [cells, text] : cases) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(cells);
        for (Cell& cell : notebook->cells)
            LayoutCell(cell);
        EXPECT_EQ(ToUTF8(TextOfCell(*notebook->cells.last())), text);
    }
    EXPECT_NE(GetLastError().text.find("Unknown"), std::string::npos) << GetLastError().text;
}

// Whatever is done to a text with all that can be in it, it can be laid out, and what is written of it reads
// back as the same.
TEST(TextCells, StayWholeUnderRandomEditing)
{
    using enum CommandOrOption;
    constexpr CommandOrOption commands[] = {MoveNext,
                                            MovePrevious,
                                            MoveNextWord,
                                            MoveLineEnd,
                                            MoveCellBeginning,
                                            SelectNext,
                                            SelectPrevious,
                                            SelectNextWord,
                                            DeletePrevious,
                                            DeleteNext,
                                            Linebreak,
                                            Superscript,
                                            Fraction,
                                            Undo,
                                            ExpandSelection,
                                            SelectLineBeginning,
                                            MoveNextLine,
                                            MoveCellEnd,
                                            Tab,
                                            DeletePreviousWord};
    constexpr std::string_view cells =
        R"(Cell["plain words in a line", "Text"], Cell[TextData[{"a ", Cell[BoxData[RowBox[{"x", "+", "y"}]]], " b ",
           ButtonBox["link", BaseStyle->"Hyperlink"], CounterBox["Page"], Cell[TextData[{"in ", Cell["deep"]}]],
           StyleBox["bold", FontWeight->"Bold"], Foo["kept"]}], "Text"])";
    for (unsigned seed = 1; seed <= 12; ++seed) {
        std::mt19937 random(seed);
        const LiveOwner<Notebook> notebook = test::makeNotebook(cells);
        SelectContent(*notebook, *notebook->cells.last(), 0, 0);
        for (int step = 0; step < 120; ++step) {
            if (random() % 3 == 0)
                TypeTextAtSelection(*notebook, std::u16string(1, u"ab +\u03B1\u20AC"[random() % 6]));
            else
                DoEditingCommand(*notebook, commands[random() % std::size(commands)]);
            for (Cell& cell : notebook->cells)
                LayoutCell(cell);
        }
        for (Cell& cell : notebook->cells) {
            if (cell.type != CellType::Text)
                continue;
            const std::string written = textOf(cell);
            const LiveOwner<Notebook> again = test::makeNotebook(written);
            EXPECT_EQ(textOf(*again->cells.first()), written) << "seed " << seed;
        }
    }
}

TEST(TextCells, GoOnBehindTheLastLineOfAFormula)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"nb(Cell[TextData[{"So ", Cell[BoxData[RowBox[{"first", "+", "second", "+", "third", "+", "fourth"}]]], ", and"}],
                  "Text", PageWidth -> 130])nb");
    Cell& cell = *notebook->cells.first();
    LayoutCell(cell);
    const CellScope scope(cell);
    StyledText const& text = *scope.shown().styledText();
    const Rect formula = text.objectRect(3);
    ASSERT_GT(text.lines().size(), 1u);
    TextLine const& line = text.lines()[1];
    EXPECT_EQ(line.start, 3) << "nothing stands in front of its lines";
    EXPECT_LT(2 * line.descent, line.ascent);
    EXPECT_EQ(text.cellAt({formula.left + FixCoordsPerPoint, formula.top + 4 * FixCoordsPerPoint}), 3);
}

TEST(TextCells, HighlightAndReachAllLinesOfAFormulaAtTheirEnd)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"nb(Cell[TextData[{"So ", Cell[BoxData[RowBox[{"first", "+", "second", "+", "third", "+", "fo"}]]]}],
                  "Text", PageWidth -> 130])nb");
    Cell& cell = *notebook->cells.first();
    LayoutCell(cell);
    const CellScope scope(cell);
    StyledText const& text = *scope.shown().styledText();
    const Rect formula = text.objectRect(3);
    const Point endOfFirstLine = {formula.right + 4 * FixCoordsPerPoint, formula.top + 4 * FixCoordsPerPoint};
    EXPECT_EQ(text.cellAt(endOfFirstLine), 3);
    EXPECT_EQ(text.hitTest(endOfFirstLine).character, 3);
    const auto isHighlighted = [&](int start, int end, Point point) {
        return std::ranges::any_of(text.highlightRects(start, end),
                                   [&](Rect const& rect) { return !rect.isEmpty() && rect.contains(point); });
    };
    EXPECT_TRUE(isHighlighted(3, 4, endOfFirstLine));
    EXPECT_TRUE(isHighlighted(0, 4, endOfFirstLine));
    EXPECT_FALSE(isHighlighted(0, 3, endOfFirstLine));
    EXPECT_GT(text.caretRect(4).top, endOfFirstLine.y) << "it stands behind the last line";
    EXPECT_LT(text.caretRect(3).top, endOfFirstLine.y);
}
