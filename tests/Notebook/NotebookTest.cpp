#include "Boxes/Box.h"
#include "Boxes/BoxDataBox.h"
#include "Cells/CellOperations.h"
#include "Cells/Layout/AttachedCells.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/ServicesForBoxes.h"
#include "Drawing/BackEnds/DumpGraphics.h"
#include "Editing/Undo.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/Opening/Publish.h"
#include "Files/Opening/ReferencedFiles.h"
#include "Files/ReadNotebook.h"
#include "Files/SaveNotebook.h"
#include "Files/StoredText.h"
#include "Files/WriteCell.h"
#include "Foundation/ProgramState.h"
#include "Notebook/AttachedWindows.h"
#include "Notebook/CellCommands.h"
#include "Notebook/CellCounters.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/CellTags.h"
#include "Notebook/Clipboard/Clipboard.h"
#include "Notebook/CopyNotebook.h"
#include "Notebook/FindInNotebook.h"
#include "Notebook/NotebookCommands.h"
#include "Notebook/PageHistory.h"
#include "Notebook/ReplaceInNotebook.h"
#include "Notebook/SelectionProtection.h"
#include "Notebook/StyleCommands.h"
#include "Options/CommandNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/TemporaryDirectory.h"
#include "Support/Fixtures.h"
#include "Support/NotebookScript.h"
#include "Support/Patience.h"
#include "Support/TrustedFolder.h"

#include <gtest/gtest.h>
#include <QCoreApplication>

namespace {

constexpr std::string_view TwoSections = R"(
    Cell["One", "Section"], Cell["a", "Text", CellTags -> {"first", "both"}], Cell["b", "Text"],
    Cell["Two", "Section"], Cell["Sub", "Subsection"], Cell["c", "Text", CellTags -> "both"])";

// The places of the selected cells.
std::string selected(Notebook const& notebook)
{
    std::string places;
    for (Cell const& cell : notebook.cells)
        if (cell.selectionLevel >= 0)
            places += std::to_string(notebook.cells.indexOf(cell));
    return places;
}

bool shows(Cell& cell, std::string_view text)
{
    LayoutCell(cell);
    DumpGraphics graphics;
    DrawContentOfCell(graphics, cell, LargeRect);
    DrawAttachedCells(graphics, cell, LargeRect);
    return graphics.getText().find('"' + std::string(text) + '"') != std::string::npos;
}

std::string textOf(ExprRef const& expression)
{
    return expression->debugPrint();
}

}

TEST(NotebookSelection, CoversWhatLiesBetweenTwoPlaces)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(TwoSections);
    using Part = NotebookSelection::CellPart;
    struct Case
    {
        int from;
        Part fromPart;
        int fromLevel, to;
        Part toPart;
        int toLevel, first, last;
    };
    constexpr Case cases[] = {
        {1, Part::BelowCell, 0, 2, Part::AboveCell, 0, -1, -1},
        {1, Part::AboveCell, 0, 1, Part::AboveCell, 0, -1, -1},
        {1, Part::AboveCell, 0, 1, Part::BelowCell, 0, 1, 1},
        {1, Part::AboveCell, 0, 2, Part::BelowCell, 0, 1, 2},
        {4, Part::OnCell, 0, 1, Part::BelowCell, 0, 2, 4},
        {1, Part::OnCell, 1, 3, Part::OnCell, 0, 0, 3},
        {2, Part::OnCell, 0, 5, Part::OnCell, 2, 2, 5},
    };
    for (Case const& c : cases) {
        const CellSpan span = CellsBetween({notebook->cells.at(c.from), c.fromPart, c.fromLevel},
                                           {notebook->cells.at(c.to), c.toPart, c.toLevel});
        const auto place = [&](Cell* cell) { return cell ? notebook->cells.indexOf(*cell) : -1; };
        EXPECT_EQ(place(span.first), c.first) << c.from << " to " << c.to;
        EXPECT_EQ(place(span.last), c.last) << c.from << " to " << c.to;
    }
}

TEST(NotebookSelection, FindsCellsByTheirPathThroughGroups)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(TwoSections);
    const auto select = [&](std::vector<int> const& path, PathSelection mode = PathSelection::Select) {
        return SelectCellsByPath(*notebook, path, mode) ? selected(*notebook) : "none";
    };
    EXPECT_EQ(select({1}), "012");
    EXPECT_EQ(select({1, 1}), "0");
    EXPECT_EQ(select({1, -1}), "2");
    EXPECT_EQ(select({2, 2}), "45");
    EXPECT_EQ(select({-1, 2, 2}), "5");
    EXPECT_EQ(select({1, 2}, PathSelection::Add), "15");
    EXPECT_EQ(select({1, 3}, PathSelection::Extend), "12345");
    for (std::vector<int> const& wrong : {std::vector<int>{0}, {3}, {-3}, {1, 4}, {1, 2, 2}, {}})
        EXPECT_EQ(select(wrong), "none");
}

TEST(NotebookSelection, ComesBackOnlyWhereItsCellIs)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(TwoSections);
    SelectContent(*notebook, *notebook->cells.at(1), 1, 1);
    const RememberedSelection saved = RememberSelection(*notebook);
    SelectNotebookStart(*notebook);
    RestoreSelection(*notebook, saved);
    EXPECT_EQ(notebook->selection.anchorCell, notebook->cells.at(1));
    EXPECT_EQ(notebook->selection.content->range().start, 1);

    SelectGap(*notebook, *notebook->cells.at(1), NotebookSelection::OnCell);
    ASSERT_TRUE(ClearSelectedCells(*notebook, ClearedCells::Deleted));
    RestoreSelection(*notebook, saved);
    EXPECT_TRUE(notebook->selection.isGap());
}

TEST(NotebookSelection, ProtectedCellsStay)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell["a", "Text", Deletable -> False], Cell["b", "Text"])");
    SelectAllCells(*notebook);
    EXPECT_FALSE(ClearSelectedCells(*notebook, ClearedCells::Deleted));
    {
        const ProtectionOverride override;
        EXPECT_TRUE(ClearSelectedCells(*notebook, ClearedCells::Deleted));
    }
    EXPECT_EQ(notebook->selection.type, NotebookSelection::EmptyNotebook);
}

