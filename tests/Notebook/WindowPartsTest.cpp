// What stands around the cells of a notebook's window: ruler, toolbar, tooltips, pages that are turned over.
#include "Notebook/View/NotebookWindow.h"

#include "Boxes/NoKernels.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/PageGeometry.h"
#include "Cells/Pictures/PictureContent.h"
#include "Editing/Undo.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadNotebook.h"
#include "Files/WriteCell.h"
#include "Notebook/CellCommands.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/Input/NotebookClicks.h"
#include "Notebook/Input/PictureResize.h"
#include "Notebook/StyleCommands.h"
#include "Notebook/View/BracketMarks.h"
#include "Notebook/View/CellLabels.h"
#include "Notebook/View/RulerUnits.h"
#include "Notebook/View/RulerView.h"
#include "Notebook/View/Tooltip.h"
#include "Notebook/View/WindowParts.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Platform/Controls/DesktopControl.h"
#include "Platform/KeyEventTranslation.h"
#include "Platform/Menus/DesktopToolbar.h"
#include "Support/NotebookScript.h"
#include "Support/PressInCell.h"

#include <gtest/gtest.h>

namespace {

constexpr FixCoord OnePoint = FixCoordsPerPoint;

void setOption(Notebook& notebook, CommandOrOption option, char const* value)
{
    SetOptionInScope(notebook, OptionScope::NotebookDefault, option, ParseStringToExpr(value).get());
    if (notebook.display)
        notebook.display->update();
}

}

TEST(WindowParts, HaveRoomForHintsBesideTheScrollBar)
{
    constexpr FixCoord longestHint = 490 * OnePoint, leastBar = 100 * OnePoint;
    const LiveOwner<Notebook> notebook = test::makeNotebook("");
    const Rect usual = {0, 0, 760 * OnePoint, 800 * OnePoint};
    const WindowParts parts = ComputeWindowParts(usual, notebook->style(), {.scrollsSideways = true});
    EXPECT_GE(parts.status.width(), longestHint);
    EXPECT_GE(parts.horizontalBar.width(), leastBar);
}

TEST(WindowParts, PutsTooltipsWhereTheyFit)
{
    constexpr Rect screen = {0, 0, 1000 * OnePoint, 800 * OnePoint};
    constexpr Point size = {200 * OnePoint, 40 * OnePoint};
    constexpr struct
    {
        TooltipPlacement placement;
        int x, y;
        int left, top;
    } cases[] = {
        {TooltipPlacement::Below, 100, 100, 108, 116}, {TooltipPlacement::Left, 400, 100, 184, 80},
        {TooltipPlacement::Right, 100, 100, 116, 80},  {TooltipPlacement::Above, 100, 100, 108, 44},
        {TooltipPlacement::Below, 990, 100, 774, 116}, {TooltipPlacement::Below, 100, 790, 108, 734},
        {TooltipPlacement::Left, 100, 100, 116, 80},   {TooltipPlacement::Above, 100, 20, 108, 36},
    };
    for (auto const& row : cases) {
        const Point corner = TooltipCorner(row.placement, {row.x * OnePoint, row.y * OnePoint}, size, screen);
        EXPECT_EQ(corner, (Point{row.left * OnePoint, row.top * OnePoint})) << row.x << ' ' << row.y;
    }
    const Point anchor = {100 * OnePoint, 100 * OnePoint};
    EXPECT_EQ(TooltipCorner(TooltipPlacement::Left, anchor, {2000 * OnePoint, OnePoint}, screen),
              (Point{108 * OnePoint, 116 * OnePoint}))
        << "it fits nowhere";
}

TEST(WindowParts, NumbersTheRulerInWholeUnits)
{
    for (int unit = 1; unit <= 6; ++unit)
        for (const double magnification : {0.5, 1., 2., 3.}) {
            const RulerTicks ticks = RulerTicksFor(RulerUnit(unit), magnification);
            const double label = RulerUnitsFromPoints(
                ticks.step * ticks.ofMiddle * ticks.ofMajor * ticks.ofLabelled, RulerUnit(unit));
            EXPECT_NEAR(label, std::round(label), 0.001) << unit << " at " << magnification;
            EXPECT_GE(ticks.step * magnification, 2) << unit << " at " << magnification;
        }
    EXPECT_EQ(RulerTicksFor(RulerUnit::Inches, 1).step, 9);
    EXPECT_DOUBLE_EQ(PointsFromRulerUnits(1, RulerUnit::Picas), 12);
}

