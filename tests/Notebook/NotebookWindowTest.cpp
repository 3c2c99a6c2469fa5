// Notebooks in their windows: where the view stands, and what the window tells.
#include "Notebook/View/NotebookWindow.h"

#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Typeset/ControlClicks.h"
#include "Drawing/Graphics.h"
#include "Drawing/GraphicsState.h"
#include "Drawing/Screens.h"
#include "Editing/Undo.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/Errors/Messages.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/ChangeTime.h"
#include "Notebook/Input/NextStop.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/StyleCommands.h"
#include "Notebook/View/CellBrackets.h"
#include "Notebook/View/CellCursors.h"
#include "Notebook/View/CellDrawing.h"
#include "Notebook/View/GroupOpeners.h"
#include "Notebook/View/PageBreaks.h"
#include "Notebook/View/WindowTitle.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/Commands.h"
#include "Platform/DesktopEvent.h"
#include "Platform/Dialogs/ErrorsDialog.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Platform/KeyEventTranslation.h"
#include "Platform/Toolkit/ToolkitEvents.h"
#include "Support/NotebookScript.h"
#include "Support/PressInCell.h"

#include <gtest/gtest.h>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QWindow>

namespace {

constexpr FixCoord OnePoint = FixCoordsPerPoint;

std::string manyCells(int count)
{
    std::string text = R"(Cell["Head", "Section"])";
    for (int i = 1; i < count; ++i)
        text += R"(, Cell["Some text that takes a line or two in a window", "Text"])";
    return text;
}

void setOption(Notebook& notebook, CommandOrOption option, char const* value)
{
    SetOptionInScope(notebook, OptionScope::NotebookDefault, option, ParseStringToExpr(value).get());
    if (notebook.display)
        notebook.display->update();
}

}

TEST(NotebookWindow, StandsStillWhenHeightsAboveChange)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(manyCells(400));
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    NotebookView& view = window->view();
    view.scrollTo(10'000 * OnePoint);
    Cell& inView = *view.cellAt({0, 200 * OnePoint});
    const Point place = view.placeOf(inView);
    const std::int64_t top = view.scrollTop();

    Cell& above = *notebook->cells.at(60);
    ValidateCell(above);
    view.update();
    EXPECT_NE(view.scrollTop(), top) << "nobody knew this height before";
    EXPECT_EQ(view.placeOf(inView), place);
}

TEST(NotebookWindow, DrawsWhatComesBackAfterSomethingElseWasDrawn)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(manyCells(3));
    setOption(*notebook, CommandOrOption::WindowElements, "{}");
    setOption(*notebook, CommandOrOption::WindowToolbars, "{}");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    window->setVisible(true);
    QCoreApplication::processEvents();
    Cell& cell = *notebook->cells.last();
    const auto setOpen = [&](bool isOpen) {
        cell.setOwnStyle(SetCellStyleBool(cell.ownStyle(), StyleOption::CellOpen, isOpen));
        InvalidateCellLayout(cell);
    };
    // The system may draw before the view is up to date. What has moved by that comes with the next time.
    setOpen(false);
    window->invalidate(window->contentBounds());
    window->drawNow();
    window->drawNow();
    ASSERT_EQ(window->invalidBounds().height(), 0);
    setOpen(true);
    window->view().update();
    EXPECT_GT(window->invalidBounds().height(), 0);
}

TEST(NotebookWindow, KeepsWhatIsHeldUnderTheMouse)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(manyCells(20));
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    NotebookView& view = window->view();
    view.update();
    Cell& held = *notebook->cells.at(3);
    const Point place = view.placeOf(held);
    const auto resultArrives = [&] {
        CellListEdit(*notebook).insert(DuplicateCell(held, *notebook), notebook->cells.at(1));
        view.update();
    };
    EXPECT_TRUE(test::pressInCell(*window, held, [&] {
        resultArrives();
        EXPECT_EQ(view.placeOf(held), place);
    }));
}

TEST(NotebookWindow, AnswersWhileALargeCellIsLaidOut)
{
    std::string sum = "1";
    for (int i = 0; i < 30'000; ++i)
        sum += i % 10 ? "+1234" : "\\n";
    const std::string cells = R"(Cell["Head", "Section"], Cell[BoxData[")" + sum + R"("], "Input"])";
    const auto open = [&](auto const& look) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(cells);
        const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
        window->setVisible(true);
        Cell const& large = *notebook->cells.last();
        EXPECT_TRUE(IsCellValid(*notebook->cells.first()));
        EXPECT_FALSE(IsCellValid(large));
        look(window->view());
        EXPECT_TRUE(IsCellValid(large));
        return large.measures.height;
    };
    int turns = 0;
    const FixCoord height = open([&](NotebookView& view) {
        for (; !IsCellValid(*view.cellAt({0, view.area().bottom})) && turns < 1000; ++turns)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    });
    EXPECT_GT(turns, 1);
    EXPECT_GT(height, 1000 * OnePoint);
    // Keys find all that shows.
    EXPECT_EQ(height, open([](NotebookView& view) {
                  DesktopEvent down = KeyPress("Down");
                  view.handleEvent(down);
              }));
}