// Where nobody can answer, the answer is no.
TEST(NotebookSelection, NotebooksForViewingAreChangedOnlyAfterAYes)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["a", "Text"])");
    notebook->fileKind = Notebook::FileKind::ViewerNotebook;
    NoDialogMode = true;
    test::runNotebookSteps(*notebook, "Down \"x\" !SelectAll !Clear");
    EXPECT_EQ(WriteCellText(*notebook->cells.first()), R"(Cell["a", "Text"])");
    EXPECT_FALSE(notebook->isModified());
    NoDialogMode = false;
}

TEST(NotebookSelection, NotebooksAreUnchangedUntilSomebodyTypesInTheStyleThatHeHasChosen)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["a", "Text"])");
    notebook->setModified(false);
    SelectGap(*notebook, *notebook->cells.first(), NotebookSelection::BelowCell);
    test::runNotebookSteps(*notebook, "!Style:\"Title\" !FontColor:RGBColor[1,0,0]");
    EXPECT_FALSE(notebook->isModified());
    test::runNotebookSteps(*notebook, "\"b\"");
    EXPECT_TRUE(notebook->isModified());
    EXPECT_EQ(WriteCellText(*notebook->cells.last()),
              "Cell[\"b\", \"Title\",\nFontColor->RGBColor[1, 0, 0]]");
}

// Pages of the help can't be saved, and nobody is asked about them.
TEST(CellGroups, ThatAreClosedAreAChangeWhereTheyCanBeSaved)
{
    for (const bool isSaveable : {true, false}) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["a", "Section"], Cell["b", "Text"])");
        notebook->setOwnStyle(SetCellStyleBool(notebook->ownStyle(), StyleOption::Saveable, isSaveable));
        notebook->setModified(false);
        SetGroupOpen(*notebook, *notebook->cells.first(), false);
        EXPECT_EQ(notebook->isModified(), isSaveable);
    }
}

TEST(CellGroups, MadeByHandStayWhenACellWasMadeWithinThem)
{
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ReadNotebookText(*notebook, CountedRef<StoredText>::make(R"(Notebook[{
        Cell[CellGroupData[{Cell["A", "Text"],
            Cell[CellGroupData[{Cell["B", "Text"],
                Cell[CellGroupData[{Cell["C", "Text"], Cell["1", "Text"], Cell["2", "Text"]}, {2}]],
                Cell["3", "Text"]}, {3}]],
            Cell["4", "Text"]}, Open]]},
        CellGrouping->Manual])"),
                     ContentOrigin::ofUser());
    const std::string before = test::cellsText(*notebook);
    {
        CellListEdit edit(*notebook);
        edit.insert(DuplicateCell(*notebook->cells.first(), *notebook), notebook->cells.at(5));
    }
    EXPECT_EQ(notebook->cells.at(5)->parentCell, notebook->cells.at(1));
    test::runNotebookSteps(*notebook, "!Undo");
    DeselectAll(*notebook);
    EXPECT_EQ(test::cellsText(*notebook), before);
}

TEST(EditCell, MakesResultsTheUsersOwn)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[BoxData["1"], "Output", GeneratedCell -> True, CellAutoOverwrite -> True, CellLabel -> "Out[1]="])");
    Cell& cell = *notebook->cells.first();
    EXPECT_EQ(cell.label, u"Out[1]=");
    test::runNotebookSteps(*notebook, "Down \"2\"");
    EXPECT_EQ(cell.label, u"");
    EXPECT_FALSE(cell.isOn(StyleOption::GeneratedCell));
    EXPECT_FALSE(cell.isOn(StyleOption::CellAutoOverwrite));
}

TEST(NotebookCommands, MarkWhatHoldsForTheSelection)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell["a", "Text"], Cell["b", "Section"], Cell["c", "Text", FontWeight -> "Bold"])");
    const auto mark = [&](CommandOrOption command, char const* argument) {
        return MarkOfCommand({{.command = command, .argument = MakeStringExpr(argument)}, {}, *notebook});
    };
    SelectAllCells(*notebook);
    EXPECT_EQ(mark(CommandOrOption::Style, "Text"), ItemMark::Mixed);
    EXPECT_EQ(mark(CommandOrOption::Style, "Input"), ItemMark::None);
    SelectGap(*notebook, *notebook->cells.at(2), NotebookSelection::OnCell);
    EXPECT_EQ(mark(CommandOrOption::Style, "Text"), ItemMark::On);
    EXPECT_EQ(mark(CommandOrOption::FontWeight, "Bold"), ItemMark::On);
    CommandRecord toolbar{.command = CommandOrOption::WindowToolbars,
                          .scope = OptionScope::NotebookDefault,
                          .argument = MakeSymbolExpr("RulerBar")}; // as menus write it
    for (const std::string_view expected : {"List[\"RulerBar\"]", "List[]"}) {
        EXPECT_TRUE(DoNotebookCommand(*notebook, toolbar));
        EXPECT_EQ(textOf(CellStyleOptionValue(notebook->ownStyle(), toolbar.command)->written()), expected);
    }
    // What holds already is turned back.
    CommandRecord bold{.command = CommandOrOption::FontWeight, .argument = MakeStringExpr("Bold")};
    EXPECT_TRUE(DoNotebookCommand(*notebook, bold));
    EXPECT_EQ(mark(CommandOrOption::FontWeight, "Bold"), ItemMark::None);
    notebook->changes().undo();
    EXPECT_EQ(mark(CommandOrOption::FontWeight, "Bold"), ItemMark::On);
}

TEST(NotebookCommands, BreakThePageAboveTheCellBelowTheCaretOrAroundIt)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["a", "Text"], Cell["b", "Text"])");
    const CommandRecord pageBreak{.command = CommandOrOption::PageBreakAbove,
                                  .scope = OptionScope::SelectionCell,
                                  .argument = MakeSymbolExpr("True")};
    const auto lowerCellHas = [&](char const* option) {
        return WriteCellText(*notebook->cells.last()).find(option) != std::string::npos;
    };
    SelectGap(*notebook, *notebook->cells.first(), NotebookSelection::BelowCell);
    EXPECT_TRUE(DoNotebookCommand(*notebook, pageBreak));
    EXPECT_TRUE(lowerCellHas("PageBreakAbove->True"));
    SelectContent(*notebook, *notebook->cells.last(), 1, 1);
    EXPECT_TRUE(DoNotebookCommand(*notebook, pageBreak));
    EXPECT_TRUE(lowerCellHas("PageBreakAbove->Automatic")); // False would hold it upon the page
}