TEST(WindowParts, MakesRoomForTheRuler)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["Text", "Text"])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    const FixCoord top = window->view().frame().top;
    setOption(*notebook, CommandOrOption::WindowToolbars, "{\"RulerBar\"}");
    EXPECT_EQ(window->view().frame().top, top + RulerView::Height);
    setOption(*notebook, CommandOrOption::WindowToolbars, "{}");
    EXPECT_EQ(window->view().frame().top, top);
}

TEST(WindowParts, NameTheStyleThatIsTypedIn)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook("");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    setOption(*notebook, CommandOrOption::WindowToolbars, "{\"EditBar\"}");
    const auto shown = [&] {
        notebook->display->update();
        auto const& list = dynamic_cast<DesktopControl const&>(*window->toolbar()->viewOfItem("style"));
        return list.text().toUTF8();
    };
    EXPECT_EQ(shown(), "Input");
    SetSelectionStyle(*notebook, ParseStringToExpr("\"Title\"").get());
    EXPECT_EQ(shown(), "Title") << "chosen for what comes";
    TypeTextAtSelection(*notebook, u"One");
    EXPECT_EQ(shown(), "Title");
    DoEditingCommand(*notebook, CommandOrOption::Linebreak);
    TypeTextAtSelection(*notebook, u"x ");
    DoEditingCommand(*notebook, CommandOrOption::Make2D);
    EXPECT_EQ(shown(), "Text") << "also in a formula";
}

TEST(WindowParts, FollowsWhatOptionsSayOfTheWindow)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["Text", "Text"])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    window->setVisible(true);
    const Rect before = window->globalContentBounds();
    setOption(*notebook, CommandOrOption::WindowSize, "{400, 300}");
    EXPECT_EQ(window->contentBounds().width(), 400 * OnePoint);
    EXPECT_EQ(window->contentBounds().height(), 300 * OnePoint);
    const Rect sized = window->globalContentBounds();
    setOption(*notebook, CommandOrOption::WindowSize, "Full");
    EXPECT_GT(window->contentBounds().width(), before.width());
    setOption(*notebook, CommandOrOption::WindowSize, "{400, 300}");
    EXPECT_EQ(window->globalContentBounds(), sized) << "as it was before it filled the screen";
    setOption(*notebook, CommandOrOption::Visible, "False");
    EXPECT_FALSE(window->isVisible());
}

TEST(WindowParts, TurnsOverPagesThatCellsBegin)
{
    std::string cells = R"(Cell["0", "Text"])";
    for (int i = 1; i < 20; ++i)
        cells +=
            i % 5 == 0 ? R"(, Cell["New page", "Text", PageBreakAbove -> True])" : R"(, Cell["x", "Text"])";
    const LiveOwner<Notebook> notebook = test::makeNotebook(cells);
    setOption(*notebook, CommandOrOption::ScrollingOptions,
              "{\"PagewiseScrolling\" -> True, \"PagewiseDisplay\" -> True}");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    NotebookView& view = window->view();
    EXPECT_EQ(view.pageCount(), 4);
    const FixCoord bottom = view.bounds().height() - OnePoint;
    EXPECT_EQ(notebook->cells.indexOf(*view.cellAt({0, bottom})), 4) << "other pages do not show";

    DesktopEvent pageDown = KeyPress("PageDown");
    for (const int first : {5, 10, 15, 15}) {
        view.handleEvent(pageDown);
        EXPECT_EQ(notebook->cells.indexOf(*view.cellAt({})), first);
    }
    SelectContent(*notebook, *notebook->cells.at(7), 0, 0);
    view.scrollToSelection();
    EXPECT_EQ(view.pageInView(), 1);
    EXPECT_EQ(notebook->cells.indexOf(*view.cellAt({})), 5);
}