TEST(NotebookWindow, IsInFrontBeforeTheSystemHasMadeItActive)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(manyCells(2));
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    window->setVisible(true);
    ASSERT_EQ(GetFocusWindow(), nullptr);
    EXPECT_EQ(GetFrontDocumentWindow(), window.get());
}

TEST(NotebookWindow, ScrollsByWholePointsToBothEnds)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(manyCells(100));
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    NotebookView& view = window->view();
    view.scrollTo(100 * OnePoint + 5);
    EXPECT_EQ(view.scrollTop(), 100 * OnePoint);
    view.scrollBy(-1000 * OnePoint);
    EXPECT_EQ(view.scrollTop(), 0);

    DesktopEvent pageDown = KeyPress("PageDown");
    view.handleEvent(pageDown);
    EXPECT_EQ(view.scrollTop(), FloorToPoint(view.bounds().height() * 7 / 8));
    for (int i = 0; i < 100; ++i)
        view.handleEvent(pageDown);
    EXPECT_EQ(view.scrollTop(), view.lastScrollTop());
    EXPECT_GT(view.placeOf(*notebook->cells.last()).y, -notebook->cells.last()->measures.height)
        << "the end stays in view";

    setOption(*notebook, CommandOrOption::ScrollingOptionsVerticalScrollRange, "Fit");
    EXPECT_EQ(view.scrollTop(), notebook->cells.totals().height - view.bounds().height());
}

TEST(NotebookWindow, PutsMessagesAwayWithEscape)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(manyCells(2));
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    MarkStartupComplete();
    ReportError(kUntranslatedMessage, "Something is wrong");
    OpenErrorsDialog(false);
    ASSERT_TRUE(FindDialogWindow(DialogID::Errors));
    DesktopEvent letter = KeyPress("a"), escape = KeyPress("Escape");
    window->view().handleEvent(letter);
    EXPECT_TRUE(FindDialogWindow(DialogID::Errors));
    window->view().handleEvent(escape);
    EXPECT_FALSE(FindDialogWindow(DialogID::Errors));
    ClearErrorDialogState();
}

TEST(NotebookWindow, SaysNothingWhereNothingIsToBeDoneAgain)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(manyCells(1));
    MarkStartupComplete();
    test::runNotebookSteps(*notebook, "Down \"a\" !Redo");
    EXPECT_FALSE(IsErrorDialogActive());
    ClearErrorDialogState();
}

TEST(NotebookWindow, ScrollsSidewaysOnlyToWhatIsWider)
{
    const std::string wide = R"(Cell[BoxData[GridBox[{{")" + std::string(1000, 'x') + R"("}}]], "Input"])";
    for (auto const& [cells, isWide] : {std::pair(manyCells(3), false), std::pair(wide, true)}) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(cells);
        const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
        window->view().update();
        EXPECT_EQ(window->view().lastScrollLeft() > 0, isWide);
    }
}

TEST(NotebookWindow, BringsTheSelectionIntoView)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        manyCells(300) + R"(, Cell[TextData[{"with a formula ", Cell[BoxData["xyz"]]}], "Text"])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    NotebookView& view = window->view();
    for (const int index : {250, 20, 300, 0}) {
        Cell& cell = *notebook->cells.at(index);
        LayoutCell(cell);
        const std::vector<Cell*> formulas = CellScope(cell).shown().inlineCells();
        SelectContent(*notebook, formulas.empty() ? cell : *formulas.front(), 3, 3);
        view.scrollToSelection();
        const FixCoord top = view.placeOf(cell).y;
        EXPECT_GE(top, 0) << index;
        EXPECT_LE(top + cell.measures.height, view.bounds().height()) << index;
    }
}

TEST(NotebookWindow, BringsTheEndIntoViewBehindHighCells)
{
    std::string cells;
    for (int i = 0; i < 20; ++i)
        cells += "Cell[\"" + std::string(100, '\n') + "\", \"Text\"], ";
    const LiveOwner<Notebook> notebook = test::makeNotebook(cells + "Cell[\"end\", \"Text\"]");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    NotebookView& view = window->view();
    view.update();
    Cell& last = *notebook->cells.last();
    SelectGap(*notebook, last, NotebookSelection::BelowCell);
    view.scrollToSelection();
    const FixCoord top = view.placeOf(last).y;
    EXPECT_GE(top, 0);
    EXPECT_LE(top + last.measures.height, view.bounds().height());
}