TEST(CellTags, FindCells)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(TwoSections);
    CellList const& cells = notebook->cells;
    EXPECT_EQ(FindTaggedCell(*notebook, "both", 2), cells.at(5));
    EXPECT_EQ(FindTaggedCell(*notebook, "both", -2), cells.at(1));
    EXPECT_EQ(FindTaggedCell(*notebook, "both", 3), nullptr);
    EXPECT_EQ(CollectCellTags(*notebook), (std::vector<std::string>{"first", "both"}));

    const std::string tags[] = {"both", "new"};
    EXPECT_TRUE(AddCellTags(*cells.at(1), tags));
    EXPECT_FALSE(AddCellTags(*cells.at(1), tags));
    EXPECT_EQ(FindTaggedCell(*notebook, "new"), cells.at(1));
    EXPECT_TRUE(RemoveCellTags(*cells.at(5), tags));
    EXPECT_EQ(FindTaggedCell(*notebook, "both", 2), nullptr);

    SetCellGroupOpen(*cells.first(), false);
    EXPECT_TRUE(SelectCellsWithTag(*notebook, "new"));
    EXPECT_EQ(selected(*notebook), "1");
    EXPECT_FALSE(cells.at(1)->isHidden);
    ASSERT_TRUE(ClearSelectedCells(*notebook, ClearedCells::Deleted));
    EXPECT_EQ(FindTaggedCell(*notebook, "new"), nullptr);
}

TEST(CellTags, GoWithTheCellsInsideOfTexts)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell[TextData[{"a", Cell[BoxData["x"], CellTags -> "inside"], "b"}], "Text"])");
    ASSERT_TRUE(SelectCellsWithTag(*notebook, "inside"));
    EXPECT_EQ(selected(*notebook), "0");
    SelectContent(*notebook, *notebook->cells.first(), 0, 3);
    TypeTextAtSelection(*notebook, u"c");
    EXPECT_FALSE(SelectCellsWithTag(*notebook, "inside"));
    notebook->changes().undo();
    EXPECT_TRUE(SelectCellsWithTag(*notebook, "inside"));
}

TEST(CellIDs, StayWithTheCellsAndAreUnique)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell["ab", "Text", CellID -> 5], Cell["c", "Text", CellID -> 6])");
    CellList const& cells = notebook->cells;
    const auto writtenNumber = [&](int place) {
        const std::string text = WriteCellText(*cells.at(place));
        const std::size_t start = text.find_first_of("0123456789");
        return start == text.npos ? 0 : std::atoi(text.c_str() + start);
    };
    SelectContent(*notebook, *cells.first(), 1, 1);
    ASSERT_TRUE(SplitCellAtSelection(*notebook));
    EXPECT_EQ(writtenNumber(0), 5);
    EXPECT_EQ(writtenNumber(1), 0);
    notebook->changes().undo();
    EXPECT_EQ(writtenNumber(0), 5);
    EXPECT_EQ(writtenNumber(1), 6);

    SelectAllCells(*notebook);
    ASSERT_TRUE(DuplicateSelectedCells(*notebook));
    ASSERT_EQ(cells.size(), 4);
    EXPECT_EQ(writtenNumber(0), 5);
    EXPECT_EQ(writtenNumber(1), 6);
    EXPECT_NE(writtenNumber(2), 5);
    EXPECT_NE(writtenNumber(3), 6);
    EXPECT_EQ(writtenNumber(3), cells.at(3)->cellID);
}

TEST(CellCounters, FollowTheCells)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(TwoSections);
    const auto counters = [&](int place) {
        Cell& cell = *notebook->cells.at(place);
        return std::to_string(CellCounterValue(cell, "Section")) + "." +
               std::to_string(CellCounterValue(cell, "Subsection"));
    };
    EXPECT_EQ(counters(2), "1.0");
    EXPECT_EQ(counters(3), "2.0");
    EXPECT_EQ(counters(5), "2.1");
    SelectGap(*notebook, *notebook->cells.at(2), NotebookSelection::OnCell);
    ASSERT_TRUE(SetSelectionStyle(*notebook, MakeStringExpr("Section").get()));
    EXPECT_EQ(counters(5), "3.1");
    notebook->changes().undo();
    EXPECT_EQ(counters(5), "2.1");
}

TEST(CellCounters, AreTheSameWhereTextsReferToCellsThatGetAnotherStyle)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(
        Cell["One", "Section"], Cell["Two", "Section", CellTags -> "two"],
        Cell["Three", "Subsection", CellTags -> "three"], Cell["Four", "Theorem", CellTags -> "four"],
        Cell[TextData[{"See ", CounterBox["Section", "two"], ", ", StyleBox[CounterBox["Section", "three"],
            FontWeight -> "Bold"], StyleBox[".", FontWeight -> "Bold"], StyleBox[CounterBox["Subsection",
            "three"], FontWeight -> "Bold"], " and ", CounterBox["Theorem", "four"]}], "Text"],
        Cell[TextData[CounterBox["Section", "two"]], "Text"])");
    CellListEdit(*notebook).setStyleDefinitions(MakeStringExpr("Textbook.nb"));
    const auto text = [&](int place) {
        Cell& cell = *notebook->cells.at(place);
        LayoutCell(cell);
        return String(TextOfCell(cell)).toUTF8();
    };
    constexpr struct
    {
        int cell;
        char const *style, *text, *alone;
    } cases[] = {{1, "Subsection", "See 1.1, 1.2 and 1", "1.1"},
                 {2, "Section", "See 2, 3 and 1", "2"},
                 {2, "Subsubsection", "See 2, 2.0.1 and 1", "2"},
                 {3, "Exercise", "See 2, 2.1 and 1", "2"},
                 {2, "Text", "See 2, 2.0 and 1", "2"}};
    for (auto const& each : cases) {
        SelectBracket(*notebook, *notebook->cells.at(each.cell));
        ASSERT_TRUE(SetSelectionStyle(*notebook, MakeStringExpr(each.style).get()));
        EXPECT_EQ(text(4), each.text) << each.style;
        EXPECT_EQ(text(5), each.alone) << each.style;
        notebook->changes().undo();
        EXPECT_EQ(text(4), "See 2, 2.1 and 1") << each.style;
        EXPECT_EQ(text(5), "2") << each.style;
    }
}