TEST(WindowParts, TurnsOverSlidesThatWereNeverShown)
{
    std::string cells = R"(Cell["A talk", "Title"])";
    for (int i = 0; i < 4; ++i)
        cells += R"(, Cell["A slide", "Section"], Cell["x", "Text"])";
    const LiveOwner<Notebook> notebook = test::makeNotebook(cells);
    notebook->setStyleDefinitions(MakeStringExpr("Slides.nb").get());
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    NotebookView& view = window->view();
    DesktopEvent pageDown = KeyPress("PageDown");
    for (const int first : {0, 1, 3, 5, 7, 7}) {
        EXPECT_EQ(notebook->cells.indexOf(*view.cellAt({})), first);
        view.handleEvent(pageDown);
    }
}

// Higher than any screen.
static std::string highSlide()
{
    std::string slide = R"(, Cell["A slide", "Section"])";
    for (int i = 0; i < 60; ++i)
        slide += R"(, Cell["x", "Text"])";
    return slide;
}

TEST(WindowParts, StaysAtTheEndOfATalk)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["A talk", "Title"])" + highSlide());
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    NotebookView& view = window->view();
    notebook->setStyleDefinitions(MakeStringExpr("Slides.nb").get());
    view.update();
    DesktopEvent pageDown = KeyPress("PageDown");
    std::int64_t end = 0;
    for (int i = 0; i < 20; ++i) {
        view.handleEvent(pageDown);
        EXPECT_GE(view.scrollTop(), end);
        end = view.scrollTop();
    }
    EXPECT_GT(end, 0);
}

TEST(WindowParts, TurnsSlidesOfATalkByAllUsualKeysAndWritesNothing)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell["A talk", "Title"])" + highSlide() + R"(, Cell["The end", "Section"])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    NotebookView& view = window->view();
    SelectNotebookStart(*notebook);
    notebook->setStyleDefinitions(MakeStringExpr("Slides.nb").get());
    view.update();
    ASSERT_TRUE(window->showsSlides());
    const int before = notebook->cells.size();
    notebook->setModified(false);
    const auto press = [&](char const* key) {
        DesktopEvent event = KeyPress(key);
        view.handleEvent(event);
        return notebook->cells.indexOf(*view.cellAt({}));
    };
    EXPECT_EQ(press("Space"), 1);
    const int below = press("Right");
    EXPECT_GT(below, 1) << "the rest of the slide comes first";
    EXPECT_LT(below, 61);
    int last = below;
    for (int i = 0; i < 20; ++i)
        last = press(i % 2 ? "Return" : "Down");
    EXPECT_EQ(last, 62);
    EXPECT_EQ(press("a"), 62);
    EXPECT_EQ(press("Left"), 1);
    EXPECT_EQ(press("Backspace"), 0);
    EXPECT_EQ(press("End"), 62);
    EXPECT_EQ(press("Home"), 0);
    EXPECT_EQ(notebook->cells.size(), before);
    EXPECT_FALSE(notebook->isModified());

    SelectContent(*notebook, *notebook->cells.first(), 2, 6); // to point at a word
    EXPECT_EQ(press("Space"), 1);
    EXPECT_FALSE(notebook->isModified());
    EXPECT_EQ(press("Left"), 0);

    SelectGap(*notebook, *notebook->cells.at(1), NotebookSelection::AboveCell);
    view.scrollToSelection();
    EXPECT_EQ(notebook->cells.indexOf(*view.cellAt({})), 0) << "as after an evaluation at a slide's end";

    EXPECT_TRUE(window->leaveFullScreen());
    EXPECT_TRUE(HasWindowElement(notebook->style(), WindowElement::StatusArea)) << "it helps who edits";
    press("Command-End");
    EXPECT_TRUE(notebook->selection.isGap()) << "where the next cell is typed";
    EXPECT_EQ(notebook->selection.anchorCell, notebook->cells.first()) << "the only one of its slide";
}

TEST(WindowParts, GivesRoomToTheTitleThatASlideDoesNotHave)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["A talk", "Title"])");
    notebook->setStyleDefinitions(MakeStringExpr("Slides.nb").get());
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    window->setVisible(true);
    ASSERT_TRUE(window->leaveFullScreen());
    EXPECT_LT(window->frameBounds().top + window->rootView()->frame().top, window->globalContentBounds().top);
}