// Whatever is done next happens where the reader looks.
TEST(NotebookWindow, TakesTheCaretAlongByPages)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(manyCells(300));
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    NotebookView& view = window->view();
    SelectContent(*notebook, *notebook->cells.at(4), 3, 3);
    const auto press = [&](char const* key) {
        DesktopEvent event = KeyPress(key);
        view.handleEvent(event);
    };
    for (char const* const key : {"PageDown", "PageDown", "PageDown", "PageUp"}) {
        const std::int64_t top = view.scrollTop();
        press(key);
        EXPECT_GT(std::abs(view.scrollTop() - top), view.bounds().height() / 2) << key;
        ASSERT_TRUE(notebook->selection.content) << key;
        const FixCoord place = view.placeOf(*notebook->selection.anchorCell).y;
        EXPECT_GT(place, -60 * OnePoint) << key;
        EXPECT_LT(place, view.bounds().height()) << key;
    }
    press("Shift-PageDown");
    EXPECT_FALSE(notebook->selection.content && notebook->selection.content->range().isCaret());
}

// However many lines it takes at once, among low and high ones.
TEST(NotebookWindow, LeadsTheCaretByPagesToWhereLinesDo)
{
    std::string row = "\"a\"";
    for (int i = 0; i < 6000; ++i)
        row += i % 500 == 0 ? ", \"+\", FractionBox[\"b\", \"c\"]" : ", \"+\", \"" + std::to_string(i) + "\"";
    const LiveOwner<Notebook> notebook =
        test::makeNotebook("Cell[BoxData[RowBox[{" + row + "}]], \"Output\"]");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    NotebookView& view = window->view();
    view.update();
    const auto caret = [&] { return notebook->selection.content->range().start; };
    SelectContent(*notebook, *notebook->cells.first(), 50, 50);
    int lines = 0;
    for (int page = 0; page < 3; ++page) {
        const int start = caret();
        DesktopEvent event = KeyPress("PageDown");
        view.handleEvent(event);
        const int end = caret();
        SelectContent(*notebook, *notebook->cells.first(), start, start);
        for (; caret() < end; ++lines)
            ASSERT_EQ(DoEditingCommand(*notebook, CommandOrOption::MoveNextLine), 0);
        EXPECT_EQ(caret(), end) << page;
    }
    EXPECT_GT(lines, 30);
}

TEST(NotebookWindow, ShowsTheSelectionOnlyToWhoChangesIt)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(manyCells(200));
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    NotebookView& view = window->view();
    SelectContent(*notebook, *notebook->cells.first(), 0, 2);
    view.scrollTo(3000 * OnePoint);
    view.update();
    const std::int64_t top = view.scrollTop();
    EXPECT_TRUE(RunCommand(window.get(), {CommandOrOption::Copy}));
    EXPECT_EQ(view.scrollTop(), top);
    EXPECT_TRUE(RunCommand(window.get(), {CommandOrOption::Cut}));
    EXPECT_LT(view.scrollTop(), 100 * OnePoint);
}

TEST(NotebookWindow, KeepsItsPlaceWhereCellsVanish)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(manyCells(200));
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    NotebookView& view = window->view();
    view.scrollTo(3000 * OnePoint);
    SetCellGroupOpen(*notebook->cells.first(), false);
    view.update();
    EXPECT_EQ(view.scrollTop(), view.lastScrollTop());
    EXPECT_EQ(view.cellAt({}), notebook->cells.first());
}

TEST(NotebookWindow, ScrollsSidewaysOnlyWhatIsWide)
{
    const std::string text(400, 'm');
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        "Cell[\"" + text + "\", \"Text\", PageWidth -> Infinity], Cell[\"Short\", \"Text\"]");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    NotebookView& view = window->view();
    view.update(); // the bars have taken their places, which a hidden window is not told
    Cell &wide = *notebook->cells.first(), &narrow = *notebook->cells.last();
    const FixCoord overflow = CellOverflow(wide);
    EXPECT_GT(overflow, 0);
    EXPECT_EQ(CellOverflow(narrow), 0);
    view.scrollSidewaysTo(overflow + 100 * OnePoint);
    EXPECT_EQ(view.scrollLeft(), view.lastScrollLeft());
    EXPECT_GE(view.scrollLeft(), overflow - OnePoint) << "its end can be seen";
}