TEST(CellCounters, NumberTheItemsOfEachTheoremAndExerciseAnew)
{
    for (char const* const style : {"Text", "Theorem", "Definition", "Proof", "Exercise", "Solution"}) {
        const LiveOwner<Notebook> notebook =
            test::makeNotebook(R"(Cell["one", "ItemNumbered"], Cell["a", ")" + std::string(style) +
                               R"("], Cell["b", "ItemNumbered"])");
        CellListEdit(*notebook).setStyleDefinitions(MakeStringExpr("Textbook.nb"));
        EXPECT_EQ(CellCounterValue(*notebook->cells.at(2), "ItemNumbered"), 1) << style;
    }
}

TEST(CellCounters, CountStylesWithinTexts)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        "Cell[TextData[{\"See \", StyleBox[\"this\", InlineCounterIncrements->\"Note\"], \" and \", "
        "StyleBox[\"that\", InlineCounterIncrements->\"Note\"]}], \"Text\"], Cell[\"b\", \"Text\"]");
    EXPECT_EQ(CellCounterValue(*notebook->cells.at(1), "Note"), 2);
}

TEST(CellCounters, ShowWhatTheyAreWhereverTheyStandAfterACellHasGone)
{
    constexpr std::string_view cells[] = {
        R"(Cell[BoxData[CounterBox["Section"]], "Text"])",
        R"(Cell[TextData[{"No. ", CounterBox["Section"]}], "Text"])",
        R"(Cell[TextData[{"No. ", Cell[BoxData[CounterBox["Section"]]]}], "Text"])",
        R"(Cell[BoxData[GridBox[{{"a", Cell[TextData[{"No. ", CounterBox["Section"]}]]}}]], "Input"])",
        R"(Cell["a", "Text", CellDingbat->Cell[TextData[CounterBox["Section"]]]])",
        R"(Cell["a", "Text", CellFrameLabels->{{None, Cell[BoxData[CounterBox["Section"]]]}, {None, None}}])",
    };
    for (std::string_view const numbered : cells) {
        SCOPED_TRACE(numbered);
        const LiveOwner<Notebook> notebook = test::makeNotebook(
            R"(Cell["One", "Section"], Cell["Two", "Section"], Cell["a", "Text"], )" + std::string(numbered));
        Cell& cell = *notebook->cells.last();
        EXPECT_TRUE(shows(cell, "2"));
        SelectGap(*notebook, *notebook->cells.first(), NotebookSelection::OnCell);
        ASSERT_TRUE(ClearSelectedCells(*notebook, ClearedCells::Deleted));
        EXPECT_TRUE(shows(cell, "1"));
    }
}

TEST(CellCounters, FollowTheCellsToWhichTheyRefer)
{
    test::loadDocuments();
    const test::TemporaryDirectory folder;
    folder.write("другая.nb", R"(Notebook[{Cell["One", "Section", CellTags -> "there"]}])");
    const std::string path = folder.write("own.nb", R"(Notebook[{Cell["One", "Section"],
        Cell[BoxData[CounterBox["Section", "later"]], "Text"],
        Cell[BoxData[CounterBox["Section", {"\:0434\:0440\:0443\:0433\:0430\:044f.nb", "there"}]], "Text"]}])");
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*notebook, path));
    Cell &section = *notebook->cells.first(), &own = *section.node().next, &other = *own.node().next;
    EXPECT_TRUE(shows(own, "XXX"));
    EXPECT_TRUE(TagsWithoutCell().contains("later"));
    EXPECT_TRUE(shows(other, "1"));

    folder.write("другая.nb",
                 R"(Notebook[{Cell["New", "Section"], Cell["One", "Section", CellTags -> "there"]}])");
    const std::string tags[] = {"later"};
    ASSERT_TRUE(AddCellTags(section, tags));
    CellListEdit(*notebook).tagsChanged(section, {});
    EXPECT_TRUE(shows(own, "1"));
    EXPECT_TRUE(shows(other, "2"));
    Clipboard copied;
    copied.setCells({&other});
    EXPECT_TRUE(shows(*copied.cells().first(), "2"));
    copied.setCells({&own});
    EXPECT_TRUE(shows(*copied.cells().first(), "1"));

    const test::TemporaryDirectory elsewhere;
    ASSERT_TRUE(SaveNotebookToPath(*notebook, elsewhere / "own.nb"));
    EXPECT_TRUE(shows(other, "2"));
}