TEST(WindowParts, ShowsSlidesOfOthersInAWindowLikeAllNotebooks)
{
    struct Services final : NoKernels
    {
        bool isTrusted(Notebook const&) const override { return false; }
    } static const services;
    SetEvaluationServices(&services);
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["A talk", "Title"])");
    const CountedRef<NotebookWindow> usual = CountedRef<NotebookWindow>::make(*notebook);
    const Rect place = usual->globalContentBounds();
    const bool hasToolbar = usual->isToolbarVisible();
    notebook->origin = ContentOrigin::ofOthers();
    notebook->setStyleDefinitions(MakeStringExpr("Slides.nb").get());
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    EXPECT_EQ(window->globalContentBounds(), place);
    EXPECT_EQ(window->isToolbarVisible(), hasToolbar);
    SetEvaluationServices(nullptr);
}

TEST(WindowParts, TurnsSlidesAlsoAfterAControlWasUsed)
{
    for (std::string const control : {"SliderBox[0.5, {0, 1}]", "InputFieldBox[5]"}) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(
            R"(Cell["One", "Section"], Cell[BoxData[)" + control + R"(], "Output"], Cell["Two", "Section"])");
        const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
        notebook->setStyleDefinitions(MakeStringExpr("Slides.nb").get());
        window->view().update();
        const auto press = [&](char const* key) {
            DesktopEvent event = KeyPress(key);
            window->view().handleEvent(event);
        };
        EXPECT_TRUE(test::pressInCell(*window, *notebook->cells.at(1)));
        if (control.starts_with("Input")) {
            press("6");
            press("Space");
            EXPECT_EQ(notebook->cells.indexOf(*window->view().cellAt({})), 0) << "it is written in";
            press("Return");
        }
        press("Space");
        EXPECT_EQ(notebook->cells.indexOf(*window->view().cellAt({})), 2) << control;
    }
}

TEST(WindowParts, FindsTheSmallPartsOfCells)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(
        R"(Cell[BoxData["x"], "Input", CellLabel -> "In[1]:="],
           Cell["Sized", "Text", CellSize -> {Automatic, 100}],
           Cell["Errors", "Text", EmphasizeSyntaxErrors -> True])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    window->view().update();
    Cell &labelled = *notebook->cells.at(0), &sized = *notebook->cells.at(1);
    const auto middle = [](Rect const& rect) {
        return Point{(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
    };
    const Point label = middle(labelled.frame.label), handle = middle(CellSizeHandleRect(sized));
    EXPECT_EQ(CellHitPart(labelled, label).part, HitPart::Label);
    EXPECT_EQ(CellHitPart(sized, handle).part, HitPart::SizeHandle);
    const Rect bracket = labelled.frame.bracket;
    EXPECT_EQ(CellHitPart(labelled, {bracket.left + OnePoint, bracket.top - OnePoint}).part,
              HitPart::GapAbove);

    PressInNotebook(*notebook, {&labelled, label});
    EXPECT_EQ(notebook->selection.cellPart, NotebookSelection::OnCellLabel);
    ClearSelectedCells(*notebook, ClearedCells::Deleted);
    EXPECT_EQ(notebook->cells.size(), 3);
    EXPECT_TRUE(notebook->cells.first()->label.empty()) << "what was highlighted goes, and nothing else";
    const FixCoord before = sized.measures.height;
    const auto drag = PressInNotebook(*notebook, {&sized, handle});
    ASSERT_TRUE(drag);
    const Point corner = window->view().placeOf(sized);
    drag->release(window->view(), {handle.x, corner.y + handle.y + 50 * OnePoint});
    window->view().update();
    EXPECT_EQ(sized.measures.height, before + 50 * OnePoint);
    notebook->changes().undo();
    window->view().update();
    EXPECT_EQ(sized.measures.height, before);
}

TEST(WindowParts, TakesThePaperFromTheOptions)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["Text", "Text"])");
    const auto paper = [&] { return GetNotebookPaperRect(notebook->style()); };
    const Rect upright = paper();
    setOption(*notebook, CommandOrOption::PaperOrientation, "True");
    EXPECT_EQ(paper().width(), upright.height());
    setOption(*notebook, CommandOrOption::PaperOrientation, "False");
    setOption(*notebook, CommandOrOption::PrintingOptions, "{\"PageSize\" -> {500, Automatic}}");
    EXPECT_EQ(paper().width(), 500 * OnePoint);
    EXPECT_EQ(paper().height(), upright.height());
    EXPECT_NEAR(paper().left, (upright.width() - 500 * OnePoint) / 2, 1);
}