TEST(NotebookWindow, TellsByTheCursorWhatAClickWouldDo)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell["Head", "Section", ShowGroupOpener -> True], Cell["Text", "Text"])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    window->view().update();
    Cell& cell = *notebook->cells.first();
    const Rect content = cell.frame.content, bracket = cell.frame.bracket;
    const auto at = [&](FixCoord x, FixCoord y) { return PointAtCell(cell, {x, y}).cursor; };
    const FixCoord middle = (content.top + content.bottom) / 2;
    EXPECT_EQ(at(content.left + OnePoint, middle), MouseCursor::Text);
    EXPECT_EQ(at(content.left + OnePoint, OnePoint), MouseCursor::BetweenCells);
    EXPECT_EQ(at(bracket.left + OnePoint, middle), MouseCursor::Bracket);
    EXPECT_EQ(BracketLevelAt(cell, bracket.left + OnePoint), 0);
    EXPECT_EQ(BracketLevelAt(cell, CellBounds(cell).right - OnePoint), 1);
    SelectBracket(*notebook, cell);
    EXPECT_EQ(at(bracket.left + OnePoint, middle), MouseCursor::Arrow) << "it can be dragged";
    const Rect opener = cell.frame.opener;
    ASSERT_FALSE(opener.isEmpty());
    EXPECT_EQ(at(opener.left, opener.top), MouseCursor::Arrow);
}

TEST(NotebookWindow, KeepsInputsWithOutputsOnTheirPage)
{
    std::string text = R"(Cell["Head", "Section"])";
    for (int i = 0; i < 60; ++i)
        text += R"(, Cell[BoxData["x"], "Input"], Cell[BoxData["y"], "Output"])";
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(text + R"(, Cell["New", "Text", PageBreakAbove -> True])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    for (Cell& cell : notebook->cells)
        LayoutCell(cell);
    Cell& last = *notebook->cells.last();
    const PageBreaks pages(*notebook, last);
    int breaks = 0;
    for (Cell const& cell : notebook->cells) {
        const bool beginsPage = !pages.in(cell).empty();
        breaks += beginsPage;
        EXPECT_FALSE(beginsPage && cell.styleName == std::string_view("Output"));
    }
    EXPECT_GE(breaks, 3);
    EXPECT_EQ(pages.pageOf(last), breaks + 1);
    EXPECT_EQ(pages.in(last).size(), 1u) << "the break was asked for";
}

TEST(NotebookWindow, FillsTheWindowAtEachSize)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(manyCells(10));
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    const Rect first = window->contentBounds(), view = window->view().frame();
    window->setVisible(true);
    for (const FixCoord width : {900 * OnePoint, 500 * OnePoint, 800 * OnePoint}) {
        window->sizeTo(width, 600 * OnePoint);
        EXPECT_EQ(window->view().frame().right, width - (first.right - view.right));
        EXPECT_EQ(window->view().frame().bottom, 600 * OnePoint - (first.bottom - view.bottom));
    }
}

TEST(NotebookWindow, IsAsLargeAsItsContentWhereItShallFit)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell["A few words", "Text"], Cell["and some more of them", "Text"])");
    setOption(*notebook, CommandOrOption::WindowSize, "{Fit, Fit}");
    setOption(*notebook, CommandOrOption::WindowElements, "{}");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    const Rect before = window->contentBounds();
    EXPECT_EQ(before.height(), CeilToPoint(FixCoord(notebook->cells.totals().height)));
    EXPECT_LT(before.width(), 400 * OnePoint);

    SelectGap(*notebook, *notebook->cells.last(), NotebookSelection::BelowCell);
    TypeTextAtSelection(*notebook, u"x");
    notebook->display->update();
    EXPECT_GT(window->contentBounds().height(), before.height());

    // Nobody could find it otherwise.
    test::runNotebookSteps(*notebook, "!SelectAll !Clear");
    notebook->display->update();
    ASSERT_TRUE(notebook->cells.isEmpty());
    EXPECT_GT(window->contentBounds().width(), 100 * OnePoint);
    EXPECT_GT(window->contentBounds().height(), 20 * OnePoint);
}

TEST(NotebookWindow, FindsRoomOnTheScreenWithMuchContent)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(manyCells(100));
    setOption(*notebook, CommandOrOption::WindowSize, "{Fit, Fit}");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    const Rect screen = GetScreenBoundsForWindow(window.get()), frame = window->frameBounds();
    EXPECT_GE(frame.top, screen.top);
    EXPECT_LE(frame.bottom, screen.bottom);
    EXPECT_GT(window->view().lastScrollTop(), 0);
}