// Whatever was changed before it was saved there, and comes back by Undo. Only where that folder has one of
// the same name the notebook goes with that, as all of a book does.
TEST(References, NameTheSameFilesWhereverTheNotebookIsSaved)
{
    test::loadDocuments();
    const bool isSilent = std::exchange(NoDialogMode, false);
    const test::TemporaryDirectory folder;
    folder.write("book/basics.nb",
                 R"(Notebook[{Cell["One", "Section"], Cell["a", "Section", CellTags -> "there"]}])");
    folder.write("second/basics.nb", R"(Notebook[{Cell["a", "Section", CellTags -> "there"]}])");
    folder.write("else/empty.nb", "Notebook[{}]");
    const auto cells = [](std::string const& name) {
        return R"(Cell[TextData[{"see ", CounterBox["Section", {")" + name + R"(", "there"}], " in ",
            ButtonBox["it", BaseStyle -> "Hyperlink", ButtonData -> {)" +
               ExprToString(FileNameToExpression(name).get()) + R"(, None}]}], "Text"])";
    };
    const LiveOwner<Notebook> isNew = test::makeNotebook(cells(folder / "book/basics.nb"));
    const LiveOwner<Notebook> known = LiveOwner<Notebook>::make();
    ASSERT_TRUE(
        ReadNotebookFile(*known, folder.write("book/own.nb", "Notebook[{" + cells("basics.nb") + "}]")));
    struct
    {
        std::string path, name, number;
    } const places[] = {{"book/a.nb", "basics.nb", "2"},
                        {"else/a.nb", "../book/basics.nb", "2"},
                        {"a.nb", "book/basics.nb", "2"},
                        {"second/a.nb", "basics.nb", "1"}};
    for (Notebook* const notebook : {isNew.get(), known.get()})
        for (auto const& [path, name, number] : places) {
            SCOPED_TRACE(path);
            if (notebook == isNew.get() && number == "1")
                continue; // it was told the whole path
            Cell& cell = *notebook->cells.first();
            SelectContent(*notebook, cell, 0, 0);
            RunNotebookSteps(*notebook, "\"new \"");
            for (char const* const steps : {"", "!Undo", "!Redo"}) {
                RunNotebookSteps(*notebook, steps);
                ASSERT_TRUE(SaveNotebookToPath(*notebook, folder / path));
                EXPECT_TRUE(shows(*notebook->cells.first(), number));
                const std::string text = test::readFile(folder / path);
                EXPECT_NE(text.find("{\"" + name + "\", \"there\"}"), text.npos) << text;
                EXPECT_NE(text.find("\"" + name + "\", None}"), text.npos) << text;
            }
        }
    NoDialogMode = isSilent;
}

// Other notebooks know other files by the same names.
TEST(References, FollowFilesThatTheUserHasShownInThisNotebookOnly)
{
    test::loadDocuments();
    const test::TemporaryDirectory folder;
    std::string cells;
    for (char const* const name : {"one.nb", "two.nb", "three.nb"})
        cells += std::string(cells.empty() ? "" : ", ") + R"(Cell[BoxData[CounterBox["Section", {")" + name +
                 R"(", "there"}]], "Text"])";
    for (char const* const path : {"moved/one.nb", "moved/two.nb", "book/3.nb"})
        folder.write(path, R"(Notebook[{Cell["a", "Section", CellTags -> "there"]}])");
    const auto read = [&](std::string const& path) {
        LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        EXPECT_TRUE(ReadNotebookFile(*notebook, folder.write(path, "Notebook[{" + cells + "}]")));
        return notebook;
    };
    const auto expect = [](Notebook& notebook, std::vector<char const*> const& numbers) {
        std::size_t done = 0;
        for (Cell& cell : notebook.cells)
            EXPECT_TRUE(shows(cell, numbers.at(done++))) << done;
    };
    const LiveOwner<Notebook> notebook = read("book/own.nb"), other = read("second/own.nb");
    expect(*notebook, {"XXX", "XXX", "XXX"});
    RememberFileLocation(*notebook, "one.nb", folder / "moved/one.nb");
    expect(*notebook, {"1", "1", "XXX"});
    RememberFileLocation(*notebook, "three.nb", folder / "book/3.nb");
    expect(*notebook, {"1", "1", "1"});
    expect(*other, {"XXX", "XXX", "XXX"});
    EXPECT_TRUE(notebook->isModified());
    ASSERT_TRUE(SaveNotebookToPath(*notebook, notebook->filePath));
    const std::string text = test::readFile(folder / "book/own.nb");
    for (char const* const name : {"../moved/one.nb", "../moved/two.nb", "3.nb"})
        EXPECT_NE(text.find("{\"" + std::string(name) + "\", \"there\"}"), text.npos) << text;
}

// It knows them by their old names until they are written there.
TEST(References, FollowFilesThatTheUserHasShownInNotebooksSavedElsewhere)
{
    test::loadDocuments();
    const bool isSilent = std::exchange(NoDialogMode, false);
    const test::TemporaryDirectory folder;
    const test::TrustedFolder trusted(folder.path());
    for (char const* const path : {"book/one.nb", "book/two.nb"})
        folder.write(path, R"(Notebook[{Cell["a", "Section", CellTags -> "there"]}])");
    folder.write("else/empty.nb", "Notebook[{}]");
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*notebook, folder.write("book/own.nb", R"(Notebook[{
        Cell[BoxData[CounterBox["Section", {"one.nb", "there"}]], "Text"],
        Cell[BoxData[CounterBox["Section", {"two.nb", "there"}]], "Text"]}])")));
    ASSERT_TRUE(SaveNotebookToPath(*notebook, folder / "else/own.nb"));
    std::filesystem::rename(folder / "book/one.nb", folder / "book/1.nb");
    RememberFileLocation(*notebook, "one.nb", folder / "book/1.nb");
    EXPECT_TRUE(shows(*notebook->cells.first(), "1"));
    ASSERT_TRUE(SaveNotebookToPath(*notebook, notebook->filePath));
    std::filesystem::rename(folder / "book", folder / "shelf");
    RememberFileLocation(*notebook, "two.nb", folder / "shelf/two.nb");
    ASSERT_TRUE(SaveNotebookToPath(*notebook, notebook->filePath));
    const std::string text = test::readFile(folder / "else/own.nb");
    for (char const* const name : {"../shelf/1.nb", "../shelf/two.nb"})
        EXPECT_NE(text.find("{\"" + std::string(name) + "\", \"there\"}"), text.npos) << text;
    NoDialogMode = isSilent;
}

// What was saved names it by another name than what was read or typed.
TEST(References, FollowFilesThatMoveAgainAndComeBack)
{
    test::loadDocuments();
    const bool isSilent = std::exchange(NoDialogMode, false);
    const test::TemporaryDirectory folder;
    const test::TrustedFolder trusted(folder.path());
    const auto cell = [](std::string const& name) {
        return R"(Cell[BoxData[CounterBox["Section", {")" + name + R"(", "there"}]], "Text"])";
    };
    const std::string first =
        folder.write("book/a.nb", R"(Notebook[{Cell["a", "Section", CellTags -> "there"]}])");
    folder.write("shelf/empty.nb", "Notebook[{}]");
    const LiveOwner<Notebook> isNew = test::makeNotebook(cell(first));
    ASSERT_TRUE(SaveNotebookToPath(*isNew, folder / "book/new.nb"));
    const LiveOwner<Notebook> known = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*known, folder.write("book/known.nb", "Notebook[{" + cell("a.nb") + "}]")));
    Notebook* const notebooks[] = {isNew.get(), known.get()};
    struct
    {
        std::string path, name;
        bool isShown;
    } const places[] = {{"shelf/b.nb", "../shelf/b.nb", true},
                        {"shelf/c.nb", "../shelf/c.nb", true},
                        {"book/a.nb", "a.nb", false},
                        {"shelf/c.nb", "../shelf/c.nb", false}};
    std::string before = first;
    for (auto const& [path, name, isShown] : places) {
        SCOPED_TRACE(path);
        std::filesystem::rename(before, folder / path);
        before = folder / path;
        if (isShown) {
            RememberFileLocation(*isNew, first, before);
            RememberFileLocation(*known, "a.nb", before);
        }
        EXPECT_TRUE(test::eventually([&] {
            FollowReferencedFiles();
            QCoreApplication::processEvents();
            return std::ranges::all_of(notebooks, [](Notebook* notebook) {
                return notebook->isModified() && shows(*notebook->cells.first(), "1");
            });
        }));
        for (Notebook* const notebook : notebooks) {
            ASSERT_TRUE(SaveNotebookToPath(*notebook, notebook->filePath));
            const std::string text = test::readFile(notebook->filePath);
            EXPECT_NE(text.find("{\"" + name + "\", \"there\"}"), text.npos) << text;
        }
    }
    // Somebody writes another one where it was.
    folder.write("book/a.nb", "Notebook[{}]");
    for (Notebook* const notebook : notebooks) {
        Cell& cell = *notebook->cells.first();
        SelectContent(*notebook, cell, 0, 0);
        RunNotebookSteps(*notebook, "\"new \"");
        EXPECT_TRUE(shows(cell, "1"));
        ASSERT_TRUE(SaveNotebookToPath(*notebook, notebook->filePath));
        const std::string text = test::readFile(notebook->filePath);
        EXPECT_NE(text.find("\"../shelf/c.nb\""), text.npos) << text;
    }
    NoDialogMode = isSilent;
}