TEST(WindowParts, SizesPicturesByTheirHandles)
{
    using enum PictureChange;
    constexpr Rect frame = {10 * OnePoint, 0, 110 * OnePoint, 50 * OnePoint};
    constexpr PictureHandle right = {1, 0}, bottom = {0, 1}, corner = {-1, -1}, picture = {};
    const auto changed = [&](PictureHandle grip, int x, int y, PictureChange change) {
        const Rect now = ResizedPicture(frame, grip, {x * OnePoint, y * OnePoint}, change);
        return std::array{now.left / OnePoint, now.top / OnePoint, now.right / OnePoint,
                          now.bottom / OnePoint};
    };
    using Sides = std::array<int, 4>;
    EXPECT_EQ(changed(right, 20, 99, Scale), (Sides{10, 0, 130, 50}));
    EXPECT_EQ(changed(right, 20, 99, ScaleBothSides), (Sides{10, 0, 130, 60}));
    EXPECT_EQ(changed(bottom, 99, 10, ScaleBothSides), (Sides{10, 0, 130, 60}));
    EXPECT_EQ(changed(corner, 20, 10, Scale), (Sides{30, 10, 110, 50}));
    EXPECT_EQ(changed(corner, -20, 99, ScaleBothSides), (Sides{0, 0, 120, 60})) << "it stays in the cell";
    EXPECT_EQ(changed(corner, -20, -9, Crop), (Sides{0, 0, 110, 50}));
    EXPECT_EQ(changed(right, -500, 0, ScaleBothSides), (Sides{10, 0, 34, 12})) << "it never vanishes";
    EXPECT_EQ(changed(picture, 15, 5, Scale), (Sides{25, 5, 125, 55}));
    EXPECT_EQ(changed(picture, -15, -5, Scale), (Sides{0, 0, 100, 50}));
    EXPECT_EQ(ResizedPicture({}, right, {20 * OnePoint, 0}, ScaleBothSides).right, 20 * OnePoint);
}

TEST(WindowParts, SizesPicturesInTexts)
{
    const CountedRef<Bitmap> bitmap = Bitmap::create(200, 100, false);
    for (std::string const text : {R"(Cell[TextData[{"a ", PICTURE, " b"}], "Text"])",
                                   R"(Cell[TextData[Cell[BoxData[GridBox[{{"x", PICTURE}}]]]], "Text"])"}) {
        const LiveOwner<Notebook> notebook = test::makeNotebook("");
        std::string cells = text;
        cells.replace(cells.find("PICTURE"), 7, WriteCellText(*MakePictureCell(bitmap, *notebook)));
        ReadNotebookText(*notebook, CountedRef<StoredText>::make("Notebook[{" + cells + "}]"),
                         ContentOrigin::ofUser());
        const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
        NotebookView& view = window->view();
        view.update();
        Cell& cell = *notebook->cells.first();
        const auto widthOfPicture = [&] { return SelectedPictureRect(cell).width() / OnePoint; };
        EXPECT_EQ(widthOfPicture(), 0) << "nothing is selected";

        const Rect content = cell.frame.content;
        const Point inPicture = {content.left + 60 * OnePoint, (content.top + content.bottom) / 2};
        PressInNotebook(*notebook, {&cell, inPicture});
        EXPECT_EQ(widthOfPicture(), 200) << text;
        const Rect picture = SelectedPictureRect(cell);
        const auto drag = PressInNotebook(*notebook, {&cell, {picture.right, picture.bottom}});
        ASSERT_TRUE(drag);
        const Point corner = view.placeOf(cell);
        drag->release(view, {corner.x + picture.right - 80 * OnePoint, corner.y + picture.bottom});
        view.update();
        EXPECT_EQ(widthOfPicture(), 120) << text;
        const std::string sized = "ImageSize->{120, 60}";
        EXPECT_NE(WriteCellText(cell).find(sized), std::string::npos);
        notebook->changes().undo();
        view.update();
        EXPECT_EQ(widthOfPicture(), 200) << "one step of Undo takes it back";
        EXPECT_EQ(WriteCellText(cell).find(sized), std::string::npos);
    }
}