TEST(NotebookWindow, NamesTheNotebookAndWhetherItIsModified)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["One", "Text"])");
    notebook->filePath = "/somewhere/Prime \u202Enumbers.nb";
    const struct
    {
        char const* option;
        char16_t const *inWindow, *inList;
    } cases[] = {{"Automatic", u"Prime numbers.nb", u"Prime numbers.nb"},
                 {"None", u"", u"Prime numbers.nb"},
                 {"\"FullFileName\"", u"/somewhere/Prime numbers.nb", u"/somewhere/Prime numbers.nb"},
                 {"\"Palette\"", u"Palette", u"Palette"}};
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    for (auto const& row : cases) {
        setOption(*notebook, CommandOrOption::WindowTitle, row.option);
        EXPECT_EQ(NotebookTitle(*notebook, TitleUse::Window).view(), row.inWindow) << row.option;
        EXPECT_EQ(NotebookTitle(*notebook, TitleUse::Name).view(), row.inList) << row.option;
    }
    notebook->setModified(true);
    EXPECT_TRUE(ShowsModifiedMark(*notebook));
    setOption(*notebook, CommandOrOption::ClosingSaveDialog, "False");
    EXPECT_FALSE(ShowsModifiedMark(*notebook)) << "closing asks nothing";
    notebook->origin = ContentOrigin::ofFile(notebook->filePath);
    test::runNotebookSteps(*notebook, "Down \"typed\"");
    EXPECT_TRUE(ShowsModifiedMark(*notebook));
    notebook->changes().clear();
    EXPECT_FALSE(ShowsModifiedMark(*notebook));
    NoteChosenValue(*notebook);
    EXPECT_TRUE(ShowsModifiedMark(*notebook)) << "a control may have used what was typed";
    notebook->fileKind = Notebook::FileKind::Help;
    notebook->isCopy = true;
    EXPECT_FALSE(ShowsModifiedMark(*notebook)) << "results in the help are no work";
}

TEST(NotebookWindow, ShowsDockedCellsAboveTheOthers)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(manyCells(100));
    setOption(*notebook, CommandOrOption::DockedCells, R"({Cell["Above", "Text"], Cell["all", "Text"]})");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    ASSERT_EQ(notebook->dockedCells.size(), 2);
    FixCoord height = 0;
    for (Cell const& cell : notebook->dockedCells)
        height += cell.measures.height;
    EXPECT_EQ(window->view().frame().top, CeilToPoint(height));
    window->view().scrollTo(500 * OnePoint);
    EXPECT_EQ(window->view().frame().top, CeilToPoint(height));

    setOption(*notebook, CommandOrOption::DockedCells, "{}");
    EXPECT_EQ(window->view().frame().top, 0);
}

TEST(NotebookWindow, OperatesWhatStandsInDockedCells)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(manyCells(100));
    setOption(
        *notebook, CommandOrOption::DockedCells,
        R"({Cell[BoxData[CheckboxBox[False]], "Text"], Cell[BoxData[InputFieldBox["x", String]], "Text"]})");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    EXPECT_TRUE(test::pressInCell(*window, *notebook->dockedCells.first()));
    EXPECT_FALSE(notebook->selection.content) << "a check box takes no caret";
    test::pressInCell(*window, *notebook->dockedCells.last());
    EXPECT_EQ(notebook->selection.anchorCell, notebook->dockedCells.last());

    // A strip that updates itself takes the caret along.
    setOption(*notebook, CommandOrOption::DockedCells, R"(Cell["Another", "Text"])");
    EXPECT_EQ(notebook->selection.anchorCell, nullptr);
    setOption(*notebook, CommandOrOption::DockedCells,
              R"(Cell["High", "Text", CellSize -> {Automatic, 2000}])");
    EXPECT_GT(window->view().frame().height(), window->contentBounds().height() / 3)
        << "the text is in reach";
}

TEST(NotebookWindow, LetsTabLeadOutOfPagesThatNobodyEdits)
{
    const LiveOwner<Notebook> page = test::makeNotebook(R"(Cell["a", "Text"])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*page);
    window->setVisible(true);
    DeselectAll(*page);
    const auto takesTab = [&] {
        DesktopEvent event = KeyPress("Tab");
        return window->view().handleEvent(event);
    };
    EXPECT_TRUE(takesTab());
    setOption(*page, CommandOrOption::Editable, "False");
    EXPECT_FALSE(takesTab());
    test::runNotebookSteps(*page, "Down Down");
    EXPECT_FALSE(takesTab()) << "with the caret in its text";
}

TEST(NotebookWindow, TabLeadsThroughThePageToWhatActs)
{
    constexpr char cells[] = R"(Cell["a", "Text"],
        Cell[TextData[{"b ", ButtonBox["there", ButtonFunction->f], " ", ButtonBox["here", ButtonFunction->g]}], "Text"],
        Cell[BoxData[RowBox[{SliderBox[0.5], "+", CheckboxBox[True]}]], "Output"])";
    const auto stops = [&](char const* editable, std::initializer_list<char const*> keys) {
        const LiveOwner<Notebook> page = test::makeNotebook(cells);
        const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*page);
        window->setVisible(true);
        setOption(*page, CommandOrOption::Editable, editable);
        std::string passed;
        for (char const* const key : keys) {
            const bool isBack = key == std::string_view("Shift-Tab");
            DesktopEvent event =
                ToDesktopEvent(QKeyEvent(QEvent::KeyPress, isBack ? Qt::Key_Backtab : Qt::Key_Tab,
                                         isBack ? Qt::ShiftModifier : Qt::NoModifier));
            const bool isTaken = window->view().handleEvent(event);
            ContentSelection const* const place = page->selection.content.get();
            passed += !isTaken ? "out "
                      : !place ? "- "
                               : std::to_string(page->cells.indexOf(*page->selection.anchorCell)) + ':' +
                                     std::to_string(place->range().start) + '-' +
                                     std::to_string(place->range().end) + ' ';
        }
        return passed;
    };
    EXPECT_EQ(stops("False", {"Tab", "Tab", "Tab", "Tab", "Tab", "Shift-Tab", "Shift-Tab", "Shift-Tab"}),
              "1:2-7 1:8-12 2:0-1 2:2-4 out 2:0-1 1:8-12 1:2-7 ");
    // What is typed would take the place of a link. Controls stay as they are.
    EXPECT_EQ(stops("True", {"Tab", "Tab", "Tab"}), "2:0-1 2:2-4 2:0-1 ");
}