TEST(References, GoAndComeBackWithTheirFile)
{
    test::loadDocuments();
    const test::TemporaryDirectory folder;
    const std::string other =
        folder.write("other.nb", R"(Notebook[{Cell["a", "Section", CellTags -> "there"]}])");
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*notebook, folder.write("own.nb", R"(Notebook[{
        Cell[BoxData[CounterBox["Section", {"other.nb", "there"}]], "Text"]}])")));
    Cell& cell = *notebook->cells.first();
    EXPECT_TRUE(shows(cell, "1"));
    const auto comesToShow = [&](char const* text) {
        return test::eventually([&] {
            FollowReferencedFiles();
            QCoreApplication::processEvents();
            return shows(cell, text);
        });
    };
    std::filesystem::rename(other, folder / "held.nb");
    EXPECT_TRUE(comesToShow("XXX"));
    std::filesystem::rename(folder / "held.nb", other);
    EXPECT_TRUE(comesToShow("1"));
}

TEST(References, ShowNoValuesOfTheirOwnPlaceForOneThatIsMissing)
{
    test::loadDocuments();
    const test::TemporaryDirectory folder;
    folder.write("other.nb", R"(Notebook[{Cell["a", "Text", CellTags -> "there"]}])");
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*notebook, folder.write("own.nb", R"(Notebook[{
        Cell[BoxData[OptionValueBox[FontSize, {"other.nb", "there"}]], "Text"],
        Cell[BoxData[OptionValueBox[FontSize, {"gone.nb", "there"}]], "Text"],
        Cell[BoxData[OptionValueBox[FontSize, {"other.nb", "gone"}]], "Text"],
        Cell[BoxData[OptionValueBox[FontSize, "gone"]], "Text"],
        Cell[BoxData[ValueBox["$VersionNumber", {"gone.nb", "there"}]], "Text"]}])")));
    for (Cell& cell : notebook->cells)
        EXPECT_EQ(shows(cell, "XXX"), &cell != notebook->cells.first()) << cell.stored.text();
}

TEST(References, KeepTheirNamesInBooksThatScriptsWriteElsewhere)
{
    const test::TemporaryDirectory folder;
    folder.write("book/basics.nb", R"(Notebook[{Cell["a", "Section", CellTags -> "there"]}])");
    folder.write("else/empty.nb", "Notebook[{}]");
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*notebook, folder.write("book/own.nb", R"(Notebook[{
        Cell[BoxData[CounterBox["Section", {"basics.nb", "there"}]], "Text"]}])")));
    const bool isSilent = std::exchange(NoDialogMode, true);
    EXPECT_TRUE(SaveNotebookToPath(*notebook, folder / "else/own.nb"));
    NoDialogMode = isSilent;
    EXPECT_NE(test::readFile(folder / "else/own.nb").find(R"({"basics.nb", "there"})"), std::string::npos);
}

TEST(CellCounters, CountThePagesOfOtherNotebooksFromTheirFirst)
{
    test::loadDocuments();
    const test::TemporaryDirectory folder;
    folder.write("other.nb", R"(Notebook[{Cell["One", "Chapter"], Cell["a", "Text", CellTags -> "there"]},
        PrintingStartingPageNumber -> 17,
        StyleDefinitions -> Notebook[{Cell[StyleData["Chapter"], PageBreakAbove -> True]}]])");
    const std::string path = folder.write("own.nb", R"(Notebook[{
        Cell[BoxData[CounterBox["Chapter", {"other.nb", "there"}]], "Text"],
        Cell[BoxData[CounterBox["Page", {"other.nb", "there"}]], "Text"]}])");
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*notebook, path));
    EXPECT_TRUE(shows(*notebook->cells.first(), "0"));
    EXPECT_TRUE(shows(*notebook->cells.last(), "17"));
}

TEST(CellCounters, OfOtherNotebooksStayNumbersInWhatIsPublished)
{
    test::loadDocuments();
    const test::TemporaryDirectory folder;
    const test::TrustedFolder trusted(folder.path());
    folder.write("other.nb", R"(Notebook[{Cell["One", "Section"],
        Cell["Two", "Section", CellTags -> "there", PageBreakAbove -> True]}, PrintingStartingPageNumber -> 16])");
    folder.write("else/empty.nb", "Notebook[{}]");
    const std::string path = folder.write("own.nb", R"(Notebook[{Cell["One", "Section", CellTags -> "here"],
        Cell[TextData[{"see ", CounterBox["Section", {"other.nb", "there"}], " on ",
            CounterBox["Page", {"other.nb", "there"}], ", not ", CounterBox["Section", "here"], " nor ",
            CounterBox["Section", {"gone.nb", "there"}]}], "Text"]}])");
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*notebook, path));
    const bool isSilent = std::exchange(NoDialogMode, false);
    ASSERT_TRUE(SaveNotebookToPath(*notebook, folder / "else/own.nb"));
    NoDialogMode = isSilent;
    const LiveOwner<Notebook> copy = CopyNotebook(*notebook);
    PreparePublishedCopy(*copy, *notebook, HiddenCells::Stay);
    const std::string text = WriteCellText(*copy->cells.last());
    for (char const* const part : {R"("see ", "2", " on ", "17", ", not ", CounterBox["Section", "here"])",
                                   R"(CounterBox["Section", {"gone.nb", "there"}])"})
        EXPECT_NE(text.find(part), text.npos) << text;
}