TEST(NotebookWindow, PalettesAreUsedByKeysAlone)
{
    const LiveOwner<Notebook> document = test::makeNotebook(R"(Cell[BoxData["a"], "Input"])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*document);
    window->setVisible(true);
    test::runNotebookSteps(*document, "Down");
    const LiveOwner<Notebook> palette =
        test::makeNotebook(R"(Cell[BoxData[RowBox[{ButtonBox["p"], ButtonBox["q"]}]], "Input"])");
    setOption(*palette, CommandOrOption::WindowClickSelect, "False");
    DeselectAll(*palette);
    const CountedRef<NotebookWindow> tools = CountedRef<NotebookWindow>::make(*palette);
    tools->setVisible(true);
    const auto press = [&](std::initializer_list<char const*> keys) {
        for (char const* const key : keys) {
            DesktopEvent event = KeyPress(key);
            tools->view().handleEvent(event);
        }
    };
    const std::string before = test::cellsText(*document);
    press({"Tab", "Right"});
    EXPECT_TRUE(IsControlSelected(*palette));
    EXPECT_EQ(test::cellsText(*document), before);
    // Who has clicked there types on in the document.
    test::pressInCell(*tools, *palette->cells.first());
    EXPECT_FALSE(palette->selection.content);
    press({"Tab"});
    EXPECT_NE(test::cellsText(*document), before);
}

TEST(NotebookWindow, KeysAreForTheDocumentAfterAChoiceInAPalette)
{
    const LiveOwner<Notebook> document = test::makeNotebook(R"(Cell["ab", "Text"])"),
                              palette = test::makeNotebook(
                                  R"(Cell[BoxData[RowBox[{SetterBox[1, {1}, "p"], SetterBox[1, {2}, "q"]}]],
                                      "Input"])");
    setOption(*palette, CommandOrOption::WindowClickSelect, "False");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*document),
                                     tools = CountedRef<NotebookWindow>::make(*palette);
    window->setVisible(true);
    test::runNotebookSteps(*document, "@1 !MoveCellEnd");
    tools->setVisible(true);
    ASSERT_TRUE(test::pressInCell(*tools, *palette->cells.first()));
    for (char const* const key : {"Left", "Backspace"}) {
        DesktopEvent event = KeyPress(key);
        tools->view().handleEvent(event);
    }
    EXPECT_NE(test::cellsText(*document).find("\"b\""), std::string::npos) << test::cellsText(*document);
}

TEST(NotebookWindow, CommandsAreForTheFieldOfAPaletteWhileItIsTypedIn)
{
    const LiveOwner<Notebook> document = test::makeNotebook(R"(Cell["words", "Text"])"),
                              palette = test::makeNotebook(
                                  R"(Cell[BoxData[InputFieldBox["12", String]], "Input"])");
    setOption(*palette, CommandOrOption::WindowClickSelect, "False");
    setOption(*palette, CommandOrOption::Editable, "False"); // as palettes are made, and their fields are not
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*document),
                                     tools = CountedRef<NotebookWindow>::make(*palette);
    window->setVisible(true);
    test::runNotebookSteps(*document, "@1:5,5");
    tools->setVisible(true);
    tools->select();
    QCoreApplication::processEvents();
    const std::string before = test::cellsText(*document);
    test::pressInCell(*tools, *palette->cells.first());
    ASSERT_TRUE(palette->selection.content);
    for (const CommandOrOption command : {CommandOrOption::SelectAll, CommandOrOption::Cut})
        EXPECT_TRUE(RunUserCommand({command}));
    EXPECT_EQ(test::cellsText(*document), before);
    DeselectAll(*palette);
    EXPECT_TRUE(RunUserCommand({CommandOrOption::Paste}));
    EXPECT_NE(test::cellsText(*document).find("12"), std::string::npos) << test::cellsText(*document);
}

TEST(NotebookWindow, ArrowsLeadThroughTheRowsOfPalettes)
{
    std::string rows;
    for (char const* const row : {"abc", "def", "ghi"})
        for (char const* letter = row; *letter; ++letter)
            rows += std::string(letter == row ? (rows.empty() ? "{" : ", {") : ", ") + "ButtonBox[\"" +
                    *letter + "\"]" + (letter[1] ? "" : "}");
    const LiveOwner<Notebook> palette =
        test::makeNotebook("Cell[BoxData[GridBox[{" + rows + "}]], \"Input\"]");
    setOption(*palette, CommandOrOption::WindowClickSelect, "False");
    const CountedRef<NotebookWindow> tools = CountedRef<NotebookWindow>::make(*palette);
    tools->setVisible(true);
    Cell& cell = *palette->cells.first();
    ASSERT_TRUE(SelectNextStop(*palette, true));
    std::string passed;
    for (char const* const key : {"Down", "Right", "Down", "Up", "Up", "Left"}) {
        DesktopEvent event = KeyPress(key);
        tools->view().handleEvent(event);
        const std::vector<ControlBox*> controls = ControlsForKeys(cell);
        passed += char('a' + (std::ranges::find(controls, ControlWithKeys(*palette)) - controls.begin()));
    }
    EXPECT_EQ(passed, "deheba");
}

TEST(NotebookWindow, AsksForNoKeysUnlessItIsSelected)
{
    for (const bool isSelected : {false, true}) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["a", "Text"])");
        const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
        SetNotebookVisible(*notebook, true, isSelected);
        QCoreApplication::processEvents();
        // The desktop of the tests gives the keys to every new window. Others do as they are told.
        QWindow const* const shown = QGuiApplication::focusWindow();
        ASSERT_TRUE(shown);
        EXPECT_EQ(shown->property("_q_showWithoutActivating").toBool(), !isSelected);
    }
}

TEST(NotebookWindow, StaysWhereItIsWhenSomethingIsTakenBack)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(manyCells(3));
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    const auto background = [&] { return notebook->style()->font->background; };
    const TypedColor before = background();
    setOption(*notebook, CommandOrOption::Background, "RGBColor[1, 1, 0]");
    EXPECT_NE(background(), before);
    setOption(*notebook, CommandOrOption::Magnification, "2.");
    window->sizeTo(400 * OnePoint, 300 * OnePoint);
    window->recordPlace({.forceSize = true, .forceMargins = true});
    notebook->changes().undo();
    notebook->display->update();
    EXPECT_EQ(background(), before);
    EXPECT_EQ(window->contentBounds().width(), 400 * OnePoint);
    EXPECT_EQ(notebook->style()->font->magnification, 2);
}

TEST(NotebookWindow, LeavesNoPlaceInAFileThatPeopleMerge)
{
    for (const bool isMerged : {false, true}) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(manyCells(3));
        notebook->setOwnStyle(SetCellStyleBool(
            notebook->ownStyle(), StyleOption::PrivateNotebookOptionsFileOutlineCache, !isMerged));
        const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
        window->sizeTo(400 * OnePoint, 300 * OnePoint);
        window->recordPlace({.forceSize = true, .forceMargins = true});
        EXPECT_EQ(WriteNotebookText(*notebook).find("WindowSize") == std::string::npos, isMerged);
        notebook->display->update();
        EXPECT_EQ(window->contentBounds().width(), 400 * OnePoint);
    }
}

TEST(NotebookWindow, CanAlwaysBeReachedAndClosed)
{
    for (char const* options : {"WindowSize -> {-50, 100}", "WindowSize -> {1, 1}",
                                "WindowMargins -> {{-50000, Automatic}, {0, Automatic}}"}) {
        const LiveOwner<Notebook> notebook = test::makeNotebook("");
        const ExprRef rule = ParseStringToExpr(options);
        ExprObject const* const rules = rule.get();
        notebook->setOwnStyle(ReadCellStyleFromExprs({&rules, 1}, notebook->ownStyle(), {notebook.get()}));
        const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
        const Rect place = window->globalContentBounds(), screen = GetMainScreenBounds();
        Rect seen;
        ASSERT_TRUE(IntersectRects(place, screen, seen)) << options;
        EXPECT_GE(seen.width(), 40 * OnePoint) << options;
        EXPECT_GE(place.height(), 70 * OnePoint) << options;
    }
    const LiveOwner<Notebook> notebook = test::makeNotebook("");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    const FixCoord width = window->contentBounds().width();
    setOption(*notebook, CommandOrOption::WindowSize, "Full");
    EXPECT_GT(window->contentBounds().width(), width);
    EXPECT_TRUE(window->hasAttribute(CloseBox)) << "no title bar shows it, but the command works";
    test::runNotebookSteps(*notebook, "Escape");
    EXPECT_GT(window->contentBounds().width(), width) << "it may begin the name of a letter";
    test::runNotebookSteps(*notebook, "Escape");
    EXPECT_EQ(window->contentBounds().width(), width);
}