TEST(CellCounters, StayWhatTheyAreWhenHiddenCellsAreNotPublished)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(
        Cell[CellGroupData[{Cell["One", "Section"],
            Cell[BoxData["a"], "DisplayFormulaNumbered", CellTags -> "gone"]}, Closed]],
        Cell[CellGroupData[{Cell["Two", "Section"], Cell[BoxData["b"], "DisplayFormulaNumbered", CellTags -> "there"],
            Cell[TextData[{CounterBox["DisplayFormulaNumbered", "gone"], ", ",
                CounterBox["DisplayFormulaNumbered", "there"], ", ", CounterBox["Section"]}], "Text"]}, Open]])");
    const LiveOwner<Notebook> copy = CopyNotebook(*notebook);
    PreparePublishedCopy(*copy, *notebook, HiddenCells::Go);
    const LiveOwner<Notebook> read = LiveOwner<Notebook>::make();
    ASSERT_TRUE(
        ReadNotebookText(*read, CountedRef<StoredText>::make(WriteNotebookText(*copy)), read->origin));
    ASSERT_EQ(read->cells.size(), 4);
    EXPECT_EQ(TextOfCell(*read->cells.last()), u"1, 2, 2");
}

TEST(OptionCommands, OfNotebooksReachThemWhateverIsSelected)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["a", "Text"])");
    for (char const* const steps :
         {"!PrintingStartingPageNumber:7", "!SelectAll !PrintingStartingPageNumber:13"}) {
        RunNotebookSteps(*notebook, steps);
        EXPECT_TRUE(std::string_view(steps).ends_with(
            std::to_string(GetCellStyleInteger(notebook->style(), StyleOption::PrintingStartingPageNumber))));
    }
    EXPECT_FALSE(
        CellStyleSetsOption(notebook->cells.first()->ownStyle(), StyleOption::PrintingStartingPageNumber));
}

TEST(FindInNotebook, GoesRoundOnceAndOpensGroups)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(
        Cell[BoxData[RowBox[{"a", "+", "b"}]], "Input"],
        Cell[CellGroupData[{Cell["One", "Section"], Cell[BoxData[RowBox[{"b", "+", "A"}]], "Input"]}, Closed]],
        Cell[BoxData["c"], "Input"])");
    CurrentFind().text = u"a";
    const auto place = [&] {
        NotebookSelection const& selection = notebook->selection;
        return std::to_string(notebook->cells.indexOf(*selection.anchorCell)) + ":" +
               std::to_string(selection.content ? selection.content->range().start : -1);
    };
    EXPECT_TRUE(FindNextInNotebook(*notebook));
    EXPECT_EQ(place(), "0:0");
    EXPECT_TRUE(notebook->cells.at(2)->isHidden);
    EXPECT_TRUE(FindNextInNotebook(*notebook));
    EXPECT_EQ(place(), "2:2");
    EXPECT_FALSE(notebook->cells.at(2)->isHidden);
    EXPECT_TRUE(FindNextInNotebook(*notebook));
    EXPECT_EQ(place(), "0:0");
    EXPECT_TRUE(FindPreviousInNotebook(*notebook));
    EXPECT_EQ(place(), "2:2");

    SelectContent(*notebook, *notebook->cells.at(0), 2, 3);
    EXPECT_TRUE(DoNotebookCommand(*notebook, {CommandOrOption::FindSelection}));
    EXPECT_EQ(place(), "2:0");

    EXPECT_TRUE(FindAllInNotebook(*notebook, {.text = u"a", .ignoresCase = true}));
    EXPECT_EQ(selected(*notebook), "02");
    constexpr KeywordSet<FindElement> inStyle{FindElement::CellStyle};
    EXPECT_FALSE(FindAllInNotebook(*notebook, {.text = u"section"}, inStyle));
    EXPECT_TRUE(FindAllInNotebook(*notebook, {.text = u"section", .ignoresCase = true}, inStyle));
    EXPECT_EQ(selected(*notebook), "1");
    EXPECT_FALSE(FindAllInNotebook(*notebook, {.text = u"nowhere"}));
    EXPECT_EQ(selected(*notebook), "1");
}

TEST(ReplaceInNotebook, ReplacesEachMatchOnce)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(
        Cell[BoxData[RowBox[{"a", "+", "a"}]], "Input"], Cell[BoxData["b"], "Input"], Cell[BoxData["a"], "Input"])");
    const ContentQuery query{.text = u"a"};
    SelectContent(*notebook, *notebook->cells.first(), 0, 1);
    EXPECT_FALSE(ReplaceMatch(*notebook, {.text = u"b"}, u"x"));
    EXPECT_TRUE(ReplaceMatch(*notebook, query, u"x"));
    EXPECT_EQ(WriteCellText(*notebook->cells.first()),
              "Cell[BoxData[\n RowBox[{\"x\", \"+\", \"a\"}]], \"Input\"]");
    EXPECT_EQ(ReplaceAllInNotebook(*notebook, query, u"aa"), 2);
    EXPECT_EQ(WriteCellText(*notebook->cells.first()),
              "Cell[BoxData[\n RowBox[{\"x\", \"+\", \"aa\"}]], \"Input\"]");
    EXPECT_EQ(WriteCellText(*notebook->cells.last()), "Cell[BoxData[\"aa\"], \"Input\"]");
    notebook->changes().undo();
    EXPECT_EQ(WriteCellText(*notebook->cells.last()), "Cell[BoxData[\"a\"], \"Input\"]");
    EXPECT_EQ(notebook->selection.content->range().start, 0);
    EXPECT_TRUE(notebook->selection.content->range().isCaret());
    EXPECT_EQ(WriteCellText(*notebook->cells.first()),
              "Cell[BoxData[\n RowBox[{\"x\", \"+\", \"a\"}]], \"Input\"]");
}

TEST(ReplaceInNotebook, KeepsTheValueOfFormulas)
{
    struct
    {
        char16_t const *pattern, *replacement;
        char const* input;
    } const cases[] = {{u"x", u"t-1", "2*(t-1)^2-f(a+b*(t-1))"}, {u"a+b", u"a-b", "2*x^2-f(a-b*x)"}};
    for (auto const& each : cases) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(R"~(Cell["2*x^2-f(a+b*x)", "Input"])~");
        ReplaceAllInNotebook(*notebook, {.text = each.pattern}, each.replacement);
        const std::string replaced = test::cellsText(*notebook);
        EXPECT_NE(replaced.find('"' + std::string(each.input) + '"'), replaced.npos) << replaced;
    }
    // What the words of other languages say to each other is no product.
    const LiveOwner<Notebook> program = test::makeNotebook(
        R"~(Cell["# 2 x each\nprint('8 x each', 'x*y'); return 3*x", "Input", TraditionalFunctionNotation->True,
            CommonDefaultFormatTypes->{"Input"->TextForm}])~");
    ReplaceAllInNotebook(*program, {.text = u"x"}, u"t-1");
    EXPECT_EQ(ToUTF8(TextOfCell(*program->cells.first(), TextUse::Reading)),
              "# 2 t-1 each\nprint('8 t-1 each', 't-1*y'); return 3*(t-1)");
}

TEST(ReplaceInNotebook, LeavesGroupsAndTheUserWhereTheyAre)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(
        Cell["a word", "Text"],
        Cell[CellGroupData[{Cell["One", "Section"], Cell["a word", "Text"],
            Cell[BoxData[
 RowBox[{"2", " ", "word"}]], "Input"]}, Closed]],
        Cell[CellGroupData[{Cell["Two", "Section"], Cell["a word", "Text"]}, Open]])");
    SelectContent(*notebook, *notebook->cells.first(), 1, 1);
    const std::string before = test::cellsText(*notebook);
    EXPECT_EQ(ReplaceAllInNotebook(*notebook, {.text = u"word"}, u"b+c"), 4);
    const std::string replaced = test::cellsText(*notebook);
    EXPECT_TRUE(notebook->cells.at(2)->isHidden);
    EXPECT_EQ(notebook->selection.anchorCell, notebook->cells.first());
    EXPECT_EQ(notebook->selection.content->range().start, 1);
    EXPECT_NE(replaced.find(R"("(")"), std::string::npos) << replaced;
    for (int round = 0; round < 2; ++round) {
        DoNotebookCommand(*notebook, {CommandOrOption::Undo});
        EXPECT_FALSE(OutermostCell(*notebook->selection.anchorCell).isHidden);
        SelectContent(*notebook, *notebook->cells.first(), 1, 1);
        EXPECT_EQ(test::cellsText(*notebook), before);
        DoNotebookCommand(*notebook, {CommandOrOption::Redo});
        EXPECT_FALSE(OutermostCell(*notebook->selection.anchorCell).isHidden);
        SelectContent(*notebook, *notebook->cells.first(), 1, 1);
        EXPECT_EQ(test::cellsText(*notebook), replaced);
    }
}

TEST(PageHistory, BringsPagesBackAsTheyWereLeft)
{
    const test::TemporaryDirectory folder;
    const auto page = [&](std::string const& name, std::string const& cells) {
        return folder.write(name + ".nb",
                            "Notebook[{" + cells + "}, WindowTitle -> \"" + name + " - Quorvelline\"]");
    };
    const std::string one = page("one", R"(Cell["One", "Section"], Cell["a", "Text"])");
    const std::string two = page("two", R"(Cell["Two", "Title"])");

    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    ASSERT_TRUE(ReadNotebookFile(*notebook, one));
    PageHistory& history = notebook->history();
    EXPECT_TRUE(history.isFresh());
    SelectGap(*notebook, *notebook->cells.at(1), NotebookSelection::OnCell);
    ASSERT_TRUE(history.visit(two, "zorbin:two"));
    EXPECT_EQ(history.currentLink()->text(), std::string("two"));
    EXPECT_EQ(textOf(history.backList(false)), textOf(ParseStringToExpr(R"({1 -> "one"})")));

    ASSERT_TRUE(history.goBack(1));
    EXPECT_EQ(selected(*notebook), "1");
    EXPECT_FALSE(history.goBack(1));
    std::filesystem::remove(two);
    EXPECT_FALSE(history.goForward(1));
    EXPECT_EQ(notebook->filePath, one);
    EXPECT_EQ(notebook->cells.size(), 2);
}

TEST(AttachedWindows, BelongToTheirKernels)
{
    constexpr int mine = 1, other = 2;
    EXPECT_TRUE(AddAttachedWindow(mine, "Plot", "Java", "w1", false));
    EXPECT_FALSE(AddAttachedWindow(mine, "Plot", "Java", "w1", false));
    EXPECT_FALSE(UpdateAttachedWindow(other, "Mine", ".NET", "w1", true));
    EXPECT_TRUE(UpdateAttachedWindow(mine, "Plot 2", ".NET", "w1", true));
    EXPECT_EQ(AttachedWindows().front().title, "Plot 2");
    const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    EXPECT_NE(AttachedWindows().front().serial, notebook->number);
    RemoveAttachedWindowsOfKernel(mine);
    EXPECT_TRUE(AttachedWindows().empty());
}

// Its kernel may read another language.
TEST(Notebook, MarksErrorsInInputsOnlyWhereTheirKernelIsKnown)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell["a", "Input"], Cell["a", "Input", Evaluator->"Local"], Cell["a", "Input", Evaluator->"Elsewhere"])");
    std::string marks;
    for (Cell const& cell : notebook->cells)
        marks += cell.isOn(StyleOption::AutoStyleOptionsHighlightSyntaxErrors) ? 'x' : '-';
    EXPECT_EQ(marks, "xx-");
}

TEST(Notebook, EndsWithItsCellsWhoeverHoldsIt)
{
    LiveOwner<Notebook> notebook = test::makeNotebook(TwoSections);
    const LiveRef<Notebook> held = *notebook;
    const LiveRef<Cell> cell = *notebook->cells.first();
    notebook = nullptr;
    EXPECT_FALSE(held);
    EXPECT_FALSE(cell);
}