TEST(NotebookWindow, LooksAsItsEnvironmentSays)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["Words", "Text"])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    const auto textColor = [&] { return GetFontColor(notebook->cells.at(0)->style()->font).red; };
    setOption(*notebook, CommandOrOption::ScreenStyleEnvironment, "\"Working\"");
    EXPECT_EQ(textColor(), 0);
    setOption(*notebook, CommandOrOption::ScreenStyleEnvironment, "\"Dark\"");
    EXPECT_GT(textColor(), 0xC000) << "light on dark";
    setOption(*notebook, CommandOrOption::ShowPageBreaks, "True");
    EXPECT_EQ(textColor(), 0) << "pages are shown as they are printed";
}

TEST(NotebookWindow, HasLightControlsOnLightPagesOfADarkDesktop)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["Words", "Text"])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    CellStyle* const session = GetSessionCellStyle();
    SetSessionCellStyle(
        SetCellStyleExpr(session, StyleOption::ScreenStyleEnvironment, MakeStringExpr("Dark").get(), true));
    notebook->globalOptionsChanged();
    const auto arePlain = [&] {
        return GetCellStyleKeyword<ControlsRendering>(notebook->cells.first()->style(),
                                                      StyleOption::ControlsRendering) ==
               ControlsRendering::Generic;
    };
    EXPECT_FALSE(arePlain());
    setOption(*notebook, CommandOrOption::ScreenStyleEnvironment, "\"Presentation\"");
    EXPECT_TRUE(arePlain());
    SetSessionCellStyle(session);
}

TEST(NotebookWindow, TintsWhatIsSelectedByTheGroundBehindIt)
{
    struct Grounds final : Graphics
    {
        void fillPolygon(std::span<Point const>, RGBColor const*) override {}
        void drawText_(std::u16string_view, Point const&) override {}
        void drawBitmap_(Bitmap*, FloatRect const&) override {}
        void drawPath_(GraphicsPath const&, PathPaint) override {}
        void highlightRect(Rect const&, RoundSides) override
        {
            RGBColor ground;
            GetFontBackground(getState()->font, ground);
            seen.push_back(ground.red);
        }
        std::vector<std::uint16_t> seen;
    };
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell["a", "Text"], Cell[BoxData["a"], "Input"], Cell[BoxData[InputFieldBox["a"]], "Output"])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    window->setVisible(true);
    setOption(*notebook, CommandOrOption::Background, "GrayLevel[0]");
    for (Cell& cell : notebook->cells) {
        LayoutCell(cell);
        const std::vector<ControlBox*> controls = ControlsForKeys(cell);
        if (controls.empty() || !SelectControl(cell, *controls.front()))
            SelectContent(*notebook, cell, 0, 1);
        Grounds graphics;
        window->view().drawTo(graphics);
        EXPECT_EQ(graphics.seen, std::vector<std::uint16_t>{0}) << notebook->cells.indexOf(cell);
    }
}

TEST(NotebookWindow, EnlargesWhatTheEnvironmentSays)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell["Words", "Text"], Cell["Of a style that nobody knows", "Unknown"])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    const auto sizes = [&] {
        const auto sizeOf = [&](int cell) {
            return std::lround(100 * GetFontMagnificationRatio(notebook->cells.at(cell)->style()->font));
        };
        return std::pair{sizeOf(0), sizeOf(1)};
    };
    for (auto const& [environment, size] : {std::pair{"\"Working\"", 100}, {"\"Presentation\"", 150}}) {
        setOption(*notebook, CommandOrOption::ScreenStyleEnvironment, environment);
        setOption(*notebook, CommandOrOption::Magnification, "1");
        EXPECT_EQ(sizes(), std::pair(long(size), long(size))) << environment;
        setOption(*notebook, CommandOrOption::Magnification, "2");
        EXPECT_EQ(sizes(), std::pair(2L * size, 2L * size)) << environment;
    }
}

TEST(NotebookWindow, FloatsWhereTheNotebookSaysSo)
{
    constexpr struct
    {
        char const *frame, *floating;
        WindowClass expected;
    } cases[] = {{"\"Normal\"", "Automatic", WindowClass::Document},
                 {"\"Palette\"", "Automatic", WindowClass::Floating},
                 {"\"Normal\"", "True", WindowClass::Floating},
                 {"\"Palette\"", "False", WindowClass::Document}};
    for (auto const& [frame, floating, expected] : cases) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(manyCells(1));
        setOption(*notebook, CommandOrOption::WindowFrame, frame);
        setOption(*notebook, CommandOrOption::WindowFloating, floating);
        EXPECT_EQ(CountedRef<NotebookWindow>::make(*notebook)->windowClass(), expected) << frame << floating;
    }
}
